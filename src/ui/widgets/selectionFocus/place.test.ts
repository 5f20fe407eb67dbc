import { expect, test } from 'vitest';
import { findPlace, findSuccessor, isSamePlace } from './place';

/** A view whose groups are separated by a title. */
function makeView(...groups: string[]) {
  const keys = groups.flatMap((group) => [undefined, ...group]);
  const locate = (key: string) => (keys.includes(key) ? { index: keys.indexOf(key), keyAt: (index: number) => keys[index] } : undefined);
  return { locate };
}

test('an item that has left its place is replaced by the next one of its group', () => {
  const cases: [case_: string, before: string[], after: string[], key: string, hasLeft: boolean, successor?: string][] = [
    ['removed', ['abcd'], ['acd'], 'b', true, 'c'],
    ['removed with the next one', ['abcd'], ['ad'], 'b', true, 'd'],
    ['removed at the end', ['abcd'], ['abc'], 'd', true, 'c'],
    ['removed as the only one of its group', ['a', 'b', 'c'], ['a', 'c'], 'b', true, 'c'],
    ['ticked off', ['abc', 'xyz'], ['ac', 'bxyz'], 'b', true, 'c'],
    ['ticked off as the last open one', ['ab', 'xyz'], ['a', 'bxyz'], 'b', true, 'a'],
    ['ticked off as the only open one', ['a', 'xyz'], ['axyz'], 'a', false],
    ['moved by one position', ['abcd'], ['acbd'], 'b', false],
    ['others added around it', ['abcd'], ['a1b2cd'], 'b', false],
  ];
  for (const [name, before, after, key, hasLeft, successor] of cases) {
    const place = findPlace(key, makeView(...before))!;
    const view = makeView(...after);
    const present = findPlace(key, view);
    expect([name, !present || !isSamePlace(place, present)]).toEqual([name, hasLeft]);
    if (hasLeft) expect([name, findSuccessor(place, view)]).toEqual([name, successor]);
  }
});
