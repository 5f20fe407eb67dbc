import { expect, test } from 'vitest';
import { decimalFormats } from '../constants/formats';
import { findDecimalFormat, readNumberInput, readWrittenNumber } from './readNumbers';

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

test('a number is read as it is typed or pasted', () => {
  const euros = { elementData: { format: { name: 'currency' }, currencyFormat: { symbol: '€', code: 'EUR', name: 'Euro' } } };
  const cases: [string, number | null | undefined, object?][] = [
    ['25 900,00', 25900],
    ['1.234', 1234],
    ['1,234.56', 1234.56],
    ['3,5 h', 3.5],
    ['\u22127,5', -7.5],
    ['8,9', 8, wholeNumbers],
    ['€ 1.250,50', 1250.5, euros],
    ['12 EUR', 12, euros],
    [' ', null],
    ['1:30', undefined],
    ['120; 250', undefined],
  ];
  for (const [text, number, element] of cases) expect([text, readNumberInput(text, DECIMAL_COMMA, element)]).toEqual([text, number]);
});
