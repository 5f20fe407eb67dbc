/*
 * Starts the SDK client once per thread and checks that a request gets an answer there. The stored
 * value chooses the thread, because getItem returns the name of the thread for every key. The
 * logged line and isUsingSharedWorker then show which thread was really used.
 */
import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import workerScript from '../../sdk/worker?worker&url';
import { buildConstants } from '../../shared/buildConstants';
import { makeSDK } from './makeSdk';
import type { ThreadName } from './threads';

/** Tests the real SDK with the same client code. */
test.each<ThreadName>(['shared worker', 'web worker', 'main thread'])('the SDK responds from the %s', async (thread) => {
  const info = vi.spyOn(console, 'info').mockImplementation(() => {});
  const store = makeSDK({
    $q: testInjector({ modules: ['kelbro.utils'] }).get('$q'),
    globals: { ...buildConstants, workerScript, pretendToBeOffline: true },
    surroundings: { isInsideElectron: false, isInternetExplorer: false, isOnIos: false, isInsideAnIframe: false },
    isInLegacyBrowser: false,
    storage: { getItem: () => thread, setItem() {}, removeItem() {}, getKeys: () => [] },
    getUserId: () => null,
    loadIntoPage: () => import('virtual:tavrin:folder:/src/shell/sdkClient/mainThreadWorker'),
    filterListEntries: () => [],
  });
  // Either outcome is wrapped in an object, so an answer of false or a rejection is truthy as
  // well. Only a promise that stays pending fails here, by exceeding the time limit.
  const result = await store.isIndexedDBSupported().then(
    (result) => ({ result }),
    (error) => ({ error }),
  );
  expect(result).toBeTruthy();
  expect(info).toHaveBeenCalledWith(`Using ${thread}`);
  expect(store.isUsingSharedWorker()).toBe(thread === 'shared worker');
  info.mockRestore();
});
