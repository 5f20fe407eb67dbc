/*
 * Checks the rules of the map on tiny trees: placement, colours, culling, drop targets, arrow keys
 * and the measures of the exported image. Names such as "aca" encode the hierarchy, and number
 * pairs become offsets, so that a whole map fits on a line or two. An offset counts from the
 * parent, or from the root for a top-level node, and the sign of its x tells the side. Cases that
 * need another layout spread the shared positions into a new object instead of changing them.
 */
import { describe, expect, it } from 'vitest';
import { breakLines, getImageScale, getImageSize } from './exportImage';
import { colorOf, cull, findDropTarget, fitCanvas, getConnectionPath, moveBranch, type NodePositions, type Point, ROOT } from './geometry';
import { descendantsOf, type MapNode, type MapTree, toTree } from './mapTree';
import { findFamily, findNeighbour } from './neighbours';
import { arrangeChildren, estimateHeights, findPositionForEntry, placeNewNodes } from './placement';

/** Makes a tree in which "ab" is a child of "a". The ids follow the order of the names. */
function makeTree(names: string): MapTree {
  const uuids = names.split(' ');
  // Sorting puts a shorter prefix first, which gives the order from the top-level ancestor to the
  // parent: "aca" gets the ancestors "a" and "ac". Children are the names with exactly one more
  // letter.
  return toTree(
    uuids.map((uuid, index) => ({
      uuid,
      id: index + 1,
      ancestors: uuids.filter((other) => other !== uuid && uuid.startsWith(other)).sort(),
      children: uuids.filter((other) => other.slice(0, -1) === uuid).sort(),
    })),
  );
}
const at = (offsets: Record<string, [number, number]>): NodePositions =>
  Object.fromEntries(Object.entries(offsets).map(([uuid, [x, y]]) => [uuid, { x, y }]));
const heightOf = () => 34;

const tree = makeTree('a ab ac aca d e');
const nodes = [...tree.values()];
/**
 * The cast hides a missing node, so the name must occur in the tree above.
 */
const get = (uuid: string) => tree.get(uuid) as MapNode;
/**
 * Added up along its ancestors, aca lies at (1200, -200).
 */
const positions = at({ a: [400, -100], ab: [400, 100], ac: [400, -100], aca: [400, 0], d: [400, 200], e: [-400, 0] });

describe('placement', () => {
  it('fills the four quarters around the root first', () => {
    expect(arrangeChildren(undefined, { tree: makeTree('a b c d e'), positions: {}, heightOf })).toEqual(
      at({ a: [-400, -100], b: [400, 100], c: [400, -100], d: [-400, 100], e: [-400, -200] }),
    );
  });

  it("arranges children by id on their parent's side, and nothing outside the branch", () => {
    const context = { tree: makeTree('a az ay ax b'), positions: at({ a: [-10, 7], b: [-410, -93] }), heightOf };
    // The ids follow the names, so az, ay and ax get -100, 100 and -200 in that order, although
    // their UUIDs sort the other way round. They go to the left because x of a is -10.
    expect(arrangeChildren(context.tree.get('a'), context)).toEqual(
      at({ a: [-10, 7], az: [-400, -100], ay: [-400, 100], ax: [-400, -200] }),
    );
  });

  it.each([
    [149, { x: 400, y: 100 }],
    [150, { x: 400, y: -200 }],
  ])('keeps a new node more than 50 away from a sibling that is %i high', (height, ac) => {
    // Counted from y = -100, a height of 149 ends at 49 and leaves 51 up to the place at 100. With
    // 150 the gap is exactly 50, which is too little, so the node goes above, to -200.
    const context = { tree: makeTree('a ab ac'), positions: at({ a: [400, 0], ab: [400, -100] }) };
    expect(placeNewNodes({ ...context, heightOf: (uuid) => (uuid === 'ab' ? height : 34) })).toEqual({ ac });
  });

  it('puts a new node between high siblings, most of which were never drawn, rather than far away', () => {
    const siblings = at({ ab: [400, -100], ac: [400, 200], ad: [400, -400], ae: [400, 500], af: [400, -700], ag: [400, 800] });
    const context = { tree: makeTree('a ab ac ad ae af ag ah'), positions: { ...at({ a: [400, 0] }), ...siblings } };
    // Only ab is measured. It ends at -100 + 170 = 70, so the expected place at 100 leaves just
    // 30. This narrower gap is preferred to a place beyond the column, which reaches from -700 to
    // 800.
    const measured = new Map([['ab', 170]]);
    expect(placeNewNodes({ ...context, heightOf: estimateHeights(measured, context.positions, 34) })).toEqual(at({ ah: [400, 100] }));
  });

  it.each([
    ['keeps its shape', 400, 400],
    ['is mirrored', -400, -400],
  ])('finds room for a whole branch, which %s', (_name, nodeX, childX) => {
    const tree = makeTree('a ab b c');
    // As a child of b, the place (400, -100) would be at (800, 400) on the map and ab at (1200,
    // 500), exactly on c. In the second case x of ab is negative and has to change its sign on the
    // side of b.
    const positions = at({ a: [nodeX, -100], ab: [childX, 100], b: [400, 500], c: [1200, 500] });
    const branch = descendantsOf(tree, tree.get('a') as MapNode);
    // next to b, the first free place would put the child on c
    expect(findPositionForEntry('a', tree.get('b'), { tree, positions, heightOf }, branch)).toEqual({ x: 400, y: 100 });
  });
});

