import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Identifiers, OfflineStore, ReadOptions, StoreDescriptor } from '../../types';
import { OBJECT_STORES } from './objectStores';

const DATABASE = 'tavrin-offline-storage';
/** This database is deleted at every start, to check whether the browser allows IndexedDB. */
const PROBE = 'Tavrin Offline Storage';
const KEY_VALUE_STORE = 'keyValue';
/** The time in ms that a deletion waits for connections that are still finishing a transaction. */
const LONGEST_BLOCKADE = 5000;

/** Records are deserialized in the worker's only thread. Between two chunks it can respond to the pages. */
const CHUNK_SIZE = 1000;
/**
 * Serializing a record takes as long as deserializing it, and a synchronization after a new first entry of a tree writes 10,000 of
 * them.
 */
const WRITTEN_AT_ONCE = 500;

/** Longer lists are read in parts of about this size, two at a time: while one part is deserialized, the browser reads the next one. */
const PART_SIZE = 250;

/**
 * Returns the keys at which the rest of a list is split. Uuids are evenly distributed, so the last key of the first part shows how
 * many parts remain. Other keys are not split.
 */
function cutRest(lastKey: unknown): string[] {
  const [, digits] = /^([0-9a-f]{4})[0-9a-f]{4}-/.exec(String(lastKey)) ?? [];
  if (!digits) return [];
  const end = 0x10000;
  const start = Number.parseInt(digits, 16) + 1;
  const count = Math.ceil((end - start) / start);
  const cuts = Array.from({ length: count }, (_, index) => Math.floor(start + ((end - start) * index) / count));
  return [...new Set(cuts)].map((cut) => cut.toString(16).padStart(4, '0'));
}

const unknownError = () => new Error('makeDefaultEventRejector: Unknown Error');
const notSupported = () => new Error('IndexedDB is not supported');

const indexName = (keyPath: string | string[]): string => {
  if (typeof keyPath === 'string') return keyPath;
  if (Array.isArray(keyPath)) return keyPath.join('-');
  throw new Error('getIndexName: Invalid key path');
};

function keyOf(store: StoreDescriptor, identifiers: Identifiers | undefined): IDBValidKey[] {
  const key = store.primaryKey.map((field) => identifiers?.[field] as IDBValidKey);
  if (key.some((value) => value == null)) console.error('Invalid identifier for key path', store, identifiers);
  return key;
}

/** Returns the range of all keys with this first value. In IndexedDB, arrays come after all texts, numbers and dates. */
const rangeOf = (firstKey: IDBValidKey) => IDBKeyRange.bound([firstKey], [firstKey, []]);

function createSchema(database: IDBDatabase) {
  for (const { name, primaryKey, indices } of Object.values(OBJECT_STORES) as StoreDescriptor[]) {
    if (!primaryKey) {
      throw new Error(`Every object store config needs to specify a primaryKey. Failed to create object store for ${name}.`);
    }
    const store = database.createObjectStore(name);
    store.createIndex(indexName(primaryKey), primaryKey, { unique: true });
    for (const keyPath of Object.values(indices ?? {})) store.createIndex(indexName(keyPath), keyPath);
  }
  database.createObjectStore(KEY_VALUE_STORE);
}

const resultOf = <Value>(request: IDBRequest<Value>) =>
  new Promise<Value>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? unknownError());
  });

// if the disk is full, the requests often succeed and only the commit of the transaction fails
const completionOf = (transaction: IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? unknownError());
  });

const put = (store: IDBObjectStore, key: IDBValidKey, value: unknown) => (value === null ? store.delete(key) : store.put(value, key));

/**
 * Stores all data that survives a restart of the SDK. If the browser has no IndexedDB, reads return nothing, writes fail, and the SDK
 * continues in memory. The browser's errors are passed on unchanged, because callers check their names.
 */
