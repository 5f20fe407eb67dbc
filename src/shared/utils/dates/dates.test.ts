/*
 * Checks the calculations with days, durations, filter ranges and recurring events, mostly against
 * written-out results, and in two tests against a second way to get the same dates. All of it runs
 * in the time zone of Berlin, so the expected local times depend on that setting. Some tests also
 * set the clock or switch to the server, and a hook after each test puts both back.
 */
import '../../dateLocales';
import { RRule } from 'rrule';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { dateTimeFilterModi } from '../../constants/filters';
import { startOfTheWeekValues } from '../../constants/formats';
import { moment } from '../../dateTime';
import { host, runOnServer } from '../../host';
import { buildDateRange } from './dateRanges';
import {
  describeDueDate,
  differenceInCalendarDays,
  formatDayAndMonth,
  formatLongDay,
  formatMonthAndYear,
  getDateDisplayString,
  getDurationDiff,
  getEndDate,
  getNumberOfSpanningDays,
  getTimeSpanInDays,
  hasDateChanged,
  isAllDay,
  isDayDate,
  toDayDate,
  toDayString,
} from './dates';
import { formatDuration, getOffsetBetweenDates, normalizeDurationString, splitDurationString } from './durations';
import { numberOccurrences } from './numberedOccurrences';
import { createRRule } from './recurrence';
import { readDate } from './universalMoment';

beforeAll(() => {
  // Berlin is one hour ahead of UTC in winter and two in summer, so 08:00Z on 4 March reads 09:00.
  // In 2024 its clocks change on 31 March and 27 October, and several cases lie around these
  // nights.
  vi.stubEnv('TZ', 'Europe/Berlin');
});
// the next test file may run in the same process
afterAll(() => void vi.unstubAllEnvs());
// Without this, a fixed clock or the server mode from one test would change the dates in the next
// one, also when an expectation has failed halfway.
afterEach(() => {
  vi.useRealTimers();
  host.weAreOnTheClient = true;
});

test.each(['2024-02-29', '2023-02-29', '2024-13-01', '2024-00-10', '0050-01-02', '2024-03-31T02:30:00', '2024-05', 5, null])(
  'parses %j like the date library',
  (input) => {
    // The inputs include days that do not exist, a local time that the change to summer time skips
    // in Berlin, and values that are not texts. Comparing the validity as well as the format
    // covers the rejected ones.
    const [read, expected] = [readDate(input), moment(input)];
    expect([read.isValid(), read.format()]).toEqual([expected.isValid(), expected.format()]);
  },
);

test('splits a duration into an integer and a unit', () => {
  // Upper and lower case matter for single letters: "M" is a month and "m" a minute, while "q" is
  // no unit at all. The number is the digits directly before the unit, so "1.5 days" gives 5.
  const cases: [string, [number, string] | null][] = [
    ['3 days', [3, 'day']],
    ['3d', [3, 'day']],
    ['3D', [3, 'date']],
    ['2 M', [2, 'month']],
    ['2 m', [2, 'minute']],
    ['4 Q', [4, 'quarter']],
    ['4 q', null],
    ['-3 days', [-3, 'day']],
    ['--3 days', [3, 'day']],
    ['- - 3 days', [3, 'day']],
    ['-0 day', [0, 'day']],
    ['in 3 days', [3, 'day']],
    ['1.5 days', [5, 'day']],
    ['35', null],
    ['days', null],
    ['3 min', null],
    ['', null],
  ];
  // The text stands on both sides so that a failing case shows its input. `toEqual` also tells -0
  // from 0, so "-0 day" has to give a plain zero.
  for (const [text, pair] of cases) expect([text, splitDurationString(text)]).toEqual([text, pair]);
  expect(normalizeDurationString('-0 Days')).toBe('0 day');
});

