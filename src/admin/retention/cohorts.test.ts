/*
 * Tests the retention percentages, colors, texts and chart lines, mostly on three small cohorts of
 * consecutive days, of which the later ones have fewer values. The expected numbers can be worked
 * out by hand from `cohorts`.
 */
import { expect, it } from 'vitest';
import { formatPercentage, getPeriodEnd, periodUnits, toCurves, toMatrix, toRegistrationLines } from './cohorts';

const [day, week, month] = periodUnits;
/**
 * Returns the last part of the text id in lower case, so `DATE_AND_TIME.DURATION_UNITS.DAYS` gives
 * `days`.
 */
const translate = (id: string) => id.split('.').at(-1)!.toLowerCase();
/**
 * The first count is both the registrations and the total, and the others belong to the days
 * after. The dates have a fixed `0` before the day, so they must stay below the 10th.
 */
const row = (date: number, ...counts: number[]) => ({
  date: `2024-03-0${date}`,
  total: counts[0],
  values: counts.map((count, index) => ({ date: `2024-03-0${date + index}`, count })),
});
const cohorts = { unit: day, periodX: 3, rows: [row(2, 20, 9, 2), row(3, 10, 1), row(4, 0)] };

it('formatPercentage rounds half up, and writes 100 without decimals', () => {
  expect([formatPercentage(1, 3, 1), formatPercentage(3, 3, 1), formatPercentage(1, 8), formatPercentage(0, 0)]).toEqual([
    '33.3%',
    '100%',
    '13%',
    '0%',
  ]);
});

it('getPeriodEnd counts forward from a start in calendar arithmetic', () => {
  expect(getPeriodEnd('2024-03-02', 'start', 28, week)).toBe('2024-09-14');
  expect(getPeriodEnd('2024-01-31', 'start', 1, month)).toBe('2024-02-29');
  expect(getPeriodEnd('2024-03-02', 'end', 28, week)).toBe('2024-03-02');
});

it('toMatrix sums a column over the cohorts that reached it, and makes the highest share darkest', () => {
  const { headers, rows } = toMatrix(cohorts, translate);
  // In the second column, (9 + 1) / (20 + 10) is 33%. Only the first cohort reached the third, so
  // 2 / 20 is 10%.
  expect(headers.map(({ figure }) => figure)).toEqual(['100%', '33%', '10%']);
  expect(rows[0].cells.map(({ background }) => background)).toEqual(['#222', 'hsla(211, 100%, 20%, 1)', 'hsla(211, 100%, 80%, 1)']);
  expect(rows[0].cells[1].explanation).toBe('45% of users that registered on Sat, 02.03.2024 were still active 1 days later.');
  const [weekRow] = toMatrix({ unit: week, periodX: 1, rows: [{ date: '2024-W09', total: 0, values: [] }] }, translate).rows;
  expect(weekRow).toMatchObject({ title: '2024', subTitle: '9th Week' });
});

it('the charts have a line per cohort, and a line per period since registration', () => {
  expect(toCurves(cohorts, translate).datasets[0].data).toEqual([
    { x: 'Days 1', y: 45, count: 9 },
    { x: 'Days 2', y: 10, count: 2 },
  ]);
  // The empty cohort of the 4th adds a 0 to the line of registrations and nothing to the others.
  expect(toRegistrationLines(cohorts, translate).datasets.map(({ data }) => data.map(({ y }) => y))).toEqual([[20, 10, 0], [9, 1], [2]]);
});
