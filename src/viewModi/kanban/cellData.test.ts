/*
 * Checks that a column's entries and counts stay right through changes, recounts, page loads and
 * drags. Each test builds a two-column board, acts on it and compares what `read` prints: the
 * count, then the ids, with an underscore for a gap. Tests can swap `store.entries` between two
 * requests.
 */
import { range } from 'lodash-es';
import { expect, test, vi } from 'vitest';
import type { BoardTotals, ListEntry } from '../../shared/records';
import { makeCellData } from './cellData';

const keyX = 'stage_categories';
const card = (id: number, stage: number, sortOrder = id, more = {}) =>
  ({ id, uuid: `${id}`, sortOrder, [keyX]: [stage], ...more }) as unknown as ListEntry;

function countData(entries: ListEntry[]): BoardTotals['kanbanCountData'] {
  const totalPerColumn = [1, 2].map((stage) => {
    const total = entries.filter((entry) => (entry[keyX] as number[])[0] === stage).length;
    return { total, filteredTotal: total, [keyX]: [stage] };
  });
  return { total: entries.length, filteredTotal: entries.length, totalPerColumn, totalPerCell: [], totalPerSection: [] };
}

/** Makes a board with all entries in the first of two columns. */
function makeBoard(entries: ListEntry[], loadedCount = entries.length) {
  const store = { entries };
  const loadEntries = vi.fn(async (_cell: unknown, { skip, limit }: { skip: number; limit: number }) =>
    store.entries.slice(skip, skip + limit),
  );
  // The counts cover all entries, but only the first `loadedCount` are loaded.
  // `makeBoard(cards(6), 2)` thus gives a cell with a count of 6 and two entries.
  const data = makeCellData({
    keyX,
    loaded: {
      kanbanData: entries.slice(0, loadedCount),
      kanbanCountData: countData(entries),
      kanbanAggregationData: { aggregationsPerCell: [], aggregationsPerColumn: [], aggregationsPerSection: [] },
    },
    matchesFilter: ({ displayString }) => displayString !== 'hidden',
    compare: (one, other) => Number(one.sortOrder) - Number(other.sortOrder),
    loadEntries,
    onCountsChanged() {},
  });
  const cells = [1, 2].map((stage) => data.getCell({ valuesX: [stage] }));
  // `Array.from` also visits empty slots, which `map` on the array would skip. An empty column
  // reads `0:`.
  const read = () =>
    cells.map((cell) => `${cell.filteredTotal}: ${Array.from(cell.entries, (entry) => entry?.id ?? '_').join(' ')}`.trim());
  return { data, cell: cells[0], store, loadEntries, read };
}

const cards = (count: number) => range(1, count + 1).map((id) => card(id, 1));

// Card 9 is both added and changed but counts once. It lands before card 2 because a complete cell
// does not break ties by id.
test.each([
  ['moves to another column', { changed: [card(2, 2)] }, ['2: 1 3', '1: 2']],
  ['moves within its column', { changed: [card(1, 1, 2.5)] }, ['3: 2 1 3', '0:']],
  ['is archived', { changed: [card(2, 1, 2, { deprecated_at: '2026-01-01' })] }, ['2: 1 3', '0:']],
  ['no longer passes the filter', { changed: [card(2, 1, 2, { displayString: 'hidden' })] }, ['2: 1 3', '0:']],
  ['is removed', { removed: [card(3, 1)] }, ['2: 1 2', '0:']],
  ['arrives before those of equal value', { added: [card(9, 1, 2)], changed: [card(9, 1, 2)] }, ['4: 1 9 2 3', '0:']],
])('a fully loaded board counts an entry that %s', (_name, changes, expected) => {
  const { data, read } = makeBoard(cards(3));
  expect(data.applyChanges(changes).needsRecount).toBe(false);
  expect(read()).toEqual(expected);
});

test('an edited card keeps its place among cards with equal values', () => {
  const { data, read } = makeBoard([card(1, 1, 5), card(2, 1, 5), card(3, 1, 5)]);
  data.applyChanges({ changed: [card(3, 1, 5, { displayString: 'new title' })] });
  expect(read()[0]).toBe('3: 1 2 3');
});

test('changes of entries that are not loaded are never counted twice, and a recount corrects their previous column', () => {
  const { data, read } = makeBoard(cards(6), 2);
  data.applyChanges({ added: [card(7, 1)] });
  data.applyChanges({ changed: [card(7, 1), card(5, 1)] });
  expect(read()).toEqual(['7: 1 2', '0:']);

  // Card 4 is counted in column 2 at once. Its former column is unknown, so column 1 stays at 7
  // until `setTotals` makes it 6.
  expect(data.applyChanges({ changed: [card(4, 2)] }).needsRecount).toBe(true);
  data.setTotals({ kanbanCountData: countData([...cards(7).filter(({ id }) => id !== 4), card(4, 2)]) });
  expect(read()).toEqual(['6: 1 2', '1: 4']);
});

test('loaded positions need no request, and a response from before a change is requested again', async () => {
  const { data, cell, store, loadEntries, read } = makeBoard(cards(5), 2);
  await data.loadListEntries(cell, { skip: 0, limit: 2 });
  expect(loadEntries).not.toHaveBeenCalled();

  // This request reads cards 3 to 5 at once. The removal then raises the cell's version, so the
  // response is dropped and position 2 onwards is requested again, giving 4 and 5. Card 3 now
  // belongs at position 1, outside the range.
  const loading = data.loadListEntries(cell, { skip: 2, limit: 26 });
  store.entries = store.entries.slice(1);
  data.applyChanges({ removed: [card(1, 1)] });
  await loading;
  expect(read()[0]).toBe('4: 2 _ 4 5');
});

test('a page that loads during a drag leaves a gap for the dragged card', async () => {
  const { data, cell, read } = makeBoard(cards(6), 2);
  data.drag.start('1');
  data.drag.move(cell, 0, 3);
  // The store still has card 1 at position 0, so loading starts there and skips it. Cards 2 to 4
  // land on positions 0 to 2, and 5 and 6 follow the dragged card at 3.
  await data.loadListEntries(cell, { skip: 1, limit: 5 });
  expect(read()[0]).toBe('6: 2 3 4 1 5 6');
});
