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
 * digits.
 */
function findGroupedFormat(cells: readonly string[]): number | undefined {
  const kinds = new Set(
    cells
      .filter((cell) => cell.trim())
      .map((cell) => {
        const { digits } = splitNumber(cell);
        return /^[+-]?\d{1,3}$/.test(digits) ? 'small' : /^[+-]?\d{1,3}([.,])\d{3}$/.exec(digits)?.[1];
      }),
  );
  if (kinds.size !== 2 || !kinds.has('small')) return undefined;
  return kinds.has(',') ? DECIMAL_POINT : kinds.has('.') ? DECIMAL_COMMA : undefined;
}

function findDecimals({ firstRow, delimiter, numbers, dates }: FileSample, own: number): number | undefined {
  const certain = findCertainFormat(numbers.flat());
  const grouped = numbers.map(findGroupedFormat).find(Boolean);
  // our own exports have semicolons and points in regions where not all users write a decimal comma
  if (certain || firstRow[0] === 'Id') return certain ?? grouped;
  // weights such as "1.375", "2", "5.125" look the same, so something else must speak for groups
  const ofDelimiter = { ',': DECIMAL_POINT, ';': DECIMAL_COMMA }[delimiter];
  if (grouped && [own, ofDelimiter].includes(grouped)) return grouped;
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
