/*
 * Starts the language service with simulated accounts and tables of texts, and checks that a
 * selected language reaches the dates, the translations, the data SDK and the page. Other tests
 * cover the numbering of weeks, unknown languages, failures at the start and a language given in
 * the URL. The last two read texts in the phone app and decode UTF-8 without `TextDecoder`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { applyBlocks } from '../../framework/runBlocks';
import { sendEvent, settle, testInjector } from '../../framework/testing';
import { moment } from '../../shared/dateTime';
import type { CurrentUser, UserSettings } from '../../shared/records';
import '../sdkClient/globals';
import { decodeUtf8 } from './decodeUtf8';
import './mobileTranslationsLoader';
import './sanitizer';
import './tavrinLanguageService';
import './translations';

applyBlocks();

const tables: Record<string, object> = {
  en: { 'DATE_AND_TIME.INVALID_DATE': 'Invalid date' },
  de: { 'DATE_AND_TIME.INVALID_DATE': 'Kein Datum' },
};

/** Starts the app and its run block for this user. */
function open({ settings = {} as UserSettings, isSignedIn = true, fails = false, provide = {} } = {}) {
  const userSettings$ = ObservableValue(settings);
  const currentUser = (isSignedIn ? { settings } : null) as CurrentUser | null;
  // Merges the change into the settings and publishes them, so that subscribers of the settings
  // see the change.
  const updateUserSettings = vi.fn(async (changed: UserSettings) => userSettings$.setValue({ ...userSettings$.getValue(), ...changed }));
  const setLanguage = vi.fn(async () => null);
  const injector = testInjector({
    modules: ['tavrin.localization', 'tavSanitize', 'kelbro.utils', 'tavgular'],
    provide: {
      ...provide,
      // An unknown key gives an empty table instead of an error, so `xx` can be loaded.
      TavrinTranslationsLoader: async ({ key }: { key: string }) => tables[key] ?? {},
      TavrinStore: { setLanguage },
      AuthenticationService: {
        currentUser,
        userSettings$,
        updateUserSettings,
        getUserSettings: userSettings$.getValue,
        requestCurrentUser: async () => (fails ? Promise.reject(new Error('offline')) : currentUser),
      },
    },
  });
  return { injector, userSettings$, updateUserSettings, setLanguage, languages: injector.get('TavrinLanguageService') };
}

afterEach(() => {
  // The locale of moment is global and would otherwise leak into the next test.
  moment.locale('en');
});

test('dates, texts, the data SDK and the page use the selected language', async () => {
  const { languages, setLanguage, userSettings$, injector } = open({ settings: { language: 'de', startOfTheWeek: 'sunday' } });
  const changes: string[] = [];
  // Formatting an invalid date at this moment shows whether the dates already use the new texts
  // when listeners are called.
  languages.onChange(({ name }) => changes.push(`${name}: ${moment.invalid().format()}`));
  expect(languages.isReady$.getValue()).toBe(false);
  expect(await languages.isReady()).toBe(true);
  await settle();
  expect([moment.locale(), document.documentElement.lang, injector.get('$translate').use()]).toEqual(['de', 'de', 'de']);
  expect(setLanguage).toHaveBeenCalledWith('de');
  expect(changes.at(-1)).toBe('Deutsch: Kein Datum');
  // Sunday is 0. The user's setting wins over the German locale, whose weeks start on Monday.
  expect(moment.localeData().firstDayOfWeek()).toBe(0);
  const weekdays: number[] = [];
  languages.dateLocale$.onChange(() => weekdays.push(moment.localeData().firstDayOfWeek()));

  userSettings$.setValue({ language: 'de', startOfTheWeek: 'monday' });
  await settle();
  // a calendar that is open draws its weeks anew at this moment
  expect(weekdays).toEqual([1]);
});

// 1 January 2027 is a Friday. With weeks from Monday, week 1 is the one with 4 January, so New
// Year still belongs to week 53, and 3 March to week 9. With the other two, the week of 1 January
// is week 1, which makes 3 March week 10.
test.each([
  ['monday', 53, 9],
  ['sunday', 1, 10],
  ['saturday', 1, 10],
])('weeks that start on %s have the usual numbers', async (startOfTheWeek, ofNewYear, inMarch) => {
  const { languages } = open({ settings: { language: 'en', startOfTheWeek } });
  await languages.isReady();
  await settle();
  expect(['2027-01-01', '2027-03-03'].map((date) => moment(date).week())).toEqual([ofNewYear, inMarch]);
});

