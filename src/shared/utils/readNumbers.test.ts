import { expect, test } from 'vitest';
import { decimalFormats } from '../constants/formats';
import { findDecimalFormat, readPastedNumber, readWrittenNumber } from './readNumbers';

const { DECIMAL_POINT, DECIMAL_COMMA } = decimalFormats;
const wholeNumbers = { elementData: { format: { name: 'integer' } } };

test.each<[string[], number, number]>([
  [['1.234', '1.234,50 €'], DECIMAL_POINT, DECIMAL_COMMA],
  [['1.234', '2.5'], DECIMAL_COMMA, DECIMAL_POINT],
  [['0.923', '1.087'], DECIMAL_COMMA, DECIMAL_POINT],
  [['1.234', 'soon'], DECIMAL_COMMA, DECIMAL_COMMA],
])('a column of numbers like %j has one decimal format', (texts, own, format) => expect(findDecimalFormat(texts, own)).toBe(format));

test('a number is read with its unit, and never cut', () => {
  const texts = ['12 kg', '12 m2', "1'234.50", '1.5E+3', '-7 %', '3,5 h', '5h30', '10:30', '1-2', ''];
  const numbers = [12, 12, 1234.5, 1500, -7, undefined, undefined, undefined, undefined, undefined];
  expect(texts.map((text) => readWrittenNumber(text, DECIMAL_POINT, {}))).toEqual(numbers);
  expect(['8.9', '8.0'].map((text) => readWrittenNumber(text, DECIMAL_POINT, wholeNumbers))).toEqual([undefined, 8]);
});

test('a pasted number is the same as a typed one', () => {
  const read = (text: string, element = {}) => readPastedNumber(text, DECIMAL_COMMA, element);
  expect([read('25 900,00'), read('3,5 h'), read('1.234'), read('8,9', wholeNumbers), read(''), read('soon')]).toEqual([
    25900,
    3.5,
    1234,
    8,
    null,
    undefined,
  ]);
});
