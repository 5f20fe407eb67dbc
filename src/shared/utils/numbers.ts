import { decimalFormats, decimalPatterns } from '../constants/formats';
import type { ListElement, UserSettings } from '../records';
import { typed, type ValidatedParameters, validateParameters } from './validateParameters';

type NumberElement = Pick<ListElement, 'elementData'> | { elementData?: Partial<ListElement['elementData']> | null };

/** The languages that write 1 234,50 instead of 1.234,50. */
const localesWithBlanks: Readonly<Record<string, string>> = { fr: 'fr-FR', ru: 'ru-RU' };

/** Like the locale of the date library, this is the language of the page. The server passes that of each user. */
let pageLanguage = '';
export function setLanguageOfNumbers(language: string): void {
  pageLanguage = language;
}

export const getLocaleForDecimalFormat = (decimalFormat: unknown, language = pageLanguage): string =>
  decimalFormat === decimalFormats.DECIMAL_COMMA ? (localesWithBlanks[language.slice(0, 2)] ?? 'de-DE') : 'en-GB';

/** As many as the format allows. */
const ALL_DECIMALS = 20;

// cached, because creating a formatter takes a hundred times as long as using it
const formatters = new Map<string, Intl.NumberFormat>();
function getFormatter(locale: string, minimumFractionDigits: number, isForFile = false): Intl.NumberFormat {
  const key = `${locale}${minimumFractionDigits}${isForFile}`;
  let formatter = formatters.get(key);
  // without a minus before zeros
  const options = { minimumFractionDigits, maximumFractionDigits: isForFile ? ALL_DECIMALS : 2, signDisplay: 'negative' } as const;
  if (!formatter) formatters.set(key, (formatter = new Intl.NumberFormat(locale, { ...options, useGrouping: !isForFile })));
  return formatter;
}

/** Formats a number for display, with up to two decimals. */
export const formatNumber = (number: number, decimalFormat: unknown): string =>
  getFormatter(getLocaleForDecimalFormat(Number(decimalFormat)), 0).format(number);

const textParameters = {
  decimalFormat: { type: 'number' },
  number: { type: ['number', 'string', 'null', 'NaN'], default: null },
  listElement: typed<NumberElement>('object'),
  language: { type: ['string', 'undefined'] },
  isForFile: { type: 'boolean', default: false },
} as const;

/**
 * Formats a number for display, with two decimals. In a file, which people with other formats may read, it has all decimals and no
 * separators of groups. Returns an empty text if there is no number.
 */
export function getFormattedNumberText(parameters: {
  decimalFormat: number;
  number?: number | string | null;
  listElement: NumberElement;
  language?: string;
  isForFile?: boolean;
}): string {
  let valid: ValidatedParameters<typeof textParameters>;
  try {
    valid = validateParameters(parameters, textParameters);
  } catch (error) {
    console.error(error);
    return '';
  }
  const number = typeof valid.number === 'string' ? Number.parseFloat(valid.number) : valid.number;
  if (number === null || Number.isNaN(number)) return '';

  const { format, currencyFormat } = valid.listElement.elementData ?? {};
  const locale = getLocaleForDecimalFormat(valid.decimalFormat, valid.language);
  // in a file, eleven digits without decimals look like a phone number
  const isWhole = format?.name === 'integer' && !(valid.isForFile && Math.abs(number) >= 1e10);
  const shown = getFormatter(locale, isWhole ? 0 : 2, valid.isForFile).format(number);
  // where people write a decimal comma, "1.375" is 1375, and "1.3750" is not
  const text = valid.isForFile ? shown.replace(/^-?[1-9]\d{0,2}[.,]\d{3}$/, '$&0') : shown;
  return format?.name === 'currency' && currencyFormat?.symbol ? `${currencyFormat.symbol} ${text}` : text;
}

const inputParameters = {
  decimalFormat: { type: 'number' },
  numberInput: { type: ['number', 'string'] },
  listElement: typed<NumberElement>('object'),
} as const;

/** Parses a number in the user's decimal format, or else in the other one. Returns null if the input is not a number. */
export function parseNumberFromInput(parameters: {
  decimalFormat: number;
  numberInput: number | string;
  listElement: NumberElement;
}): number | null {
  let valid: ValidatedParameters<typeof inputParameters>;
  try {
    valid = validateParameters(parameters, inputParameters);
  } catch (error) {
    console.error(error);
    return null;
  }
  const { format, currencyFormat } = valid.listElement.elementData ?? {};
  const isInteger = format?.name === 'integer';
  const { numberInput } = valid;
  // Uses numbers as they are. As text, 1.234 would be read as 1234 for users of the decimal comma.
  if (typeof numberInput === 'number') return isInteger ? Math.trunc(numberInput) : numberInput;

  const text = format?.name === 'currency' ? numberInput.replace(currencyFormat?.symbol ?? '', () => '').trim() : numberInput;
  const plain = toPlainNumber(text, valid.decimalFormat);
  if (plain === null) {
    console.error(`Input ${text} did not match any decimal format`);
    return null;
  }
  const number = isInteger ? Number.parseInt(plain, 10) : Number.parseFloat(plain);
  return Number.isNaN(number) ? null : number;
}

