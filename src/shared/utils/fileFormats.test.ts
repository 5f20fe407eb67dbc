import { expect, test } from 'vitest';
import { decimalFormats } from '../constants/formats';
import { findFileFormats, findImportedFormat } from './fileFormats';

const { DECIMAL_POINT, DECIMAL_COMMA } = decimalFormats;

test.each<[string, string[][], string, number, number]>([
  ['a price in another column', [['1.234'], ['2,50 €']], ',', DECIMAL_POINT, DECIMAL_COMMA],
  ['thousands beside hundreds in another column', [['13.680'], ['1.140', '980']], ';', DECIMAL_POINT, DECIMAL_COMMA],
  ['commas between the columns and in numbers', [['1,250', '0', '12,500']], ',', DECIMAL_COMMA, DECIMAL_POINT],
  ['the user, if no number has a comma', [['1.250', '0', '12.500']], ',', DECIMAL_COMMA, DECIMAL_COMMA],
  ['the user, if it has semicolons', [['1,250', '0', '12,500']], ';', DECIMAL_COMMA, DECIMAL_COMMA],
  ['the user, if only another column has hundreds', [['1,250'], ['980']], ';', DECIMAL_COMMA, DECIMAL_COMMA],
])('the decimal format of a file is that of %s', (_name, numbers, delimiter, decimalFormat, found) =>
  expect(findFileFormats({ delimiter, numbers, dates: [] }, { decimalFormat }).decimalFormat).toBe(found),
);

test.each<[string, string[], boolean, number]>([
  ['its thousands beside hundreds', ['1.250 €', '980 €'], false, DECIMAL_COMMA],
  ['that of the file, if other numbers prove it', ['1.250 €', '980 €'], true, DECIMAL_POINT],
  ['that of the file, if it has no hundreds', ['1.250', '0', '12.500', '2'], false, DECIMAL_POINT],
  ['its own decimals', ['1,125', '250', '0,5'], true, DECIMAL_COMMA],
])('the decimal format of an imported column is %s', (_name, cells, isProven, found) =>
  expect(findImportedFormat(cells, { decimalFormat: DECIMAL_POINT, isProven })).toBe(found),
);