test('an unknown language falls back to English, and failures do not block the start', async () => {
  const { languages } = open({ fails: true });
  expect(await languages.isReady()).toBe(true);
  expect(await languages.selectLanguage('xx')).toMatchObject({ key: 'en' });
  // The page keeps the requested key, although the returned language is English.
  expect(document.documentElement.lang).toBe('xx');
  const scripts = document.scripts.length;
  await expect(languages.selectLanguage('lol')).rejects.toThrow('"lol" isn\'t a valid language key');
  // the tool for translators is an external script, so a link must not be able to load it
  expect(document.scripts.length).toBe(scripts);
  expect(languages.availableLanguages.map(({ key }) => key)).not.toContain('lol');
});

// The last three columns are whether the user is signed in, the stored settings and the resulting
// language. A visitor has no settings to store, and `lol` is neither stored nor selected.
test.each([
  ['a visitor', 'de', false, [], 'de'],
  ['a user', 'de', true, [[{ language: 'de' }]], 'de'],
  ['a user, in the language of translators', 'lol', true, [], 'en'],
])('the URL sets the language of %s', async (_, key, isSignedIn, stored, expected) => {
  const { languages, injector, updateUserSettings } = open({ isSignedIn });
  await languages.isReady();
  await languages.selectLanguage('en');
  const $location = injector.get('$location');
  $location.search({ lang: key, v: '1' });
  sendEvent(injector.get('$rootScope'), '$stateChangeSuccess');
  await settle();
  // Only `lang` is taken out of the URL. The other parameter must survive.
  expect([$location.search(), updateUserSettings.mock.calls, languages.getSelectedLanguage()?.key]).toEqual([{ v: '1' }, stored, expected]);
});

test('the phone app reads its texts from the installed package', async () => {
  const readFileAsArrayBuffer = vi.fn(async () => new TextEncoder().encode('{"HELLO":"Grüße 😀"}').buffer);
  const { injector } = open({ provide: { globals: { isMobileApp: true }, TavrinMobileFileService: { readFileAsArrayBuffer } } });
  const load = injector.get('TavrinMobileTranslationsLoader');
  expect(() => load({ prefix: '/localization/locale-', key: 'de' } as any)).toThrow('no prefix or suffix');
  const table = load({ prefix: '/localization/locale-', key: 'de', suffix: '.json' });
  await settle();
  // Nothing may be read before the device is ready, even though the load was already requested.
  expect(readFileAsArrayBuffer).not.toHaveBeenCalled();
  document.dispatchEvent(new Event('deviceready'));
  expect(await table).toEqual({ HELLO: 'Grüße 😀' });
  // The pattern demands a single slash before `localization`, so the slash of the prefix must not
  // be doubled.
  expect(readFileAsArrayBuffer).toHaveBeenCalledWith(expect.stringMatching(/^http.*[^/]\/localization\/locale-de\.json$/));
});

test('decodes UTF-8, and reports invalid bytes', () => {
  const text = 'a é € 😀';
  expect(decodeUtf8(new TextEncoder().encode(text))).toBe(text);
  // In the first case, a sequence of three bytes starts at index 1, but only two are left. `0x80`
  // can continue a sequence but not start one. The last case has 21 data bits, all set, which
  // gives `0x1fffff`, above the limit of `0x10ffff`.
  const failures: [number[], string][] = [
    [[65, 0xe2, 0x82], 'UTF-8 decode: incomplete 3-byte sequence'],
    [[65, 0x80], 'UTF-8 decode: unknown multibyte start 0x80 at index 1'],
    [[0xf7, 0xbf, 0xbf, 0xbf], 'UTF-8 decode: code point 0x1fffff exceeds UTF-16 reach'],
  ];
  for (const [bytes, message] of failures) expect(() => decodeUtf8(new Uint8Array(bytes))).toThrow(message);
});
