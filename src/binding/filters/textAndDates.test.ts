/*
 * Checks small text filters and the date filters with a fixed clock and stubbed settings and
 * translations. The tests call filters by name through `run`, and the expected texts depend on the
 * formats and the shortened text ids provided here.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import '../testing/all';
import { moment } from '../../shared/dateTime';

const injector = testInjector({
  modules: ['tavgular', 'kelbro.utils'],
  provide: {
    $translate: { instant: (id: string) => id.replace('DATE_AND_TIME.', '') },
    AuthenticationService: { getUserSettings: () => ({ dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' }) },
  },
});
const run = (name: string, ...values: unknown[]) => (injector.get('$filter') as any)(name)(...values);

// Month 4 is May, so now is 15 May 2024, 10:00 local time. Only `Date` is replaced; timers keep
// running normally.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 4, 15, 10), toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

test.each<[filter: string, values: unknown[], expected: string]>([
  ['shorten', ['a'.repeat(60)], `${'a'.repeat(47)}…`],
  ['escapeRegExp', ['a.b|c(d)'], 'a\\.b\\|c\\(d\\)'],
  ['subentriesPath', ['001.012'], '1.12.'],
  ['startCase', ['fooBar snake_case-text'], 'Foo Bar Snake Case Text'],
  ['filesize', ['many'], '-'],
  ['filesize', [1536, 1], '1.5 kB'],
  ['highlightMentions', ['<script> @ada'], '&lt;script&gt;<b> @ada</b>'],
  ['highlightMentions', ['<a href="/@ada">x</a> @ada', { htmlIsAlreadyEscaped: true }], '<a href="/@ada">x</a><b> @ada</b>'],
  ['dateLocale', ['2024-05-01T08:05:00'], '01.05.2024 08:05'],
  ['dateLocale', ['2024-05-01T08:05:00', false], '01.05.2024'],
  ['timeLocale', ['2024-05-01T08:05:00'], '08:05'],
])('%s %j', (filter, values, expected) => expect(run(filter, ...values)).toBe(expected));

test('a missing date is shown as an empty text', () => {
  for (const filter of ['dateLocale', 'timeLocale', 'dateLocaleHumanized', 'dateLocaleDurationHumanized']) {
    expect([undefined, null, '', Number.NaN].map((date) => run(filter, date))).toEqual(['', '', '', '']);
  }
});

// The two filters count differently. At 6 days and 13 hours ahead, the date is 21 May, 23:00:
// `dateLocaleHumanized` counts 6 calendar days, while `fromNow` rounds the elapsed time to 7. From
// 7 full days on, the first one writes the date instead.
test.each<[daysAhead: number, hours: number, humanized: string, withoutTime: string, duration: string, durationWithTime: string]>([
  [0, 2, 'TODAY 12:00', 'TODAY', 'TODAY', 'in 2 hours'],
  [1, -9, 'TOMORROW 01:00', 'TOMORROW', 'TOMORROW 01:00', 'TOMORROW 01:00'],
  [-1, 0, 'YESTERDAY 10:00', 'YESTERDAY', 'YESTERDAY 10:00', 'YESTERDAY 10:00'],
  [3, 0, 'in 3 days 10:00', 'in 3 days', 'in 3 days 10:00', 'in 3 days 10:00'],
  [6, 13, 'in 6 days 23:00', 'in 6 days', 'in 7 days 23:00', 'in 7 days 23:00'],
  [7, 0, '22.05.2024 10:00', '22.05.2024', 'in 7 days 10:00', 'in 7 days 10:00'],
])('%i days and %i hours ahead', (days, hours, humanized, withoutTime, duration, durationWithTime) => {
  // The date must be computed inside the test, because the table is evaluated before `beforeEach`
  // sets the clock.
  const date = moment().add(days, 'days').add(hours, 'hours').toDate();
  expect([
    run('dateLocaleHumanized', date),
    run('dateLocaleHumanized', date, false),
    run('dateLocaleDurationHumanized', date),
    run('dateLocaleDurationHumanized', date, true),
  ]).toEqual([humanized, withoutTime, duration, durationWithTime]);
});
