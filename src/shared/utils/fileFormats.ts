import { dateFormats, decimalFormats } from '../constants/formats';
import type { UserSettings } from '../records';
import { findDateOrder } from './dates/readDates';
import { findDecimalFormat } from './readNumbers';

interface FileSample {
  delimiter: string;
  /** All cells of the file, also those that are not imported. */
  rows: readonly (readonly string[])[];
  /** The cells of all columns of numbers. */
  numbers: readonly string[];
  /** The cells of all columns of dates. */
  dates: readonly string[];
}

const isDateWithPoints = (cell: string) => /^\s*\d{1,2}\.\d{1,2}\.(?:\d\d){1,2}(?![.\d])/.test(cell);

/**
 * Returns the formats of a file by the cells of all its columns. "1.234" is a number and "03/04/2026" a date in several formats. If a column
 * itself does not show which one is right, the others do.
 */
export function findFileFormats(
  { delimiter, rows, numbers, dates }: FileSample,
  settings: Pick<UserSettings, 'dateFormat' | 'decimalFormat'>,
) {
  // a file with a single column has no delimiter, but is parsed as if it were a comma
  const hasCommas = delimiter === ',' && rows.some((row) => row.length > 1);
  // where people write a decimal comma, they rarely separate columns by commas, and often write dates as 31.12.2026
  const hasPoints = hasCommas && !rows.some((row) => row.some(isDateWithPoints));
  return {
    decimalFormat: findDecimalFormat(numbers, hasPoints ? decimalFormats.DECIMAL_POINT : settings.decimalFormat),
    dateFormat: findDateOrder(dates, settings.dateFormat) === 'day' ? dateFormats.DMY_SLASH : dateFormats.MDY_SLASH,
  };
}
