/*
 * Tests ad conversions, error reports and the support chat with fakes in place of the external
 * scripts. The conversion test works on a plain object as the page. The other two use services of
 * one app that is started for the whole module, so they share its state, such as the list of
 * toasts.
 */
import { expect, test, vi } from 'vitest';
import { startApp } from '../../../tests/fixtures/app';
import { type AdNetworkGlobals, makeConversionSender } from './adNetworks/conversions';
import { type ErrorAgent, installErrorAgent } from './errorReporting';
import { readConversion } from './settings';
import { type ChatWidget, makeUserFeedbackService } from './userFeedbackService';

const app = await startApp();

test('a conversion sets up each configured network once, and is queued until its script has loaded', async () => {
  const tracked: unknown[] = [];
  const page: AdNetworkGlobals = {};
  // Acts as the loaded script by defining the tracker, which records the queue it receives and
  // then each pushed value.
  const loadScript = vi.fn(async (_url: string) => {
    page.UET = class {
      push = (...values: unknown[]) => tracked.push(...values);
      constructor({ q }: { q?: unknown }) {
        tracked.push(q);
      }
    };
  });
  // The third network has an id but no script URL, so the conversion id 4 below must not load
  // anything.
  const accounts = { gtag: { scriptUrl: '/a.js', id: 'A-1' }, uet: { scriptUrl: '/b.js', id: '2' }, insight: { scriptUrl: '', id: '3' } };
  const send = makeConversionSender(page, accounts, loadScript);
  send(readConversion('selvaro', 'REGISTER'));
  expect(page).toEqual({});

  send({ ...readConversion('pemmo', 'EMAIL_VERIFICATION'), label: 'x', id: 4 });
  send({ label: 'y' });
  expect(loadScript.mock.calls.flat()).toEqual(['/a.js?id=A-1', '/b.js']);
  // Only conversion events have a `send_to` in their third argument; the other commands are listed
  // by name.
  const commands = (page.dataLayer as IArguments[]).map((command) => command[2]?.send_to ?? command[0]);
  expect(commands).toEqual(['set', 'js', 'config', 'A-1/x', 'A-1/y']);
  // The first entry is the whole array that was queued before the script had loaded, passed on as
  // `q`.
  await expect.poll(() => tracked).toEqual([['event', 'pemmo-email-verification', {}], 'pageLoad']);
});

test('error reports contain the user, but no secrets from URLs', () => {
  const agent = { install: vi.fn<ErrorAgent['install']>(), configure: vi.fn() };
  installErrorAgent(app.get('$injector'), agent, 'token');
  expect(agent.configure.mock.calls).toEqual([[{ userId: String(app.user.id) }]]);

  function report(url: string) {
    const sent = { url, environment: { originalUrl: url } };
    expect(agent.install.mock.calls[0][0].onError(sent)).toBe(true);
    expect(sent.environment.originalUrl).toBe(sent.url);
    return sent.url;
  }
  for (const state of ['verifyEmail', 'passwordresetFinish', 'organizationInvite', 'organizationAcquisition', 'register', 'login']) {
    // Builds a URL from the state's pattern: `/x/:id/:hash` would become `/x/1/secret`. The hash
    // is replaced first, because the general replacement would turn it into 1 as well. If the path
    // has no hash, the value goes into the query.
    const url = app
      .get('$state')
      .get(state)
      .url?.replace(/\?.*/, '')
      .replace(/:hash\b|\{hash\}/, 'secret')
      .replace(/:\w+|\{\w+\}/g, '1');
    const query = url?.includes('secret') ? '' : `?${state === 'login' ? 'token' : 'hash'}=secret`;
    expect(report(app.server.url + url + query)).toMatch(/^(?!.*secret).*redacted/);
  }
  expect(report(`${app.server.url}/c/abc?v=1`)).toBe(`${app.server.url}/c/abc?v=1`);
});

test('the support chat stays closed after a failed load, can be retried, and reopens on the next start', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const calls: string[] = [];
  const widget: ChatWidget = {
    init: () => calls.push('init'),
    setUser: ({ firstName }) => calls.push(firstName),
    setUserProperties() {},
    isLoaded: () => true,
    show() {},
    open: () => calls.push('open'),
    hide: () => calls.push('hide'),
  };
  // Only the first load fails.
  const getWidget = vi.fn().mockRejectedValueOnce(new Error('blocked')).mockResolvedValue(widget);
  const settings = { chat: { scriptUrl: '/chat.js', token: 'token', host: 'chat' }, supportPageUrl: '' };
  const start = () => makeUserFeedbackService(app.get('$injector'), settings, getWidget);
  const chat = start();

  await expect(chat.toggleChat()).rejects.toThrow('Chat could not be loaded.');
  expect(chat.isChatVisible$.getValue()).toBe(false);
  await expect.poll(() => app.get('ToastService').toasts$.getValue()).toMatchObject([{ type: 'error' }]);
  // Opens, hides and opens again. The widget is initialized just once, and the chat ends up
  // visible, which the second service below relies on.
  for (let count = 0; count < 3; count++) await chat.toggleChat();
  await expect.poll(() => app.get('ToastService').toasts$.getValue()).toEqual([]);
  expect(calls.splice(0)).toEqual(['init', 'Ada', 'open', 'hide', 'open']);
  start().init();
  await expect.poll(() => calls).toEqual(['init', 'Ada', 'open']);
  expect(app.get('UserFeedbackService').isChatSupported()).toBe(false);
});
