/*
 * Checks the calculations of the timeline on plain values, without rendering anything. The dates
 * lie in March 2026, which begins on a Sunday, so weekends fall on the 7th and 8th and so on.
 * Stored values and expected updates both pass through withKeys, which gives them the key prefix
 * of the field 'd'.
 */
import { describe, expect, it } from 'vitest';
import { moment } from '../../shared/dateTime';
import type { ListElement, ListEntry } from '../../shared/records';
import { getNumberOfSpanningDays } from '../../shared/utils/dates/dates';
import { toDay } from '../timeAxis/days';
import { evaluateWorkloadOnDay, getWorkloadStatistics } from '../timeAxis/workload';
import { getUpdateParamsForDndState, getUpdateParamsForNewStart } from './dateUpdates';
import { getLagTimeSpan, getPathData } from './dependencyArrows';
import { moveSelection } from './ganttShortcuts';
import { type DragMode, getDateDeltas } from './geometry';

/** Returns the date as stored. An all-day date has no time zone. */
const at = (text: string) => (text.includes(':') ? moment(`2026-03-${text}`).format() : `2026-03-${text}`);
/**
 * Months count from 0 in moment, so 2 is March.
 */
const day = (date: number) => toDay(moment([2026, 2, date]));
const withKeys = (values: object) => Object.fromEntries(Object.entries(values).map(([part, value]) => [`d_${part}`, value]));

it('gives an undated entry a day without a time, which is the same day in every time zone', () => {
  const start = moment('2026-03-10T20:30');
  const write = (stored: object) =>
    getUpdateParamsForNewStart({ uuid: 'd' } as ListElement, withKeys(stored) as unknown as ListEntry, start);
  // An end on the new start day is still valid, so it is not part of the update.
  expect(write({ endDate: at('10') })).toEqual(withKeys({ date: at('10') }));
  // Here the end on the 9th lies before the new start on the 10th and is cleared. The stored time
  // flag is switched off as well.
  expect(write({ endDate: at('09'), hasTime: true })).toEqual(withKeys({ date: at('10'), hasTime: false, endDate: null }));
});

describe('dropping a bar', () => {
  // The columns are name, stored values, drag mode, distance in days and expected update. A move
  // by 1.5 days takes the 2nd to the 4th, while 0.49 changes nothing. Three days from the 2nd
  // cover the 2nd to the 4th, so a start dragged by 9 days stops at the 4th.
  it.each<[string, object, DragMode, number, object]>([
    ['a move rewrites the duration in days', { date: at('02'), duration: '1 week' }, 'both', 1.5, { date: at('04'), duration: '7 days' }],
    ['less than half a day writes nothing', { date: at('02') }, 'both', 0.49, {}],
    ['the start stops at the end', { date: at('02'), duration: '3 days' }, 'start-date', 9, { date: at('04'), duration: null }],
    ['the end stops at the start', { date: at('02'), endDate: at('05') }, 'end-date', -9, { endDate: null }],
    ['a timed move keeps its length', { date: at('02 09:00'), duration: '90 minute', hasTime: true }, 'both', 1, { date: at('03 09:00') }],
    [
      'a timed handle keeps the time at which it ends',
      { date: at('02 09:00'), duration: '2 hour', hasTime: true },
      'end-date',
      0.1,
      { duration: null, endDate: at('03 11:00') },
    ],
    [
      'an end before the start is cleared',
      { date: at('02 18:00'), endDate: at('03 10:00'), hasTime: true },
      'start-date',
      1,
      { date: at('03 18:00'), endDate: null },
    ],
  ])('%s', (_name, stored, dragMode, days, written) => {
    const [listEntry, listElement] = [withKeys(stored) as unknown as ListEntry, { uuid: 'd' } as ListElement];
    const sourceDurationInDays = getNumberOfSpanningDays({ listEntry, listElement });
    // The deltas depend on the duration before the drag, so it has to be measured on the stored
    // entry first.
    const state = { listEntry, dragMode, sourceDurationInDays, ...getDateDeltas(dragMode, days, sourceDurationInDays) };
    expect(getUpdateParamsForDndState(listElement, state)).toEqual(withKeys(written));
  });
});