export function makeIndexedDB({ factory = globalThis.indexedDB }: { factory?: IDBFactory } = {}): OfflineStore {
  let isSupported: boolean | undefined;
  let connection: Promise<IDBDatabase> | undefined;

  const remove = (name: string) =>
    new Promise<void>((resolve, reject) => {
      const request = factory.deleteDatabase(name);
      request.onsuccess = () => resolve();
      request.onerror = () => reject(request.error ?? unknownError());
      // other connections close when they receive the event, but finish their current writes first
      request.onblocked = () => setTimeout(() => reject(new Error('Request is blocked')), LONGEST_BLOCKADE);
    });

  async function probe() {
    try {
      // browsers before 2020 do not support arrays as keys
      if (/\b(Edge|MSIE|Trident)\//.test(globalThis.navigator?.userAgent ?? '')) throw notSupported();
      await remove(PROBE);
      // some browsers have IndexedDB, but refuse to open a database
      await open();
      isSupported = true;
    } catch {
      isSupported = false;
      console.info("IndexedDB is not supported by your browser. Therefore you won't be able to use Tavrin offline");
    }
    return isSupported;
  }

  function open(): Promise<IDBDatabase> {
    if (connection) return connection;
    const opening = new Promise<IDBDatabase>((resolve, reject) => {
      if (!factory) throw new Error('indexedDB not supported');
      const request = factory.open(DATABASE, 1);
      request.onupgradeneeded = () => createSchema(request.result);
      request.onerror = () => reject(request.error ?? unknownError());
      request.onsuccess = () => {
        const database = request.result;
        const forget = () => {
          if (connection === opening) connection = undefined;
        };
        // every sign-out deletes the store, and waits until the other tabs have closed their connections
        database.onversionchange = () => {
          database.close();
          forget();
        };
        database.onclose = () => {
          console.error('IndexedDB was closed unexpectedly.');
          forget();
        };
        resolve(database);
      };
    });
    connection = opening;
    return opening;
  }

  async function read<Value>(name: string, empty: Value, request: (store: IDBObjectStore) => IDBRequest): Promise<Value> {
    if (isSupported === false) return empty;
    const database = await open();
    return resultOf(request(database.transaction(name, 'readonly').objectStore(name)));
  }

  /** Applies all changes that `change` makes, or none if one fails. */
  async function write(name: string, change: (store: IDBObjectStore) => void): Promise<void> {
    if (isSupported === false) throw notSupported();
    const transaction = (await open()).transaction(name, 'readwrite');
    const completion = completionOf(transaction);
    try {
      change(transaction.objectStore(name));
    } catch (error) {
      completion.catch(() => {});
      transaction.abort();
      throw error;
    }
    return completion;
  }

  const keyValueStore: OfflineStore['keyValueStore'] = {
    getItem: async (key) => (await read(KEY_VALUE_STORE, null, (store) => store.get(key))) || null,
    async setItem(key, value) {
      if (value === undefined) {
        throw new Error('keyValueStore.setItem does not support storing undefined. Please pass null if you want to delete a key.');
      }
      await write(KEY_VALUE_STORE, (store) => put(store, key, value));
    },
    async modifyItem(key, change, also) {
      let failure: unknown;
      const written = write(KEY_VALUE_STORE, (store) => {
        for (const item of also ? [{ key, change }, also] : [{ key, change }]) {
          const request = store.get(item.key);
          request.onsuccess = () => {
            try {
              put(store, item.key, item.change(request.result || null) ?? null);
            } catch (error) {
              failure = error;
              store.transaction.abort();
            }
          };
        }
      });
      await written.catch((error) => {
        throw failure ?? error;
      });
    },
  };

  return {
    initialLoad: probe(),
    get isSupported() {
      return isSupported;
    },
    OBJECT_STORES,
    rejectWithIndexedDBNotSupportedError: () => Promise.reject(notSupported()),
    keyValueStore,

    getItem: async (store, identifiers) => (await read(store.name, null, (records) => records.get(keyOf(store, identifiers)))) || null,

    async setItem(store, identifiers, value) {
      if (value === undefined) {
        throw new Error('setItem does not support storing undefined. Please pass null if you want to delete a key.');
      }
      await write(store.name, (records) => put(records, keyOf(store, identifiers), value));
    },

    async setMultipleItems({ storeConfig, values, getIdentifiers = (value) => value, remove = false }) {
      if (!Array.isArray(values)) throw new Error(`setItems expected an array but got ${typeof values}.`);
      let failure: unknown;
      const written = write(storeConfig.name, function writeFrom(records, start = 0) {
        const end = start + WRITTEN_AT_ONCE;
        let last: IDBRequest | undefined;
        for (const value of values.slice(start, end)) {
          last = put(records, keyOf(storeConfig, getIdentifiers(value)), remove ? null : value);
        }
        if (!last || end >= values.length) return;
        // the transaction stays open in the meantime, so either all values are written or none
        last.onsuccess = () => {
          try {
            writeFrom(records, end);
          } catch (error) {
            failure = error;
            records.transaction.abort();
          }
        };
      });
      await written.catch((error) => {
        throw failure ?? error;
      });
      return null;
    },

    // the caller must open a cursor before it awaits anything else, or the transaction ends
    async getIndex(params) {
      const { storeConfig, index } = validateParameters(params, { storeConfig: { type: 'object' }, index: { type: 'array' } });
      if (isSupported === false) throw new Error('Not supported');
      return (await open()).transaction(storeConfig.name, 'readonly').objectStore(storeConfig.name).index(indexName(index));
    },

    getAll: (store) => read(store.name, [], (records) => records.getAll()),

    async getAllFor<Value>(store: StoreDescriptor, firstKey: IDBValidKey, { pause }: ReadOptions = {}) {
      if (isSupported === false) return [];
      const database = await open();
      // Each chunk has its own transaction, so that writes can run in between.
      const readChunk = (range: IDBKeyRange, limit = CHUNK_SIZE): Promise<Value[]> =>
        resultOf(database.transaction(store.name, 'readonly').objectStore(store.name).getAll(range, limit));
      async function readAll(range: IDBKeyRange): Promise<Value[]> {
        const chunk = await readChunk(range);
        if (chunk.length < CHUNK_SIZE) return chunk;
        const rest = IDBKeyRange.bound(keyOf(store, chunk.at(-1) as Identifiers), range.upper, true, range.upperOpen);
        return chunk.concat(await readAll(rest));
      }

      const whole = rangeOf(firstKey);
      const first = await readChunk(whole, PART_SIZE);
      if (first.length < PART_SIZE) return first;
      const lastKey = keyOf(store, first.at(-1) as Identifiers);
      const bounds = [lastKey, ...cutRest(lastKey.at(-1)).map((cut) => [firstKey, cut]), whole.upper];
      const parts = [first];
      let next = 1;
      async function readParts() {
        while (next < bounds.length) {
          const index = next++;
          await pause?.();
          parts[index] = await readAll(IDBKeyRange.bound(bounds[index - 1], bounds[index], index === 1, true));
        }
      }
      await Promise.all([readParts(), readParts()]);
      return parts.flat();
    },
    countFor: async (store, firstKey, limit) =>
      (await read<unknown[]>(store.name, [], (records) => records.getAllKeys(rangeOf(firstKey), limit))).length,

    setAll: (store, values) =>
      write(store.name, (records) => {
        records.clear();
        for (const value of Object.values(values ?? [])) {
          if (value != null) records.put(value, keyOf(store, value));
        }
      }),

    setAllFor: (store, firstKey, values) =>
      write(store.name, (records) => {
        records.delete(rangeOf(firstKey));
        for (const value of Object.values(values ?? [])) records.put(value, keyOf(store, value as Identifiers));
      }),

    async clear() {
      if (isSupported === false) return;
      const former = connection;
      await remove(DATABASE);
      // After `terminate` or a failed opening this is still the same connection. Otherwise there is already a newer one.
      if (connection === former) connection = undefined;
      await open();
    },

    async close() {
      try {
        (await open()).close();
      } finally {
        connection = undefined;
      }
    },

    // keep the closed connection, so that nothing is read or written until `close`, `clear` or a restart
    async terminate() {
      (await open()).close();
    },
  };
}
