import { createRequire } from 'node:module';
import { type Moment, type MomentInput, moment } from '../../src/shared/dateTime';
import type { ListElement, RecurrenceRule } from '../../src/shared/records';
import { numberOccurrences } from '../../src/shared/utils/dates/numberedOccurrences';
import { createRRule, followTaskDate } from '../../src/shared/utils/dates/recurrence';
import { getEntryValue, toEntryValues } from '../../src/shared/utils/entries/entryValue';
import { now } from '../db/database';
import type { StoredEntry } from './store';
import { written, writtenMoved } from './writtenDates';

const { RRule } = createRequire(import.meta.url)('rrule') as typeof import('rrule');

/** Occurrences more than this many years ahead are ignored. */
const FAR = 100;
export const MAXIMAL_SEQUENCE = 10_000;
/** Limits how far back rules can start, since every calculation begins at the start of its rule. */
export const EARLIEST_START = '1900';

/** There are no dates after the year 9999, in any time zone. */
const END_OF_TIME = '9999-12-31';

/** Returns the dates of a rule up to `end`, numbered from 1. */
export const numberedDates = (rule: RecurrenceRule, end: Moment, limit = MAXIMAL_SEQUENCE) =>
  numberOccurrences({ rule: { ...rule, count: undefined }, recurrenceRuleType: RRule }, moment.min(end, moment.utc(END_OF_TIME)), limit);

/** Returns the date of an occurrence by its number; 0 is the original entry. Null if the rule ends before. */
export function dateOfSequence(rule: RecurrenceRule, sequence: number): Moment | null {
  const start = rule.dateTimeStart!;
  if (sequence === 0) return moment.tz(start, rule.timezone);
  if ((rule.count && sequence >= rule.count) || sequence > MAXIMAL_SEQUENCE) return null;
  const end = moment.max(moment(start), moment(now())).add(FAR, 'years');
  return numberedDates(rule, end, sequence).dateOf(sequence);
}

/**
 * Whether the next occurrences have a time. If their model has lost its date, the rule's own date decides. That has seconds if the entry had
 * no date when the recurrence began, since it is the time of that moment.
 */
export function hasTimeFor(element: ListElement, entry: StoredEntry, date: Moment): boolean {
  if (getEntryValue(entry, element, 'date')) return Boolean(getEntryValue(entry, element, 'hasTime'));
  return date.isSame(date.clone().startOf('minute')) && !date.isSame(date.clone().startOf('day'));
}

/**
 * Returns the values of a date field for another occurrence. The end date moves along. Its distance is that of the local times, so
 * that it keeps its day and time when daylight saving time begins or ends in between.
 */
export function movedDate(element: ListElement, entry: StoredEntry, date: Moment, timezone: string): Record<string, unknown> {
  const [from, end] = [getEntryValue(entry, element, 'date'), getEntryValue(entry, element, 'endDate')];
  const hasTime = hasTimeFor(element, entry, date);
  const toFloating = (value: MomentInput) => moment.tz(value, timezone).utc(true);
  const distance = from && end ? toFloating(end).diff(toFloating(from)) : 0;
  const movedEnd = end ? toFloating(date).add(distance, 'milliseconds').tz(timezone, true) : null;
  return toEntryValues(element, {
    date: written(date, hasTime),
    hasTime,
    endDate: end && movedEnd && writtenMoved(movedEnd, hasTime, end),
    duration: getEntryValue(entry, element, 'duration') ?? null,
  });
}

/** Returns the date of the task that follows a completed one. `today` is a day such as "2027-03-02". */
export function dateAfterTask(rule: RecurrenceRule, date: MomentInput, today: string): Moment | null {
  const search = followTaskDate(rule, date, today);
  return createRRule({ rule: search.rule, recurrenceRuleType: RRule }).after(search.after);
}

/**
 * "Every month" on the 31st, and every year on 29 February, mean the last day where there is none. This does not apply to several days of a
 * month, nor to weekdays.
 */
export function dayOrLastOf(
  { frequency, byDay, byMonthDay = [] }: Pick<RecurrenceRule, 'frequency' | 'byDay' | 'byMonthDay'>,
  start: Moment,
): number | undefined {
  const isByDate = !byDay?.length && (frequency === 'monthly' ? byMonthDay.length < 2 : frequency === 'yearly' && !byMonthDay.length);
  const day = byMonthDay[0] ?? start.date();
  return isByDate && day > 28 ? day : undefined;
}
