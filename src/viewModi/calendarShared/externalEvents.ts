import type { RRule } from 'rrule';
import { v4 as createUuid } from 'uuid';
import { type Moment, moment } from '../../shared/dateTime';
import type { ICalEvent, Uuid } from '../../shared/records';
import type { DateRange, ExternalEvent } from './contracts';
import { addDays, toDayNumber } from './days';

/** The limit for one rule in one range, because a feed may repeat an event every second. */
const maxOccurrences = 1000;

// Rules are expanded with the wall-clock time treated as UTC, so 09:00 stays 09:00 when the UTC offset changes.
const toLocalText = (date: Date) => date.toISOString().slice(0, -1);

export function readExternalEvent(event: ICalEvent, calendarUuid: Uuid): ExternalEvent {
  const startDate = moment(event.startDate);
  const endDate = event.endDate ? moment(event.endDate) : startDate.clone().add(moment.duration(event.duration));
  // iCalendar ends an all-day event on the day after its last day
  if (event.hasTime === false && !endDate.isSame(startDate, 'day')) endDate.subtract(1, 'day');
  return { ...event, startDate, endDate, calendarUuid };
}

/** Returns the occurrences on the days of the range. Throws if the rule cannot be parsed. */
export function expandRule(event: ExternalEvent, rule: string, range: DateRange, Rule: typeof RRule): ExternalEvent[] {
  const { timezone, exceptions = [] } = event;
  const toFloating = (date: Moment) => (timezone ? date.clone().tz(timezone) : date.clone()).utc(true).toDate();
  const options = Rule.parseString(rule);
  if (options.freq === undefined) throw new Error(`The recurrence rule has no frequency: ${rule}`);
  const untilIsUtc = /UNTIL=\d{8}T\d{6}Z/i.test(rule);
  const until = options.until && untilIsUtc ? toFloating(moment(options.until)) : options.until;
  const days = toDayNumber(event.endDate) - toDayNumber(event.startDate);
  const milliseconds = event.endDate.diff(event.startDate);
  // an occurrence of several days may have begun before the range
  const from = addDays(range.start, -days);

  return new Rule({ ...options, until, tzid: null, dtstart: toFloating(event.startDate) })
    .between(toFloating(from), toFloating(range.end), true, (_date, index) => index < maxOccurrences)
    .map(toLocalText)
    .filter((time) => !exceptions.some((exception) => time.startsWith(exception)))
    .map((time) => moment(timezone ? moment.tz(time, timezone).toDate() : time))
    .map((startDate) => ({
      ...event,
      uuid: createUuid(),
      startDate,
      endDate: event.hasTime ? startDate.clone().add(milliseconds) : addDays(startDate, days),
    }))
    .filter((occurrence) => overlapsInDays(occurrence, range));
}

export const overlapsInDays = ({ startDate, endDate }: ExternalEvent, { start, end }: DateRange): boolean =>
  toDayNumber(startDate) <= toDayNumber(end) && toDayNumber(endDate) >= toDayNumber(start);
