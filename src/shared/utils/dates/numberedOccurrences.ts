import { range, sortBy, sortedUniq } from 'lodash-es';
import type { RRule } from 'rrule';
import type { Moment, MomentInput } from '../../dateTime';
import { createRRule, type StoredRule } from './recurrence';

/** Only the server numbers occurrences, so this is not part of the client. */

interface NumberedOccurrences {
  count: number;
  dateOf(sequence: number): Moment | null;
  /** Returns the numbers of the occurrences on or after the date. */
  sequencesFrom(date: MomentInput): number[];
}

const weekdays = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];
/** Counts from Monday. */
const placeInWeek = (weekday: number) => (weekday + 6) % 7;

/**
 * Returns up to `limit` dates after `start` and before `end` of a daily or weekly rule. Null for other rules. The library takes 30 ms for every day
 * of ten years, and the server numbers the dates of hundreds of rules at once.
 */
function countDays({ frequency, interval = 1, byDay, byMonthDay }: StoredRule, start: Date, end: Date, limit: number): Date[] | null {
  const isWeekly = frequency === 'weekly';
  if (!isWeekly && frequency !== 'daily') return null;
  const first = placeInWeek(start.getUTCDay());
  const anyDay = isWeekly && !byMonthDay?.length ? [first] : range(7);
  const wanted = byDay?.length ? sortedUniq(sortBy(byDay.map(({ weekday }) => placeInWeek(weekdays.indexOf(weekday))))) : anyDay;
  const isMeant = (date: Date) =>
    (isWeekly || wanted.includes(placeInWeek(date.getUTCDay()))) && (!byMonthDay?.length || byMonthDay.includes(date.getUTCDate()));
  const dates: Date[] = [];
  for (let day = 0; ; day += isWeekly ? 7 * interval : interval) {
    for (const place of isWeekly ? wanted : [first]) {
      const date = new Date(start.getTime() + (day + place - first) * 86_400_000);
      if (!(date < end) || dates.length >= limit) return dates;
      if (date > start && isMeant(date)) dates.push(date);
    }
  }
}

/** Returns up to `limit` occurrences of a rule after its start and before `end`, numbered from 1. */
export function numberOccurrences(
  { rule, recurrenceRuleType }: { rule: StoredRule; recurrenceRuleType: typeof RRule },
  end: MomentInput,
  limit: number,
): NumberedOccurrences {
  const { start, until, calculator, toFloating, fromFloating } = createRRule({ rule, recurrenceRuleType }).floating;
  const dates =
    (!rule.count && countDays(rule, start, toFloating(end), limit)?.filter((date) => !until || date <= until)) ||
    calculator.between(start, toFloating(end), false, (_date, index) => index < limit);
  return {
    count: dates.length,
    dateOf: (sequence) => (dates[sequence - 1] ? fromFloating(dates[sequence - 1]) : null),
    sequencesFrom(date) {
      const from = toFloating(date);
      return dates.flatMap((occurrence, index) => (occurrence >= from ? [index + 1] : []));
    },
  };
}
