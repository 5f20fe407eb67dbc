import { expect, test } from 'vitest';
import { decimalFormats } from '../constants/formats';
import { findFileFormats } from './fileFormats';

const { DECIMAL_POINT, DECIMAL_COMMA } = decimalFormats;

test.each<[string, Partial<Parameters<typeof findFileFormats>[0]>, number, number]>([
  ['a price in another column', { numbers: ['1.234', '2,50 €'], delimiter: ',' }, DECIMAL_POINT, DECIMAL_COMMA],
  ['commas between the columns', { numbers: ['1,250', '0', '12,500'], delimiter: ',' }, DECIMAL_COMMA, DECIMAL_POINT],
  ['the user, if any cell is like 31.12.2026', { rows: [['Soap'], ['Ink', '31.12.2026']], delimiter: ',' }, DECIMAL_COMMA, DECIMAL_COMMA],
  ['commas, if a cell is like 10.1.12.20', { rows: [['Router', '10.1.12.20']], delimiter: ',' }, DECIMAL_COMMA, DECIMAL_POINT],
  ['the user, if it has a single column', { rows: [['1.250']], delimiter: ',' }, DECIMAL_COMMA, DECIMAL_COMMA],
  ['the user, if it has semicolons', { numbers: ['1,250', '0', '12,500'], delimiter: ';' }, DECIMAL_COMMA, DECIMAL_COMMA],
  ['the user, if it has tabs', { numbers: ['1.250', '0'], rows: [['31.12.2026']], delimiter: '\t' }, DECIMAL_POINT, DECIMAL_POINT],
])('the decimal format of a file is that of %s', (_name, file, decimalFormat, found) => {
  const sample = { delimiter: ';', rows: [['Soap', '1.250']], numbers: [], dates: [], ...file };
  expect(findFileFormats(sample, { decimalFormat }).decimalFormat).toBe(found);
});
