/** A ProseMirror editor for plain text with chips. */
import { baseKeymap } from 'prosemirror-commands';
import { history, redo, undo } from 'prosemirror-history';
import { keymap } from 'prosemirror-keymap';
import { Fragment, type Node, Schema, Slice } from 'prosemirror-model';
import { type Command, EditorState, NodeSelection, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { createExpressionNode, type DocumentNode, placeholderNodeType } from './templateDocument';

export type Editor = EditorView;

function parseModel(json: string | null): unknown {
  try {
    // A missing attribute is read as JSON null and gives a null model quietly, while malformed
    // JSON is logged first. Either way the paste goes on, and the chip is left out when the
    // document is converted back.
    return JSON.parse(json ?? 'null');
  } catch (error) {
    console.error('TemplatePlaceholderExtension: Could not parse model', error, json);
    return null;
  }
}

const getPlaceholderText = ({ attrs }: Node) => `[${attrs.model?.type}]`;

/**
 * Describes all that the editor can hold, so pasted formatting such as bold is reduced to its
 * text. The node names must match those that templateDocument writes and reads, because documents
 * pass between the two as JSON.
 */
const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'inline*', parseDOM: [{ tag: 'p' }], toDOM: () => ['p', 0] },
    text: { group: 'inline' },
    hardBreak: { group: 'inline', inline: true, selectable: false, leafText: () => '\n', parseDOM: [{ tag: 'br' }], toDOM: () => ['br'] },
    [placeholderNodeType]: {
      group: 'inline',
      inline: true,
      atom: true,
      draggable: true,
      selectable: false,
      attrs: { model: { default: null } },
      leafText: getPlaceholderText,
      parseDOM: [
        { tag: `span[data-type="${placeholderNodeType}"]`, getAttrs: (span) => ({ model: parseModel(span.getAttribute('data-model')) }) },
      ],
      // Counterpart of parseDOM above: the model travels as JSON in data-model, which lets a
      // copied chip be restored on paste.
      toDOM: (node) => [
        'span',
        { 'data-type': placeholderNodeType, 'data-model': JSON.stringify(node.attrs.model) },
        getPlaceholderText(node),
      ],
    },
  },
});

const insertLineBreak: Command = (state, dispatch) => {
  // ProseMirror calls a command without dispatch just to ask whether it applies, so nothing may
  // change in that case.
  dispatch?.(state.tr.replaceSelectionWith(schema.nodes.hardBreak.create()).scrollIntoView());
  return true;
};

/** Creates one paragraph per line, because ProseMirror's own parser drops empty lines. */
function parsePlainText(text: string): Slice {
  // The pattern takes \r\n as one break: 'a\r\n\nb' gives 'a', '' and 'b', so three paragraphs. An
  // empty line passes null, because schema.text rejects an empty string.
  const paragraphs = text.split(/\r\n?|\n/).map((line) => schema.nodes.paragraph.create(null, line ? schema.text(line) : null));
  // The depths of 1 leave the first and last paragraph open, so they join the text around the
  // caret. Pasting a single word therefore does not split the paragraph.
  return new Slice(Fragment.from(paragraphs), 1, 1);
}

export interface EditorOptions {
  /** The element that becomes editable. */
  element: HTMLElement;
  content: DocumentNode;
  renderPlaceholderElement(chip: { model: unknown; getPosition(): number | undefined }): { element: HTMLElement; onDestroy(): void };
  onUpdate(): void;
}

export function createEditor({ element, content, renderPlaceholderElement, onUpdate }: EditorOptions): Editor {
  // The schema demands at least one block. Without content, doc stays undefined and ProseMirror
  // creates the smallest valid document, a single empty paragraph.
  const state = EditorState.create({
    schema,
    doc: content.content?.length ? schema.nodeFromJSON(content) : undefined,
    plugins: [history(), keymap({ 'Mod-z': undo, 'Shift-Mod-z': redo, 'Mod-y': redo, 'Shift-Enter': insertLineBreak }), keymap(baseKeymap)],
  });
  // The constructor already draws the chips of the initial document, at which time this constant
  // has no value yet. Code that runs during drawing must not use it directly.
  const editor: Editor = new EditorView(
    { mount: element },
    {
      state,
      clipboardTextParser: parsePlainText,
      // Separates paragraphs by one line feed instead of ProseMirror's usual two, so that copied
      // lines match what parsePlainText reads and gain no empty lines.
      clipboardTextSerializer: ({ content: copied }) => copied.textBetween(0, copied.size, '\n'),
      nodeViews: {
        // The position is handed over as a function, because edits before the chip move it.
        [placeholderNodeType](node, _view, getPosition) {
          const { element: dom, onDestroy } = renderPlaceholderElement({ model: node.attrs.model, getPosition });
          // AngularJS changes the content of the chip, which is not an edit.
          return {
            dom,
            ignoreMutation: ({ type }) => type !== 'selection',
            // The editor would prevent the mousedown event, and so dragging, because chips cannot be selected.
            stopEvent: ({ type }) => type === 'mousedown',
            destroy: onDestroy,
          };
        },
      },
      dispatchTransaction(transaction) {
        // The new state has to be in place before onUpdate runs, so that getDocument returns the
        // changed document. Mere moves of the caret are not reported.
        editor.updateState(editor.state.apply(transaction));
        if (transaction.docChanged) onUpdate();
      },
    },
  );
  return editor;
}

export const getDocument = (editor: Editor): DocumentNode => editor.state.doc.toJSON();

const toNode = (expression: unknown) => schema.nodeFromJSON(createExpressionNode(expression));

export function insertExpression(editor: Editor, expression: unknown): void {
  // Replaces whatever is selected, or inserts at the caret if nothing is.
  editor.dispatch(editor.state.tr.replaceSelectionWith(toNode(expression)).scrollIntoView());
  editor.focus();
}

export function copyExpressionAtPosition(editor: Editor, position: number): void {
  editor.focus();
  // The browser's copy command works on the selection, so the chip is selected for a moment.
  // Afterwards the caret goes behind it: a chip at position 5 has size 1, so the caret lands at 6,
  // and the next typed character does not replace the chip.
  editor.dispatch(editor.state.tr.setSelection(NodeSelection.create(editor.state.doc, position)));
  document.execCommand('copy');
  editor.dispatch(editor.state.tr.setSelection(TextSelection.create(editor.state.doc, position + 1)));
}

export function duplicateExpressionAtPosition(editor: Editor, position: number, expression: unknown): void {
  // For a chip at position 3, the duplicate goes in at 4 and the caret at 5. The selection is
  // created from transaction.doc, because that position must be resolved in the document that
  // already holds the duplicate.
  const transaction = editor.state.tr.insert(position + 1, toNode(expression));
  editor.dispatch(transaction.setSelection(TextSelection.create(transaction.doc, position + 2)));
  editor.focus();
}

export function deleteExpressionAtPosition(editor: Editor, position: number): void {
  // Selects and deletes in a single transaction, so the chip is gone in one update.
  editor.dispatch(editor.state.tr.setSelection(NodeSelection.create(editor.state.doc, position)).deleteSelection());
  editor.focus();
}