const { DECIMAL_COMMA, DECIMAL_POINT } = decimalFormats;

/** Returns the number without separators of groups and with a decimal point. Null if the text is not in this format. */
function toPlainNumberIn(format: number, text: string): string | null {
  const isComma = format === DECIMAL_COMMA;
  if (!decimalPatterns[isComma ? 'COMMA' : 'POINT'].test(text)) return null;
  const digits = text.trim().replace(isComma ? /[.\s'’]/g : /[,\s'’]/g, '');
  return isComma ? digits.replace(',', '.') : digits;
}

const toPlainNumber = (text: string, decimalFormat: number): string | null =>
  decimalFormat === DECIMAL_COMMA
    ? (toPlainNumberIn(DECIMAL_COMMA, text) ?? toPlainNumberIn(DECIMAL_POINT, text))
    : (toPlainNumberIn(DECIMAL_POINT, text) ?? toPlainNumberIn(DECIMAL_COMMA, text));

/** Parses a text in exactly this decimal format, unlike `parseNumberFromInput`. */
export function readNumberIn(format: number, text: string): number | undefined {
  const plain = toPlainNumberIn(format, text);
  return plain === null ? undefined : Number(plain);
}

/** Formats the number for an input, with all its digits. */
export function toNumberInput(number: number | string | null | undefined, decimalFormat: unknown): string {
  const text = String(number ?? '');
  return Number(decimalFormat) === decimalFormats.DECIMAL_COMMA ? text.replace('.', ',') : text;
}

/** The digits of a search, without zeros at the ends, which a number can be shown with. */
export const toSearchedDigits = (query: string): string => query.replace(/\D/g, '').replace(/^0+|0+$/g, '');

/**
 * Returns the texts by which a search finds a number: with all its digits, and as it is shown, with and without separators of groups. The
 * symbol of a currency is left out. Formatting takes long, so numbers without any of the searched digits are only returned as they are.
 */
export function toSearchedTexts(
  number: number,
  digits: readonly string[],
  { elementData }: NumberElement,
  { decimalFormat, language }: Pick<UserSettings, 'decimalFormat' | 'language'> = {},
): string[] {
  const written = String(number);
  const isRounded = /\.\d{3}/.test(written);
  if (!isRounded && !digits.some((part) => written.replace('.', '').includes(part))) return [written];
  const format = Number(decimalFormat);
  const locale = getLocaleForDecimalFormat(format, language);
  const shown = getFormatter(locale, elementData?.format?.name === 'integer' ? 0 : 2).format(number);
  const withoutGroups = shown.replace(format === DECIMAL_COMMA ? /[.\s]/g : /,/g, '');
  return [written, toNumberInput(number, format), withoutGroups, shown.replace(/\s/g, ' ')];
}

/** Returns the pattern for input in this decimal format. Without a format, it accepts both. */
export function getDecimalPattern(decimalFormat?: unknown): RegExp {
  const { COMMA, POINT } = decimalPatterns;
  if (decimalFormat === decimalFormats.DECIMAL_COMMA) return COMMA;
  if (decimalFormat === decimalFormats.DECIMAL_POINT) return POINT;
  return new RegExp(`(?:${COMMA.source}|${POINT.source})`, 'i');
}

const units = ['B', 'kB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** Formats bytes: 1536 becomes "1.5 kB". */
export function getReadableFileSize(bytes: number | string | null | undefined, precision: unknown = 1): string {
  const count = Number.parseFloat(String(bytes));
  if (!Number.isFinite(count)) return '-';
  if (count < 1) return '0 B';
  const power = Math.min(Math.floor(Math.log2(count) / 10), units.length - 1);
  const digits = typeof precision === 'number' && !Number.isNaN(precision) ? precision : 1;
  return `${Number((count / 1024 ** power).toFixed(digits))} ${units[power]}`;
}

/** Returns the number of bytes: 2 "MB" are 2097152. */
export function getBytesForFileSizeWithUnit(size: number, unit: string): number {
  const power = units.findIndex((known) => known.toLowerCase() === String(unit).toLowerCase());
  if (power < 0) {
    console.warn('getBytesForFileSizeWithUnit: Unknown unit', unit);
    return size;
  }
  return size * 1024 ** power;
}
