import { uniqueId } from 'lodash-es';
import { compareLines, movedLine } from '../../shared/utils/texts/compareLines';
import type { TableEditorValue } from '../contracts';

/** A row that keeps its identity when it is moved or changed. */
export interface Line {
  readonly key: string;
  readonly cells: readonly string[];
}

/** The edited table. It is immutable: every change returns a new table. */
export interface Table {
  readonly lines: readonly Line[];
  /** One item per column. */
  readonly alignments: readonly (string | null)[];
}

type Change<Parameters> = (table: Table, parameters: Parameters) => Table;
interface Column {
  columnIndex: number;
}
interface Row {
  rowIndex: number;
}
/** All other positions are before the given row or column. */
type Position<After extends string> = { position: After | 'last' | (string & {}) };

const noAlignment = '---';

const makeLine = (cells: readonly string[]): Line => ({ key: uniqueId('line'), cells });
const emptyCells = (count: number): string[] => Array(count).fill('');
const countColumns = ({ lines }: Table) => lines[0]?.cells.length ?? 0;
const inEveryRow = (table: Table, change: (cells: readonly string[]) => readonly string[]): Table => ({
  ...table,
  lines: table.lines.map((line) => ({ ...line, cells: change(line.cells) })),
});

export function readTable({ rows = [[]], columnAlignments = [] }: Partial<TableEditorValue> = {}): Table {
  const count = rows[0]?.length ?? 0;
  const alignments = Array.from({ length: count }, (_, index) => {
    const given = columnAlignments[index];
    return given === undefined ? noAlignment : given;
  });
  return { lines: rows.map(makeLine), alignments };
}

export const toValue = ({ lines, alignments }: Table, headerRow: boolean): TableEditorValue => ({
  rows: lines.map(({ cells }) => cells),
  headerRow,
  columnAlignments: alignments,
});

/** Takes over a table that others have changed. Rows keep their identity, and cells the blanks that are being typed at their ends. */
export function followTable(table: Table, value: TableEditorValue): Table {
  const present = readTable(value);
  const [former, rows] = [table, present].map(({ lines }) => lines.map(({ cells }) => cells.map((cell) => cell.trim()).join('\0')));
  const changes = compareLines(former, rows);
  const lineAt = new Map(table.lines.map((line, index) => [movedLine(changes, index), line]));
  const lines = present.lines.map((line, index) => {
    const before = lineAt.get(index);
    if (!before) return line;
    return { ...before, cells: line.cells.map((cell, column) => (before.cells[column]?.trim() === cell ? before.cells[column] : cell)) };
  });
  return { ...present, lines };
}

export const editCell: Change<Row & Column & { newValue: string }> = (table, { rowIndex, columnIndex, newValue }) => ({
  ...table,
  lines: table.lines.with(rowIndex, { ...table.lines[rowIndex], cells: table.lines[rowIndex].cells.with(columnIndex, newValue) }),
});

export const changeAlignment: Change<Column & { alignment: string | null }> = (table, { columnIndex, alignment }) => ({
  ...table,
  alignments: table.alignments.with(columnIndex, alignment),
});

export const insertColumn: Change<Partial<Column> & Position<'right'>> = (table, { columnIndex = 0, position }) => {
  // a table without rows has no columns either
  if (table.lines.length === 0) return table;
  const index = position === 'last' ? countColumns(table) : position === 'right' ? columnIndex + 1 : columnIndex;
  const inserted = inEveryRow(table, (cells) => cells.toSpliced(index, 0, ''));
  return { ...inserted, alignments: table.alignments.toSpliced(index, 0, noAlignment) };
};

export const insertRow: Change<Partial<Row> & Position<'below'>> = (table, { rowIndex = 0, position }) => {
  const index = position === 'last' ? table.lines.length : position === 'below' ? rowIndex + 1 : rowIndex;
  return { ...table, lines: table.lines.toSpliced(index, 0, makeLine(emptyCells(countColumns(table)))) };
};

export const insertColumnAndRow: Change<unknown> = (table) => insertRow(insertColumn(table, { position: 'last' }), { position: 'last' });

export const duplicateRow: Change<Row> = (table, { rowIndex }) => ({
  ...table,
  lines: table.lines.toSpliced(rowIndex + 1, 0, makeLine(table.lines[rowIndex].cells)),
});

export const duplicateColumn: Change<Column> = (table, { columnIndex }) => ({
  ...inEveryRow(table, (cells) => cells.toSpliced(columnIndex + 1, 0, cells[columnIndex])),
  alignments: table.alignments.toSpliced(columnIndex + 1, 0, table.alignments[columnIndex]),
});

export const clearRow: Change<Row> = (table, { rowIndex }) => ({
  ...table,
  lines: table.lines.map((line, index) => (index === rowIndex ? { ...line, cells: emptyCells(line.cells.length) } : line)),
});

export const clearColumn: Change<Column> = (table, { columnIndex }) => inEveryRow(table, (cells) => cells.with(columnIndex, ''));

export const deleteRow: Change<Row> = (table, { rowIndex }) => {
  const lines = table.lines.toSpliced(rowIndex, 1);
  // removing the last row also removes the columns
  return { ...table, lines, alignments: lines.length > 0 ? table.alignments : [] };
};

export const deleteColumn: Change<Column> = (table, { columnIndex }) => ({
  ...inEveryRow(table, (cells) => cells.toSpliced(columnIndex, 1)),
  alignments: table.alignments.toSpliced(columnIndex, 1),
});
