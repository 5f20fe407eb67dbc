import { afterEach, expect, test, vi } from 'vitest';
import { holdScripts } from '../binding/testing/holdScripts';
import { testInjector } from '../framework/testing';
import { makeRecaptchaService } from './recaptchaService';

const page = window as { grecaptcha?: unknown };
afterEach(() => {
  vi.restoreAllMocks();
  delete page.grecaptcha;
});

const $q = testInjector({ modules: [] }).get('$q');
const make = (scriptUrl: string) => makeRecaptchaService({ $q, scriptUrl, siteKey: 'key' });

test('the script loads once for all callers, and again after a failure', async () => {
  const scripts = holdScripts();
  const service = make('https://captcha.example/api.js');
  const failed = Promise.all([
    expect(service.preloadDependencies()).rejects.toThrow(),
    expect(service.getRecaptchaToken()).rejects.toThrow(),
  ]);
  expect(scripts.map(({ src }) => src)).toEqual(['https://captcha.example/api.js?render=key']);
  scripts[0]!.dispatchEvent(new Event('error'));
  await failed;

  const token = service.getRecaptchaToken();
  expect(scripts).toHaveLength(2);
  const execute = vi.fn(async () => 'token');
  page.grecaptcha = { ready: (callback: () => void) => callback(), execute };
  scripts[1]!.dispatchEvent(new Event('load'));
  expect(await token).toBe('token');
  expect(execute).toHaveBeenCalledExactlyOnceWith('key', { action: 'submit' });
});

test('fails without the library, or without a configured provider', async () => {
  const scripts = holdScripts();
  const token = make('https://other.example/api.js').getRecaptchaToken();
  scripts[0]!.dispatchEvent(new Event('load'));
  await expect(token).rejects.toThrow('recaptcha is not initialized');
  await expect(make('').getRecaptchaToken()).rejects.toThrow('No captcha service is set up.');
});
