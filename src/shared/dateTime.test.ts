/*
 * Checks that importing the date modules registers a locale for each language without leaving the
 * global one changed, and that zone rules are loaded, including alias names and years well ahead.
 */
import { expect, test } from 'vitest';
import { languages } from './constants/languages';
import './dateLocales';
import { moment } from './dateTime';

test('time zones and the locales of all languages are available, and English is the default', () => {
  // Loading a moment locale also makes it the global one, so this fails unless English is active
  // again after the imports.
  expect(moment.locale()).toBe('en');
  // An unknown key would leave the instance at its previous locale, so the returned key differs
  // when a locale is missing.
  for (const { momentKey } of Object.values(languages)) expect(moment().locale(momentKey).locale()).toBe(momentKey);
  expect(moment('2024-05-01').locale('de').format('dddd')).toBe('Mittwoch');

  expect(moment.tz.names().length).toBeGreaterThan(590);
  // Each case gives a UTC instant, a zone, and the expected local time with its abbreviation:
  // 12:00 UTC in a Berlin summer is two hours later, 14:00 CEST.
  const cases = [
    ['2024-07-01T12:00:00Z', 'Europe/Berlin', '14:00 CEST'],
    ['2024-01-01T12:00:00Z', 'America/New_York', '07:00 EST'],
    ['2024-07-01T12:00:00Z', 'Asia/Calcutta', '17:30 IST'],
    ['2036-07-01T12:00:00Z', 'US/Pacific', '05:00 PDT'],
  ];
  for (const [instant, zone, local] of cases) expect(moment.tz(instant, zone).format('HH:mm z')).toBe(local);
});
