import { dateFormats, decimalFormats } from '../constants/formats';
import type { UserSettings } from '../records';
import { findDateOrder } from './dates/readDates';
import { findCertainFormat, findDecimalFormat, splitNumber } from './readNumbers';

const { DECIMAL_COMMA, DECIMAL_POINT } = decimalFormats;

export interface FileSample {
  firstRow: readonly string[];
  delimiter: string;
  /** The filled cells of each column of numbers. */
  numbers: readonly (readonly string[])[];
  /** The filled cells of all columns of dates. */
  dates: readonly string[];
}

/**
 * In a column such as "12,500", "980", "1,250", the comma groups thousands: among decimals, there would be some with another number of
 * digits. Weights such as "1,375", "2", "5,125" look the same, except that none ends with a zero. Then one of the likely formats decides.
 */
function findGroupedFormat(cells: readonly string[], likely: readonly (number | undefined)[]): number | undefined {
  const numbers = cells.filter((cell) => cell.trim()).map((cell) => splitNumber(cell).digits);
  const kinds = new Set(numbers.map((digits) => (/^[+-]?\d{1,3}$/.test(digits) ? 'small' : /^[+-]?\d{1,3}([.,])\d{3}$/.exec(digits)?.[1])));
  if (kinds.size !== 2 || !kinds.has('small')) return undefined;
  const format = kinds.has(',') ? DECIMAL_POINT : kinds.has('.') ? DECIMAL_COMMA : undefined;
  return likely.includes(format) || numbers.some((digits) => /[.,]\d\d0$/.test(digits)) ? format : undefined;
}

function findDecimals({ firstRow, delimiter, numbers, dates }: FileSample, own: number): number | undefined {
  const likely = [own, { ',': DECIMAL_POINT, ';': DECIMAL_COMMA }[delimiter]];
  const found = findCertainFormat(numbers.flat()) ?? numbers.map((cells) => findGroupedFormat(cells, likely)).find(Boolean);
  // our own exports have semicolons and points in regions where not all users write a decimal comma
  if (found || firstRow[0] === 'Id') return found;
  return delimiter === ';' || dates.some((date) => /^\s*\d{1,2}\.\d{1,2}\.\d/.test(date)) ? DECIMAL_COMMA : undefined;
}

/**
 * Returns the formats of a file by the cells of all its columns. "1.234" is a number and "03/04/2026" a date in several formats. If a column
 * itself does not show which one is right, the others do.
 */
export const findFileFormats = (file: FileSample, { decimalFormat, dateFormat }: Pick<UserSettings, 'dateFormat' | 'decimalFormat'>) => ({
  decimalFormat: findDecimals(file, findDecimalFormat([], decimalFormat)) ?? decimalFormat,
  dateFormat: findDateOrder(file.dates, dateFormat) === 'day' ? dateFormats.DMY_SLASH : dateFormats.MDY_SLASH,
});
