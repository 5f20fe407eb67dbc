/** Reads numbers that were typed, pasted, imported or converted. */
import { decimalFormats } from '../constants/formats';
import type { ListElement } from '../records';
import { getDecimalPattern, parseNumberFromInput, readNumberIn } from './numbers';

type NumberElement = { elementData?: Partial<ListElement['elementData']> | null };

/**
 * Returns the digits of a text such as "€ 12.50" or "12 kg". Other texts with more digits behind the number, such as "10:30", are no
 * number.
 */
function getDigits(written: string, { elementData }: NumberElement): string | undefined {
  const text = written.replace(elementData?.currencyFormat?.symbol || /[$€£¥]/, '').trim();
  const [, digits, unit] = /^([\s\d.,'’+-]*)(.*)$/s.exec(text) ?? [];
  return !unit || /^[\p{L}\p{Sc}%°](?:\D|(?<=m)[23])*$/u.test(unit) ? digits : undefined;
}

/**
 * Returns the decimal format of a column of numbers: the user's own, unless more of them are only valid in the other one. So "1.234"
 * beside "1.234,50" is the same number for all users.
 */
export function findDecimalFormat(texts: readonly string[], decimalFormat: unknown, element: NumberElement = {}): number {
  const { DECIMAL_COMMA, DECIMAL_POINT } = decimalFormats;
  const own = Number(decimalFormat) === DECIMAL_COMMA ? DECIMAL_COMMA : DECIMAL_POINT;
  const other = own === DECIMAL_COMMA ? DECIMAL_POINT : DECIMAL_COMMA;
  let balance = 0;
  for (const text of texts) {
    const digits = getDigits(text, element) ?? '';
    const [isOwn, isOther] = [own, other].map((format) => readNumberIn(format, digits) !== undefined);
    if (isOwn !== isOther) balance += isOwn ? 1 : -1;
  }
  return balance < 0 ? other : own;
}

/** Reads a number, also with a unit. Does not cut decimals for a field of whole numbers, so they are not valid there. */
export function readWrittenNumber(text: string, format: number, element: NumberElement): number | undefined {
  // spreadsheets write very large and small numbers as 1.5E+10
  const isScientific = /^\s*[+-]?\d+(?:\.\d+)?e[+-]?\d{1,3}\s*$/i.test(text);
  const digits = isScientific ? undefined : getDigits(text, element);
  const number = isScientific ? Number(text) : digits && readNumberIn(format, digits);
  if (typeof number !== 'number' || !Number.isFinite(number)) return undefined;
  return element.elementData?.format?.name === 'integer' && !Number.isInteger(number) ? undefined : number;
}

/**
 * Reads a number that a user types or pastes, also with a unit. Returns null for an empty text, and undefined for any other that is not a
 * number.
 */
export function readNumberInput(typed: string, decimalFormat: unknown, element: NumberElement = {}): number | null | undefined {
  // web pages write the minus as a character of its own
  const text = typed
    .replace(element.elementData?.currencyFormat?.symbol ?? '', '')
    .replace('\u2212', '-')
    .trim();
  if (!text) return null;
  const format = findDecimalFormat([text], decimalFormat, element);
  if (!getDecimalPattern().test(text)) return readWrittenNumber(text, format, element);
  return parseNumberFromInput({ decimalFormat: format, numberInput: text, listElement: element }) ?? undefined;
}
