import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { KeyValueStorage } from './contracts';

/**
 * Browsers can block the storage in private windows and sandboxed frames, and users can disable it. Reads then find nothing, and
 * writes are ignored.
 */
export function makeStorage(getStorage: () => Storage, probeKey: string): KeyValueStorage {
  let storage: Storage | undefined;
  try {
    // even reading the property can throw
    storage = getStorage();
    storage.setItem(probeKey, '1');
    storage.removeItem(probeKey);
  } catch {
    storage = undefined;
  }

  return {
    getItem: (key) => storage?.getItem(key) ?? null,
    setItem: (key, value) => storage?.setItem(key, String(value)),
    removeItem: (key) => storage?.removeItem(key),
    getKeys: () => Object.keys(storage ?? {}),
  };
}

module('kelbro')
  .factory(
    'LocalStorageService',
    inject(['$window'], ($window) => makeStorage(() => $window.localStorage, 'localStorageTest')),
  )
  .factory(
    'SessionStorageService',
    inject(['$window'], ($window) => makeStorage(() => $window.sessionStorage, 'sessionStorageTest')),
  );
