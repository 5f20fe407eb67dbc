import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { activityTypes } from '../../../shared/constants/activities';
import type { StateInTests } from '../../testing';
import type { OfflineStore, SdkEvent, StorageHandler } from '../../types';
import { makeIndexedDB } from '../store/indexedDb';
import { makeStorageHandlers } from '../store/storageHandlers';
import { SCHEMA_VERSION } from '../store/storeReset';
import { entriesById } from './entryIndex';
import { makeInMemoryDb } from './inMemoryDb';
import { makeResources } from './resourceHandlers';

const QUEUE = 'tavrin-offline-storage-queue';
const categories = [{ id: 1, name: 'Text' }];
const backgrounds = [{ id: 5 }];
const service = async (url: string): Promise<any> => ({ elementcategories: categories, backgrounds })[url];
const noConnection = () => Promise.reject(new TypeError('Failed to fetch'));

let factory: IDBFactory;
let events: SdkEvent[];
beforeEach(() => {
  factory = new IDBFactory();
  events = [];
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

type Storage = Record<string, StorageHandler>;

interface Sdk {
  db: StateInTests;
  store: OfflineStore;
  storage: Storage;
  changes: () => number;
}

/** Creates the state of an SDK with the current store. */
function start({ get = service as any, adapt = (_storage: Storage) => {}, isUserActive = (): boolean => false } = {}): Sdk {
  const store = makeIndexedDB({ factory });
  const storage = makeStorageHandlers({ tavrinIndexedDB: store }) as Storage;
  adapt(storage);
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

async function started(options?: Parameters<typeof start>[0]): Promise<Sdk> {
  const sdk = start(options);
  await sdk.db.initialLoad;
  return sdk;
}

const entry = (uuid: string, name = uuid) => ({ listId: 7, uuid, name });
const namesOf = (db: StateInTests) => Object.values(db.getData().entriesPerList[7] ?? {}).map((held: any) => held.name);
const storedNames = async ({ storage }: Sdk) => ((await storage.LIST_ENTRIES.load({ listId: 7 })) as any[]).map((held: any) => held.name);

/** Stores what a typical user has: a sign-in, a list that is available offline, and an unsent change. */
async function fill({ db, store }: Sdk) {
  const synchronization = { listId: 7, wasSynchronizedAtLeastOnce: true, activitiesFilter: activityTypes.FILTER.COMMENTS };
  await db.update('ACCESS_TOKEN', {}, 'secret');
  await db.update('CURRENT_USER', {}, { id: 1 });
  await db.update('WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists: [{ id: 7, workspaceId: 1 }] }]);
  await db.update('LIST_SYNCHRONIZATION', { listId: 7 }, synchronization, { forcePersist: true });
  await db.update('LIST_ENTRIES', { listId: 7 }, [entry('a')]);
  await store.keyValueStore.setItem(QUEUE, [{ action: 'UPDATE_LIST' }]);
}

describe('the start', () => {
  it('makes a new store for a new user, and announces one change', async () => {
    const { db, store, storage, changes } = await started();
    expect(changes()).toBe(1);
    expect(db.getData().elementcategories).toEqual(categories);
    expect(await storage.DB_VERSION.load({})).toBe(SCHEMA_VERSION);
    expect(await store.keyValueStore.getItem(QUEUE)).toBeNull();
    await vi.waitFor(async () => expect(await storage.ELEMENTCATEGORIES.load({})).toEqual(categories));
  });

  it('finds everything again without a connection', async () => {
    await fill(await started());
    const { db, store } = await started({ get: noConnection });
    expect(db.getData()).toMatchObject({ accessToken: 'secret', currentUser: { id: 1 }, elementcategories: categories });
    await db.ensureListStateIsLoaded({ listId: 7 });
    expect(namesOf(db)).toEqual(['a']);
    expect(await store.keyValueStore.getItem(QUEUE)).toHaveLength(1);
  });

  it('keeps the stored lists of the service for this run, and the new ones for the next', async () => {
    await fill(await started());
    const get = async () => [{ id: 2, name: 'New' }];
    const { db, storage } = await started({ get });
    expect(db.getData().elementcategories).toEqual(categories);
    await vi.waitFor(async () => expect(await storage.ELEMENTCATEGORIES.load({})).toEqual(await get()));
  });

  it('replaces data of another version, but not the sign-in and the changes that were not sent', async () => {
    const old = await started();
    await fill(old);
    await old.storage.DB_VERSION.save({}, SCHEMA_VERSION - 1);

    const { db, store, storage } = await started();
    expect(db.getData()).toMatchObject({ accessToken: 'secret', elementcategories: categories });
    expect(db.getData().currentUser).toBeUndefined();
    expect(await storage.LIST_ENTRIES.load({ listId: 7 })).toEqual([]);
    expect(await storage.DB_VERSION.load({})).toBe(SCHEMA_VERSION);
    expect(await store.keyValueStore.getItem(QUEUE)).toHaveLength(1);
  });

  it.each([
    ['no connection', noConnection],
    ['no answer', () => new Promise(() => {})],
  ])('keeps data of another version as long as there is %s', async (_case, get) => {
    const old = await started();
    await fill(old);
    await vi.waitFor(async () => expect(await old.storage.BACKGROUNDS.load({})).toEqual(backgrounds));
    await old.storage.DB_VERSION.save({}, SCHEMA_VERSION - 1);

    vi.spyOn(globalThis, 'setTimeout').mockImplementation(((action: (...values: unknown[]) => void, _delay: number, ...values: unknown[]) =>
      setImmediate(action, ...values)) as any);
    const { db, store, storage } = await started({ get });
    expect(db.getData()).toMatchObject({ accessToken: 'secret', currentUser: { id: 1 } });
    expect(db.isListAvailableOffline({ listId: 7 })).toBe(true);
    expect(await store.keyValueStore.getItem(QUEUE)).toHaveLength(1);
    // the next start with a connection replaces it
    expect(await storage.DB_VERSION.load({})).toBe(SCHEMA_VERSION - 1);
  });

  it('fails when the store cannot be read, until it is cleared', async () => {
    let isBroken = true;
    const adapt = ({ USERS }: Storage) => {
      const { load } = USERS;
      USERS.load = (identifiers) => (isBroken ? Promise.reject(new Error('Broken')) : load(identifiers));
    };
    const { db } = start({ adapt });
    await expect(db.initialLoad).rejects.toThrow('Broken');
    isBroken = false;
    await expect(db.update('ACCESS_TOKEN', {}, 'secret')).rejects.toThrow('Broken');
    await db.clear();
    await db.update('ACCESS_TOKEN', {}, 'secret');
    expect(db.getData()).toMatchObject({ accessToken: 'secret', elementcategories: categories });
  });

  it('fails without the lists of the service, and deletes nothing', async () => {
    const old = await started();
    await fill(old);
    await vi.waitFor(async () => expect(await old.storage.BACKGROUNDS.load({})).toEqual(backgrounds));
    await old.storage.ELEMENTCATEGORIES.save({}, []);

    const { db, storage } = start({ get: noConnection });
    await expect(db.initialLoad).rejects.toThrow('Failed to fetch');
    await expect(db.update('CURRENT_USER', {}, null)).rejects.toThrow('Failed to fetch');
    expect(console.error).toHaveBeenCalledWith('Second attempt to load initial state failed.', expect.any(TypeError));
    expect(await storage.CURRENT_USER.load({})).toEqual({ id: 1 });
  });

  it('makes a damaged store anew, with the sign-in and the changes that were not sent', async () => {
    await fill(await started());
    let isDamaged = true;
    const adapt = (storage: Storage) => {
      const load = storage.USERS.load as any;
      (storage.USERS as any).load = async () => {
        if (!isDamaged) return load({});
        isDamaged = false;
        throw new Error('damaged');
      };
    };
    const { db, store } = await started({ adapt });
    expect(db.getData().accessToken).toBe('secret');
    expect(db.getData().workspacesWithLists).toBeUndefined();
    expect(await store.keyValueStore.getItem(QUEUE)).toHaveLength(1);
  });
});

describe('a change that the store refuses', () => {
  const full = Object.assign(new Error('full'), { name: 'QuotaExceededError' });
  let sdk: Sdk;
  let db: StateInTests;
  /** The names of entries that cannot be written. */
  let refused: string[];

  beforeEach(async () => {
    refused = [];
    const adapt = (storage: Storage) => {
      const { save, saveMultiple } = storage.LIST_ENTRY as any;
      const refuse = (values: any[]) => {
        if (values.some((value) => refused.includes(value?.name))) throw full;
      };
      Object.assign(storage.LIST_ENTRY as any, {
        async save(identifiers: any, value: any) {
          refuse([value]);
          await save(identifiers, value);
        },
        async saveMultiple(params: any) {
          refuse(params.values);
          await saveMultiple(params);
        },
      });
    };
    sdk = await started({ adapt });
    await fill(sdk);
    db = sdk.db;
  });
  const change = (uuid: string, name: string | null, options?: any) =>
    db.update('LIST_ENTRY', { listId: 7, uuid }, name && entry(uuid, name), options);

  it('is taken back, and the pages hear of a full store', async () => {
    refused = ['b'];
    const former = db.getData();
    const before = sdk.changes();
    await expect(change('b', 'b')).rejects.toBe(full);
    expect(db.getData()).toBe(former);
    expect(sdk.changes() - before).toBe(2);
    expect(events).toEqual([{ name: 'workerError', error: { type: 'QUOTA_EXCEEDED' } }]);

    await expect(change('b', 'b', { triggerChange: false })).rejects.toBe(full);
    expect(sdk.changes() - before).toBe(2);
  });

  it.each<[string, string[], [string, string | null][], string[]]>([
    [
      'leaves what others changed meanwhile',
      ['bad'],
      [
        ['a', 'bad'],
        ['b', 'b'],
        ['c', 'c'],
      ],
      ['a', 'b', 'c'],
    ],
    [
      'leaves a later change of the same entry',
      ['bad'],
      [
        ['a', 'bad'],
        ['a', 'good'],
      ],
      ['good'],
    ],
    [
      'leaves an earlier change of the same entry',
      ['bad'],
      [
        ['a', 'good'],
        ['a', 'bad'],
      ],
      ['good'],
    ],
    [
      'comes back to what is stored when all fail',
      ['bad', 'worse'],
      [
        ['a', 'bad'],
        ['a', 'worse'],
        ['b', 'bad'],
      ],
      ['a'],
    ],
    [
      'is taken back from among others',
      ['bad'],
      [
        ['b', 'b'],
        ['a', 'bad'],
        ['b', null],
        ['c', 'bad'],
        ['d', 'd'],
      ],
      ['a', 'd'],
    ],
  ])('%s', async (_name, names, changes, expected) => {
    refused = names;
    await Promise.allSettled(changes.map(([uuid, name]) => change(uuid, name)));
    expect(namesOf(db)).toEqual(expected);
    expect(await storedNames(sdk)).toEqual(expected);
  });

  it('takes all values of one call back', async () => {
    refused = ['bad'];
    const many = db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry('b'), entry('c', 'bad')] });
    await Promise.allSettled([many, change('d', 'd')]);
    await expect(many).rejects.toBe(full);
    expect(namesOf(db)).toEqual(['a', 'd']);
    expect(await storedNames(sdk)).toEqual(['a', 'd']);
  });
});

describe('changes', () => {
  it('are stored for lists that are available offline, and when they must be', async () => {
    const sdk = await started();
    const { db, store } = sdk;
    await fill(sdk);
    const other = { listId: 8, uuid: 'a' };
    await db.update('LIST_ENTRY', other, other);
    expect(await sdk.storage.LIST_ENTRY.load(other)).toBeNull();
    await db.update('LIST_ENTRY', other, other, { forcePersist: true });
    expect(await sdk.storage.LIST_ENTRY.load(other)).toEqual(other);
    await db.update('LAST_USED_VIEW_UUID_PER_LIST', { listId: 8 }, 'view');
    expect(await store.keyValueStore.getItem('list:8:last-used-view-uuid')).toBe('view');

    // the first value determines whether they are stored
    await db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry('b'), { listId: 8, uuid: 'b' }] });
    expect(await store.getAllFor(store.OBJECT_STORES.LIST_ENTRIES, 8)).toHaveLength(2);
  });

  it('reach the store in their order, single ones as well as many at once', async () => {
    const sdk = await started({
      adapt({ LIST_ENTRY }) {
        const { save } = LIST_ENTRY;
        LIST_ENTRY.save = async (...change) => {
          await new Promise((resolve) => setTimeout(resolve, 5));
          await save(...change);
        };
      },
    });
    await fill(sdk);
    await Promise.all([
      sdk.db.update('LIST_ENTRY', { listId: 7, uuid: 'a' }, entry('a', 'old')),
      sdk.db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry('a', 'new')] }),
    ]);
    expect([namesOf(sdk.db), await storedNames(sdk)]).toEqual([['new'], ['new']]);
  });

  it('of a batch are announced once, after the last', async () => {
    const { db, changes } = await started();
    const updates = ['a', 'b', 'c'].map((uuid) => ({ resource: 'LIST_ENTRY', identifiers: { listId: 7, uuid }, value: entry(uuid) }));
    const before = changes();
    await db.updateMultiple(updates, { triggerChange: false });
    expect(changes() - before).toBe(0);
    await db.updateMultiple(updates);
    expect(changes() - before).toBe(1);
    expect(await db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [] })).toBeNull();
    expect(changes() - before).toBe(1);
  });

  it('need a value, valid options and valid identifiers', async () => {
    const { db } = await started();
    await expect(db.update('CURRENT_USER', {}, undefined)).rejects.toMatchObject({ code: 'C1' });
    expect(() => db.update('CURRENT_USER', {}, null, { forcePersist: 'yes' as any })).toThrow('forcePersist');
    const former = db.getData();
    await expect(db.update('LIST_ENTRY', { listId: 7 }, {})).rejects.toThrow('uuid is required');
    expect(db.getData()).toBe(former);
  });

  it('copy a long list once, however many entries they set', async () => {
    const { db } = await started();
    const entries = Array.from({ length: 10_000 }, (_, index) => entry(`${index}`));
    await db.update('LIST_ENTRIES', { listId: 7 }, entries);
    const former = db.getData().entriesPerList[7];
    await db.updateMultipleOf({ resource: 'LIST_ENTRY', values: entries.slice(0, 5000).map((held) => ({ ...held, name: 'new' })) });
    expect(former[0]).toBe(entries[0]);
    expect(namesOf(db).filter((name) => name === 'new')).toHaveLength(5000);
    expect(db.getData().entriesPerList[7][9999]).toBe(entries[9999]);
  });
});

