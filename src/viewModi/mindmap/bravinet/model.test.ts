/*
 * Checks the calculations and the document format without drawing anything. The document tests
 * share `record`, which is turned into JSON for each reading, so they cannot affect each other.
 * The geometry and layout tests are mostly tables whose rows hold the input and the expected
 * numbers.
 */
import { expect, test } from 'vitest';
import { findBranchLine, getLineWidth } from './drawing';
import { minimalTranslationInterval } from './geometry';
import { Document, Node } from './model';
import { findGrowth, randomAutoPosition } from './placement';
import { placeBubble } from './standalone/notification';
import { wrapCaption } from './staticCanvasRenderer';

/**
 * The wrong `parentId` shows that only the nesting counts, and `note` stands for a text field the
 * model doesn't know.
 */
const node = (id: string, children: object[] = []) => ({
  id,
  parentId: 'wrong',
  text: { caption: id, note: 'kept' },
  offset: { x: 10, y: 1 },
  children,
});
/**
 * The title and the height are left out on purpose, and a modification date of 0 counts as never
 * saved.
 */
const record = {
  id: 'map',
  mindmap: { root: node('root', [node('2', [node('1')])]) },
  dates: { created: 5, modified: 0 },
  dimensions: { x: 400 },
};

test('a document is read by its nesting, and written back with the unknown fields of its texts', () => {
  const document = Document.fromJSON(JSON.stringify(record));
  expect([document.isNew(), document.getHeight()]).toEqual([true, 0]);
  // The ids look like numbers in descending order, so this would fail if the table sorted them
  // instead of keeping parents first.
  expect([...document.mindmap.nodes.nodes.keys()]).toEqual(['root', '2', '1']);
  // Three nested offsets of 10, 1 add up to 30, 3.
  expect(document.mindmap.nodes.get('1')?.getPosition()).toEqual({ x: 30, y: 3 });

  const written = JSON.parse(document.prepareSave().serialize());
  expect(written).toMatchObject({ title: 'root', dates: { created: 5, modified: expect.any(Number) } });
  expect(written.mindmap.root.children[0]).toMatchObject({ parentId: 'root', text: { note: 'kept', font: { size: 15 } } });
  // `clone` copies only the caption and the known font properties.
  expect(document.mindmap.root.clone().text).not.toHaveProperty('note');
});

// Each row overwrites one field of `record`. Those set to undefined vanish in the JSON.
test.each([
  { dates: undefined },
  { dimensions: null },
  { mindmap: {} },
  { mindmap: { root: node('root', [{ ...node('a'), offset: undefined }]) } },
  { mindmap: { root: { ...node('root'), children: undefined } } },
])('a document with %j is refused as a whole', (damage) => {
  expect(() => Document.fromJSON(JSON.stringify({ ...record, ...damage }))).toThrow('document has no');
});

test('a removed branch is deleted from the node table and keeps its children', () => {
  const { mindmap } = Document.fromJSON(JSON.stringify(record));
  const branch = mindmap.nodes.get('2') ?? new Node();
  mindmap.removeNode(branch);
  // Only the root is left in the table, while the detached branch still has its two nodes.
  expect([mindmap.nodes.size(), branch.getBranch().length, branch.parent]).toEqual([1, 2, null]);
});

// At depth 1 the line is 10 thick and the parent's underline 12, so the ends lie 5 and 6 from the
// edges. In the first row the height is 44 + 66 = 110, and the line starts at 110 - 5 = 105.
test.each([
  ['right, below', 300, 100, { left: -100, top: -66, width: 101, height: 110 }, { x: 101, y: 105 }, { x: 0, y: 6 }],
  ['left, above', -300, -100, { left: 200, top: 34, width: 101, height: 112 }, { x: 0, y: 5 }, { x: 101, y: 106 }],
  ['right, overlapping', 50, 100, { left: 0, width: 150 }, { x: 5, y: 105 }, { x: 145, y: 6 }],
  ['above, edge to edge', 200, -100, { left: 0, width: 10 }, { x: 5, y: -5 }, { x: 5, y: 106 }],
])('a branch line joins the underlines of a child that is %s', (_name, x, y, rectangle, start, end) => {
  const box = (depth: number) => ({ width: 200, innerHeight: 34, outerHeight: 34 + getLineWidth(1, depth) });
  expect(findBranchLine(1, { x, y }, box(1), box(0), 1)).toMatchObject({ ...rectangle, points: [start, {}, {}, end] });
});

// With a margin of 20, the window from 0 to 100 has room from 20 to 80. The first interval starts
// 20 too low, the second ends 15 too high, and the third sticks out on both sides, so the window
// stays.
test.each([
  [0, 10, -20],
  [90, 95, 15],
  [-50, 150, 0],
])('the window moves to the interval from %i to %i by %i', (start, end, expected) => {
  expect(minimalTranslationInterval(20, start, end, 0, 100)).toBe(expected);
});

// The root is in the middle, so the area reaches 2000 to each side and 1000 up and down. The first
// leaf sticks out by 100 and the second by 20; both growths keep the ratio of 2 to 1. The third
// just touches the edges.
test.each([
  [-2100, 0, { x: 400, y: 200 }],
  [0, 1000, { x: 160, y: 80 }],
  [1900, -1000, { x: 0, y: 0 }],
])('the drawing area grows in proportion for a leaf at %i, %i', (x, y, expected) => {
  expect(findGrowth({ x: 4000, y: 2000 }, [{ x, y, width: 100, height: 20 }])).toEqual(expected);
});

test('a caption wraps between words only', () => {
  // At 15 per character, "one two" measures 105 and the last word 285, yet that word stays whole.
  expect(wrapCaption('one two three unbreakablylongword', (text) => 15 * text.length)).toEqual(['one two', 'three', 'unbreakablylongword']);
});

// The first word names the side, the second the alignment. For `bottomMiddle`, left is 100 + (200
// - 120) / 2 = 140 and top is 50 + 40 + 10 = 100.
test.each([
  ['bottomMiddle', 140, 100],
  ['topRight', 180, 10],
  ['leftBottom', -30, 60],
  ['rightTop', 310, 50],
] as const)('a bubble is placed at %s of its anchor', (position, left, top) => {
  expect(placeBubble({ left: 100, top: 50, width: 200, height: 40 }, { width: 120, height: 30 }, position, 10)).toEqual({ left, top });
});

test('new branches never cover each other', () => {
  const root = new Node();
  for (let count = 0; count < 40; count++) {
    const branch = new Node();
    // The position depends on the siblings present so far, so each branch is added before the next
    // is placed.
    branch.offset = randomAutoPosition(root.getChildren());
    root.addChild(branch);
  }
  for (const isRight of [true, false]) {
    const heights = root
      .getChildren()
      .filter(({ offset }) => offset.x > 0 === isRight)
      .map(({ offset }) => offset.y)
      .sort((one, other) => one - other);
    // `slice(1)` shifts the index by one, so `heights[index]` is the neighbour before `y`.
    for (const [index, y] of heights.slice(1).entries()) expect(y - heights[index]).toBeGreaterThan(98);
  }
});
