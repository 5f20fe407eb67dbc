/** The local server fetches no outside URL. These feeds stand in for calendars on the web. */
import { moment } from '../../src/shared/dateTime';

function makeFeed(name: string, events: string[][]): string {
  const components = events.flatMap((properties, index) => [
    'BEGIN:VEVENT',
    `UID:${name}-${index}@example.com`,
    ...properties,
    'END:VEVENT',
  ]);
  return ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Tavrin//Sample feed//EN', ...components, 'END:VCALENDAR', ''].join('\r\n');
}

/** Single events lie in the current week, so that there is always something to see. */
const dayOfThisWeek = (days: number) => moment().startOf('isoWeek').add(days, 'days').format('YYYYMMDD');

const sampleFeeds = new Map<string, () => string>([
  [
    'https://calendars.example.com/town.ics',
    () =>
      makeFeed('town', [
        ['SUMMARY:Town council', `DTSTART:${dayOfThisWeek(3)}T123000`, `DTEND:${dayOfThisWeek(3)}T133000`],
        ['SUMMARY:Concert broadcast', `DTSTART:${dayOfThisWeek(4)}T180000Z`, 'DURATION:PT90M'],
        ['SUMMARY:Harbour market', 'DTSTART:20240106T100000', 'DTEND:20240106T130000', 'RRULE:FREQ=WEEKLY;BYDAY=SA'],
      ]),
  ],
  [
    'https://calendars.example.com/holidays.ics',
    () =>
      makeFeed('holidays', [
        ['SUMMARY:School break', `DTSTART;VALUE=DATE:${dayOfThisWeek(0)}`, `DTEND;VALUE=DATE:${dayOfThisWeek(5)}`],
        ["SUMMARY:New Year's Day", 'DTSTART;VALUE=DATE:20240101', 'DTEND;VALUE=DATE:20240102', 'RRULE:FREQ=YEARLY'],
        ['SUMMARY:Museum Sunday', 'DTSTART;VALUE=DATE:20240107', 'DTEND;VALUE=DATE:20240108', 'RRULE:FREQ=MONTHLY;BYDAY=1SU'],
      ]),
  ],
]);

export const findSampleFeed = (url: string): string | undefined => sampleFeeds.get(url)?.();
