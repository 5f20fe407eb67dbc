/*
 * Checks how the place where the SDK runs is chosen and started: the default for the surroundings,
 * the reduction to what the browser offers, the start with its last fallback, and the script's
 * URL. Plain objects stand in for the browser's globals, so no real worker is created.
 */
import { expect, test, vi } from 'vitest';
import { defaultThread, offeredThread, type Surroundings, startSdk, workerScriptUrl } from './threads';

const browserTab: Surroundings = {
  isInDevelopment: false,
  isInsideElectron: false,
  isInternetExplorer: false,
  isMobileApp: false,
  isOnIos: false,
  isInsideAnIframe: false,
};
const noWorker = class {
  constructor() {
    throw new Error('refused');
  }
} as any;

// Rows with several flags pin the order of the rules. A mobile app on iOS inside an iframe goes
// from shared worker to main thread and ends at web worker, because the iframe rule comes last.
test.each<[string, Partial<Surroundings>]>([
  ['shared worker', {}],
  ['shared worker', { isOnIos: true }],
  ['web worker', { isInDevelopment: true }],
  ['web worker', { isInsideElectron: true }],
  ['main thread', { isInternetExplorer: true, isInDevelopment: true }],
  ['web worker', { isInternetExplorer: true, isInsideAnIframe: true }],
  ['main thread', { isMobileApp: true, isOnIos: true }],
  ['web worker', { isMobileApp: true }],
  ['web worker', { isMobileApp: true, isOnIos: true, isInsideAnIframe: true }],
])('uses a %s by default for %o', (thread, surroundings) => {
  expect(defaultThread({ ...browserTab, ...surroundings })).toBe(thread);
});

test('falls back to what the browser supports', () => {
  const all = { SharedWorker: {}, Worker: {} };
  expect(offeredThread('shared worker', all)).toMatchObject({ useSharedWorker: true });
  expect(offeredThread('shared worker', { Worker: {} })).toMatchObject({ useWebWorker: true, useSharedWorker: false });
  // One call passes through both checks here, from shared worker to web worker to main thread.
  expect(offeredThread('shared worker', {})).toMatchObject({ useMainThread: true, useWebWorker: false });
  // an unknown name starts a dedicated worker, regardless of the browser
  expect(offeredThread('quantum', {})).toEqual({ useMainThread: false, useWebWorker: false, useSharedWorker: false });
});

test('falls back to the main thread if no worker can be created', () => {
  const loadIntoPage = vi.fn(() => Promise.resolve());
  const browser = { SharedWorker: noWorker, Worker: noWorker };
  // Both constructors exist, so the config still asks for a shared worker and the failure only
  // shows when `startSdk` calls the constructor. It then goes straight to the page without trying
  // a dedicated worker.
  const sdk = startSdk({ config: offeredThread('shared worker', browser), scriptUrl: 'sdk.js', browser, loadIntoPage });
  expect([sdk.worker === window, sdk.isInMainThread]).toEqual([true, true]);
  expect(loadIntoPage).toHaveBeenCalledOnce();
});

test('only in development, the URL of the worker contains its constants', () => {
  const globals = { environment: 'production', workerScript: 'sdk-worker-17.5.js', serverUrl: 'https://a.example' } as any;
  expect(workerScriptUrl(globals, false)).toBe('sdk-worker-17.5.js');
  expect(workerScriptUrl(globals, true)).toBe('sdk-worker-17.5.legacy.js');
  // The script already has a query, so the constants are appended with `&`. `URL` needs the base
  // because the script is a relative path.
  const address = new URL(
    workerScriptUrl({ ...globals, environment: 'development', workerScript: '/worker.ts?type=module' }, false),
    'http://a',
  );
  expect(JSON.parse(address.searchParams.get('globals')!)).toMatchObject({ serverUrl: 'https://a.example' });
});