test('converts an amount to a duration in the largest possible unit without a fraction', () => {
  // Amounts are rounded to whole minutes first: 20 seconds become 0 and 40 become 1. 90 minutes
  // would be 1.5 hours and therefore stay minutes. An average month has 30.436875 days, or 43829.1
  // minutes, which no larger unit divides evenly. An unknown unit counts as zero.
  const cases: [number, string, string][] = [
    [20, 'seconds', '0 minute'],
    [40, 'seconds', '1 minute'],
    [1440, 'minutes', '1 day'],
    [-1440, 'minutes', '-1 day'],
    [90, 'minutes', '90 minute'],
    [14, 'days', '2 week'],
    [1, 'month', '43829 minute'],
    [12, 'months', '1 year'],
    [3, 'fortnights', '0 minute'],
  ];
  for (const [amount, unit, text] of cases) expect([amount, unit, formatDuration(amount, unit)]).toEqual([amount, unit, text]);
  // The sign tells the direction: the first date is a day before the second, hence -1.
  expect(getOffsetBetweenDates('2024-03-04T08:00:00Z', moment('2024-03-05T08:00:00Z'))).toBe('-1 day');
});

const listElement = { uuid: 'u' };
/**
 * Builds an entry whose keys begin with the uuid of its list element, so `endDate` becomes
 * `u_endDate`. Parts that are left out have no key.
 */
const value = (date: string | null, rest: { endDate?: string; duration?: string; hasTime?: boolean } = {}) => ({
  listEntry: { u_date: date, ...Object.fromEntries(Object.entries(rest).map(([key, part]) => [`u_${key}`, part])) },
  listElement,
});

test('the end of an entry and the days on which it is shown', () => {
  // A duration in days includes the first day if there is no time: 3 days from 4 March end on 6
  // March. It also wins over an end date. With a time, one day means the same time on the next
  // day, which touches two days. An end at exactly midnight does not count the day that begins
  // then, and an end before the start still leaves one day.
  const cases: [Parameters<typeof value>, string, number][] = [
    [['2024-03-04'], '2024-03-04 00:00', 1],
    [['2024-03-04', { duration: '1 day' }], '2024-03-04 00:00', 1],
    [['2024-03-04', { duration: '3 day', endDate: '2024-03-30' }], '2024-03-06 00:00', 3],
    [['2024-03-04', { duration: '2 hour' }], '2024-03-04 02:00', 1],
    [['2024-03-04', { duration: '0 day' }], '2024-03-04 00:00', 1],
    [['2024-03-04', { endDate: '2024-03-06' }], '2024-03-06 00:00', 3],
    [['2024-03-04T09:00:00Z', { duration: '1 day', hasTime: true }], '2024-03-05 10:00', 2],
    [['2024-03-04T09:00:00Z', { endDate: '2024-03-06T08:00:00Z', hasTime: true }], '2024-03-06 09:00', 3],
    [['2024-03-04T09:00:00Z', { endDate: '2024-03-04T23:00:00Z', hasTime: true }], '2024-03-05 00:00', 1],
    [['2024-03-04', { endDate: '2024-03-01' }], '2024-03-01 00:00', 1],
    // daylight saving time begins in this night
    [['2024-03-30', { endDate: '2024-04-01' }], '2024-04-01 00:00', 3],
  ];
  for (const [parameters, end, days] of cases) {
    const entry = value(...parameters);
    expect([parameters, getEndDate(entry).format('YYYY-MM-DD HH:mm'), getNumberOfSpanningDays(entry)]).toEqual([parameters, end, days]);
  }
  // Without a start there is no end either: the date is invalid, the number of days is 0 and the
  // difference is NaN, so callers have to expect all three.
  expect(getEndDate(value(null)).isValid()).toBe(false);
  expect(getNumberOfSpanningDays(value(null))).toBe(0);
  expect(getDurationDiff(value(null))).toBeNaN();
  // The difference does not include the first day: 4 to 6 March is 2 here, but 3 for the days on
  // which an entry is shown.
  expect(getDurationDiff({ ...value('2024-03-04', { endDate: '2024-03-06' }), unit: 'days' })).toBe(2);
  // The trip lasts only 39 hours, but touches three calendar days, and its end has to be on the
  // third.
  const trip = value('2024-03-08T18:00:00Z', { endDate: '2024-03-10T09:00:00Z', hasTime: true });
  expect(getTimeSpanInDays(trip).end?.format('YYYY-MM-DD')).toBe('2024-03-10');
  // Neither entry has a time, yet only the one with an end date is all-day. A duration rules it
  // out, even one in days.
  expect([isAllDay(value('2024-03-04', { duration: '3 day' })), isAllDay(value('2024-03-04', { endDate: '2024-03-06' }))]).toEqual([
    false,
    true,
  ]);
  expect(() => getEndDate({ listEntry: {} } as any)).toThrow('listElement is required');
});

