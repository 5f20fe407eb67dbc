import { expect, test, vi } from 'vitest';
import { decimalFormats } from '../constants/formats';
import {
  formatNumber,
  getBytesForFileSizeWithUnit,
  getDecimalPattern,
  getFormattedNumberText,
  getReadableFileSize,
  parseNumberFromInput,
} from './numbers';
import { readNumberInput } from './readNumbers';

const { DECIMAL_POINT, DECIMAL_COMMA } = decimalFormats;
const element = (name?: string) => ({ elementData: name ? { format: { name }, currencyFormat: { symbol: '€' } } : {} });

test('formats numbers according to the user and the field', () => {
  const cases: [any, number, string | undefined, string][] = [
    [1234.5, DECIMAL_COMMA, undefined, '1.234,50'],
    [-1234.567, DECIMAL_POINT, 'decimal', '-1,234.57'],
    [1234, DECIMAL_POINT, 'integer', '1,234'],
    [3.456, DECIMAL_POINT, 'integer', '3.46'],
    [1234.5, DECIMAL_COMMA, 'currency', '€ 1.234,50'],
    ['12 apples', DECIMAL_POINT, 'integer', '12'],
    [0, DECIMAL_POINT, undefined, '0.00'],
    [-0.001, DECIMAL_POINT, 'currency', '€ 0.00'],
    ['apples', DECIMAL_POINT, undefined, ''],
    [Number.NaN, DECIMAL_POINT, undefined, ''],
    [null, DECIMAL_POINT, undefined, ''],
  ];
  for (const [number, decimalFormat, format, text] of cases) {
    expect([number, getFormattedNumberText({ number, decimalFormat, listElement: element(format) })]).toEqual([number, text]);
  }
});

test('a number without a field has only the decimals that it needs', () => {
  expect([1234.5, 0, 2.345].map((number) => formatNumber(number, String(DECIMAL_COMMA)))).toEqual(['1.234,5', '0', '2,35']);
});

test.each([
  ['fr', '1\u202F234\u202F567,50'],
  ['ru_RU', '1\u00A0234\u00A0567,50'],
  ['de', '1.234.567,50'],
])('separates thousands as in the user’s language, and reads them again: %s', (language, text) => {
  const options = { decimalFormat: DECIMAL_COMMA, listElement: {}, language };
  expect(getFormattedNumberText({ number: 1234567.5, ...options })).toBe(text);
  for (const typed of [text, text.replace(/\s/g, ' ')]) expect(readNumberInput(typed, DECIMAL_COMMA)).toBe(1234567.5);
});

test('parses numbers in the format of the user, or else in the other format', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const cases: [string | number, number, string | undefined, number | null][] = [
    ['1.234,5', DECIMAL_COMMA, undefined, 1234.5],
    ['1.234', DECIMAL_COMMA, undefined, 1234],
    ['1.5', DECIMAL_COMMA, undefined, 1.5],
    ['1,234.5', DECIMAL_COMMA, undefined, 1234.5],
    ['1,234.5', DECIMAL_POINT, undefined, 1234.5],
    ['1,5', DECIMAL_POINT, undefined, 1.5],
    ['-0,5', DECIMAL_COMMA, undefined, -0.5],
    [',5', DECIMAL_COMMA, undefined, 0.5],
    ['0.125', DECIMAL_COMMA, undefined, 0.125],
    ['-0,125', DECIMAL_POINT, undefined, -0.125],
    ['€ 0.125', DECIMAL_COMMA, 'currency', 0.125],
    ['12,9', DECIMAL_COMMA, 'integer', 12],
    ['1 234,50', DECIMAL_POINT, undefined, 1234.5],
    ["1'234'567.50", DECIMAL_COMMA, undefined, 1234567.5],
    ['€ 1.234,50', DECIMAL_COMMA, 'currency', 1234.5],
    ['7 €', DECIMAL_POINT, 'currency', 7],
    // numbers are not affected by the format
    [1.234, DECIMAL_COMMA, undefined, 1.234],
    [-3.7, DECIMAL_POINT, 'integer', -3],
    ['', DECIMAL_POINT, undefined, null],
    ['1.2.3', DECIMAL_POINT, undefined, null],
    ['seven', DECIMAL_POINT, undefined, null],
  ];
  for (const [numberInput, decimalFormat, format, number] of cases) {
    expect([numberInput, parseNumberFromInput({ numberInput, decimalFormat, listElement: element(format) })]).toEqual([
      numberInput,
      number,
    ]);
  }
  expect(error).toHaveBeenCalledTimes(3);
  expect([getDecimalPattern().test('1,5'), getDecimalPattern().test('1.5'), getDecimalPattern().test('five')]).toEqual([true, true, false]);
});

test('formats file sizes', () => {
  const cases: [any, any, string][] = [
    [1000, undefined, '1000 B'],
    [1024, undefined, '1 kB'],
    [1536, undefined, '1.5 kB'],
    [1536, 0, '2 kB'],
    [1024 ** 2 - 1, undefined, '1024 kB'],
    [5 * 1024 ** 3, 'x', '5 GB'],
    [0.5, undefined, '0 B'],
    ['letters', undefined, '-'],
  ];
  for (const [bytes, precision, text] of cases) expect([bytes, getReadableFileSize(bytes, precision)]).toEqual([bytes, text]);

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect([getBytesForFileSizeWithUnit(2, 'MB'), getBytesForFileSizeWithUnit(2, 'mb'), getBytesForFileSizeWithUnit(2, 'MiB')]).toEqual([
    2097152, 2097152, 2,
  ]);
  expect(warn).toHaveBeenCalledOnce();
});
