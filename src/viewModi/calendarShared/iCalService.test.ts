/*
 * Runs the ICalService against a fake TavrinRest that answers from a plain object of feeds. The
 * cases check which events come back for the first half of March 2026, which calendars count as
 * failed, and when a feed is requested again. The helper start builds the service and returns the
 * request spy together with load, which shortens the events to strings that are easy to compare.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ModuleName } from '../../framework/modules';
import { testInjector } from '../../framework/testing';
import { moment } from '../../shared/dateTime';
import type { ICalEvent } from '../../shared/records';
import type { ExternalCalendar } from './contracts';
import './iCalService';
import { inTimeZone } from './testing/fixtures';

// the clocks go forward on 8 March 2026
inTimeZone('America/New_York');
const range = { start: moment('2026-03-01'), end: moment('2026-03-15') };
/**
 * The uuid equals the URL unless overridden, so a test can give a calendar another URL and keep
 * its uuid, the key of the cache.
 */
const calendar = (url: string, more: Partial<ExternalCalendar> = {}) => ({ uuid: url, url, name: url, color: 'red', ...more });

function start(feeds: Record<string, Partial<ICalEvent>[]>) {
  // The URL is looked up at the time of the request, so a test can add a feed later. A URL without
  // a feed rejects.
  const get = vi.fn(async (_path: string, { url }: { url: string }) => feeds[url] ?? Promise.reject({ code: 'C21' }));
  const service = testInjector({ modules: ['tavrin.viewModi.calendarShared' as ModuleName], provide: { TavrinRest: { get } } }).get(
    'ICalService',
  );
  async function load(...calendars: ExternalCalendar[]) {
    const events = await service.loadEventsForRange({ calendars, range });
    // The strings leave out the month: '28 0:00-3 0:00' runs from 28 February to 3 March.
    return events.map(({ startDate, endDate }) => `${startDate.format('D H:mm')}-${endDate.format('D H:mm')}`);
  }
  return { get, load, failedCalendars$: service.failedCalendars$ };
}

beforeEach(() => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

// In the Berlin case, 00:30Z on 3 March is Tuesday 1:30 there but Monday 19:30 in New York. The
// exceptions remove both Wednesdays, and the next Tuesday shows as 20:30 because New York has
// changed its clocks by then. In the UNTIL case, 13:00Z is 8:00 in New York, so the 9:00
// occurrence of 3 March comes too late.
test.each<[string, Partial<ICalEvent>, string[]]>([
  ['an all-day event ends on its last day', { startDate: '2026-03-01', endDate: '2026-03-02', hasTime: false }, ['1 0:00-1 0:00']],
  ['a duration gives the end', { startDate: '2026-03-02T09:00', duration: 'PT90M', hasTime: true }, ['2 9:00-2 10:30']],
  ['an event that reaches into the range is kept', { startDate: '2026-02-28', endDate: '2026-03-04', hasTime: false }, ['28 0:00-3 0:00']],
  ['an event outside the range is not', { startDate: '2026-03-16T09:00', hasTime: true }, []],
  [
    'occurrences keep their local hour',
    { startDate: '2026-01-05T14:00Z', duration: 'PT1H', hasTime: true, rrule: 'RRULE:FREQ=WEEKLY' },
    ['2 9:00-2 10:00', '9 9:00-9 10:00'],
  ],
  [
    'a rule counts the days in the time zone of its event, and has exceptions',
    {
      ...{ startDate: '2026-03-03T00:30Z', duration: 'PT1H', hasTime: true, timezone: 'Europe/Berlin' },
      ...{ rrule: 'FREQ=WEEKLY;BYDAY=TU,WE', exceptions: ['2026-03-04T01:30:00', '2026-03-11'] },
    },
    ['2 19:30-2 20:30', '9 20:30-9 21:30'],
  ],
  [
    'all-day occurrences keep their days',
    { startDate: '2025-03-07', endDate: '2025-03-11', hasTime: false, rrule: 'FREQ=YEARLY' },
    ['7 0:00-10 0:00'],
  ],
  [
    'an occurrence that reaches into the range is kept',
    { startDate: '2026-02-07', endDate: '2026-02-11', hasTime: false, rrule: 'FREQ=WEEKLY;INTERVAL=3' },
    ['28 0:00-3 0:00'],
  ],
  [
    'a rule ends at its UTC time',
    { startDate: '2026-03-02T09:00', hasTime: true, rrule: 'FREQ=DAILY;UNTIL=20260303T130000Z' },
    ['2 9:00-2 9:00'],
  ],
  ['an unreadable rule leaves the first event', { startDate: '2026-03-02T09:00', hasTime: true, rrule: 'SOMETIMES' }, ['2 9:00-2 9:00']],
])('ICalService: %s', async (_name, event, expected) => {
  expect(await start({ feed: [event] }).load(calendar('feed'))).toEqual(expected);
});

test('ICalService names the calendars that could not be loaded, until they can be', async () => {
  const feeds: Record<string, Partial<ICalEvent>[]> = { one: [] };
  const { load, failedCalendars$ } = start(feeds);
  await load(calendar('one'), calendar('broken'));
  expect(failedCalendars$.getValue()).toEqual(['broken']);
  // The fake reads this same object, so the next request for the feed succeeds.
  feeds.broken = [];
  await load(calendar('broken'));
  expect(failedCalendars$.getValue()).toEqual([]);
});

test('ICalService caches a successful response until its calendar is hidden or gets another URL', async () => {
  const event = { startDate: '2026-03-02', hasTime: false };
  const { get, load } = start({ one: [event], two: [event, event] });
  const requested = () => get.mock.calls.map(([, { url }]) => url).join();
  expect(await load(calendar('one'), calendar('broken'))).toHaveLength(1);
  await load(calendar('one'), calendar('broken'));
  // The second load takes 'one' from the cache, but asks for 'broken' again because failures are
  // not kept.
  expect(requested()).toBe('one,broken,broken');

  // Hiding the calendar drops its response without a request, so showing it again has to fetch
  // 'one' anew.
  expect(await load(calendar('one', { visible: false }))).toEqual([]);
  await load(calendar('one'));
  expect(await load(calendar('one', { url: 'two' }))).toHaveLength(2);
  expect(requested()).toBe('one,broken,broken,one,two');
});
