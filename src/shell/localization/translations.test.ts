import { expect, test, vi } from 'vitest';
import { applyBlocks } from '../../framework/runBlocks';
import { testInjector } from '../../framework/testing';
import '../sdkClient/globals';
import './sanitizer';
import './translations';

applyBlocks();

const tables: Record<string, Record<string, string>> = {
  en: {
    HELLO: 'Hello {name}',
    DAYS: '{count, plural, one {# day} other {# days}}',
    QUOTED: "It''s <b>{name}</b>",
    BROKEN: '{count, plural, one {# day}',
  },
  de: { HELLO: 'Hallo {name}' },
};

/** A client whose browser asks for that language. */
async function open(language: string) {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue([language]);
  const load = vi.fn(async ({ key }: { key: string }) => tables[key] ?? {});
  const injector = testInjector({
    modules: ['tavrin.localization', 'tavSanitize', 'kelbro.utils'],
    provide: { TavrinTranslationsLoader: load },
  });
  const $translate = injector.get('$translate');
  await $translate.onReady();
  return { load, $translate, getKey: () => injector.get('getSelectedLanguage')()?.key };
}

test('texts are filled in, and a missing one is English', async () => {
  const { $translate, load } = await open('de');
  await $translate('DAYS', { count: 1 });
  expect($translate.instant('HELLO', { name: 'R&D' })).toBe('Hallo R&D');
  expect($translate.instant('DAYS', { count: 2 })).toBe('2 days');
  expect(load.mock.calls.map(([{ key }]) => key).sort()).toEqual(['de', 'en']);
  expect(load.mock.calls[0][0]).toMatchObject({ prefix: '/localization/locale-', suffix: '.json' });
});

test('texts shown as markup are cleaned, texts shown as text are not', async () => {
  const { $translate } = await open('en');
  const values = { name: 'R&D <img src=x onerror=alert(1)>' };
  expect($translate.instant('QUOTED', values)).toBe(`It's <b>${values.name}</b>`);
  expect(await $translate('QUOTED', values)).toBe('It\'s <b>R&amp;D <img src=""></b>');
  expect(await $translate('HELLO', { name: 'R&D' })).toBe('Hello R&D');
});

test('a text that cannot be filled in is shown as it is', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { $translate } = await open('en');
  expect($translate.instant('BROKEN', { count: 1 })).toBe(tables.en.BROKEN);
  expect(errors).toHaveBeenCalledOnce();
  errors.mockRestore();
});

test.each([
  ['de', 'de'],
  ['pt-BR', 'pt'],
  ['zh-CN', 'zh'],
  ['de-AT', 'en'],
  ['xx', 'en'],
])('a browser that speaks %s gets %s', async (browser, expected) => {
  const { getKey, $translate } = await open(browser);
  expect(getKey()).toBe(expected);
  await $translate.use('lol');
  expect(getKey()).toBe(undefined);
});
