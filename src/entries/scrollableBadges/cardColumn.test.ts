/*
 * Checks how a column keeps its slots, its row count and the host's totals in step while entries
 * are added, removed, changed and loaded. `setUp` joins an in-memory host to plain counters, and
 * the tests send events to the column and compare the slots and counters afterwards. A row count
 * that differs from the filtered total reveals a spare or missing row. The table at the end covers
 * the depths allowed for a dropped subentry.
 */
import { describe, expect, test } from 'vitest';
import type { ListEntry } from '../../shared/records';
import { findDepthRange, type Neighbour } from '../../shared/utils/entries/subentryDepths';
import { makeCardColumn, type Slots } from './cardColumn';

const entry = (sortOrder: number, more: Partial<ListEntry> = {}) =>
  ({ uuid: `e${sortOrder}`, listId: 1, sortOrder, created_at: '2020-01-01T00:00:00Z', ...more }) as ListEntry;

/**
 * Creates a column over the stored entries, of which the first `loaded` are loaded. The titles "hidden" and "foreign" fail the two
 * checks.
 */
function setUp(sortOrders: number[], { loaded = sortOrders.length, isArchive = false } = {}) {
  const stored = sortOrders.map((sortOrder) => entry(sortOrder));
  const slots: Slots = stored.slice(0, loaded);
  const totals = { rows: stored.length, filtered: stored.length, valid: stored.length };
  const column = makeCardColumn(
    {
      isArchive,
      listId: 1,
      getSlots: () => slots,
      getFilteredTotal: () => totals.filtered,
      // The slice is taken at the moment of the call, so a load that is already running does not
      // see what is spliced into `stored` later.
      loadListEntries: async ({ skip, limit }) => stored.slice(skip, skip + limit),
      isListEntryValid: ({ displayString }) => displayString !== 'foreign',
      matchesFilter: ({ displayString }) => displayString !== 'hidden',
      // Counts the loaded entries with a lower order. With just e1 loaded, entry 3 gets index 1,
      // which lies in the gap.
      findIndex: ({ sortOrder }) => slots.filter((other) => other && other.sortOrder < sortOrder).length,
      onTotalChanged(amount, matchesFilter) {
        totals.valid += amount;
        if (matchesFilter) totals.filtered += amount;
      },
    },
    {
      add: () => void totals.rows++,
      remove: () => void totals.rows--,
      redraw: () => void Object.assign(totals, { rows: totals.filtered }),
      update() {},
      forgetRanges() {},
    },
  );
  return { column, stored, totals, shown: () => Array.from(slots, (slot) => slot?.uuid ?? '_').join(' ') };
}

describe('makeCardColumn', () => {
  test('counts an added and a removed entry once, and entries outside the filter only as valid', () => {
    const { column, totals, shown } = setUp([1, 3]);
    const added = [
      entry(2),
      entry(4, { displayString: 'hidden' }),
      entry(5, { displayString: 'foreign' }),
      entry(6, { deprecated_at: 'x' }),
    ];
    column.onAdded(added);
    // The repeated call finds e2 loaded and e4 already marked as added, so no total changes.
    // `valid` stays at 2 + e2 + e4 = 4.
    column.onAdded(added);
    expect([shown(), totals]).toEqual(['e1 e2 e3', { rows: 3, filtered: 3, valid: 4 }]);
    column.onRemoved(added.slice(0, 3));
    column.onRemoved(added.slice(0, 3));
    expect([shown(), totals]).toEqual(['e1 e3', { rows: 2, filtered: 2, valid: 2 }]);
  });

  test('moves a changed entry, keeps one that leaves the filter and drops one that is no longer valid', () => {
    const { column, totals, shown } = setUp([1, 2, 3]);
    // e1 moves behind e3 because two loaded entries have a lower order than 9. The hidden e2 is
    // left alone, and e3 loses its row, which lowers both totals to 2.
    column.onChanged([entry(9, { uuid: 'e1' }), entry(2, { displayString: 'hidden' }), entry(3, { displayString: 'foreign' })]);
    column.onChanged([entry(7, { displayString: 'foreign' })]);
    expect([shown(), totals]).toEqual(['e2 e1', { rows: 2, filtered: 2, valid: 2 }]);
  });

  test('leaves entries that are added in a gap to the range load, even while it is running', async () => {
    const { column, stored, totals, shown } = setUp([1, 2, 4], { loaded: 1 });
    const loading = column.loadRange({ start: 0, end: 25 });
    // The running load has already taken e1, e2 and e4. Adding e3 outdates it, so it starts again
    // with a total of 4.
    stored.splice(2, 0, entry(3));
    column.onAdded([entry(3)]);
    expect(shown()).toBe('e1 _');
    await loading;
    expect([shown(), totals.rows]).toEqual(['e1 e2 e3 e4', 4]);
  });

  test('has no spare row after an unloaded entry was removed or edited', async () => {
    const { column, stored, totals, shown } = setUp([1, 2, 3, 4], { loaded: 1 });
    column.onRemoved(stored.splice(2, 1));
    expect(totals.rows).toBe(3);
    // e4 is not loaded, so it is counted as new and the total rises from 3 to 4. The load then
    // returns three entries, and the spare row is removed.
    column.onChanged([entry(4)]);
    await column.loadRange({ start: 0, end: 25 });
    expect([shown(), totals]).toEqual(['e1 e2 e4', { rows: 3, filtered: 3, valid: 3 }]);
  });

  test('in the archive, adds removed entries and ignores new ones and those of other lists', () => {
    const { column, totals, shown } = setUp([1, 3, 5], { loaded: 2, isArchive: true });
    column.onRemoved([entry(2, { deprecated_at: 'x' })]);
    // e1 is old enough to count as restored and leaves the archive: 3 + 1 - 1 = 3.
    column.onAdded([entry(1), entry(8, { created_at: new Date().toISOString() }), entry(9, { listId: 2 })]);
    expect([shown(), totals.filtered]).toEqual(['e2 e3', 3]);
  });
});

/**
 * Pads each digit to six places: `row('1.1')` has the path 000001.000001 and depth 1.
 */
const row = (path: string, hidesChildren = false): Neighbour => ({
  path: path.replace(/\d/g, '00000$&'),
  depth: path.split('.').length - 1,
  hidesChildren,
});

// In these cases the minimum is the depth of the next row, or 0 without one. The maximum is one
// more than the depth of the previous row, or 0 if that row is missing or is collapsed at depth 0.
test.each([
  ['at the top', 2, undefined, row('1'), 0, 0],
  ['at the end', 0, row('1.1'), undefined, 0, 2],
  ['below a collapsed entry', 0, row('1', true), row('2'), 0, 0],
  ['between siblings', 0, row('1.1'), row('1.2'), 1, 2],
  ['before a first child', 0, row('1'), row('1.1'), 1, 1],
  ['between its parent and its sibling', 2, row('1.1'), row('1.1.2'), 2, 2],
  ['at the end of a branch', 0, row('1.1.1'), row('2'), 0, 3],
])('a subentry dropped %s', (_place, draggedDepth, previous, next, min, max) => {
  expect(findDepthRange(draggedDepth, previous, next)).toEqual({ min, max });
});
