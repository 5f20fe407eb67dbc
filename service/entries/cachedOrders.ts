import type { ListEntry } from '../../src/shared/records';
import { type EntrySortingHandler, findPlaceInOrder, sortListEntries } from '../../src/shared/utils/entries/sorting';
import { isLive } from '../../src/shared/utils/views/listData';
import type { RowChange, Rows } from './rows';

/** Few views of a list use different orders. */
const MOST_ORDERS = 4;

/** Caches the live rows of a list in the orders that views have requested. A change moves only its own row. */
export function makeCachedOrders({ listEntries }: Rows) {
  const orders = new Map<string, { sorted: ListEntry[]; handler: EntrySortingHandler }>();
  return {
    sortLive(order: unknown, handler: EntrySortingHandler): readonly ListEntry[] {
      const key = JSON.stringify(order);
      const known = orders.get(key) ?? { sorted: sortListEntries(listEntries.filter(isLive), handler), handler };
      orders.delete(key);
      orders.set(key, known);
      if (orders.size > MOST_ORDERS) orders.delete(orders.keys().next().value!);
      return known.sorted;
    },
    /** Call this right after the change, while the other rows still have the values that they were sorted by. */
    move({ former, current }: RowChange): void {
      for (const { sorted, handler } of orders.values()) {
        const place = former && isLive(former) ? sorted.indexOf(former) : -1;
        if (place >= 0) sorted.splice(place, 1);
        if (current && isLive(current)) sorted.splice(findPlaceInOrder(sorted, current, handler), 0, current);
      }
    },
  };
}
