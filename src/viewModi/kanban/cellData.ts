/**
 * Tracks the entries and counts of each cell. Only some positions of a large cell are loaded, so a change to an entry that is not loaded
 * cannot be counted here. `applyChanges` then asks for a recount, whose result is passed to `setTotals`.
 */
import { sumBy, uniqBy } from 'lodash-es';
import type { BoardData, BoardTotals, ListEntry } from '../../shared/records';
import { getCachePath, toCombination, valuesToPath } from './combinations';
import type { AggregationData, Axis, CellValues, Combination, CountData } from './contracts';

/** With this many changes, redrawing a cell is faster than changing it row by row. */
const MANY_CHANGES = 20;

/** The rows of a cell. They exist once the cell is built. */
export interface CellRows {
  add(index: number): void;
  remove(index: number): void;
  move(from: number, to: number): void;
  update(index: number): void;
  redraw(): void;
}

export interface Cell extends CellValues, CountData, AggregationData {
  /** Indexed by position in the filtered and sorted cell. Positions that are not loaded are empty. */
  entries: (ListEntry | undefined)[];
  /** Incremented when positions shift, which makes pending responses outdated. */
  version: number;
  /** True if an entry may have moved among the positions that are not loaded. */
  mayBeShifted: boolean;
  rows?: CellRows;
}

export interface CellDataOptions {
  loaded: Pick<BoardData, 'kanbanData' | 'kanbanCountData' | 'kanbanAggregationData'>;
  /** The keys under which entries and counters hold the values of the board's fields. */
  keyX: string;
  keyY?: string;
  matchesFilter(listEntry: ListEntry): boolean;
  compare(one: ListEntry, other: ListEntry): number;
  loadEntries(cell: CellValues, range: { skip: number; limit: number }): PromiseLike<ListEntry[]>;
  onCountsChanged(): void;
}

export interface Changes {
  added?: ListEntry[] | null;
  changed?: ListEntry[] | null;
  removed?: ListEntry[] | null;
}

export const indexOfEntry = ({ entries }: Cell, uuid: string) => entries.findIndex((entry) => entry?.uuid === uuid);
const countLoaded = ({ entries }: Cell) => sumBy(entries, (entry) => (entry ? 1 : 0));
const isComplete = (cell: Cell) => countLoaded(cell) >= cell.filteredTotal;

/** Unlike `splice`, also works beyond the end. */
function insertAt(cell: Cell, index: number, entry: ListEntry | undefined) {
  if (index < cell.entries.length) cell.entries.splice(index, 0, entry);
  else if (entry) cell.entries[index] = entry;
  cell.version += 1;
}

function removeAt(cell: Cell, index: number) {
  cell.version += 1;
  return cell.entries.splice(index, 1)[0];
}

function count(cell: Cell, amount: number) {
  cell.total += amount;
  cell.filteredTotal += amount;
}

