import type { Utils } from '../../../binding/contracts';
import { runEditCommand } from '../../../binding/keys/typeAhead';

export type EditedText = ReturnType<typeof makeEditedText>;

/** Reads and changes the text of an editable element. Positions count the characters of its untrimmed plain text. */
export function makeEditedText(utils: Utils, input: HTMLElement) {
  /** Removes the extra line break with which the browser keeps an empty last line open. */
  const getText = () => utils.getPlainTextValueOfContentEditableElement({ element: input }).replace(/\n$/, '');

  function getRange() {
    const selection = document.getSelection();
    return selection?.rangeCount && input.contains(selection.anchorNode) ? selection.getRangeAt(0) : undefined;
  }

  function getSelection() {
    const [range, { length }] = [getRange(), getText()];
    if (!range) return { start: length, end: length };
    function measure(node: Node, offset: number) {
      const before = document.createRange();
      before.selectNodeContents(input);
      before.setEnd(node, offset);
      return Math.min(utils.getPlainTextValueOfContentEditableElement({ element: before.cloneContents() }).length, length);
    }
    return { start: measure(range.startContainer, range.startOffset), end: measure(range.endContainer, range.endOffset) };
  }

  function select(fromIndex: number, toIndex = fromIndex) {
    const { length } = getText();
    input.focus({ preventScroll: true });
    utils.setTextSelection({ element: input, fromIndex: Math.min(fromIndex, length), toIndex: Math.min(toIndex, length) });
  }

  /** Replaces a part of the text, and puts the caret after the new text. */
  function replace(fromIndex: number, toIndex: number, text: string) {
    const { start, end } = getSelection();
    if (!getRange() || document.activeElement !== input || start !== fromIndex || end !== toIndex) select(fromIndex, toIndex);
    if (text) runEditCommand('insertText', text);
    else if (fromIndex < toIndex) runEditCommand('delete');
  }

  /** Returns the caret's position in the lines as they are wrapped on the screen. */
  function getLinePosition() {
    const [text, { end }] = [getText(), getSelection()];
    const caretRange = getRange()?.cloneRange();
    caretRange?.collapse(false);
    // A caret on an empty line has no rectangle. The line breaks are enough in that case.
    const caret = [...(caretRange?.getClientRects() ?? [])].at(-1);
    const { top, bottom } = input.getBoundingClientRect();
    return {
      isOnFirstLine: !text.slice(0, end).includes('\n') && (!caret || caret.top - top < caret.height / 2),
      isOnLastLine: !text.slice(end).includes('\n') && (!caret || bottom - caret.bottom < caret.height / 2),
    };
  }

  return {
    input,
    getText,
    getSelection,
    getLinePosition,
    select,
    replace,
    insert(text: string) {
      const { start, end } = getSelection();
      replace(start, end, text);
    },
  };
}
