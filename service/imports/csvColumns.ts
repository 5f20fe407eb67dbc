/** Proposes the type of a CSV column. A column is a number or a date only if every cell is one, so that no value is lost. */
import { uniq } from 'lodash-es';
import type { ElementData, UserSettings } from '../../src/shared/records';
import { unescapeFormula } from '../../src/shared/utils/csvFormulas';
import { findDateOrder, readWrittenDate } from '../../src/shared/utils/dates/readDates';
import { readNumberIn } from '../../src/shared/utils/numbers';
import { findDecimalFormat } from '../../src/shared/utils/readNumbers';

/** The values of one field, by suffix. */
type Values = Record<string, string | number | boolean | null>;

export interface ColumnType {
  category: 'Textfield' | 'Number' | 'Date';
  elementData: Pick<ElementData, 'currencyFormat' | 'format'>;
  /** Returns undefined for a cell that is not of this type. */
  read(cell: string): Values | undefined;
}

export interface Reader {
  settings: Pick<UserSettings, 'dateFormat' | 'decimalFormat'>;
  timezone?: string | null;
}

export const textColumn: ColumnType = {
  category: 'Textfield',
  elementData: {},
  read: (cell) => ({ text: unescapeFormula(cell), textType: 'plain' }),
};

/** Numbers with leading zeros, phone numbers like "612 345 678" and numbers with too many digits to be stored exactly stay text. */
const isCode = (digits: string) => /^(?:\+|-?0\d|-?\.)|\D$|^\d{3}\s\d{3}\s\d{3}$|[.,]\d{16}/.test(digits);

function numberColumn(cells: readonly string[], { settings }: Reader): ColumnType {
  const symbol = /[$€£¥]/.exec(cells[0])?.[0];
  const digitsOf = (cell: string) => (symbol ? cell.replace(symbol, '') : cell).trim();
  const format = findDecimalFormat(cells, settings.decimalFormat);
  return {
    category: 'Number',
    elementData: symbol ? { format: { name: 'currency' }, currencyFormat: { symbol, decimal_digits: 2 } } : {},
    read(cell) {
      const digits = digitsOf(cell);
      const number = isCode(digits) ? undefined : readNumberIn(format, digits);
      return number === undefined || Math.abs(number) >= 1e15 ? undefined : { number };
    },
  };
}

function dateColumn(cells: readonly string[], { settings, timezone }: Reader): ColumnType {
  const order = findDateOrder(cells, settings.dateFormat);
  return {
    category: 'Date',
    elementData: {},
    read(cell) {
      // without a year of four digits, or with dots after it, the text is more likely a version number
      const date = /\d{4}(?!\.)/.test(cell) ? readWrittenDate(cell, { order, timezone }) : undefined;
      return date && { ...date };
    },
  };
}

export function proposeType(cells: readonly (string | undefined)[], reader: Reader): ColumnType {
  const filled = uniq(cells).filter((cell): cell is string => Boolean(cell?.trim()));
  if (!filled.length) return textColumn;
  return [numberColumn(filled, reader), dateColumn(filled, reader)].find(({ read }) => filled.every(read)) ?? textColumn;
}
