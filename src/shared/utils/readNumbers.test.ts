import { expect, test } from 'vitest';
import { decimalFormats } from '../constants/formats';
import { findDecimalFormat, findUnit, readNumberInput, readWrittenNumber } from './readNumbers';

const { DECIMAL_POINT, DECIMAL_COMMA } = decimalFormats;
const wholeNumbers = { elementData: { format: { name: 'integer' } } };

test.each<[string[], number, number]>([
  [['1.234', '1.234,50 €'], DECIMAL_POINT, DECIMAL_COMMA],
  [['1.234', '2.5'], DECIMAL_COMMA, DECIMAL_POINT],
  [['0.923', '1.087'], DECIMAL_COMMA, DECIMAL_POINT],
  [['1.234', 'soon'], DECIMAL_COMMA, DECIMAL_COMMA],
  [['1,250', 'paid 15.03', 'ca. 3.5', '3.5 open'], DECIMAL_COMMA, DECIMAL_COMMA],
  [['1.250 kg', '7,5 kg'], DECIMAL_POINT, DECIMAL_COMMA],
  // our own texts of 1.125 and 250
  [['1.125', '250'], DECIMAL_POINT, DECIMAL_POINT],
])('a column of numbers like %j has one decimal format', (texts, own, format) => expect(findDecimalFormat(texts, own)).toBe(format));

const euros = { elementData: { format: { name: 'currency' }, currencyFormat: { symbol: '€' } } };

test.each<[string, (number | undefined)[], object?]>([
  ["1'234.50; 1.5E+3; -7 %; 12 kg; 10:30; 1-2; ", [1234.5, 1500, -7, undefined, undefined, undefined, undefined]],
  ['12 m2; 3.5 m2; paid 15.03; none', [12, 3.5, undefined, undefined]],
  ['7.5 h; 45 min; 7:30; 5h30', [7.5, undefined, undefined, undefined]],
  ['12 kg; 500 g', [undefined, undefined]],
  ['10k; 25k', [undefined, undefined]],
  ['12,50 EUR; € 1.250; 8 Euro; 0; paid 15.03', [12.5, 1250, 8, 0, undefined]],
  ['12.50 EUR; $5; 7', [undefined, undefined, 7]],
  ['$5; 12.50 USD', [undefined, undefined], euros],
  ['8.9; 8.0', [undefined, 8], wholeNumbers],
])('a column of "%s" is read as %j: without its unit, but no number is cut', (column, numbers, element = {}) => {
  const texts = column.split('; ');
  const format = findDecimalFormat(texts, DECIMAL_POINT);
  expect(texts.map((text) => readWrittenNumber(text, format, element, findUnit(texts)))).toEqual(numbers);
});

test('a number is read as it is typed or pasted, beside a percent sign or the currency of the field', () => {
  const kronor = { elementData: { currencyFormat: { symbol: 'Skr' } } };
  const cases: [string, number | null | undefined, object?][] = [
    ['25 900,00', 25900],
    ['1.234', 1234],
    ['1,234.56', 1234.56],
    ['1,5E+10', 15e9],
    ['\u22127,5', -7.5],
    ['１，２３４．５', 1234.5],
    ['￥１２０', 120],
    ['12²', undefined],
    ['12 %', 12],
    ['8,9', 8, wholeNumbers],
    ['-€ 1.250,50', -1250.5, euros],
    ['12 eur', 12, euros],
    ['25 Euro', 25, euros],
    ['25 euros', 25, euros],
    ['100 kr', 100, kronor],
    ['120円', 120],
    ['100 USD', undefined, euros],
    ['$100', undefined, euros],
    ['12€50', undefined, euros],
    ['50 ct', undefined, euros],
    ['12 EUR', undefined],
    ['10k', undefined],
    ['25 Tsd.', undefined],
    ['45 min', undefined],
    ['12,50 S', undefined],
    [' ', null],
    ['€', undefined, euros],
    ['1:30', undefined],
    ['120; 250', undefined],
  ];
  for (const [text, number, element] of cases) expect([text, readNumberInput(text, DECIMAL_COMMA, element)]).toEqual([text, number]);
});
