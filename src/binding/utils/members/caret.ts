/*
 * Reads and sets the caret and the selection in inputs and editable elements. Positions in
 * editable elements are indexes into a plain text in which a `br` or a new block counts as one
 * line break. `plainTextOf` makes that text for reading, while `piecesOf` also keeps the nodes, so
 * that an index can be turned back into a place in the document. Both must follow the same rules
 * for line breaks, or a position that was set would be read back as another one.
 */
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import type { CaretUtils } from '../../contracts';
import { membersOfUtils } from '../utilsService';

/** An element, an input, or a text node. */
type AnyNode = HTMLElement & HTMLInputElement;
/**
 * Accepts a plain node or a jQuery wrapper and returns its first node, or undefined if the wrapper
 * is empty.
 */
const nodeOf = (element: unknown) => jQuery<AnyNode>(element as AnyNode)[0];

/** Returns the plain text of an element, with a line break for each `BR` and before each block that does not start a line. */
function plainTextOf(root: Node): string {
  let text = '';
  const read = (node: Node) => {
    if (node.nodeType === Node.TEXT_NODE) text += node.nodeValue;
    else if (node.nodeName === 'BR') text += '\n';
    else if (['DIV', 'P'].includes(node.nodeName) && text && !text.endsWith('\n')) text += '\n';
    for (const child of node.childNodes) read(child);
  };
  // Starts with the children, so that the root itself never adds a line break.
  for (const child of root.childNodes) read(child);
  return text;
}

/** A part of the plain text: the characters of a text node, or the line break of an element. */
interface Piece {
  /**
   * For a line break, this is the `br` or the block that begins the new line. Pieces follow each
   * other without gaps: two `div` elements with `ab` and `cd` give `ab` at 0, the second `div` at
   * 2 with length 1, and `cd` at 3.
   */
  node: Node;
  start: number;
  length: number;
}

/** Returns the same plain text as `plainTextOf`, with the nodes that it comes from. */
function piecesOf(root: Node): Piece[] {
  const pieces: Piece[] = [];
  let length = 0;
  // True at first, so that a block at the very start adds no line break.
  let endsLine = true;
  const add = (node: Node, text: string) => {
    // Empty text nodes make no piece and leave `endsLine` as it was, because they do not change
    // the line.
    if (!text) return;
    pieces.push({ node, start: length, length: text.length });
    length += text.length;
    endsLine = text.endsWith('\n');
  };
  const read = (node: Node) => {
    if (node.nodeType === Node.TEXT_NODE) add(node, node.nodeValue ?? '');
    else if (node.nodeName === 'BR' || (['DIV', 'P'].includes(node.nodeName) && !endsLine)) add(node, '\n');
    for (const child of node.childNodes) read(child);
  };
  for (const child of root.childNodes) read(child);
  return pieces;
}

type Place = [node: Node, offset: number];
const indexOf = (node: Node) => [...node.parentNode!.childNodes].indexOf(node as ChildNode);

/** Returns the position before the character with this index. */
function placeBefore(pieces: Piece[], index: number): Place | undefined {
  // The start belongs to the piece and the end does not, so an index between two pieces finds the
  // later one. An index equal to the length of the text finds none.
  const piece = pieces.find(({ start, length }) => index >= start && index < start + length);
  if (!piece) return undefined;
  if (piece.node.nodeType === Node.TEXT_NODE) return [piece.node, index - piece.start];
  // the end of the line before the block
  const last = piece.node.previousSibling?.nodeName === 'DIV' ? piece.node.previousSibling.lastChild : undefined;
  return last?.nodeType === Node.TEXT_NODE ? [last, (last as Text).length] : [piece.node.parentNode!, indexOf(piece.node)];
}

/** Returns the position after the given number of characters. */
function placeAfter(pieces: Piece[], count: number): Place | undefined {
  // The opposite of `placeBefore`: the end belongs to the piece and the start does not, so a count
  // between two pieces stays in the earlier one. A count of 0 finds none.
  const piece = pieces.find(({ start, length }) => count > start && count <= start + length);
  if (!piece) return undefined;
  if (piece.node.nodeType === Node.TEXT_NODE) return [piece.node, count - piece.start];
  // After a `br` is the next position in its parent. After a block's line break is the start of
  // that block.
  return piece.node.nodeName === 'BR' ? [piece.node.parentNode!, indexOf(piece.node) + 1] : [piece.node, 0];
}

function select(range: Range) {
  const selection = document.getSelection();
  // With an old range still present, a browser may ignore the new one or keep both.
  selection?.removeAllRanges();
  selection?.addRange(range);
}

function selectContents(element: unknown, collapse?: 'start' | 'end') {
  const range = document.createRange();
  range.selectNodeContents(nodeOf(element));
  if (collapse) range.collapse(collapse === 'start');
  select(range);
}

function placeCaretInInput(element: unknown, index: number): boolean {
  const input = nodeOf(element);
  input.focus();
  // number and date inputs do not report their caret position
  if (typeof input.selectionStart !== 'number') return false;
  // This would throw for the input types that the check above has sent back.
  input.setSelectionRange(index, index);
  return true;
}

/** The input types that report the position of the text cursor. */
const typesWithCaret = ['text', 'search', 'password', 'tel', 'url'];

/**
 * Members call each other through this object and not through `this`, so they also work when they
 * are taken off it.
 */