describe('what is stored of a list', () => {
  it('is read once, when it is first needed', async () => {
    await fill(await started());
    const { db, changes, storage } = await started();
    const read = vi.spyOn(storage.LIST_ENTRIES, 'load');
    const before = changes();
    await db.ensureStatesAreLoaded({ listIds: [7, 7], workspaceIds: [1] });
    await db.ensureListStateIsLoaded({ listId: 7 });
    expect(read).toHaveBeenCalledTimes(1);
    expect(namesOf(db)).toEqual(['a']);
    expect(changes() - before).toBe(1);
    await db.ensureStatesAreLoaded({});
    expect(changes() - before).toBe(1);
  });

  it('does not undo what is written while it is read, and is read again after a failure', async () => {
    await fill(await started());
    let goOn = () => {};
    const gate = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    const { db, storage } = await started({
      adapt({ LIST_ENTRIES }) {
        const { load } = LIST_ENTRIES;
        LIST_ENTRIES.load = async (identifiers) => {
          const entries = await load(identifiers);
          await gate;
          return entries;
        };
      },
    });
    const read = vi.spyOn(storage.LIST_ENTRIES, 'load').mockRejectedValueOnce(new Error('The store was closed.'));
    await expect(db.ensureListStateIsLoaded({ listId: 7 })).rejects.toThrow('closed');

    const loading = db.ensureListStateIsLoaded({ listId: 7 });
    const atOnce = db.update('LIST_FILTERS', { listId: 7 }, [{ listId: 7, uuid: 'filter' }]);
    await vi.waitFor(() => expect(read).toHaveBeenCalledTimes(2));
    const writing = Promise.all([
      db.update('VIEWS', { listId: 7 }, [{ listId: 7, uuid: 'view' }]),
      db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry('a')], remove: true }),
      db.update('LIST_ENTRY', { listId: 7, uuid: 'b' }, entry('b')),
    ]);
    await new Promise((resolve) => setTimeout(resolve, 20));
    goOn();
    await Promise.all([loading, atOnce, writing]);
    expect(namesOf(db)).toEqual(['b']);
    expect(Object.keys(db.getData().viewsPerList[7])).toEqual(['view']);
    expect(Object.keys(db.getData().filtersPerList[7])).toEqual(['filter']);
  });

  it('keeps what is written while a long list is put together from what was read', async () => {
    await fill(await started());
    let tellRead = () => {};
    const isRead = new Promise<void>((resolve) => {
      tellRead = resolve;
    });
    const name = (index: number) => `entry ${index}`;
    const { db } = await started({
      adapt({ LIST_ENTRIES }) {
        LIST_ENTRIES.load = async () => {
          tellRead();
          return Array.from({ length: 12_000 }, (_, index) => ({ ...entry(name(index)), id: 12_000 - index }));
        };
      },
    });
    const loading = db.ensureListStateIsLoaded({ listId: 7 });
    await isRead;
    // The first slice is done after one turn of the event loop.
    await new Promise((resolve) => setTimeout(resolve));
    expect(db.areEntriesLoaded({ listId: 7 })).toBe(false);
    const edited = { ...entry(name(3)), id: 11_997, displayString: 'Edited' };
    const arrived = { ...entry('arrived'), id: 12_001 };
    await Promise.all([
      db.update('LIST_ENTRY', { listId: 7, uuid: edited.uuid }, edited),
      db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [arrived] }),
      db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry(name(5))], remove: true }),
      loading,
    ]);

    const held = db.getData().entriesPerList[7];
    expect(Object.keys(held)).toHaveLength(12_000);
    expect([held[edited.uuid], held.arrived, held[name(5)]]).toEqual([edited, arrived, undefined]);
    const ids = entriesById(db.getData(), 7).map(({ id }) => id);
    expect(ids).toEqual(Array.from({ length: 12_001 }, (_, index) => index + 1).filter((id) => id !== 11_995));
  });

  it('is no more than the last used view while the list is not kept: each reading leaves the tree alone, and a newer view too', async () => {
    const kind = 'LAST_USED_VIEW_UUID_PER_LIST';
    const { db, changes, storage } = await started();
    const show = (uuid: string) => db.update(kind, { listId: 8 }, uuid);
    await show('table');
    const [count, tree] = [changes(), db.getData()];
    await db.ensureListStateIsLoaded({ listId: 8 });
    expect(changes()).toBe(count);
    expect(db.getData()).toBe(tree);

    const { load } = storage[kind];
    storage[kind].load = async (identifiers) => {
      const stored = await load(identifiers);
      await show('calendar');
      return stored;
    };
    await db.ensureListStateIsLoaded({ listId: 8 });
    expect(db.getData().lastUsedViewIdPerList[8]).toBe('calendar');
  });

  it('does not keep a change waiting for other writes while the list is not kept', async () => {
    const { db, storage } = await started();
    await db.update('LAST_USED_VIEW_UUID_PER_LIST', { listId: 8 }, 'table');
    let goOn = () => {};
    const gate = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    storage.ACCESSES.save = () => gate;
    const writing = db.update('ACCESSES', {}, []);
    await db.ensureListStateIsLoaded({ listId: 8 });
    goOn();
    await writing;
  });

  it('stays away when the user has lost the list, until he has it again', async () => {
    const sdk = await started();
    await fill(sdk);
    await sdk.db.update('LIST', { id: 7 }, null);
    const { db } = await started();
    await db.ensureListStateIsLoaded({ listId: 7 });
    expect(db.getData().entriesPerList).toEqual({});
    await db.update('LIST', { id: 7 }, { id: 7, workspaceId: 1 });
    await db.ensureListStateIsLoaded({ listId: 7 });
    expect(namesOf(db)).toEqual(['a']);
  });

  it('says which activities it holds', async () => {
    const sdk = await started();
    await fill(sdk);
    const { db } = sdk;
    const { COMMENTS, SYSTEM_MESSAGES } = activityTypes.FILTER;
    expect(db.areListActivitiesAvailableOffline({ listId: 7, activitiesFilter: COMMENTS })).toBe(true);
    expect(db.areListActivitiesAvailableOffline({ listId: 7, activitiesFilter: SYSTEM_MESSAGES })).toBe(false);
    expect(db.areAllListActivitiesAvailableOffline({ listId: 7 })).toBe(false);
    expect(() => db.isListAvailableOffline({ listId: 1.5 })).toThrow('listId');

    await db.update('LIST_SYNCHRONIZATION', { listId: 8 }, { listId: 8, deactivated_at: '2024-01-01' }, { forcePersist: true });
    expect(Object.keys(db.getActiveListSynchronizations())).toEqual(['7']);
    expect(Object.keys(db.getDeactivatedListSynchronizations())).toEqual(['8']);
    expect(db.getListSynchronization({ listId: 8 })).toBeUndefined();
  });
});

