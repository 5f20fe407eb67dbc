/*
 * Checks the rule texts and the validation of rules, with a stand-alone translate function that
 * makes chosen ids and values visible.
 */
import { expect, test } from 'vitest';
import type { RecurrenceRule } from '../../shared/records';
import { isValidRule, stringifyRule } from './rules';

/**
 * Returns the last part of the id followed by the values that are set, so an undefined weekdays
 * leaves no gap: a monthly rule gives "MONTHLY 1".
 */
const translate = (id: string, values: object = {}) => [id.split('.').at(-1), ...Object.values(values).filter(Boolean)].join(' ');
/**
 * 23:30 UTC on Tuesday is 00:30 on Wednesday in Berlin, so the expected Wednesday shows that the
 * weekday is taken in the time zone of the rule.
 */
const weekly = { frequency: 'weekly', interval: 1, dateTimeStart: '2027-03-02T23:30:00Z', timezone: 'Europe/Berlin' } as const;

test.each<[Partial<RecurrenceRule>, string]>([
  [{}, 'INVALID_RULE'],
  [weekly, 'WEEKLY Wednesday 1'],
  [
    { ...weekly, interval: 2, byDay: [{ weekday: 'WE' }, { weekday: 'MO' }], count: 3 },
    'WEEKLY_INTERVAL Wednesday, Monday 2, COUNT_MULTIPLE 3',
  ],
  [{ ...weekly, count: 1 }, 'COUNT_ONCE'],
  [{ ...weekly, frequency: 'monthly', until: '2027-05-03' }, 'MONTHLY 1, UNTIL_DATE May 3, 2027'],
  [{ ...weekly, until: 'never' }, 'INVALID_RULE'],
])('stringifyRule %j', (rule, expected) => expect(stringifyRule(rule, translate)).toBe(expected));

test('isValidRule requires the key of the start, and an interval of at least 1', () => {
  // The first rule lacks the key, the second has it with null, which is allowed, and the third
  // fails on its interval.
  const rules = [
    { frequency: 'daily', interval: 1 },
    { ...weekly, dateTimeStart: null },
    { ...weekly, interval: 0 },
  ] as const;
  expect(rules.map(isValidRule)).toEqual([false, true, false]);
});