const members: CaretUtils = {
  placeCaretAtStartOfContentEditableElement(element) {
    nodeOf(element).focus();
    selectContents(element, 'start');
  },
  placeCaretAtEndOfContentEditableElement(element) {
    nodeOf(element).focus();
    selectContents(element, 'end');
  },
  selectTextOfContentEditableElement: (element) => selectContents(element),
  placeCaretAtStartOfInputElement: (element) => placeCaretInInput(element, 0),
  placeCaretAtEndOfInputElement: (element) => placeCaretInInput(element, nodeOf(element).value.length),

  canGetCaretPositionOfElement(element) {
    const node = nodeOf(element);
    return node.nodeName !== 'INPUT' || typesWithCaret.includes(node.getAttribute('type') ?? '');
  },

  getPlainTextValueOfContentEditableElement({ element, trim }) {
    const text = plainTextOf(nodeOf(element));
    return trim === true ? text.trim() : text;
  },

  getCaretPositionInContentEditableElement(element) {
    const selection = document.getSelection();
    if (!selection?.rangeCount) return 0;
    // For a selection, its end counts as the caret.
    const { endContainer, endOffset } = selection.getRangeAt(0);
    const before = document.createRange();
    before.selectNodeContents(nodeOf(element));
    before.setEnd(endContainer, endOffset);
    // The copy from the start of the element up to the caret has the blocks that the caret is in,
    // so their line breaks count. At the start of a second `div` after `ab`, the copy reads as
    // `ab` and a break, which gives 3.
    return plainTextOf(before.cloneContents()).length;
  },

  getCaretPositionInElement(element) {
    const node = nodeOf(element);
    // An unsupported type only causes a warning, and the method still returns a number.
    if (!members.canGetCaretPositionOfElement(node)) {
      console.warn(`Getting the caret position is not supported for inputs of type ${node.getAttribute('type')}.`);
    }
    return typeof node.selectionStart === 'number' ? node.selectionStart : members.getCaretPositionInContentEditableElement(node);
  },

  getCaretPositionInRawTextForElement({ element, rawText }) {
    const caret = members.getCaretPositionInElement(element);
    const shown = plainTextOf(nodeOf(element));
    // Walks through the source and adds one for each character that is not the next shown one,
    // until the characters before the caret are found. With the source `a **b**`, shown as `a b`,
    // caret 3 passes two asterisks and becomes 5.
    let position = caret;
    let shownIndex = 0;
    for (const character of rawText.split('')) {
      if (shownIndex === caret || shownIndex >= shown.length) break;
      if (character === shown[shownIndex]) shownIndex += 1;
      else position += 1;
    }
    return position;
  },

  getCaretPositionOnScreen() {
    const selection = document.getSelection();
    if (!selection?.rangeCount) return { left: 0, top: 0 };
    const { startContainer, startOffset } = selection.getRangeAt(0);
    // Characters of a text node, or children of an element, which has no `length` of its own.
    const length = (startContainer as Text).length ?? startContainer.childNodes.length;
    if (length > 0) {
      // the character before the text cursor, or the one after it at the start of the text
      const from = Math.max(startOffset - 1, 0);
      // One character is measured, because an empty range may have no box. At offset 2 this is the
      // second character and its right edge; at offset 0 it is the first one and its left edge.
      const range = document.createRange();
      range.setStart(startContainer, from);
      range.setEnd(startContainer, from + 1);
      const { left, right, top } = range.getBoundingClientRect();
      return { left: startOffset > 0 ? right : left, top };
    }
    const element = startContainer instanceof Element ? startContainer : startContainer.parentElement!;
    const { lineHeight, fontSize } = getComputedStyle(element);
    const { left, top } = element.getBoundingClientRect();
    // A line height of `normal` gives NaN, which counts as 0 below.
    const free = Number.parseInt(lineHeight, 10) - Number.parseInt(fontSize, 10);
    return { left, top: top + (free || 0) / 2 };
  },

  setTextSelection({ element, fromIndex, toIndex }) {
    const root = nodeOf(element);
    const pieces = piecesOf(root);
    const range = document.createRange();
    // The fallback if neither index finds a place, as in an empty element.
    range.setStart(root, 0);
    const end = placeAfter(pieces, toIndex);
    // At the end of the text there is no character to stand before, so the place after the last
    // one is used.
    const start = placeBefore(pieces, fromIndex) ?? end;
    if (start) range.setStart(...start);
    // Leaves just a caret at the start. The end is set only if the indexes differ: 1 and 4 in
    // `ab`, break, `cd` select from offset 1 of `ab` to offset 1 of `cd`.
    range.collapse(true);
    if (end && fromIndex !== toIndex) range.setEnd(...end);
    select(range);
  },
  setCaretPositionInContentEditableElement: (element, position) =>
    members.setTextSelection({ element, fromIndex: position, toIndex: position }),
  getTextSelection: () => document.getSelection()?.toString() ?? '',
  clearTextSelection: () => document.getSelection()?.removeAllRanges(),

  // this is the only way that supports the browser's undo
  insertTextAtCaretPosition: (text) => void document.execCommand('insertText', false, text),
  insertElementAtCaretPosition(element) {
    const selection = document.getSelection();
    if (!selection?.rangeCount) return;
    const range = selection.getRangeAt(0);
    // Selected content is replaced. An element that is already in the document is moved, not
    // copied.
    range.deleteContents();
    range.insertNode(nodeOf(element));
  },
  isTextNode: (node) => nodeOf(node)?.nodeType === Node.TEXT_NODE,
};

// Runs on import, so this module must be loaded before the list is read.
membersOfUtils.push(inject([], () => members));
