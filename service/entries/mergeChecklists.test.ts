/*
 * Checks the three-way merge of checklists on items written as short strings: a row gives the
 * former version, those of both users and the expected result, which parse turns into checklists.
 * The rows cover ticks, corrections, moves, removals, duplicates and new items, alone and
 * combined. A second test covers whole checklists and the running time for long ones.
 */
import { expect, test } from 'vitest';
import { mergeChecklists } from './mergeChecklists';

/** Items are separated by commas, and a plus sign marks those that are ticked off. */
const parse = (items: string) => [
  {
    uuid: 'a',
    name: 'Steps',
    items: items.split(',').flatMap((text) => (text ? { text: text.replace('+', ''), checked: text.startsWith('+') } : [])),
    shouldCheckedItemsBeHidden: false,
  },
];

// In the first row, mine ticks b and theirs corrects it to B, so the merged item is +B. Where both
// correct one item differently, neither text is lost: mine stays in place and theirs is added at
// the end.
test.each<[name: string, former: string, mine: string, theirs: string, merged: string]>([
  ['ticked and corrected', 'a,b,c', 'a,+b,c', 'a,B,c', 'a,+B,c'],
  ['corrected and ticked', 'a,b,c', 'a,B,c', 'a,+b,c', 'a,+B,c'],
  ['ticked and moved, and corrected before a new item', 'a,b,Buy mlk', 'new,+Buy mlk,a,b', 'a,b,Buy milk,other', 'new,+Buy milk,a,b,other'],
  ['ticked, and corrected and moved', 'Buy mlk,a', '+Buy mlk,a', 'a,Buy milk', 'a,+Buy milk'],
  ['ticked, and two letters of the last item put in order', 'a,Mlik', 'a,+Mlik', 'a,Milk', 'a,+Milk'],
  ['ticked, and replaced at the end by another item', 'a,Buy milk', 'a,+Buy milk', 'a,Call Ben', 'a,+Buy milk,Call Ben'],
  ['corrected by both in different ways', 'a,b,c', 'a,mine,c', 'a,theirs,c', 'a,mine,c,theirs'],
  ['corrected by both in the same way', 'a,b', '+A,b', 'A,b', '+A,b'],
  ['ticked before a new item, and moved', 'a,b,c', '+a,b,c,mine', 'c,a,b,theirs', 'c,+a,b,theirs,mine'],
  ['moved by both', 'a,b,c', 'b,a,c', 'c,a,b', 'b,a,c'],
  ['removed and corrected', 'a,b', 'a', 'a,B', 'a,B'],
  ['corrected and removed', 'a,b', 'a,B', 'a', 'a,B'],
  ['ticked and removed', 'a,b', 'a,+b', 'a', 'a,+b'],
  ['removed and unchanged', 'a,b,c', 'a,c', 'a,b,c,d', 'a,c,d'],
  ['equal items', 'a,a,b,c', 'a,+a,b,c', 'a,a,B,c', 'a,+a,B,c'],
  ['one of two equal items removed, and another one added', 'a,a', 'a', 'a,a,a', 'a,a'],
  ['the same new item', 'a', 'a,b', 'a,b', 'a,b'],
  ['the first items', '', 'mine', 'theirs', 'mine,theirs'],
])('mergeChecklists keeps the changes of both: %s', (_name, former, mine, theirs, merged) => {
  expect(mergeChecklists(parse(former), parse(mine), parse(theirs))).toEqual(parse(merged));
});

test('mergeChecklists merges new, renamed and removed checklists, and handles long ones quickly', () => {
  const [list] = parse('a');
  const others = ['b', 'c', 'd'].map((uuid) => ({ ...list, uuid }));
  const renamed = { ...list, name: 'Tasks' };
  // Checklist b is gone from the result because theirs lacks it and mine left it unchanged.
  expect(mergeChecklists([list, others[0]], [renamed, others[0], others[1]], [list, others[2]])).toEqual([renamed, others[1], others[2]]);

  // Even lines share one text and odd lines have their number, so half of the 20,000 items are
  // duplicates. One side ticks everything and the other reverses the order.
  const texts = Array.from({ length: 20_000 }, (_, line) => `${line % 2 ? line : 'equal'}`);
  const start = performance.now();
  const long = texts.join();
  mergeChecklists(parse(long), parse(texts.map((text) => `+${text}`).join()), parse(texts.toReversed().join()));
  // takes about 0.1 s
  expect(performance.now() - start).toBeLessThan(5000);
});
