import { range } from 'lodash-es';
import type { Options, RRule } from 'rrule';
import { type Moment, type MomentInput, moment } from '../../dateTime';
import type { RecurrenceRule } from '../../records';

export interface OccurrenceCalculator {
  /** Returns the first occurrence after the date. With `inclusive`, it can be on the date. */
  after(date: MomentInput, inclusive?: boolean): Moment | null;
  /** Returns the last occurrence before the date. With `inclusive`, it can be on the date. */
  before(date: MomentInput, inclusive?: boolean): Moment | null;
  between(from: MomentInput, to: MomentInput, inclusive?: boolean): Moment[];
  /** What `numberOccurrences` needs. Local times are represented by the same time in UTC. */
  floating: { start: Date; until?: Date | null; calculator: RRule; toFloating(date: MomentInput): Date; fromFloating(date: Date): Moment };
}

export type StoredRule = Partial<Omit<RecurrenceRule, 'dateTimeStart' | 'until' | 'frequency'>> & {
  dateTimeStart: MomentInput;
  until?: MomentInput;
  frequency: string;
};

const zoneOf = ({ timezone }: Pick<StoredRule, 'timezone'>) => timezone || 'UTC';

/** Describes the last day up to `dayOrLast` that a month has, unless the entry was moved to another day since. */
function findShortMonthDays({ dayOrLast: day, byMonthDay, frequency }: StoredRule, start: Moment): Partial<Options> {
  if (!day || (!byMonthDay?.length && start.date() !== Math.min(day, start.daysInMonth()))) return {};
  const isYearly = frequency === 'yearly';
  return { bymonthday: range(28, day + 1), bysetpos: -1, ...(isYearly && { bymonth: start.month() + 1 }) };
}

/**
 * Computes recurring dates. A local time in the rule's time zone is represented by the same time in UTC, so that 09:00 stays 09:00
 * when daylight saving time begins or ends. The caller loads the recurrence library and passes its rule class.
 */
export function createRRule({
  rule,
  recurrenceRuleType: Rule,
}: {
  rule: StoredRule;
  recurrenceRuleType: typeof RRule;
}): OccurrenceCalculator {
  const zone = zoneOf(rule);
  const toFloating = (date: MomentInput) => moment.tz(date, zone).utc(true).toDate();
  // of an hour that comes twice when daylight saving time ends, `moment.tz` takes the first one, as calendars do
  const fromFloating = (date: Date) => moment.tz(date.toISOString().slice(0, -1), zone);

  const start = toFloating(rule.dateTimeStart);
  const options: Partial<Options> = {
    dtstart: start,
    freq: Rule[rule.frequency.toUpperCase() as 'DAILY'],
    interval: rule.interval,
    until: rule.until ? moment.utc(toFloating(rule.until)).endOf('day').toDate() : null,
    byweekday: rule.byDay?.length ? rule.byDay.map(({ weekday, nth }) => (nth ? Rule[weekday].nth(nth) : Rule[weekday])) : null,
    bymonthday: rule.byMonthDay?.length ? rule.byMonthDay : null,
    ...findShortMonthDays(rule, moment.tz(rule.dateTimeStart, zone)),
  };
  const endless = new Rule(options);
  // the first entry counts, also if it is on another weekday than the rule's
  const isStartMeant = () => endless.after(start, true)?.getTime() === start.getTime();
  const calculator = rule.count ? new Rule({ ...options, count: isStartMeant() ? rule.count : rule.count - 1 }) : endless;

  const one = (date: Date | null) => date && fromFloating(date);
  return {
    after: (date, inclusive = false) => one(calculator.after(toFloating(date), inclusive)),
    before: (date, inclusive = false) => one(calculator.before(toFloating(date), inclusive)),
    between: (from, to, inclusive = false) => calculator.between(toFloating(from), toFloating(to), inclusive).map(fromFloating),
    floating: { start, until: options.until, calculator, toFloating, fromFloating },
  };
}

/**
 * A task that repeats when it is done comes back on the first date in its rhythm after both its own date and today, a day such as
 * "2027-03-02". Returns the rule that begins with the task, and the date after which to search.
 */
export function followTaskDate<Rule extends StoredRule>(rule: Rule, date: MomentInput, today: string) {
  const zone = zoneOf(rule);
  const start = moment.tz(date ?? today, zone);
  const after = moment.max(start, moment.tz(today, zone).endOf('day'));
  return { rule: { ...rule, count: undefined, dateTimeStart: start.toISOString() }, after };
}
