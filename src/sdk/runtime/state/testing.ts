/*
 * Starts SDK states over a fake IndexedDB for the tests and fills them with typical data.
 * `useStore` registers hooks that renew the database before each test, so it must be called while
 * the tests are collected, not inside one. States started within the same test share this
 * database, so a second one finds what the first has stored. `namesOf` and `storedNames` read the
 * entries of list 7 from memory and from storage, so that tests can compare both.
 */
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, beforeEach, vi } from 'vitest';
import { activityTypes } from '../../../shared/constants/activities';
import type { StateInTests } from '../../testing';
import type { OfflineStore, SdkEvent, StorageHandler } from '../../types';
import { makeIndexedDB } from '../store/indexedDb';
import { makeStorageHandlers } from '../store/storageHandlers';
import { makeInMemoryDb } from './inMemoryDb';
import { makeResources } from './resourceHandlers';

export const QUEUE = 'tavrin-offline-storage-queue';
export const categories = [{ id: 1, name: 'Text' }];
export const backgrounds = [{ id: 5 }];
/**
 * Resolves with undefined for a URL other than these two, rather than rejecting as `noConnection`
 * does.
 */
const server = async (url: string): Promise<any> => ({ elementcategories: categories, backgrounds })[url];
export const noConnection = () => Promise.reject(new TypeError('Failed to fetch'));

export type Storage = Record<string, StorageHandler>;

export interface Sdk {
  db: StateInTests;
  store: OfflineStore;
  storage: Storage;
  changes: () => number;
}

interface Options {
  get?: any;
  adapt?(storage: Storage): void;
  isUserActive?(): boolean;
  hasStore?: boolean;
}

/** Gives each test an empty offline store, over which it starts one or more SDK states. */
export function useStore() {
  const events: SdkEvent[] = [];
  let factory: IDBFactory;
  beforeEach(() => {
    factory = new IDBFactory();
    // Empties the array in place, because tests take `events` out of `useStore` once and keep that
    // reference.
    events.length = 0;
    vi.spyOn(console, 'error').mockImplementation(() => {});
  });
  afterEach(() => {
    vi.restoreAllMocks();
  });

  function start({ get = server, adapt, isUserActive, hasStore = true }: Options = {}): Sdk {
    const store = makeIndexedDB({ factory: hasStore ? factory : (null as any) });
    const storage = makeStorageHandlers({ tavrinIndexedDB: store }) as Storage;
    // The handlers are adapted before the state receives them, so its saves already go through the
    // replaced functions.
    adapt?.(storage);
    const db = makeInMemoryDb({
      resourceHandlers: makeResources({ emitResourceChanged: () => {} }),
      storageHandlers: storage,
      tavrinIndexedDB: store,
      tavrinFetch: { get },
      emitEvent: (event) => events.push(event),
      isUserActive,
    });
    const observer = vi.fn();
    db.onChange(observer);
    return { db, store, storage, changes: () => observer.mock.calls.length };
  }

  return {
    /** What the SDK told the pages. */
    events,
    start,
    async started(options?: Options): Promise<Sdk> {
      const sdk = start(options);
      await sdk.db.initialLoad;
      return sdk;
    },
  };
}

export const entry = (uuid: string, name = uuid) => ({ listId: 7, uuid, name });
export const namesOf = (db: StateInTests) => Object.values(db.getData().entriesPerList[7] ?? {}).map((held: any) => held.name);
export const storedNames = async ({ storage }: Sdk) =>
  ((await storage.LIST_ENTRIES.load({ listId: 7 })) as any[]).map((held: any) => held.name);

/** Stores what a typical user has: a sign-in, a list that is available offline, and an unsent change. */
export async function fill({ db, store }: Sdk) {
  const synchronization = { listId: 7, wasSynchronizedAtLeastOnce: true, activitiesFilter: activityTypes.FILTER.COMMENTS };
  await db.update('ACCESS_TOKEN', {}, 'secret');
  await db.update('CURRENT_USER', {}, { id: 1 });
  await db.update('WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists: [{ id: 7, workspaceId: 1 }] }]);
  // List 7 does not count as available offline until this is held, so saving it has to be forced.
  // The entries below are then stored without `forcePersist`.
  await db.update('LIST_SYNCHRONIZATION', { listId: 7 }, synchronization, { forcePersist: true });
  await db.update('LIST_ENTRIES', { listId: 7 }, [entry('a')]);
  // Goes straight to the key-value store, past the state.
  await store.keyValueStore.setItem(QUEUE, [{ action: 'UPDATE_LIST' }]);
}
