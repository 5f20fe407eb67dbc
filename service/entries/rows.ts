import { sortedIndexBy } from 'lodash-es';
import type { ListEntry } from '../../src/shared/records';
import type { StoredEntry } from './store';

export interface Reader {
  (entry: StoredEntry): unknown;
  /** Whether the value is part of the stored entry, so that caching it takes no extra memory. */
  isStored?: boolean;
}
/** Computes each key of a response from the stored entry. */
export type Readers = Record<string, Reader>;

const stored = Symbol('stored');
type Row = { [stored]: StoredEntry; place: number };

/** Entries for filtering, sorting and counting. A row has the same properties as the response for its entry. */
export interface Rows {
  /** Sorted by id. */
  listEntries: readonly ListEntry[];
  /** Replaces the row of a changed entry. Adds or removes it if necessary. */
  replace(id: number, entry: StoredEntry | undefined): RowChange;
}
export interface RowChange {
  former?: ListEntry;
  current?: ListEntry;
}

interface Column {
  read(row: Row): unknown;
  onChange(row: Row): void;
}

/**
 * Queries read the same few values of every entry repeatedly, and entries are scattered in memory. So once a value has been read from
 * many rows, the values of all rows are copied into one array.
 */
function makeColumn(rows: readonly Row[], read: Reader): Column {
  let readsLeft = rows.length / 4;
  let column: unknown[] | undefined;
  return {
    read(row) {
      if (column) return column[row.place];
      if (--readsLeft < 0) {
        const values = new Array<unknown>(rows.length);
        for (const each of rows) values[each.place] = read(each[stored]);
        column = values;
      }
      return read(row[stored]);
    },
    onChange(row) {
      if (column) column[row.place] = read(row[stored]);
    },
  };
}

const storedColumns = [
  ...['uuid', 'shortId', 'listId', 'displayString', 'checklists', 'comment_count', 'occurrence'],
  ...['created_at', 'updated_at', 'created_by', 'updated_by', 'deprecated_by', 'isMoved', 'isErased'],
  ...['originProvider', 'originData', 'origin_created_at', 'origin_updated_at'],
];

/** Computes the values of a row on demand: a query reads a few values of every entry, and all values of only one page. */
export function toRows(entries: readonly StoredEntry[], readers: Readers): Rows {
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
  // the other properties of an entry are defined on the prototype below
  const makeRow = (entry: StoredEntry, place: number) => new EntryRow(entry, place) as EntryRow & ListEntry;
  const rows = entries.map(makeRow);
  let placeCount = rows.length;
  const columns: Column[] = [];

  function define(key: string, read: Reader) {
    const column = read.isStored ? makeColumn(rows, read) : null;
    if (column) columns.push(column);
    const readRow = column ? column.read : (row: Row) => read(row[stored]);
    Object.defineProperty(EntryRow.prototype, key, {
      get(this: Row) {
        return readRow(this);
      },
    });
  }
  for (const column of storedColumns)
    define(
      column,
      Object.assign((entry: StoredEntry) => entry[column], { isStored: true }),
    );
  for (const [key, read] of Object.entries(readers)) define(key, read);

  return {
    listEntries: rows,
    replace(id, entry) {
      const index = sortedIndexBy(rows, { id } as EntryRow, 'id');
      const former = rows[index]?.id === id ? rows[index] : undefined;
      const current = entry && makeRow(entry, former?.place ?? placeCount++);
      rows.splice(index, former ? 1 : 0, ...(current ? [current] : []));
      if (current) for (const { onChange } of columns) onChange(current);
      return { former, current };
    },
  };
}

export const storedEntryOf = (row: ListEntry): StoredEntry => (row as Row & ListEntry)[stored];
