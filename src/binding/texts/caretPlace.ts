import { orderBy } from 'lodash-es';

/**
 * A place in a text that can be found again in another form of it, such as the source of a formatted text. It is after the start of a word,
 * which is known by the words before it.
 */
export interface CaretPlace {
  /** The last words up to the place. */
  words: string[];
  /** How many of the same words are before the last one. */
  earlier: number;
  /** The position in the last word. Negative if the place is before the first word of the text. */
  offset: number;
  /** What is between the end of the last word and the place. */
  passed: string;
}

/** Number of words that tell a place from others. */
const longestContext = 8;

/** Maximum distance in pixels between the letters of a line and the edge of that line. */
const spaceAroundLine = 3;

const findWords = (text: string) => [...text.matchAll(/[\p{L}\p{N}]+/gu)];

/** Undefined if the text has no words. */
export function readPlace(text: string, position: number): CaretPlace | undefined {
  const found = findWords(text).filter(({ index }, at) => at === 0 || index <= position);
  const last = found.at(-1);
  if (!last) return undefined;
  const [word] = last;
  const offset = Math.min(position - last.index, word.length);
  return {
    words: found.slice(-longestContext).map(([each]) => each),
    earlier: found.filter(([other]) => other === word).length - 1,
    offset,
    passed: text.slice(last.index + offset, position),
  };
}

/** Returns the position of the place, or the end of the text. */
export function findPlace(text: string, place: CaretPlace | undefined): number {
  if (!place) return text.length;
  const { words, earlier, offset, passed } = place;
  const found = findWords(text);
  const countSameWords = (at: number) => {
    let count = 0;
    while (count < words.length && found[at - count]?.[0] === words.at(-1 - count)) count++;
    return count;
  };
  const candidates = found
    .map((word, at) => ({ position: word.index, same: countSameWords(at) }))
    .filter(({ same }) => same > 0)
    .map((candidate, index) => ({ ...candidate, distance: Math.abs(index - earlier) }));
  const [best] = orderBy(candidates, ['same', 'distance'], ['desc', 'asc']);
  if (!best) return text.length;
  let position = Math.max(0, best.position + offset);
  for (const character of passed) {
    const next = text.indexOf(character, position);
    // between them there may be formatting, such as "**"
    if (next < 0 || /[\p{L}\p{N}\n]/u.test(text.slice(position, next))) break;
    position = next + 1;
  }
  return position;
}

function readNodes(root: Element) {
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const nodes: Text[] = [];
  while (texts.nextNode()) nodes.push(texts.currentNode as Text);
  return { nodes, text: nodes.map(({ data }) => data).join('\n') };
}

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;

function findCaret({ clientX, clientY }: Point): [node: Node | undefined, offset: number] {
  // older versions of Safari only have the second function
  const caret = document.caretPositionFromPoint?.(clientX, clientY);
  const range = caret ? undefined : document.caretRangeFromPoint?.(clientX, clientY);
  return caret ? [caret.offsetNode, caret.offset] : [range?.startContainer, range?.startOffset ?? 0];
}

/** Returns whether the user has clicked a line of text, and not the blank beside or below it, from where the caret goes to that line too. */
export function isOnText(point: Point): boolean {
  const [node, offset] = findCaret(point);
  if (!(node instanceof Text)) return false;
  const letters = document.createRange();
  letters.setStart(node, Math.max(0, offset - 1));
  letters.setEnd(node, Math.min(node.length, offset + 1));
  return [...letters.getClientRects()].some(
    ({ left, right, top, bottom }) =>
      left <= point.clientX && point.clientX < right && top - spaceAroundLine <= point.clientY && point.clientY < bottom + spaceAroundLine,
  );
}

/** Returns the place in the text of an element that the user has clicked. */
export function clickedPlace(root: Element, point: Point): CaretPlace | undefined {
  const [node, offset] = findCaret(point);
  const { nodes, text } = readNodes(root);
  const index = nodes.indexOf(node as Text);
  return index < 0
    ? undefined
    : readPlace(
        text,
        nodes.slice(0, index).reduce((sum, { length }) => sum + length + 1, offset),
      );
}

/** Returns the place in an editable element, or the end of it. */
export function rangeAt(root: Element, place: CaretPlace): Range {
  const { nodes, text } = readNodes(root);
  const range = document.createRange();
  range.selectNodeContents(root);
  range.collapse(false);
  let left = findPlace(text, place);
  for (const node of nodes) {
    if (left <= node.length) {
      range.setStart(node, left);
      range.collapse(true);
      break;
    }
    left -= node.length + 1;
  }
  return range;
}
