/** Reads numbers that were typed, pasted, imported or converted. */
import { uniq } from 'lodash-es';
import { currencies, decimalFormats } from '../constants/formats';
import type { ListElement } from '../records';
import { getDecimalPattern, parseNumberFromInput, readNumberIn } from './numbers';
import { toHalfWidth } from './texts/toHalfWidth';

const { DECIMAL_COMMA, DECIMAL_POINT } = decimalFormats;

type NumberElement = { elementData?: Partial<ListElement['elementData']> | null };

/** Splits a text such as "€ -12.50" or "12 kg" into its digits with their sign, and what stands in front of them and behind. */
function splitNumber(text: string) {
  // web pages write the minus as a character of its own, and Japanese amounts often end with 円 instead of beginning with ¥
  const plain = toHalfWidth(text).replace('\u2212', '-').replace('円', '¥');
  const [, before, digits, after] = /^([^\d.,]*)([\d\s.,'’]*)(.*)$/s.exec(plain)!;
  const sign = /[+-]/.exec(before)?.[0] ?? '';
  return { digits: sign + digits.trim(), before: before.replace(sign, '').trim(), after: after.trim() };
}

/** Returns how people write a currency, for example "€", "EUR", "Euro" and "euros", or "Skr" and "kr". */
function currencyNamesOf(symbol: string): string[] {
  const { code, name } = currencies.find((currency) => currency.symbol === symbol) ?? {};
  const word = name?.split(' ').at(-1);
  const names = [symbol, symbol.replace(/^[A-Z]+(?=[$¥]|kr$)/i, ''), ...(code ? [code, `${word}`, `${word}s`] : [])];
  return names.map((one) => one.toLowerCase());
}

/** The symbol by each name. Of several currencies with the same name, such as "$", the first counts. */
const symbols = new Map(currencies.toReversed().flatMap(({ symbol }) => currencyNamesOf(symbol).map((name) => [name, symbol])));
const findSymbol = (sign: string) => symbols.get(sign.toLowerCase());

/** The only units that are left out without a question, because they do not change the number. */
const measures = ['kg', 'g', 'm', 'm²', 'm2', 'km', 'l', 'h', '°C'];

const units = new Set(['', '%', ...measures, ...symbols.values()]);

/**
 * Returns what stands beside a number: a measure, "%", the symbol of a currency, or nothing. Returns undefined for remarks such as
 * "paid 04.12", and for "10k", "45 min" and "7:30", which are other numbers than their digits.
 */
function unitOf({ digits, before, after }: ReturnType<typeof splitNumber>): string | undefined {
  const [unit, other] = [after || before, before || after].map((sign) => findSymbol(sign) ?? sign);
  return unit === other && units.has(unit) && /\d/.test(digits) ? unit : undefined;
}

/** Returns the measure that stands beside all numbers of a column, or its only currency, or an empty text. */
export function findUnit(texts: readonly string[]): string {
  const all = uniq(texts.map((text) => unitOf(splitNumber(text)))).filter((unit) => unit !== undefined);
  const [unit = '', ...others] = all.length > 1 ? all.filter(findSymbol) : all;
  return others.length ? '' : unit;
}

/**
 * Returns the digits of a number, which may stand beside a percent sign, the unit of its column, or the field's currency. "10k", "50 ct" and
 * "100 USD" in a field for euros are other numbers than their digits.
 */
function getDigits(text: string, { elementData }: NumberElement, unit?: string): string | undefined {
  const { digits, before, after } = splitNumber(text);
  const symbol = elementData?.currencyFormat?.symbol;
  function isCurrency(sign: string) {
    if (symbol) return currencyNamesOf(symbol).includes(sign.toLowerCase());
    return unit === undefined ? /^[$€£¥]$/.test(sign) : findSymbol(sign) === unit;
  }
  const isMeasure = measures.includes(after) && after === unit;
  const isHarmless = (!before || isCurrency(before)) && (!after || after === '%' || isMeasure || isCurrency(after));
  return isHarmless ? digits : undefined;
}

/** Returns the digits of all texts that are numbers, perhaps with a unit. */
const digitsOf = (texts: readonly string[]) =>
  texts.map(splitNumber).flatMap((number) => (unitOf(number) === undefined ? [] : number.digits));

/** Returns the decimal format that numbers prove, because more of them are only valid in it than in the other one. */
export function findProvenFormat(texts: readonly string[]): number | undefined {
  const numbers = digitsOf(texts);
  const countIn = (format: number) => numbers.filter((digits) => readNumberIn(format, digits) !== undefined).length;
  const balance = countIn(DECIMAL_COMMA) - countIn(DECIMAL_POINT);
  if (balance === 0) return undefined;
  return balance > 0 ? DECIMAL_COMMA : DECIMAL_POINT;
}

/** Returns the decimal format in which "1.250" is 1250, if it stands beside a number such as "980": such columns rarely have three decimals. */
export function findFormatOfThousands(texts: readonly string[]): number | undefined {
  const numbers = digitsOf(texts);
  const hasHundreds = numbers.some((digits) => /^[+-]?[1-9]\d\d$/.test(digits));
  const thousands = numbers.find((digits) => /[.,]\d{3}$/.test(digits));
  if (!hasHundreds || !thousands) return undefined;
  return thousands.includes('.') ? DECIMAL_COMMA : DECIMAL_POINT;
}

/**
 * Returns the decimal format of a column of numbers: the given one, unless they prove the other. So "1.234" beside "1.234,50" is the same number
 * for all users.
 */
export const findDecimalFormat = (texts: readonly string[], decimalFormat: unknown): number =>
  findProvenFormat(texts) ?? (Number(decimalFormat) === DECIMAL_COMMA ? DECIMAL_COMMA : DECIMAL_POINT);

/** Reads a number of a column with this unit. Does not cut decimals for a field of whole numbers, so they are not valid there. */
export function readWrittenNumber(text: string, format: number, element: NumberElement, unit?: string): number | undefined {
  // spreadsheets write very large and small numbers as 1.5E+10
  const isScientific = /^\s*[+-]?\d+(?:[.,]\d+)?e[+-]?\d{1,3}\s*$/i.test(text);
  const digits = isScientific ? undefined : getDigits(text, element, unit);
  const number = isScientific ? Number(text.replace(',', '.')) : digits && readNumberIn(format, digits);
  if (typeof number !== 'number' || !Number.isFinite(number)) return undefined;
  return element.elementData?.format?.name === 'integer' && !Number.isInteger(number) ? undefined : number;
}

/** Reads a number that a user types or pastes. Returns null for an empty text, and undefined for any other that is not a number. */
export function readNumberInput(typed: string, decimalFormat: unknown, element: NumberElement = {}): number | null | undefined {
  if (!typed.trim()) return null;
  const format = findDecimalFormat([typed], decimalFormat);
  const digits = getDigits(typed, element);
  if (!digits || !getDecimalPattern().test(digits)) return readWrittenNumber(typed, format, element);
  return parseNumberFromInput({ decimalFormat: format, numberInput: digits, listElement: element }) ?? undefined;
}
