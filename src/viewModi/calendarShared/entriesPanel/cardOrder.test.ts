/*
 * Tests the card order through the search for an insert position, since that is where a wrong
 * comparison shows. The loaded list is sparse on purpose.
 */
import { expect, test } from 'vitest';
import type { ListEntry } from '../../../shared/records';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { findPlaceAmongOthers } from '../../../shared/utils/entries/findPlaceAmongOthers';
import { dateElement, makeEntry } from '../testing/fixtures';
import { goesBefore } from './cardOrder';

const entry = (id: number, date: string | null, created: string) =>
  makeEntry({ date }, { id, uuid: `entry-${id}`, created_at: `2026-01-${created}T00:00:00Z` });

const loaded: ListEntry[] = [entry(1, '2026-03-09', '05'), entry(2, '2026-03-05', '05')];
// an entry after a page that is not loaded
loaded[4] = entry(3, null, '05');

// The number is the expected index. In the last case, entry 1 now has an earlier date than entry 2
// and precedes no other card, which would mean 5; leaving out its old place at index 0 gives 4.
test.each([
  ['a later date goes first', entry(9, '2026-03-07', '01'), 1],
  ['among equal dates the newer entry goes first', entry(9, '2026-03-05', '06'), 1],
  ['gaps count as positions', entry(9, null, '06'), 4],
  ['an entry that precedes none goes last', entry(9, null, '01'), 5],
  ['a changed entry does not count its old place', entry(1, '2026-03-01', '05'), 4],
])('the place of a card: %s', (_name, inserted, position) => {
  const readDate = (listEntry: ListEntry) => getEntryValue(listEntry, dateElement, 'date');
  expect(findPlaceAmongOthers(loaded, inserted, (other) => goesBefore(inserted, other, readDate))).toBe(position);
});
