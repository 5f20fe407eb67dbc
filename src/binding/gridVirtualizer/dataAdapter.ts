import type { DataAdapter as Adapter, DataAdapterConfig, ScrollerConfig, Wrapper } from '../contracts/virtualScroller';
import { validate } from './validate';

interface RequestedRange<Item> {
  start: number;
  end: number;
  getPromiseForIndex(place: { index: number }): PromiseLike<Item | undefined>;
}

/** Hands out the items of a long list by index. Rows that are rendered one by one lead to one request a range. */
export function DataAdapter<Item>(options: DataAdapterConfig<Item>): Adapter<Item> {
  const { loadRange, rangeSize } = validate(options, {
    loadRange: { type: 'function' },
    rangeSize: { type: 'number', default: 25 },
  });
  let requestedRanges: RequestedRange<Item>[] = [];
  const findRange = (index: number) => requestedRanges.find(({ start, end }) => start <= index && index <= end);

  function requestRange(index: number) {
    // the next item is there already: the user scrolls towards the top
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
 * Options for a grid whose rows stay detached when they scroll out of view, and come back when their index does. After
 * rows were added, removed or moved the caller resets the cache.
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
