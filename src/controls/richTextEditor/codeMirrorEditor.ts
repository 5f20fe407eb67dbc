import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import { markdown, markdownLanguage } from '@codemirror/lang-markdown';
import { syntaxHighlighting } from '@codemirror/language';
import { type ChangeDesc, Compartment, EditorState, Prec, Transaction } from '@codemirror/state';
import { EditorView, keymap, placeholder } from '@codemirror/view';
import { classHighlighter } from '@lezer/highlight';
import { type CaretPlace, findPlace } from '../../binding/texts/caretPlace';
import { findTextChanges, moveCaret } from '../../shared/utils/texts/textChanges';
import { continueList, markdownCommands } from './markdownCommands';

interface Options {
  parent: HTMLElement;
  text: string;
  /** Where the caret is at first. */
  start?: CaretPlace;
  onChange: (text: string) => void;
  onCursorMoved: (view: EditorView) => void;
  /** Must insert the text itself, since the editor does not. */
  onPaste: (event: ClipboardEvent) => void;
}

/** The keys that end an edit must not change the text. */
const ownKeys = defaultKeymap.filter(({ key }) => key !== 'Mod-Enter' && key !== 'Escape');

/** Creates an editor for the source of Markdown texts. */
export function makeCodeMirrorEditor({ parent, text, start, onChange, onCursorMoved, onPaste }: Options) {
  const hint = new Compartment();
  // the content security policy allows only styles with its nonce
  const nonce = document.querySelector<HTMLMetaElement>('meta[property="csp-nonce"]')?.nonce;

  const places: { position: number }[] = [];
  let filled = Number.POSITIVE_INFINITY;
  /**
   * Text that is typed at a reserved position is placed after it. So are positions that were reserved later than the one that is
   * being filled.
   */
  function movePlaces(changes: ChangeDesc) {
    for (const [index, place] of places.entries()) place.position = changes.mapPos(place.position, index > filled ? 1 : -1);
  }

  const view = new EditorView({
    parent,
    state: EditorState.create({
      doc: text,
      selection: { anchor: findPlace(text, start) },
      extensions: [
        EditorView.domEventHandlers({
          paste(event) {
            event.preventDefault();
            onPaste(event);
            return true;
          },
        }),
        nonce ? EditorView.cspNonce.of(nonce) : [],
        history(),
        keymap.of([
          { key: 'Mod-b', run: markdownCommands.bold },
          { key: 'Mod-i', run: markdownCommands.italic },
          indentWithTab,
          ...historyKeymap,
        ]),
        Prec.highest(keymap.of([{ key: 'Enter', run: continueList }])),
        markdown({ base: markdownLanguage, completeHTMLTags: false, pasteURLAsLink: false }),
        keymap.of(ownKeys),
        syntaxHighlighting(classHighlighter),
        EditorState.tabSize.of(4),
        EditorView.scrollMargins.of(({ dom }) => {
          const pane = dom.closest('[tavrin-ui-scrollpane]');
          const { scrollPaddingTop, scrollPaddingBottom } = getComputedStyle(pane ?? dom);
          return { top: Number.parseFloat(scrollPaddingTop) || 0, bottom: Number.parseFloat(scrollPaddingBottom) || 0 };
        }),
        EditorView.lineWrapping,
        EditorView.contentAttributes.of({ spellcheck: 'true', autocorrect: 'on', autocapitalize: 'sentences', dir: 'auto' }),
        hint.of([]),
        EditorView.updateListener.of(({ changes, docChanged, selectionSet, state, transactions }) => {
          if (docChanged) movePlaces(changes);
          if (docChanged) onChange(state.doc.toString());
          const isByOthers = transactions.some((transaction) => transaction.annotation(Transaction.remote));
          if ((docChanged || selectionSet) && !isByOthers) onCursorMoved(view);
        }),
      ],
    }),
  });

  return {
    view,
    getText: () => view.state.doc.toString(),
    getSelectedText: () => view.state.sliceDoc(view.state.selection.main.from, view.state.selection.main.to),
    setPlaceholder: (words: string) =>
      view.dispatch({
        effects: hint.reconfigure(words ? [placeholder(words), EditorView.contentAttributes.of({ 'aria-label': words })] : []),
      }),
    /** Replaces the selection, as a single step in the undo history. */
    insert: (words: string) => view.dispatch(view.state.replaceSelection(words), { scrollIntoView: true, userEvent: 'input.paste' }),
    /** Shows a text that contains the changes of others. Undo does not revert them. */
    showMerged(merged: string) {
      const changes = findTextChanges(view.state.doc.toString(), merged);
      const { anchor, head } = view.state.selection.main;
      const selection = { anchor: moveCaret(changes, anchor), head: moveCaret(changes, head) };
      view.dispatch({ changes, selection, annotations: [Transaction.addToHistory.of(false), Transaction.remote.of(true)] });
    },
    /** Reserves the position of the cursor for a text that is not available yet. */
    reservePlace() {
      const place = { position: view.state.selection.main.head };
      places.push(place);
      const fill = (words: string) => {
        filled = places.indexOf(place);
        const changes = view.state.changes({ from: place.position, insert: words });
        view.dispatch({ changes, selection: view.state.selection.map(changes, 1), userEvent: 'input.paste' });
        places.splice(filled, 1);
        filled = Number.POSITIVE_INFINITY;
      };
      return { fill, getPosition: () => place.position };
    },
    focus(moveCaretToEnd = false) {
      if (moveCaretToEnd) view.dispatch({ selection: { anchor: view.state.doc.length } });
      view.focus();
    },
    run: (name: string) => void (markdownCommands as Record<string, (view: EditorView) => boolean>)[name]?.(view),
  };
}
