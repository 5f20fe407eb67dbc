import { dateFormats } from '../constants/formats';
import type { UserSettings } from '../records';
import { findDateOrder } from './dates/readDates';
import { findDecimalFormat } from './readNumbers';

type Formats = Pick<UserSettings, 'dateFormat' | 'decimalFormat'>;

/**
 * Returns the formats of a file by the cells of all its columns. "1.234" is a number and "03/04/2026" a date in several formats. If a column
 * itself does not show which one is right, the others do.
 */
export const findFileFormats = (numbers: readonly string[], dates: readonly string[], { decimalFormat, dateFormat }: Formats) => ({
  decimalFormat: findDecimalFormat(numbers, decimalFormat),
  dateFormat: findDateOrder(dates, dateFormat) === 'day' ? dateFormats.DMY_SLASH : dateFormats.MDY_SLASH,
});
