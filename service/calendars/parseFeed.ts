import { createRequire } from 'node:module';
import { groupBy } from 'lodash-es';
import type { DateWithTimeZone, VEvent } from 'node-ical';
import { internalDateFormat } from '../../src/shared/constants/formats';
import { moment } from '../../src/shared/dateTime';
import type { ICalEvent } from '../../src/shared/records';

/** Loaded by the first request: it takes longer than the rest of the server's start. */
const loadParser = () => createRequire(import.meta.url)('node-ical') as typeof import('node-ical');

/** A property with parameters, such as a language, is parsed into a record. */
type Text = string | { val: string };
type Event = VEvent & { UID?: Text; RRULE?: Text; exdate?: Record<string, DateWithTimeZone>; recurrenceid?: DateWithTimeZone };
const read = (text: Text = '') => (typeof text === 'object' ? text.val : text);

const unescapeText = (text: string) => text.replace(/\\(.)/g, (_all, sign) => (/n/i.test(sign) ? '\n' : sign));

/**
 * The parser removes quotation marks and some backslashes from titles, so these are encoded. It also merges the events of a series and
 * changes when their rule ends, unless it does not know the names of these properties.
 */
const prepare = (feed: string) =>
  feed
    .replace(/\r?\n[ \t]/g, '')
    .replace(/^(UID|RRULE)(?=[;:])/gm, 'X-$1')
    .replace(
      /^(SUMMARY(?:;(?:"[^"\r\n]*"|[^":\r\n])*)?:)(.*)/gm,
      (_line, start, title) => start + Buffer.from(unescapeText(title)).toString('base64url'),
    );

/** Undefined for days and local times, and for a zone that only the feed knows, which is most likely the reader's own. */
const zoneOf = ({ tz }: DateWithTimeZone) => (tz && (moment.tz.zone(tz) || /[+-]\d/.test(tz)) ? tz : undefined);

const localTimeFormat = 'YYYY-MM-DDTHH:mm:ss';

/** The parser reads days and floating times in the server's zone. They are returned without a zone, and so are local to every reader. */
function formatDate(date: DateWithTimeZone, hasTime: boolean, isFloating: boolean): string {
  if (!hasTime) return moment(date).format(internalDateFormat);
  return isFloating ? moment(date).format(localTimeFormat) : date.toISOString();
}

function toICalEvent(event: Event, moved: readonly Event[]): ICalEvent {
  const { start, end, datetype, RRULE } = event;
  const hasTime = datetype !== 'date';
  const timezone = hasTime ? zoneOf(start) : undefined;
  function formatException(date: DateWithTimeZone & { dateOnly?: boolean }): string {
    if (!hasTime || date.dateOnly) return moment(date).format(internalDateFormat);
    return (timezone ? moment(date).tz(timezone) : moment(date)).format(localTimeFormat);
  }
  const exceptions = [...Object.values(event.exdate ?? {}), ...moved.flatMap(({ recurrenceid }) => recurrenceid ?? [])].map(
    formatException,
  );
  return {
    title: Buffer.from(read(event.summary as Text), 'base64url').toString(),
    startDate: formatDate(start, hasTime, !timezone),
    endDate: end && formatDate(end, hasTime, !timezone),
    hasTime,
    ...(RRULE && { rrule: `RRULE:${read(RRULE)}`, ...(timezone && { timezone }), ...(exceptions.length > 0 && { exceptions }) }),
  };
}

/** Parses the events of an iCalendar text. Recurrence rules are left unexpanded. */
export function parseFeed(text: string): ICalEvent[] {
  const components = Object.values(loadParser().sync.parseICS(prepare(text)));
  const events = components.filter((component): component is Event => component.type === 'VEVENT' && component.start instanceof Date);
  const movedByUid = groupBy(
    events.filter(({ recurrenceid }) => recurrenceid),
    ({ UID }) => read(UID),
  );
  return events
    .filter(({ status }) => status !== 'CANCELLED')
    .map((event) => toICalEvent(event, event.recurrenceid ? [] : (movedByUid[read(event.UID)] ?? [])));
}