describe('emptying', () => {
  it('removes everything at a sign-out, also without a connection', async () => {
    await fill(await started());
    const { db, store, storage } = await started({ get: noConnection });
    const late = db.update('CURRENT_USER', {}, { id: 1, name: 'late' });
    await db.clear();
    await late;
    expect(db.getData()).toMatchObject({ elementcategories: categories, backgrounds, users: [] });
    expect(db.getData().accessToken).toBeUndefined();
    expect(db.getData().currentUser).toBeUndefined();
    expect(await storage.CURRENT_USER.load({})).toBeNull();
    expect(await store.keyValueStore.getItem(QUEUE)).toBeNull();
    // the next user can start without a connection as well
    expect((await started({ get: noConnection })).db.getData().elementcategories).toEqual(categories);
  });

  it('keeps the sign-in and the changes that were not sent when only the storage is emptied', async () => {
    const sdk = await started();
    await fill(sdk);
    await sdk.db.clear({ stayLoggedIn: true });
    expect(sdk.db.getData().accessToken).toBe('secret');
    expect(sdk.db.getData().workspacesWithLists).toBeUndefined();
    expect(await sdk.store.keyValueStore.getItem(QUEUE)).toHaveLength(1);
    expect((await started()).db.getData().accessToken).toBe('secret');
  });

  it('leaves another SDK over the same store able to work', async () => {
    const one = await started();
    await fill(one);
    const two = await started();
    await Promise.all([
      one.db.update('LIST', { id: 8 }, { id: 8, workspaceId: 1 }),
      two.db.update('LIST', { id: 9 }, { id: 9, workspaceId: 1 }),
    ]);
    const ids = ((await one.storage.WORKSPACES_WITH_LISTS.load({})) as any)[0].lists.map((list: any) => list.id);
    expect(ids.toSorted()).toEqual([7, 8, 9]);

    await one.db.clear();
    await two.db.update('CURRENT_USER', {}, { id: 2 });
    expect(await one.storage.CURRENT_USER.load({})).toEqual({ id: 2 });
  });
});

