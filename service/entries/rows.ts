import type { ListEntry } from '../../src/shared/records';
import type { StoredEntry } from './store';

/** How each key of a response follows from the stored entry. */
export type Readers = Record<string, (entry: StoredEntry) => unknown>;

const stored = Symbol('stored');
type Row = { [stored]: StoredEntry };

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
    declare id: number;
    declare sortOrder: number;
    declare deprecated_at: string | null;

    constructor(entry: StoredEntry) {
      this[stored] = entry;
      this.id = entry.id;
      this.sortOrder = entry.sortOrder;
      this.deprecated_at = entry.deprecated_at;
    }
    toJSON(): never {
      throw new Error('A row is no response: pass it through `toResponses`.');
    }
  }
  const define = (key: string, read: Readers[string]) =>
    Object.defineProperty(EntryRow.prototype, key, {
      get(this: Row) {
        return read(this[stored]);
      },
    });
  for (const column of columns) define(column, (entry) => entry[column]);
  for (const [key, read] of Object.entries(readers)) define(key, read);
  return entries.map((entry) => new EntryRow(entry)) as unknown as ListEntry[];
}

export const storedEntryOf = (row: ListEntry): StoredEntry => (row as unknown as Row)[stored];
