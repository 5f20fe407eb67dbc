/*
 * Reads the plain text of editable elements and finds the caret in it. Both use `plainTextOf`, so
 * a position in a content editable element counts the same line breaks as its untrimmed text.
 * Elements with a numeric `selectionStart` answer for themselves, and the others are measured
 * through the selection of the document.
 */
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { Utils } from '../contracts';

const nodeOf = (element: any): any => (jQuery(element) as JQuery<any>)[0];

/** Texts in their order; a line break for each `BR`, and before a block that does not begin a line. */
export function plainTextOf(root: Node): string {
  // `a<div>b</div>` gives "a\nb", and so does `a<br><div>b</div>`, since the text already ends
  // with a line break when the block begins.
  let text = '';
  const read = (node: Node) => {
    if (node.nodeType === Node.TEXT_NODE) text += node.nodeValue;
    else if (node.nodeName === 'BR') text += '\n';
    else if (['DIV', 'P'].includes(node.nodeName) && text && !text.endsWith('\n')) text += '\n';
    for (const child of node.childNodes) read(child);
  };
  for (const child of root.childNodes) read(child);
  return text;
}

/** Types of inputs that tell where their caret is. */
const typesWithCaret = ['text', 'search', 'password', 'tel', 'url'];

const members: Pick<
  Utils,
  | 'canGetCaretPositionOfElement'
  | 'getCaretPositionInElement'
  | 'getCaretPositionInContentEditableElement'
  | 'getPlainTextValueOfContentEditableElement'
> = {
  canGetCaretPositionOfElement(element) {
    const node = nodeOf(element);
    return node.nodeName !== 'INPUT' || typesWithCaret.includes(node.getAttribute('type'));
  },

  getPlainTextValueOfContentEditableElement({ element, trim }) {
    const text = plainTextOf(nodeOf(element));
    return trim === true ? text.trim() : text;
  },

  getCaretPositionInContentEditableElement(element) {
    const selection = document.getSelection();
    // Without a selection the position is 0, as at the start of the text.
    if (!selection?.rangeCount) return 0;
    const { endContainer, endOffset } = selection.getRangeAt(0);
    const before = document.createRange();
    before.selectNodeContents(nodeOf(element));
    // Only the end moves, so the range reaches from the start of the element to the caret. If text
    // is selected, the end of the selection counts.
    before.setEnd(endContainer, endOffset);
    return plainTextOf(before.cloneContents()).length;
  },

  getCaretPositionInElement(element) {
    const node = nodeOf(element);
    if (!members.canGetCaretPositionOfElement(node)) {
      console.warn(`Getting the caret position is not supported for inputs of type ${node.getAttribute('type')}.`);
    }
    // An unsupported input only causes the warning above. Its `selectionStart` is null, so it is
    // then measured like a content editable element.
    return typeof node.selectionStart === 'number' ? node.selectionStart : members.getCaretPositionInContentEditableElement(node);
  },
};

export default inject([], () => members);