it('works in memory where the browser has no store', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  factory = null as any;
  const { db } = await started();
  expect(db.isIndexedDBSupported()).toBe(false);
  await db.update('CURRENT_USER', {}, { id: 1 });
  await expect(db.update('CURRENT_USER', {}, { id: 2 }, { forcePersist: true })).rejects.toThrow('IndexedDB is not supported');
  expect(db.getData().currentUser).toEqual({ id: 1 });
  await db.update('WORKSPACE_VIEW', { workspaceId: 1, uuid: 'view' }, { workspaceId: 1, uuid: 'view' });
  await db.ensureWorkspaceStateIsLoaded({ workspaceId: 1 });
  expect(Object.keys(db.getData().viewsPerWorkspace[1])).toEqual(['view']);
  await db.clear();
  expect(db.getData().currentUser).toBeUndefined();
});

test.each([
  ['the user rests', ({ rest }: { rest(): void }) => rest()],
  ['somebody waits for the entries', ({ db }: Sdk) => void db.ensureListStateIsLoaded({ listId: 7 })],
  ['a removed entry waits for the end of the reading', ({ db }: Sdk) => void db.update('LIST_ENTRY', { listId: 7, uuid: 'a' }, null)],
  ['the user signs out', ({ db }: Sdk) => void db.clear()],
])('the entries that nobody waits for are read on when %s', async (_case, change) => {
  await fill(await started());
  let isActive = true;
  const steps: string[] = [];
  const sdk = await started({
    isUserActive: () => isActive,
    adapt({ LIST_ENTRIES }) {
      const { load } = LIST_ENTRIES;
      LIST_ENTRIES.load = async (identifiers, options) => {
        steps.push('begun');
        await options?.pause?.();
        steps.push('read on');
        return load(identifiers);
      };
    },
  });
  const reading = sdk.db.ensureListStateIsLoaded({ listId: 7, otherResponse: Promise.resolve() });
  await vi.waitFor(() => expect(steps).toEqual(['begun']));
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(steps).toEqual(['begun']);
  const before = Date.now();
  change({ ...sdk, rest: () => (isActive = false) });
  await reading;
  expect(Date.now() - before).toBeLessThan(1000);
});