describe('geometry', () => {
  it.each([
    [{ x: 500, y: 100 }, false, 1, 'M0,3 C-100,3 -200,-97 -300,-97'],
    [{ x: -500, y: -100 }, false, 1, 'M200,3 C300,3 400,103 500,103'],
    [{ x: -500, y: -100 }, true, 0.5, 'M100,1.5 C150,1.5 200,48.5 250,48.5'],
  ])('draws the line of a node at %o', (offset, isTopLevel, zoom, path) => {
    // Zoom scales every number: at 0.5 the line runs from 200 × 0.5 = 100 to 500 × 0.5 = 250. The
    // line of a top-level node ends 6 units higher than that of a deeper one, at 48.5 / 0.5 = 97
    // instead of 103.
    expect(getConnectionPath({ offset, isTopLevel, zoom, heightDifference: 0 })).toBe(path);
  });

  it('lightens a branch from depth 2 on', () => {
    // At depth 2, each channel of aca gains 20: hexadecimal 10 becomes 24. The branch of d has no
    // colour and falls back to black.
    expect(['a', 'ac', 'aca', 'd'].map((uuid) => colorOf({ a: '#102030' }, get(uuid)))).toEqual([
      '#102030',
      '#102030',
      '#243444',
      '#000000',
    ]);
  });

  it('renders lines that may cross the viewport, and cards only near it', () => {
    const context = { positions: { ...positions, ...at({ d: [400, 5000] }) }, center: { x: 0, y: 0 }, zoom: 1, rootHeight: 34 };
    const cullAt = (x: number, y: number) => cull(nodes, { ...context, viewport: { x, y, width: 500, height: 500 } });
    // The line to d runs from the root down to y = 5000 and so passes the range from 2000 to 2500,
    // while the card is far below it.
    expect(cullAt(0, 2000)).toEqual({ lines: ['d'], cards: [] });
    expect(cullAt(0, 4800)).toEqual({ lines: ['d'], cards: ['d'] });
    expect(cullAt(3000, 0)).toEqual({ lines: [], cards: [] });
  });

  it('enlarges the canvas only if a node would be out of reach', () => {
    // Half of 2500 reaches only to 1250, short of the node at -1300. The width suffices and stays.
    expect(fitCanvas({ width: 5000, height: 2500 }, tree, { ...positions, ...at({ e: [-400, -1300] }) })).toEqual({
      width: 5000,
      height: 3000,
    });
  });

  it.each<[string, Point, string | undefined]>([
    ['the root, which it touches', { x: 200, y: 34 }, ROOT],
    ['another node', { x: 450, y: 220 }, 'd'],
    ['nothing on its own child', { x: 400, y: -100 }, undefined],
  ])('finds under a dragged node %s', (_name, offset, target) => {
    // With the offset (0, 0), ab lies exactly on a, at (400, -100). The third case would find it
    // if descendants were allowed as targets.
    expect(findDropTarget(get('a'), offset, nodes, { ...positions, ...at({ ab: [0, 0] }) }, heightOf)).toBe(target);
  });

  it('mirrors a branch only when its node changes sides', () => {
    const moveTo = (x: number) => moveBranch(positions, 'ac', descendantsOf(tree, get('ac')), { x, y: 5 });
    // An x of 0 still belongs to the right side, so aca is left out of the first result. At -1 its
    // x turns from 400 to -400.
    expect([moveTo(0), moveTo(-1)]).toEqual([at({ ac: [0, 5] }), at({ ac: [-1, 5], aca: [-400, 0] })]);
  });
});

it.each([
  ['', 'e a a d'],
  ['a', 'e ac - d'],
  ['ab', 'a - ac -'],
  ['ac', 'a aca - ab'],
  ['e', '- a - -'],
])('the arrow keys left, right, up and down lead from "%s" to %s', (pivot, expected) => {
  const directions = ['left', 'right', 'up', 'down'] as const;
  // A dash means that the key leads nowhere. Down from a leads to d, because e is on the other
  // side and does not count as a sibling there.
  expect(directions.map((direction) => findNeighbour(tree, positions, tree.get(pivot), direction)?.uuid ?? '-').join(' ')).toBe(expected);
});

it('a node that leaves is followed by the sibling below it, the ones above it, those on the other side and its parent', () => {
  const offsets = at({ a: [400, 300], ab: [400, 0], ac: [400, 100], b: [400, -100], c: [-400, 0], d: [400, 0], e: [400, 100] });
  const wide = makeTree('a ab ac b c d e');
  const familyOf = (uuid: string) => findFamily(wide, offsets, wide.get(uuid) as MapNode).map((member) => member.uuid);
  // Seen from d at y = 0, e is 100 and a is 300 below, b is above and c is on the left. A
  // top-level node has no parent to end with.
  expect(familyOf('d')).toEqual(['d', 'e', 'a', 'b', 'c']);
  expect(familyOf('ab')).toEqual(['ab', 'ac', 'a']);
});

describe('the exported image', () => {
  it('contains every node, and is scaled down only if it exceeds the size of a canvas', () => {
    expect(getImageSize(makeTree('a'), at({ a: [-2000, 0] }))).toEqual({ width: 4600, height: 1000 });
    // The area of 32,768 × 1000 is within the limit, so it is the long side alone that forces the
    // scale of 0.5.
    expect([4600, 32_768].map((width) => getImageScale({ width, height: 1000 }, 8192 ** 2))).toEqual([1, 0.5]);
    // Four times the allowed area halves both sides.
    expect(getImageScale({ width: 8192, height: 8192 }, 4096 ** 2)).toBe(0.5);
  });

  it('breaks titles between words only', () => {
    // The width is the number of characters here. "a bc de" has exactly 7 and is already broken,
    // whereas "exhibition" with 10 stays whole on a line of its own.
    expect(breakLines('a bc de exhibition\nf', 7, ({ length }) => length)).toEqual(['a bc', 'de', 'exhibition', 'f']);
  });
});
