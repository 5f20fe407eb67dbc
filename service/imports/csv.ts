import Papa from 'papaparse';
import { CODES, type CsvPreview, type List, type Uuid, type Workspace } from '../../src/shared/records';
import { detectDelimiter } from '../../src/shared/utils/csvDelimiter';
import { unescapeFormula } from '../../src/shared/utils/csvFormulas';
import { numberRows } from '../../src/shared/utils/csvRows';
import { toPlainLines } from '../../src/shared/utils/texts/htmlToLines';
import { demand } from '../access/rights';
import { makeEntries } from '../entries/changes';
import { caller } from '../http/caller';
import { describedFailure, type Refusal } from '../http/errors';
import { type DefaultName, defaultName } from '../lists/defaultNames';
import { systemFields } from '../lists/elementChanges';
import { categoryIdOf } from '../lists/elements';
import { makeList } from '../lists/lists';
import { type ColumnType, codeColumn, proposeTypes, textColumn, titleColumn } from './csvColumns';

const MAXIMAL_COLUMNS = 200;
const MAXIMAL_ROWS = 100_000;
const MAXIMAL_NAME = 200;
const PREVIEW_ROWS = 10;

export interface CsvSource {
  csvString: string;
  delimiter: string;
  shouldUseFirstRowAsHeader: boolean;
}

type Column = ColumnType & { name: string; isPrimary: boolean };

const unreadable = (textId: Refusal, values?: Record<string, number>) => describedFailure('SPREADSHEET_PARSING_ERROR', textId, values);

function parseRows({ csvString, delimiter }: CsvSource) {
  const {
    data: lines,
    errors,
    meta,
  } = Papa.parse<string[]>(csvString, {
    delimiter: delimiter === 'automatic' ? detectDelimiter(csvString, [',', ';', '\t']) : delimiter,
    preview: MAXIMAL_ROWS + 2,
  });
  // a table of one column has no delimiter to detect
  const error = errors.find(({ code }) => code !== 'UndetectableDelimiter');
  if (error) throw unreadable('ERRORS.CSV_QUOTES', { row: (error.row ?? 0) + 1 });
  const { data, rowNumbers } = numberRows(lines);
  if (meta.truncated || data.length > MAXIMAL_ROWS + 1) throw unreadable('ERRORS.CSV_ROWS', { count: MAXIMAL_ROWS });
  if (!data.length) throw unreadable('ERRORS.CSV_EMPTY');
  return { data, rowNumbers, delimiter: meta.delimiter };
}

/** The preview's rows are keyed by column name, so names have to be unique. */
function nameColumns(header: readonly string[], count: number): string[] {
  const names = new Set<string>();
  for (let index = 0; index < count; index++) {
    const wanted = unescapeFormula(header[index]?.trim() ?? '').slice(0, MAXIMAL_NAME) || `Column ${index + 1}`;
    let name = wanted;
    for (let copy = 2; names.has(name); copy++) name = `${wanted} ${copy}`;
    names.add(name);
  }
  return [...names];
}

/**
 * Returns the columns that our own exports have besides the fields of a list: the new list has such values of its own. Lists have the names in
 * the language of whoever created them.
 */
function findSystemColumns([header, ...rows]: readonly (readonly string[])[]): number[] {
  const find = (name: DefaultName) => header.findIndex((title) => title === name || title === defaultName(name));
  const columns = Object.values(systemFields).map(find);
  if (header[0] !== 'Id' || columns.includes(-1)) return [];
  const isUnused = (column: number) => column >= 0 && !rows.some((row) => row[column]);
  return [0, ...columns, ...[find('Checklists'), find('Comments')].filter(isUnused)];
}

function readTable(source: CsvSource) {
  const { data: all, rowNumbers, delimiter } = parseRows(source);
  const left = source.shouldUseFirstRowAsHeader ? findSystemColumns(all) : [];
  const data = left.length ? all.map((row) => row.filter((_cell, column) => !left.includes(column))) : all;
  const header = source.shouldUseFirstRowAsHeader ? data[0] : [];
  const count = header.length || data.reduce((most, row) => Math.max(most, row.length), 0);
  if (count > MAXIMAL_COLUMNS) throw unreadable('ERRORS.CSV_COLUMNS', { count: MAXIMAL_COLUMNS });
  const tooLong = data.findIndex((row) => row.slice(count).some(Boolean));
  if (tooLong >= 0) throw unreadable('ERRORS.CSV_LONG_ROW', { row: rowNumbers[tooLong] });

  const rows = data.slice(header.length ? 1 : 0).filter((row) => row.some(Boolean));
  const { settings, timezone } = caller().user!;
  const names = nameColumns(header, count);
  const types = proposeTypes(rows, names, { settings, timezone }, delimiter);
  // titles are texts: if there is no text column, the first column with values becomes one
  const filled = [...names.keys()].filter((index) => rows.some((row) => row[index]?.trim()));
  const texts = filled.filter((index) => types[index] === textColumn || types[index] === codeColumn);
  const countIn = (index: number) => new Set(rows.flatMap((row) => row[index]?.trim() || [])).size;
  // "EUR" or "paid" is no title: names are in all rows, and almost as different as the codes
  const hasNames = (index: number) =>
    types[index] === textColumn && rows.every((row) => row[index]?.trim()) && countIn(index) >= 0.7 * countIn(texts[0]);
  const primary = (types[texts[0]] === codeColumn ? texts.find(hasNames) : undefined) ?? texts[0] ?? filled[0] ?? 0;
  types[primary] = titleColumn;
  return { delimiter, rows, columns: types.map((type, index): Column => ({ ...type, name: names[index], isPrimary: index === primary })) };
}

const valuesOf = ({ read }: Column, cell: string | undefined) => (cell ? read(cell) : undefined) ?? {};

export function previewCsv(source: CsvSource, fileName = ''): CsvPreview {
  const { delimiter, rows, columns } = readTable(source);
  return {
    name: fileName.replace(/\.\w{1,5}$/, '').trim() || 'Imported list',
    delimiter,
    header: columns.map(({ name, isPrimary, category, elementData }) => ({
      name,
      isPrimary,
      elementcategory: categoryIdOf(category),
      elementcategoryName: category,
      elementData,
    })),
    exampleData: rows.slice(0, PREVIEW_ROWS).map((row) =>
      Object.fromEntries(
        columns.map((column, index) => {
          const { text, textType, number, date } = valuesOf(column, row[index]);
          return [column.name, text ? toPlainLines(String(text), textType) : (number ?? date ?? null)];
        }),
      ),
    ),
  };
}

export function importCsv(workspace: Omit<Workspace, 'lists'>, values: { name: string; uuid?: Uuid }, source: CsvSource): List {
  const { rows, columns } = readTable(source);
  const elements = columns.map(({ name, isPrimary, category, elementData }) => ({
    uuid: crypto.randomUUID(),
    name,
    isPrimary,
    elementcategory: categoryIdOf(category),
    elementData,
  }));
  const list = makeList(workspace, values, elements);
  const entries = rows.map((row) =>
    Object.fromEntries(
      columns.flatMap((column, index) =>
        Object.entries(valuesOf(column, row[index])).map(([suffix, value]) => [`${elements[index].uuid}_${suffix}`, value]),
      ),
    ),
  );
  makeEntries(list, demand('createListEntries', 'list', list.id), entries, { activity: { type: CODES.activityTypes.IMPORTED_AT } });
  return list;
}
