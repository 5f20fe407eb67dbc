/*
 * Formats a byte count for display and generates a sample CSV with due dates that start today.
 */
import { random } from 'lodash-es';
import { moment } from '../../shared/dateTime';

const units = ['bytes', 'KB', 'MB', 'GB', 'TB', 'PB'];

/** Returns "1.5 KB" for 1536. */
export function readableSize(size: number): string {
  if (!Number.isFinite(size)) return '';
  // Each unit spans ten powers of two: 1048576 has the logarithm 20, so power 2 and "1.0 MB".
  // Sizes below 1 skip the logarithm, and the largest ones stay in PB.
  const power = size < 1 ? 0 : Math.min(Math.floor(Math.log2(size) / 10), units.length - 1);
  return `${(size / 1024 ** power).toFixed(power ? 1 : 0)} ${units[power]}`;
}

const exampleTitles = [
  'Build spaceship',
  'Establish mars colony',
  'Choose cool color for ship',
  'Fuel tanks',
  'Find crew',
  'Test hibernation boxes',
  'Choose flight menu',
  'Find a name for colony',
];

export const makeExampleCsv = () =>
  [
    'Title,Due Date,Estimation',
    ...exampleTitles.map((title, days) => `${title},${moment().add(days, 'days').format('MM/DD/YYYY')},${random(1, 5)}`),
  ].join('\n');