test('uses the time zone of the device, and daylight saving time does not change the number of days', () => {
  // 23:30Z is already 00:30 on the next day in Berlin. `toDayDate` then gives midnight in UTC of
  // that local day, not local midnight, which would be 23:00Z on 4 March.
  expect(toDayString('2024-03-04T23:30:00Z')).toBe('2024-03-05');
  expect(toDayDate(moment.utc('2024-03-04T23:30:00Z')).toISOString()).toBe('2024-03-05T00:00:00.000Z');
  expect([isDayDate('2024-03-05'), isDayDate('2024-3-5'), isDayDate('2024-03-05T00:00:00Z'), isDayDate(5)]).toEqual([
    true,
    false,
    false,
    false,
  ]);
  // Only 23 hours and 1 minute lie between the two, because 31 March is an hour shorter. Dividing
  // the elapsed time by 24 hours would not give 2.
  expect(differenceInCalendarDays(moment('2024-04-01'), moment('2024-03-30T23:59:00'))).toBe(2);
  expect(() => differenceInCalendarDays(moment(), new Date() as any)).toThrow('dateRight did not pass custom check');
  // Null and undefined both mean no date, so going from one to the other is no change. With the
  // unit "day", a different time on the same day is none either.
  expect([
    hasDateChanged(null, undefined),
    hasDateChanged(null, '2024-03-04'),
    hasDateChanged('2024-03-04T08:00', '2024-03-04', 'day'),
  ]).toEqual([false, true, false]);
});

