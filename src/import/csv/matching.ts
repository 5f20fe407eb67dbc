/** Matches the columns of a file with the fields of a list, and creates entries from the rows. */
import { keyBy } from 'lodash-es';
import type { ListElement, Uuid } from '../../shared/records';
import { unescapeFormula } from '../../shared/utils/csvFormulas';
import type { EntryRecord } from './values';

export interface Column {
  index: number;
  name: string;
}

/** The column index for each field. */
export type Matching = Readonly<Record<Uuid, number | null | undefined>>;

export interface CsvImportParseError {
  code: 'ElementParseError';
  elementUUID: Uuid;
  /** The index among the given rows. */
  row: number;
  /** The text of the cell. */
  value: string;
}

type Rows = readonly (readonly string[])[];

export function getColumns(rows: Rows, hasHeader: boolean, nameByNumber: (number: number) => string): Column[] {
  const length = rows.reduce((longest, row) => Math.max(longest, row.length), 0);
  return Array.from({ length }, (_, index) => ({
    index,
    name: (hasHeader && unescapeFormula(rows[0][index] ?? '')) || nameByNumber(index + 1),
  }));
}

/** Assigns unused columns to unused fields with the same name. Keeps earlier matches. */
export function matchByName(
  matching: Matching,
  columns: readonly Column[],
  elements: readonly Pick<ListElement, 'uuid' | 'name'>[],
): Matching {
  const byName = new Map(Object.entries(keyBy(elements, ({ name }) => name.toLowerCase())));
  const taken = new Set(Object.values(matching));
  const found = columns.flatMap(({ index, name }) => {
    const element = byName.get(name.toLowerCase());
    return element && !taken.has(index) && matching[element.uuid] == null ? [[element.uuid, index]] : [];
  });
  return { ...matching, ...Object.fromEntries(found) };
}

interface ColumnReader {
  elementUUID: Uuid;
  index: number;
  parse(value: string): EntryRecord | null;
}

/** Creates no entry for a row without any value. */
export function buildEntries(rows: Rows, readers: readonly ColumnReader[]) {
  const entries: EntryRecord[] = [];
  const errors: CsvImportParseError[] = [];
  for (const [rowIndex, row] of rows.entries()) {
    const entry: EntryRecord = {};
    for (const { elementUUID, index, parse } of readers) {
      const values = row[index] ? parse(row[index]) : {};
      if (values) Object.assign(entry, values);
      else errors.push({ code: 'ElementParseError', elementUUID, row: rowIndex, value: row[index] });
    }
    if (Object.keys(entry).length > 0) entries.push(entry);
  }
  return { entries, errors };
}