export function makeCellData({ loaded, keyX, keyY, matchesFilter, compare, loadEntries, onCountsChanged }: CellDataOptions) {
  const cells = new Map<string, Cell>();
  /** The dragged card. The store does not know of the drag before the drop. */
  let dragged: { entry: ListEntry; home: Cell; homeIndex: number } | undefined;

  const valuesOf = (record: object): CellValues => ({
    valuesX: toCombination(Reflect.get(record, keyX)),
    valuesY: keyY === undefined ? undefined : toCombination(Reflect.get(record, keyY)),
  });

  function getCell({ valuesX, valuesY }: CellValues): Cell {
    const key = getCachePath({ valuesX, valuesY });
    let cell = cells.get(key);
    if (!cell) {
      const totals = { total: 0, filteredTotal: 0, aggregation: 0, filteredAggregation: 0 };
      cell = { valuesX, valuesY, ...totals, entries: [], version: 0, mayBeShifted: false };
      cells.set(key, cell);
    }
    return cell;
  }

  function locate(uuid: string) {
    for (const cell of cells.values()) {
      const index = indexOfEntry(cell, uuid);
      if (index !== -1) return { cell, index };
    }
    return undefined;
  }

  /* ------------------------------------------------------------------------ totals */

  const byCell = <Item extends object>(items: Item[]) => new Map(items.map((item) => [getCell(valuesOf(item)), item]));

  function setAggregations({ aggregationsPerCell, aggregationsPerColumn }: BoardTotals['kanbanAggregationData']) {
    const sums = byCell(keyY ? aggregationsPerCell : aggregationsPerColumn);
    for (const cell of cells.values()) {
      cell.aggregation = Number(sums.get(cell)?.aggregation ?? 0);
      cell.filteredAggregation = Number(sums.get(cell)?.filteredAggregation ?? 0);
    }
  }

  /** Keeps the loaded positions that are certainly still right. */
  function dropDoubtfulEntries(cell: Cell, wasComplete: boolean) {
    const firstGap = cell.entries.findIndex((entry) => !entry);
    // The count of a complete cell differs only if a change was missed, which may concern any position.
    const trusted = wasComplete ? 0 : firstGap === -1 ? cell.entries.length : firstGap;
    cell.entries.length = Math.min(trusted, cell.filteredTotal);
    cell.version += 1;
    cell.rows?.redraw();
  }

  function setCounts({ totalPerCell, totalPerColumn }: BoardTotals['kanbanCountData']) {
    const counters = byCell(keyY ? totalPerCell : totalPerColumn);
    for (const cell of cells.values()) {
      const { total = 0, filteredTotal = 0 } = counters.get(cell) ?? {};
      const wasComplete = isComplete(cell);
      const hasIslands = countLoaded(cell) < cell.entries.length;
      const isOutdated = filteredTotal !== cell.filteredTotal || (cell.mayBeShifted && hasIslands);
      Object.assign(cell, { total, filteredTotal, mayBeShifted: false });
      if (isOutdated) dropDoubtfulEntries(cell, wasComplete);
    }
  }

  /* ----------------------------------------------------------------------- loading */

  /** Returns the position on the board of the entry that the store has at that position, or -1 for the dragged one. */
  function toBoardIndex(cell: Cell, storeIndex: number) {
    if (!dragged) return storeIndex;
    if (cell === dragged.home && storeIndex === dragged.homeIndex) return -1;
    const index = cell === dragged.home && storeIndex > dragged.homeIndex ? storeIndex - 1 : storeIndex;
    const draggedIndex = indexOfEntry(cell, dragged.entry.uuid);
    return draggedIndex !== -1 && index >= draggedIndex ? index + 1 : index;
  }

  async function loadListEntries(cell: Cell, { skip, limit }: { skip: number; limit: number }): Promise<ListEntry[]> {
    const wanted = Math.min(limit, cell.filteredTotal - skip);
    const read = () => cell.entries.slice(skip, skip + limit).filter((entry) => entry !== undefined);
    if (read().length >= wanted) return read();

    const { version } = cell;
    const start = dragged ? Math.max(0, skip - 1) : skip;
    const entries = await loadEntries(cell, { skip: start, limit: dragged ? wanted + 2 : wanted });
    if (cell.version !== version) return loadListEntries(cell, { skip, limit });
    entries.forEach((entry, offset) => {
      const index = toBoardIndex(cell, start + offset);
      if (index === -1 || index >= cell.filteredTotal) return;
      const formerIndex = indexOfEntry(cell, entry.uuid);
      if (formerIndex !== -1) cell.entries[formerIndex] = undefined;
      cell.entries[index] = entry;
    });
    return read();
  }

  /* ----------------------------------------------------------------------- changes */

  /** Returns the position of an entry in its cell. It is exact if both neighbours are loaded. */
  function findPlace(cell: Cell, entry: ListEntry, oldIndex: number) {
    const others = oldIndex === -1 ? cell.entries : cell.entries.toSpliced(oldIndex, 1);
    const otherCount = cell.filteredTotal - (oldIndex === -1 ? 0 : 1);
    if (oldIndex !== -1) {
      // An edit must not move a card past others with the same sort value.
      const [before, after] = [others[oldIndex - 1], others[oldIndex]];
      const isUnmoved = compare(cell.entries[oldIndex] as ListEntry, entry) === 0;
      const fitsBefore = before ? compare(before, entry) <= 0 : oldIndex === 0 || isUnmoved;
      const fitsAfter = after ? compare(entry, after) <= 0 : oldIndex === otherCount || isUnmoved;
      if (fitsBefore && fitsAfter) return { index: oldIndex, isExact: true };
    }
    // While entries are still to be loaded, entries with equal values must be in the store's order.
    const breaksTies = !isComplete(cell);
    const breakTie = (other: ListEntry) => (breaksTies ? (entry.id ?? Number.POSITIVE_INFINITY) - other.id : 0);
    const found = others.findIndex((other) => other && (compare(entry, other) || breakTie(other)) <= 0);
    const index = found === -1 ? others.findLastIndex(Boolean) + 1 : found;
    return { index, isExact: (index === 0 || Boolean(others[index - 1])) && (found !== -1 || index >= otherCount) };
  }

  /** Returns false if the counts may be wrong afterwards. */
  function route(entry: ListEntry, kind: keyof Changes, rowsOf: (cell: Cell) => CellRows | undefined): boolean {
    const from = locate(entry.uuid);
    const to = kind !== 'removed' && !entry.deprecated_at && matchesFilter(entry) ? getCell(valuesOf(entry)) : undefined;
    const isOriginKnown = from !== undefined || kind === 'added' || [...cells.values()].every(isComplete);

    if (from && from.cell !== to) {
      removeAt(from.cell, from.index);
      count(from.cell, -1);
      rowsOf(from.cell)?.remove(from.index);
    }
    if (!to) return isOriginKnown;

    const oldIndex = from?.cell === to ? from.index : -1;
    const { index, isExact } = findPlace(to, entry, oldIndex);
    if (oldIndex === index && isExact) {
      to.entries[index] = entry;
      rowsOf(to)?.update(index);
    } else if (oldIndex !== -1) {
      removeAt(to, oldIndex);
      insertAt(to, index, isExact ? entry : undefined);
      if (isExact) rowsOf(to)?.move(oldIndex, index);
      else rowsOf(to)?.redraw();
    } else if (isOriginKnown || isExact) {
      insertAt(to, index, isExact ? entry : undefined);
      count(to, 1);
      rowsOf(to)?.add(index);
    }
    if (!isOriginKnown) to.mayBeShifted = true;
    return isOriginKnown && isExact;
  }

  setCounts(loaded.kanbanCountData);
  setAggregations(loaded.kanbanAggregationData);
  for (const entry of loaded.kanbanData) getCell(valuesOf(entry)).entries.push(entry);

  return {
    valuesOf,
    getCell,
    locate,
    loadListEntries,
    getCells: () => [...cells.values()],

    hasEntries: (axis: Axis, values: Combination) =>
      [...cells.values()].some(
        (cell) => cell.total > 0 && valuesToPath(axis === 'x' ? cell.valuesX : cell.valuesY) === valuesToPath(values),
      ),

    applyChanges({ added, changed, removed }: Changes): { needsRecount: boolean } {
      const tag = (kind: keyof Changes, entries: ListEntry[] | null | undefined) => (entries ?? []).map((entry) => ({ kind, entry }));
      const changes = [...uniqBy([...tag('added', added), ...tag('changed', changed)], 'entry.uuid'), ...tag('removed', removed)];
      const touched = new Set<Cell>();
      const rowsOf = (cell: Cell) => (changes.length < MANY_CHANGES ? cell.rows : void touched.add(cell));

      const results = changes.map(({ entry, kind }) => route(entry, kind, rowsOf));
      for (const cell of touched) cell.rows?.redraw();
      onCountsChanged();
      return { needsRecount: results.includes(false) };
    },

    setTotals({ kanbanCountData, kanbanAggregationData }: Partial<BoardTotals>) {
      if (kanbanCountData) setCounts(kanbanCountData);
      if (kanbanAggregationData) setAggregations(kanbanAggregationData);
      onCountsChanged();
    },

    /** The rows have already moved. These functions only keep the data in sync. */
    drag: {
      start(uuid: string) {
        const place = locate(uuid);
        dragged = place && { entry: place.cell.entries[place.index] as ListEntry, home: place.cell, homeIndex: place.index };
      },
      move: (cell: Cell, from: number, to: number) => insertAt(cell, to, removeAt(cell, from)),
      leave(cell: Cell, index: number) {
        removeAt(cell, index);
        count(cell, -1);
        onCountsChanged();
      },
      enter(cell: Cell, index: number) {
        insertAt(cell, index, dragged?.entry);
        count(cell, 1);
        onCountsChanged();
      },
      end() {
        dragged = undefined;
      },
    },
  };
}
