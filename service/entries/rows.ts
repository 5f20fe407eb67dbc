import type { ListEntry } from '../../src/shared/records';
import type { StoredEntry } from './store';

export interface Reader {
  (entry: StoredEntry): unknown;
  /** Whether the value lies in the entry itself, so that keeping it takes no room of its own. */
  isStored?: boolean;
}
/** How each key of a response follows from the stored entry. */
export type Readers = Record<string, Reader>;

const stored = Symbol('stored');
type Row = { [stored]: StoredEntry; place: number };

/**
 * Queries read the same few values of every entry again and again, and each entry lies somewhere else in memory. So from the time
 * when a value was read of many rows, those of all rows lie side by side.
 */
function makeColumn(entries: readonly StoredEntry[], read: Reader): (row: Row) => unknown {
  let readsLeft = entries.length / 4;
  let column: unknown[] | undefined;
  return (row) => {
    if (column) return column[row.place];
    if (--readsLeft < 0) column = entries.map(read);
    return read(row[stored]);
  };
}

const columns = [
  ...['uuid', 'shortId', 'listId', 'displayString', 'checklists', 'comment_count', 'occurrence'],
  ...['created_at', 'updated_at', 'created_by', 'updated_by', 'deprecated_by'],
  ...['originProvider', 'originData', 'origin_created_at', 'origin_updated_at'],
];

/**
 * Entries for filtering, sorting and counting. A row reads like the response for its entry, but works a value out only when
 * it is read: a query looks at a few values of every entry, and at all values of one page.
 */
export function toRows(entries: readonly StoredEntry[], readers: Readers): ListEntry[] {
  class EntryRow implements Row {
    declare [stored]: StoredEntry;
    declare place: number;
    declare id: number;
    declare sortOrder: number;
    declare deprecated_at: string | null;

    constructor(entry: StoredEntry, place: number) {
      this[stored] = entry;
      this.place = place;
      this.id = entry.id;
      this.sortOrder = entry.sortOrder;
      this.deprecated_at = entry.deprecated_at;
    }
    toJSON(): never {
      throw new Error('A row is no response: pass it through `toResponses`.');
    }
  }
  function define(key: string, read: Reader) {
    const readRow = read.isStored ? makeColumn(entries, read) : (row: Row) => read(row[stored]);
    Object.defineProperty(EntryRow.prototype, key, {
      get(this: Row) {
        return readRow(this);
      },
    });
  }
  for (const column of columns)
    define(
      column,
      Object.assign((entry: StoredEntry) => entry[column], { isStored: true }),
    );
  for (const [key, read] of Object.entries(readers)) define(key, read);
  return entries.map((entry, place) => new EntryRow(entry, place)) as unknown as ListEntry[];
}

export const storedEntryOf = (row: ListEntry): StoredEntry => (row as unknown as Row)[stored];
