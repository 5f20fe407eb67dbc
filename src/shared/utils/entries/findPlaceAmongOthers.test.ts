/*
 * Checks the index found for new, unchanged and moved entries in a sorted array with gaps.
 */
import { expect, test } from 'vitest';
import { findPlaceAmongOthers } from './findPlaceAmongOthers';

const entry = (uuid: string, sortOrder: number) => ({ uuid, sortOrder });

const loaded = [entry('first', 1), entry('second', 2), entry('third', 3)];
// an entry after a page that is not loaded
loaded[5] = entry('last', 9);

// Indexes 3 and 4 are empty but count. In the last case, leaving out the old first entry shifts
// the last one from 5 to 4.
test.each([
  ['a new entry goes before the first that follows it', entry('new', 1.5), 1],
  ['gaps count as positions', entry('new', 8), 5],
  ['an entry that precedes none goes last', entry('new', 10), 6],
  ['a changed entry stays in its place', entry('second', 2), 1],
  ['a moved entry does not count its old place', entry('first', 4), 4],
])('the place of an entry: %s', (_name, inserted, position) => {
  expect(findPlaceAmongOthers(loaded, inserted, (other) => other.sortOrder > inserted.sortOrder)).toBe(position);
});
