import { isLive } from '../../src/shared/compute/listData';
import type { ListEntry } from '../../src/shared/records';
import { type EntrySortingHandler, findPlaceInOrder, sortListEntries } from '../../src/shared/workerUtils/sorting';
import type { RowChange, Rows } from './rows';

/** A list has few views that order it differently. */
const MOST_ORDERS = 4;

/** The live rows of a list in the orders that views have asked for. A change moves its own row alone. */
export function makeKeptOrders({ listEntries }: Rows) {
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
    /** Comes right after the change: the other rows still have to read as they were sorted. */
    move({ former, current }: RowChange): void {
      for (const { sorted, handler } of orders.values()) {
        const place = former && isLive(former) ? sorted.indexOf(former) : -1;
        if (place >= 0) sorted.splice(place, 1);
        if (current && isLive(current)) sorted.splice(findPlaceInOrder(sorted, current, handler), 0, current);
      }
    },
  };
}
