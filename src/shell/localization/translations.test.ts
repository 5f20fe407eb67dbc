/*
 * Tests translations through the real AngularJS injector, with only the loader replaced by a
 * lookup in small tables. Each test calls open, which fakes the browser's languages, builds a
 * fresh injector and waits until the first language is loaded. The tests then read texts through
 * $translate or a compiled template, and so cover the message format, the fallback, the escaping
 * and the choice of language together.
 */
import { expect, test, vi } from 'vitest';
import { applyBlocks } from '../../framework/runBlocks';
import { testInjector } from '../../framework/testing';
import '../sdkClient/globals';
import './sanitizer';
import './translations';

applyBlocks();

/**
 * German lacks most texts on purpose, so that they have to come from English. BROKEN lacks its
 * last brace and cannot be compiled.
 */
const tables: Record<string, Record<string, string>> = {
  en: {
    HELLO: 'Hello {name}',
    DAYS: '{count, plural, one {# day} other {# days}}',
    QUOTED: "It''s <b>{name}</b>",
    ADD: 'Add {entryName}',
    GONE: '{entryNamePlural} could not be moved.',
    BROKEN: '{count, plural, one {# day}',
  },
  de: { HELLO: 'Hallo {name}' },
};

/** Starts a client in a browser with these preferred languages. */
async function open(...languages: string[]) {
  // Has to precede the injector, because the preferred language is determined while the modules
  // are configured.
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages);
  // Languages without a table load successfully, but with no texts.
  const load = vi.fn(async ({ key }: { key: string }) => tables[key] ?? {});
  const injector = testInjector({
    modules: ['tavrin.localization', 'tavSanitize', 'kelbro.utils'],
    provide: { TavrinTranslationsLoader: load },
  });
  const $translate = injector.get('$translate');
  await $translate.onReady();
  const translate = (id: string, values?: object) => $translate.instant(id, values);
  return { injector, load, $translate, translate, getKey: () => injector.get('getSelectedLanguage')()?.key };
}

test('fills in the values of texts, and falls back to English', async () => {
  const { $translate, translate, load } = await open('de');
  // Unlike instant, this call waits for the fallback language, so the synchronous calls below can
  // use English.
  await $translate('DAYS' as string, { count: 1 });
  expect(translate('HELLO', { name: 'R&D' })).toBe('Hallo R&D');
  expect(translate('DAYS', { count: 2 })).toBe('2 days');
  // Sorted, because the order of loading is not the point. Each language is requested just once.
  expect(load.mock.calls.map(([{ key }]) => key).sort()).toEqual(['de', 'en']);
  expect(load.mock.calls[0][0]).toMatchObject({ prefix: '/localization/locale-', suffix: '.json' });
});

test('the name of entries has a capital letter at the beginning of a sentence, unless the user writes it differently', async () => {
  const { translate } = await open('en');
  // Only GONE begins with the name. "jobs" is all lower case and becomes "Jobs", while "iPads" has
  // a capital of its own and is left alone.
  const say = (entryName: string) => ['ADD', 'GONE'].map((id) => translate(id, { entryName, entryNamePlural: `${entryName}s` }));
  expect(say('job')).toEqual(['Add job', 'Jobs could not be moved.']);
  expect(say('iPad')).toEqual(['Add iPad', 'iPads could not be moved.']);
});

test('the translate directive escapes its values, or sanitizes them if they are HTML; filters and attributes keep plain text', async () => {
  const { translate, injector } = await open('de');
  const values = { name: 'R&D a<b and c>d <img src=x onerror=alert(1)>' };
  // Without a strategy nothing is escaped, so even the tag in the value stays. The doubled
  // apostrophe is the message format's way to write one.
  expect(translate('QUOTED', values)).toBe(`It's <b>${values.name}</b>`);

  const scope = Object.assign(injector.get('$rootScope').$new(), { values, html: { name: 'R&amp;D <i onclick="alert(1)">new</i>' } });
  const [own, fallback, html, attribute] = injector
    .get('$compile')(`<div>
      <p translate="HELLO" translate-values="values"></p>
      <p translate="QUOTED" translate-values="values"></p>
      <p translate="HELLO" translate-values="html" translate-values-are-html></p>
      <p translate-attr="{ title: 'HELLO' }" translate-values="values"></p>
    </div>`)(scope)
    .children()
    .toArray();
  scope.$apply();
  // The English text may arrive after the digest, hence the polling. The German ones are loaded
  // already, and can be checked at once.
  await expect.poll(() => fallback.querySelector('b')?.textContent).toBe(values.name);
  expect(own.textContent).toBe(`Hallo ${values.name}`);
  // The entity and the harmless tag survive, but the sanitizer drops the onclick attribute.
  expect(html.innerHTML).toBe('Hallo R&amp;D <i>new</i>');
  expect(attribute.title).toBe(`Hallo ${values.name}`);
});

test('the compiler knows the ids of all texts', async () => {
  const { $translate } = await open('en');
  // Typed as a plain string, so the type checker cannot look up the id. The test is about types:
  // an expected error that does not occur fails the type check, not the run.
  const key = 'LISTS' as string;
  $translate.instant(key);
  $translate.instant(`TRIGGER_TYPES.${key}`);
  // @ts-expect-error: there is no such text
  $translate.instant('BUTTONS_OKAY');
  // @ts-expect-error: no text begins like this
  $translate.instant(`TRIGER_TYPES.${key}`);
});

test('shows a text unchanged if its values cannot be filled in', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { translate } = await open('en');
  expect(translate('BROKEN', { count: 1 })).toBe(tables.en.BROKEN);
  expect(errors).toHaveBeenCalledOnce();
  errors.mockRestore();
});

// The first part of a locale decides, so "zh-Hant-TW" gives "zh". In the last case Dutch is not
// available, and the second preference wins over English.
test.each([
  ['de', 'de'],
  ['de-AT', 'de'],
  ['zh-Hant-TW', 'zh'],
  ['xx', 'en'],
  ['nl-NL, fr-FR, en', 'fr'],
])('a browser with %s uses %s', async (browser, expected) => {
  const { getKey, $translate } = await open(...browser.split(', '));
  expect(getKey()).toBe(expected);
  await $translate.use('lol');
  // The key for translating in context can be in use, but is no entry of the language table.
  expect(getKey()).toBe(undefined);
});
