import type { DataAdapter as Adapter, DataAdapterConfig, ScrollerConfig, Wrapper } from '../contracts/virtualScroller';
import { validate } from './validate';

interface RequestedRange<Item> {
  start: number;
  end: number;
  getPromiseForIndex(place: { index: number }): PromiseLike<Item | undefined>;
}

/** Returns the items of a long list by index. Several rows of the same range only cause one request. */
export function DataAdapter<Item>(options: DataAdapterConfig<Item>): Adapter<Item> {
  const { loadRange, rangeSize } = validate(options, {
    loadRange: { type: 'function' },
    rangeSize: { type: 'number', default: 25 },
  });
  let requestedRanges: RequestedRange<Item>[] = [];
  const findRange = (index: number) => requestedRanges.find(({ start, end }) => start <= index && index <= end);

  function requestRange(index: number) {
    // the next item is already loaded, so the user is scrolling up
    const scrollsUp = findRange(index + 1) !== undefined;
    const range: RequestedRange<Item> = {
      start: scrollsUp ? Math.max(0, index - rangeSize) : index,
      end: scrollsUp ? index : index + rangeSize,
      getPromiseForIndex: ({ index: place }) =>
        promise.then((items) => (Array.isArray(items) ? items[place - range.start] || undefined : undefined)),
    };
    const promise: PromiseLike<Item[]> = loadRange(range);
    requestedRanges.push(range);
    return range;
  }

  return {
    get(parameters) {
      const { index } = validate(parameters, { index: { type: 'number' } });
      return (findRange(index) ?? requestRange(index)).getPromiseForIndex({ index });
    },
    reset() {
      requestedRanges = [];
    },
  };
}

/**
 * Returns options for a grid that keeps the elements of rows that are scrolled out of view, and reuses them for the same index. Reset
 * the cache after adding, removing or moving rows.
 */
export function DomCacheAdapter(given: ScrollerConfig) {
  let detachedRows = new Map<number, Wrapper>();
  const config = { ...given };
  const { renderRow, onBeforeRowRemoved } = given;
  if (renderRow) {
    config.renderRow = (row) => detachedRows.get(row.rowIndex) ?? renderRow(row);
    config.onBeforeRowRemoved = (removed) => {
      detachedRows.set(removed.rowIndex, removed.row.detach());
      onBeforeRowRemoved?.(removed);
      return false;
    };
  }
  return {
    getConfig: () => config,
    reset() {
      detachedRows = new Map();
    },
  };
}
