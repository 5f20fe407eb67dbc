/*
 * Checks the date helpers by building expressions and reading them back: offsets around dynamic
 * dates, the stored form of fixed dates, and the conversion of typed amounts.
 */
import { expect, it } from 'vitest';
import {
  buildAutomationTriggerEntryExpression,
  buildAutomationTriggerTimestampDateElementExpression,
  buildEmptyDateElementExpression,
  buildEntryElementValueExpression,
} from '../../shared/automations/expressions';
import { moment } from '../../shared/dateTime';
import { buildFixedDate, getOffset, isFixedDate, readFixedDate, toWholeNumber, withDate, withOffset, withoutOffset } from './dateValues';

const triggerTime = buildAutomationTriggerTimestampDateElementExpression();
const field = buildEntryElementValueExpression({ element: { uuid: 'due' }, entryIdentifiers: buildAutomationTriggerEntryExpression() });

it('an offset is kept for another date, is replaced instead of nested, and is removed by an amount of 0', () => {
  // Two offsets in a row, then another date: the 3 days must give way to the -2 weeks, and these
  // must survive the new date.
  const moved = withDate(withOffset(withOffset(triggerTime, { amount: 3, unit: 'day' }), { amount: -2, unit: 'week' }), field);
  expect([withoutOffset(moved), getOffset(moved)]).toEqual([field, { amount: -2, unit: 'week' }]);
  expect(withOffset(moved, { amount: 0, unit: 'week' })).toEqual(field);
  expect([buildFixedDate({}), buildEmptyDateElementExpression(), triggerTime, field, moved].map(isFixedDate)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

it('a fixed date is stored as a day, or as a timestamp if it has a time', () => {
  // Half an hour before midnight in local time, so a day taken from UTC would come out as March 5
  // in zones behind UTC.
  const date = moment('2027-03-04T23:30');
  expect(readFixedDate(buildFixedDate({ date, hasTime: false }))).toEqual({
    date: '2027-03-04',
    endDate: null,
    hasTime: false,
    duration: null,
  });
  expect(readFixedDate(buildFixedDate({ date, hasTime: true })).date).toBe(date.toISOString());
  expect(Object.keys(buildFixedDate({ date: null, endDate: null, hasTime: null, duration: null }))).toEqual(['type']);
});

it('an amount is an integer', () => {
  // `-0.5` is cut to negative zero first, which must come out as a plain 0.
  expect(['-3.9', '2,5', '-0.5', '', '-', 'Infinity'].map(toWholeNumber)).toEqual([-3, 2, 0, 0, 0, 0]);
});