describe('dependencies', () => {
  it('rounds the corners of a path', () => {
    // The line leaves 10 to the left, at x 30, and each corner is an arc of radius 5. The vertical
    // part therefore runs at x 25, from y 12 to y 36.
    expect(getPathData('ss', [40, 7], [90, 41])).toBe('M 40,7 L 30, 7 a 5,5 0 0 0 -5, 5 L 25, 36 a 5,5 0 0 0 5, 5 L 90, 41');
    // This arrow leads upwards and has to pass around both ends. Its long horizontal part runs at
    // y 272, halfway between 289 and 255.
    expect(getPathData('sf', [747, 289], [808, 255])).toBe(
      'M 747,289 L 737, 289 a 5,5 0 0 1 -5, -5 L 732, 277 a 5,5 0 0 1 5, -5 L 818, 272 a 5,5 0 0 0 5, -5 L 823, 260 a 5,5 0 0 0 -5, -5 L 808, 255',
    );
  });

  // The other entry spans the 1st to the 10th. A positive lag begins on the day after it, and a
  // negative one counts back from its last day: a week from the 10th reaches the 4th, with both
  // days included.
  it.each([
    ['0 day', undefined],
    ['2 days', { start: day(11), end: day(12) }],
    ['-1 week', { start: day(4), end: day(10) }],
  ])('places a lag of %s', (lag, span) => {
    expect(getLagTimeSpan({ start: day(1), end: day(10) }, { type: 'sf', lag, text: '' })).toEqual(span);
  });
});

describe('workload', () => {
  const rules = { excludeSaturdays: true, excludeSundays: true, maxWorkloadPerDayAndUser: 8 };

  it('spreads hours over working days and people', () => {
    // The 6th is a Friday and the 9th a Monday. With the weekend left out, 16 hours over 2 days
    // and 2 people make 4 hours a day for each person.
    const fridayToMonday = { uuid: 'a', timeSpan: { start: day(6), end: day(9) }, hours: 16, userIds: [1, 2], isDone: true };
    const { days, columns } = getWorkloadStatistics([fridayToMonday], 'month', rules).get(1) ?? {};
    expect([...(days ?? [])].map(([key, { workload }]) => [key, workload])).toEqual([
      [day(6), 4],
      [day(9), 4],
    ]);
    // The month column adds up both days to 8 hours, and none of them are open because the task is
    // done.
    expect(columns?.get(day(1))).toMatchObject({ workload: 8, workloadOfOpenTasks: 0 });
  });

  // The limit is 8 hours: reaching it gives a warning, and exceeding it is a problem. The 7th is
  // an excluded Saturday, where a single hour is already too much.
  it.each([
    [2, 7.15, 'FINE'],
    [2, 8, 'WARNING'],
    [2, 8.05, 'PROBLEMATIC'],
    [7, 1, 'PROBLEMATIC'],
  ])('rates March %i with %d hours as %s', (date, hours, rating) => {
    expect(evaluateWorkloadOnDay(day(date), hours, rules)).toBe(rating);
  });
});

it.each([
  ['', -1, false, 'a'],
  ['bc', 1, true, 'bcd'],
  ['bc', -1, true, 'b'],
  ['dc', 1, false, 'c'],
  ['d', 1, true, undefined],
])('moveSelection of "%s" by %i, extending: %s', (selected, distance, extend, result) => {
  // Each letter stands for one entry. The optional call lets undefined through, the result when
  // the selection cannot be extended past the last entry.
  expect(moveSelection([...'abcd'], [...selected], distance, extend)?.join('')).toBe(result);
});