test('the display string of a date', () => {
  const userSettings = { dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' };
  const start = '2024-03-04T08:00:00Z';
  // Without `hasTime`, the time of the start is left out, and an end on the same day adds nothing.
  // With it, the date of the end appears only if the day differs. 90 minutes are not rounded to
  // hours. `timeOnly` drops the dates even if the end is on another day, and leaves an empty text
  // if there are no times.
  const cases: [Omit<Parameters<typeof getDateDisplayString>[0], 'userSettings'>, string | undefined][] = [
    [{ startDate: null }, undefined],
    [{ startDate: start }, '04.03.2024'],
    [{ startDate: start, hasTime: true }, '04.03.2024 09:00'],
    [{ startDate: '2024-03-04', endDate: '2024-03-04' }, '04.03.2024'],
    [{ startDate: '2024-03-04', endDate: '2024-03-05' }, '04.03.2024 - 05.03.2024'],
    [{ startDate: start, duration: '3 day' }, '04.03.2024 - 3 days'],
    [{ startDate: start, duration: '3 day', locale: 'de' }, '04.03.2024 - 3 Tage'],
    [{ startDate: start, duration: '1 day' }, '04.03.2024 - a day'],
    [{ startDate: start, duration: '90 minute' }, '04.03.2024 - 90 minutes'],
    [{ startDate: start, duration: '3 week', locale: 'fr' }, '04.03.2024 - 3 semaines'],
    [{ startDate: start, duration: '3 week', locale: 'ja' }, '04.03.2024 - 3週間'],
    [{ startDate: start, hasTime: true, endDate: '2024-03-04T10:00:00Z' }, '04.03.2024 09:00 - 11:00'],
    [{ startDate: start, hasTime: true, endDate: '2024-03-05T10:00:00Z' }, '04.03.2024 09:00 - 05.03.2024 11:00'],
    [{ startDate: start, hasTime: true, endDate: '2024-03-05T10:00:00Z', timeOnly: true }, '09:00 - 11:00'],
    [{ startDate: start, endDate: '2024-03-05', timeOnly: true, duration: '3 day' }, ''],
  ];
  for (const [display, text] of cases) expect([display, getDateDisplayString({ ...display, userSettings })]).toEqual([display, text]);
});

test('the range of a date filter', () => {
  vi.useFakeTimers();
  // Sets the clock before each calculation, because the ranges depend on the current time. Texts
  // without a zone are local time in Berlin. Null stands for an open side, and also for both sides
  // if there is no range.
  const range = (now: string, mode: keyof typeof dateTimeFilterModi, rest = {}) => {
    vi.setSystemTime(new Date(now));
    const built = buildDateRange({ dateFilterType: dateTimeFilterModi[mode], ...rest });
    return [built?.from?.format('YYYY-MM-DD HH:mm') ?? null, built?.to?.format('YYYY-MM-DD HH:mm') ?? null];
  };
  const sunday = '2024-03-10T12:00:00';
  const { SUNDAY, SATURDAY } = startOfTheWeekValues;
  // 10 March 2024 is a Sunday: the last day of a week from Monday, the first of one from Sunday
  // and the second of one from Saturday.
  expect(range(sunday, 'THIS_WEEK')).toEqual(['2024-03-04 00:00', '2024-03-10 23:59']);
  expect(range(sunday, 'THIS_WEEK', { startOfTheWeek: SUNDAY })).toEqual(['2024-03-10 00:00', '2024-03-16 23:59']);
  expect(range(sunday, 'THIS_WEEK', { startOfTheWeek: SATURDAY })).toEqual(['2024-03-09 00:00', '2024-03-15 23:59']);
  expect(range(sunday, 'NEXT_WEEK')).toEqual(['2024-03-11 00:00', '2024-03-17 23:59']);
  // From 31 March, the calculation goes to 1 March, back to 1 February, then adds a month and
  // takes off a day, which gives 29 February in this leap year. Going back directly from the 31st
  // would not start on the first.
  expect(range('2024-03-31T12:00:00', 'LAST_MONTH')).toEqual(['2024-02-01 00:00', '2024-02-29 23:59']);
  expect(range('2024-01-31T12:00:00', 'NEXT_MONTH')).toEqual(['2024-02-01 00:00', '2024-02-29 23:59']);
  expect(range('2024-02-29T12:00:00', 'LAST_YEAR')).toEqual(['2023-01-01 00:00', '2023-12-31 23:59']);
  // Today is in neither range: overdue ends with the last moment of yesterday, and upcoming begins
  // with the last moment of today.
  expect(range(sunday, 'OVERDUE')).toEqual([null, '2024-03-09 23:59']);
  expect(range(sunday, 'UPCOMING')).toEqual(['2024-03-10 23:59', null]);
  expect(range(sunday, 'CUSTOM', { dateTo: '2024-05-01' })).toEqual([null, '2024-05-01 23:59']);
  expect(range(sunday, 'FILLED', { dateFrom: '2024-05-01' })).toEqual([null, null]);

  // the server uses the time zone of the user, where it is still Saturday
  runOnServer();
  // At 03:00Z it is 22:00 on 9 March in New York.
  expect(range('2024-03-10T03:00:00Z', 'TODAY', { timezone: 'America/New_York' })).toEqual(['2024-03-09 00:00', '2024-03-09 23:59']);
  // Without a time zone, the server takes the day in UTC, although the process itself runs in the
  // zone of Berlin.
  expect(buildDateRange({ dateFilterType: dateTimeFilterModi.TODAY })?.from?.toISOString()).toBe('2024-03-10T00:00:00.000Z');

  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(buildDateRange({ dateFilterType: 99 as any })).toBe(null);
  expect(error).toHaveBeenCalledWith('Unsupported date filter type', 99);
});

test('recurring events keep their local time when daylight saving time starts or ends', () => {
  // 14:00Z is 09:00 in New York on 9 March. Summer time begins there on the next day, so the same
  // local time is 13:00Z from then on.
  const rule = {
    dateTimeStart: '2024-03-09T14:00:00.000Z',
    frequency: 'daily',
    interval: 1,
    timezone: 'America/New_York',
    until: '2024-03-11',
  };
  const calculator = createRRule({ rule, recurrenceRuleType: RRule });
  // 09:00 in New York on each day, including the last one
  const all = ['2024-03-09T14:00:00.000Z', '2024-03-10T13:00:00.000Z', '2024-03-11T13:00:00.000Z'];
  expect(calculator.between('2024-03-01', '2024-04-01').map((date) => date.toISOString())).toEqual(all);
  // The given date itself does not count unless the second argument is true. The offset in the
  // text shows that the result is in the zone of the rule, not in that of the device.
  expect(calculator.after(moment(all[0]))?.format()).toBe('2024-03-10T09:00:00-04:00');
  expect(calculator.after(moment(all[0]), true)?.toISOString()).toBe(all[0]);
  expect(calculator.before(moment(all[1]))?.toISOString()).toBe(all[0]);
  expect(calculator.after(moment(all[2]))).toBe(null);

  // this local time comes twice: the first one counts
  const atNight = { ...rule, dateTimeStart: '2024-11-02T05:30:00.000Z', until: '2024-11-03' };
  // 05:30Z is 01:30 in New York. On 3 November the clocks go back at 02:00, so 01:30 comes at
  // 05:30Z and again at 06:30Z.
  const [, second] = createRRule({ rule: atNight, recurrenceRuleType: RRule }).between('2024-11-01', '2024-12-01');
  expect(second.toISOString()).toBe('2024-11-03T05:30:00.000Z');

  const lastFridays = createRRule({
    rule: { dateTimeStart: '2024-01-26', frequency: 'monthly', interval: 1, byDay: [{ weekday: 'FR', nth: -1 }], count: 3 },
    recurrenceRuleType: RRule,
  });
  expect(lastFridays.between('2024-01-01', '2025-01-01').map((date) => date.format('MM-DD'))).toEqual(['01-26', '02-23', '03-29']);

  const mondays = (count: number) =>
    createRRule({
      rule: { dateTimeStart: '2024-01-26', frequency: 'weekly', interval: 1, byDay: [{ weekday: 'MO' }], count },
      recurrenceRuleType: RRule,
    });
  // the Friday on which they begin is the first of the three
  expect(
    mondays(3)
      .between('2024-01-01', '2025-01-01')
      .map((date) => date.format('MM-DD')),
  ).toEqual(['01-29', '02-05']);
  // The start uses up the only occurrence without being a Monday, so nothing is left to return.
  expect(mondays(1).after('2024-01-26')).toBe(null);
});

test('numbered dates are the same as those between two dates', () => {
  // This is 00:30 on Saturday, 26 October in Berlin, but still Friday in UTC. Weekdays and days of
  // the month must therefore be read in the zone of the rule. Summer time ends in the following
  // night.
  const from = '2024-10-25T22:30:00.000Z';
  for (const rule of [
    {},
    { interval: 3 },
    { until: '2024-10-31' },
    { byDay: [{ weekday: 'MO' }] },
    { byMonthDay: [1] },
    { interval: 2, byDay: [{ weekday: 'MO', nth: 1 }, { weekday: 'TU' }] },
    { frequency: 'weekly' },
    { frequency: 'weekly', interval: 2, byMonthDay: [5, 28, 31] },
    // begins on a Saturday, in the middle of the first week
    { frequency: 'weekly', interval: 2, byDay: [{ weekday: 'SU' }, { weekday: 'MO' }, { weekday: 'SU' }] },
  ]) {
    const given = { dateTimeStart: from, frequency: 'daily', interval: 1, timezone: 'Europe/Berlin', ...rule };
    const calculated = { rule: given as never, recurrenceRuleType: RRule };
    // the last one is not before the end
    const end = '2024-11-24T23:30:00.000Z';
    const expected = createRRule(calculated)
      .between(from, end)
      .map((date) => date.toISOString());
    // the library takes a second for a rule that has begun in 1900
    const slow = vi.spyOn(RRule.prototype, 'between');
    // Numbers begin with 1, so the index is shifted by one. `count` never exceeds the limit here,
    // which the call with 2 checks.
    const numbered = (limit: number) => {
      const { count, dateOf } = numberOccurrences(calculated, end, limit);
      return Array.from({ length: count }, (_, index) => dateOf(index + 1)!.toISOString());
    };
    // The limit of 100 is more than the month has dates, so the first list must be complete and
    // the second one its beginning.
    expect([rule, numbered(100), numbered(2)]).toEqual([rule, expected, expected.slice(0, 2)]);
    expect(slow).not.toHaveBeenCalled();
    slow.mockRestore();
  }
  // The end is before the start, so there is nothing to number.
  expect(numberOccurrences({ rule: { dateTimeStart: from, frequency: 'daily' }, recurrenceRuleType: RRule }, '2020', 9).count).toBe(0);
});

test('dates that a month does not have are on its last day, except for rules that do not say so', () => {
  // The third argument of `between` includes dates that fall exactly on a limit, so the start is
  // the first one in each list.
  const next = (from: string, rule: object) =>
    createRRule({ rule: { dateTimeStart: from, frequency: 'monthly', interval: 1, ...rule }, recurrenceRuleType: RRule })
      .between(from, '2028-06-01', true)
      .map((date) => date.format('YY-MM-DD'));
  const monthly = { byMonthDay: [31], dayOrLast: 31 };
  expect(next('2028-01-31', monthly)).toEqual(['28-01-31', '28-02-29', '28-03-31', '28-04-30', '28-05-31']);
  // The wanted day comes from `dayOrLast` and not from the start: a series that begins on 29
  // February returns to the 31st in March.
  expect(next('2028-02-29', monthly)).toEqual(['28-02-29', '28-03-31', '28-04-30', '28-05-31']);
  // Without `dayOrLast`, months that have no 31st are left out.
  expect(next('2028-01-31', { byMonthDay: [31] })).toEqual(['28-01-31', '28-03-31', '28-05-31']);
  const yearly = { frequency: 'yearly', dayOrLast: 29 };
  expect(next('2024-02-29', yearly)).toEqual(['24-02-29', '25-02-28', '26-02-28', '27-02-28', '28-02-29']);
  expect(next('2027-02-28', yearly)).toEqual(['27-02-28', '28-02-29']);
  // a task that was moved to another day
  expect(next('2026-03-05', yearly)).toEqual(['26-03-05', '27-03-05', '28-03-05']);
});

test.each([
  ['en', '2 Mar'],
  ['de', '2. März'],
  ['fr', '2 mars'],
  ['fr', '1er mars', '2026-03-01'],
  ['es', '2 mar.'],
  ['ja', '3月2日'],
])('formats a day and its month in %s as %s', (language, expected, day = '2026-03-02') => {
  // Only one row has a day of its own, since French writes "1er" for the first of a month and
  // plain numbers for the others.
  expect(formatDayAndMonth(moment(day).locale(language))).toBe(expected);
});

test.each([
  ['en', '01. March 2026'],
  ['de', '1. März 2026'],
  ['fr', '1er mars 2026'],
  ['es', '1 de marzo de 2026'],
  ['ja', '2026年3月1日'],
])('formats a day in %s as %s', (language, expected) => {
  // English pads the day to "01." in this long form, unlike the short one above.
  expect(formatLongDay(moment('2026-03-01').locale(language))).toBe(expected);
});

test.each([
  ['en', 'March 2026'],
  ['es', 'marzo de 2026'],
  ['ja', '2026年3月'],
  ['zh-cn', '2026年3月'],
])('formats a month and its year in %s', (language, expected) => {
  expect(formatMonthAndYear(moment('2026-03-31T23:30').locale(language))).toBe(expected);
});

// A due date without a time lasts the whole day, so 2 March is not overdue at 1 pm, but 10:00 on
// that day is. Midnight on 4 March is 35 hours away and still "in 2 days", because calendar days
// count.
test.each([
  ['2027-03-02', 'today', false],
  ['2027-03-01', 'yesterday', true],
  ['2027-03-04', 'in 2 days', false],
  ['2027-03-02T10:00:00Z', '3 hours ago', true],
])('on 2 March at 1 pm, %s is due %s', (due, text, isOverdue) => {
  // Only `Date` is replaced, so timers keep running. `moment.utc` is passed along so that the time
  // zone of Berlin does not affect the result.
  vi.useFakeTimers({ now: new Date('2027-03-02T13:00:00Z'), toFake: ['Date'] });
  try {
    expect(describeDueDate(due, moment.utc)).toEqual({ text, isOverdue });
  } finally {
    vi.useRealTimers();
  }
});
