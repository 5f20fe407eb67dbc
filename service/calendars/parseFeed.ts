import { createRequire } from 'node:module';
import type { DateWithTimeZone, VEvent } from 'node-ical';
import { moment } from '../../src/shared/dateTime';
import type { ICalEvent } from '../../src/shared/records';

/** Loaded by the first request: it takes longer than the rest of the server's start. */
const loadParser = () => createRequire(import.meta.url)('node-ical') as typeof import('node-ical');

/** The parser reads days and floating times in the server's zone. They are returned without a zone, and so are local to every reader. */
function formatDate(date: DateWithTimeZone, hasTime: boolean, isFloating: boolean): string {
  if (!hasTime) return moment(date).format('YYYY-MM-DD');
  return isFloating ? moment(date).format('YYYY-MM-DDTHH:mm:ss') : date.toISOString();
}

function toICalEvent({ summary, start, end, datetype, rrule }: VEvent): ICalEvent {
  const hasTime = datetype !== 'date';
  // a property with parameters, such as a language, is parsed into a record
  const title = summary as string | { val: string } | undefined;
  return {
    title: (typeof title === 'object' ? title.val : title) ?? '',
    startDate: formatDate(start, hasTime, !start.tz),
    endDate: end && formatDate(end, hasTime, !start.tz),
    hasTime,
    rrule: rrule
      ?.toString()
      .split('\n')
      .find((line) => line.startsWith('RRULE:')),
  };
}

/** Parses the events of an iCalendar text. Recurrence rules are left unexpanded. */
export function parseFeed(text: string): ICalEvent[] {
  return Object.values(loadParser().sync.parseICS(text)).flatMap((component) =>
    component.type === 'VEVENT' && component.start instanceof Date ? toICalEvent(component) : [],
  );
}
