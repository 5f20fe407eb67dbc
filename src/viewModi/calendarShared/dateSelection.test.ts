/*
 * Checks which date a calendar selects after midnight and which day users mean while they look at
 * a grid. Both tables pass plain date strings through moment, so that a row shows the mode, the
 * selected date and the expected day at a glance.
 */
import { expect, test } from 'vitest';
import { moment } from '../../shared/dateTime';
import type { CalendarViewMode } from './contracts';
import { findDateAfterMidnight, findMeantDay } from './dateSelection';

/**
 * Has to match the `localeUnit` of the real modes, because the functions compare by that unit.
 */
const units = { day: 'day', weekPlanner: 'week', week: 'week', month: 'month' } as const;

// in the default locale, weeks begin on Sunday, such as 21 and 28 February 2027
test.each<[mode: CalendarViewMode['id'], selected: string, yesterday: string, expected: string | null, isOnMobile?: boolean]>([
  ['day', '2027-02-28', '2027-02-28', '2027-03-01'],
  ['day', '2027-02-27', '2027-02-28', null],
  ['weekPlanner', '2027-02-21', '2027-02-27', '2027-02-28'],
  ['weekPlanner', '2027-02-21', '2027-02-25', null],
  ['week', '2027-02-21', '2027-02-27', '2027-02-28'],
  ['week', '2027-02-21', '2027-02-21', null],
  ['week', '2027-02-24', '2027-02-27', null],
  ['week', '2027-02-24', '2027-03-02', '2027-02-28'],
  ['week', '2027-02-14', '2027-02-27', null],
  ['week', '2027-02-21', '2027-02-21', '2027-02-22', true],
  ['month', '2027-02-01', '2027-02-28', '2027-03-01'],
  ['month', '2027-02-10', '2027-02-15', null],
])('a %s calendar on %s after the night of %s selects %s', (id, selected, day, expected, isOnMobile = false) => {
  const yesterday = moment(day);
  const days = { yesterday, today: yesterday.clone().add(1, 'day') };
  // For the week grid from 24 February, 2 March is the seventh day and 3 March is outside, so the
  // start of the new week, 28 February, is expected.
  const date = findDateAfterMidnight(moment(selected), { id, localeUnit: units[id], isOnMobile }, days);
  expect(date?.format('YYYY-MM-DD') ?? null).toBe(expected);
});

// A week grid on 21 February ends on the 27th: that day has index 6 and is meant, while the 28th
// has index 7, so the selected date stays.
test.each<[mode: CalendarViewMode['id'], selected: string, today: string, expected: string]>([
  ['week', '2027-02-21', '2027-02-27', '2027-02-27'],
  ['week', '2027-02-21', '2027-02-28', '2027-02-21'],
  ['weekPlanner', '2027-02-21', '2027-02-24', '2027-02-24'],
  ['month', '2027-02-01', '2027-02-24', '2027-02-24'],
  ['month', '2027-03-01', '2027-02-24', '2027-03-01'],
  ['day', '2027-02-21', '2027-02-24', '2027-02-21'],
])('in a %s calendar on %s, users who add an entry on %s mean %s', (id, selected, today, expected) => {
  const date = findMeantDay(moment(selected), moment(today), { id, localeUnit: units[id], isOnMobile: false });
  expect(date.format('YYYY-MM-DD')).toBe(expected);
});
