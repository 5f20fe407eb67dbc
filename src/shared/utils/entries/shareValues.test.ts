/*
 * Checks that sharing keeps the values equal while repeated ones become a single object.
 */
import { expect, test } from 'vitest';
import { makeValueSharing } from './shareValues';

test('equal values of entries share an object, also across several pages', () => {
  const makePage = (...names: string[]) => names.map((name) => ({ name, labels: [{ id: 1, uses: [] }], note: null, count: 2 }));
  const share = makeValueSharing();
  const entries = [...share(makePage('One', 'Two')), ...share(makePage('Three'))];
  expect(entries).toEqual(makePage('One', 'Two', 'Three'));
  // A set compares by identity, so size 1 means one array serves all three entries.
  expect(new Set(entries.map(({ labels }) => labels)).size).toBe(1);
  expect(new Set(entries).size).toBe(3);
});
