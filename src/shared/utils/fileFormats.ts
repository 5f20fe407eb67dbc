import { dateFormats, decimalFormats } from '../constants/formats';
import type { UserSettings } from '../records';
import { findDateOrder } from './dates/readDates';
import { findDecimalFormat, findFormatOfThousands, findProvenFormat } from './readNumbers';

interface FileSample {
  delimiter: string;
  /** The cells of each column of numbers. */
  numbers: readonly (readonly string[])[];
  /** The cells of all columns of dates. */
  dates: readonly string[];
}

/** How the numbers and dates of a file are written, as far as a column itself does not show it. */
export interface FileFormats extends Pick<UserSettings, 'dateFormat' | 'decimalFormat'> {
  /** Whether the numbers of the file prove its decimal format. Otherwise it is only likely. */
  isProven?: boolean;
}

/**
 * Returns the formats of a file by the cells of all its columns. "1.234" is a number and "03/04/2026" a date in several formats. If a column
 * itself does not show which one is right, the others do.
 */
export function findFileFormats({ delimiter, numbers, dates }: FileSample, settings: FileFormats): FileFormats {
  const all = numbers.flat();
  const proven = findProvenFormat(all);
  const likely = numbers.map(findFormatOfThousands).find(Boolean);
  // where people write a decimal comma, they rarely separate columns by commas, so "1,250" is 1250 there
  const hasPoints = delimiter === ',' && all.some((cell) => cell.includes(','));
  return {
    decimalFormat: proven ?? likely ?? (hasPoints ? decimalFormats.DECIMAL_POINT : settings.decimalFormat),
    isProven: proven !== undefined,
    dateFormat: findDateOrder(dates, settings.dateFormat) === 'day' ? dateFormats.DMY_SLASH : dateFormats.MDY_SLASH,
  };
}

/** Returns the decimal format of an imported column: first its own numbers count, then the others of the file. */
export const findImportedFormat = (cells: readonly string[], { decimalFormat, isProven }: FileFormats): number =>
  findDecimalFormat(cells, isProven ? decimalFormat : (findFormatOfThousands(cells) ?? decimalFormat));
