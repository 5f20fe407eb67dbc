type Store = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear' | 'key' | 'length'>;

const keepsNothing: Store = { length: 0, getItem: () => null, key: () => null, setItem() {}, removeItem() {}, clear() {} };

export function getLocalStore(): Store {
  try {
    return window.localStorage ?? keepsNothing;
  } catch {
    // Reading the property throws in sandboxed frames.
    return keepsNothing;
  }
}

export const LocalStorage = {
  put: (key: string, value: string | number) => getLocalStore().setItem(key, String(value)),
  get: (key: string) => getLocalStore().getItem(key),
  clear: () => getLocalStore().clear(),
};
