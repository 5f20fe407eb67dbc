import { expect, test } from 'vitest';
import { decimalFormats } from '../constants/formats';
import { type FileSample, findFileFormats } from './fileFormats';

const { DECIMAL_POINT, DECIMAL_COMMA } = decimalFormats;

test.each<[string, Partial<FileSample>, number, number]>([
  ['a price in another column', { numbers: [['1.234'], ['2,50']], firstRow: ['Id'] }, DECIMAL_POINT, DECIMAL_COMMA],
  ['groups of three digits beside small numbers', { numbers: [['12,500', '980']], delimiter: ';' }, DECIMAL_COMMA, DECIMAL_POINT],
  ['such groups without a zero, and commas', { numbers: [['12,375', '980']] }, DECIMAL_COMMA, DECIMAL_POINT],
  ['commas and the user, beside three decimals', { numbers: [['1.375', '2', '5.125']] }, DECIMAL_POINT, DECIMAL_POINT],
  ['semicolons and the user, beside three decimals', { numbers: [['1,375', '2']], delimiter: ';' }, DECIMAL_COMMA, DECIMAL_COMMA],
  ['the user alone, beside three decimals and tabs', { numbers: [['1.375', '2']], delimiter: '\t' }, DECIMAL_POINT, DECIMAL_POINT],
  ['groups in our own export', { numbers: [['12,500', '980']], delimiter: ';', firstRow: ['Id'] }, DECIMAL_COMMA, DECIMAL_POINT],
  ['small numbers in another column only', { numbers: [['12,500'], ['980']] }, DECIMAL_COMMA, DECIMAL_COMMA],
  ['numbers without groups from 1,000 on', { numbers: [['1,125', '1500', '3']] }, DECIMAL_COMMA, DECIMAL_COMMA],
  ['semicolons', { numbers: [['12.500']], delimiter: ';' }, DECIMAL_POINT, DECIMAL_COMMA],
  ['dates with points', { numbers: [['12.500']], dates: ['31.12.2026'], delimiter: '\t' }, DECIMAL_POINT, DECIMAL_COMMA],
  ['dates with slashes', { numbers: [['12.500']], dates: ['31/12/2026'] }, DECIMAL_POINT, DECIMAL_POINT],
  ['our own export', { numbers: [['12.500']], delimiter: ';', firstRow: ['Id'] }, DECIMAL_POINT, DECIMAL_POINT],
])('the decimal format of a file is found by %s', (_name, file, decimalFormat, found) => {
  const sample = { firstRow: ['Name'], delimiter: ',', numbers: [], dates: [], ...file };
  expect(findFileFormats(sample, { decimalFormat }).decimalFormat).toBe(found);
});
