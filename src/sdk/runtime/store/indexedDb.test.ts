/*
 * Checks the IndexedDB store and the handlers built on it against fake-indexeddb, which also
 * provides globals such as IDBKeyRange. A fresh factory before each test means an empty database,
 * and passing that same factory to a second makeIndexedDB gives two SDKs that share one database.
 * The tests write through the store's methods or the handlers and read the result back, which
 * covers key order, rollback and the splitting of long lists. Failures of the disk or of opening
 * come from patched IndexedDB objects.
 */
import 'fake-indexeddb/auto';
import { IDBFactory, IDBTransaction } from 'fake-indexeddb';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { OfflineStore } from '../../types';
import { makeIndexedDB } from './indexedDb';
import { OBJECT_STORES } from './objectStores';
import { makeStorageHandlers } from './storageHandlers';

const { LIST_ENTRIES, BACKGROUNDS, ACTIVITIES } = OBJECT_STORES;
const entry = (listId: number, uuid: string, more = {}) => ({ listId, uuid, ...more });

let factory: IDBFactory;
let store: OfflineStore;
beforeEach(async () => {
  factory = new IDBFactory();
  store = makeIndexedDB({ factory });
  // When this resolves, the probe has settled isSupported and opened the connection that the test
  // then uses.
  await store.initialLoad;
});
afterEach(() => {
  // fillDisk patches a prototype that all factories share, so a new factory alone would not undo
  // it and writes in later tests would fail.
  vi.restoreAllMocks();
});

/** Simulates a full disk. The requests succeed, but committing the transaction fails. */
function fillDisk() {
  const { objectStore } = IDBTransaction.prototype;
  // A regular function, because the mock needs the transaction as `this`. The real method was
  // taken from the prototype beforehand; looking it up in here would call the mock again.
  vi.spyOn(IDBTransaction.prototype, 'objectStore').mockImplementation(function (this: any, name) {
    const records = objectStore.call(this, name);
    if (this.mode !== 'readwrite') return records;
    for (const method of ['put', 'delete'] as const) {
      const original = records[method];
      (records as any)[method] = (...values: any[]) => {
        const request = (original as any).apply(records, values);
        // This listener is added before the store can set its own onsuccess, so the request
        // reports success first and the abort follows. The state check leaves a transaction alone
        // that has already ended.
        request.addEventListener('success', () => this._state !== 'finished' && this._abort('QuotaExceededError'));
        return request;
      };
    }
    return records;
  });
}

describe('records', () => {
  it('reads stored records one by one, by list and all at once', async () => {
    await store.setItem(LIST_ENTRIES, { listId: 7, uuid: 'b' }, entry(7, 'b'));
    await store.setMultipleItems({ storeConfig: LIST_ENTRIES, values: [entry(7, 'a'), entry(8, 'a')] });

    expect(await store.getItem(LIST_ENTRIES, { listId: 7, uuid: 'b' })).toEqual(entry(7, 'b'));
    expect(await store.getItem(LIST_ENTRIES, { listId: 6, uuid: 'b' })).toBeNull();
    // Records come back in key order, so 'a' precedes 'b' although it was written later.
    expect(await store.getAllFor(LIST_ENTRIES, 7)).toEqual([entry(7, 'a'), entry(7, 'b')]);
    expect(await store.getAll(LIST_ENTRIES)).toHaveLength(3);

    await store.setItem(LIST_ENTRIES, { listId: 7, uuid: 'a' }, null);
    // Deleting a key that does not exist succeeds as well, so callers need not check for it first.
    await store.setItem(LIST_ENTRIES, { listId: 7, uuid: 'never stored' }, null);
    expect(await store.getAllFor(LIST_ENTRIES, 7)).toEqual([entry(7, 'b')]);
    await store.setAllFor(LIST_ENTRIES, 7, null);
    expect(await store.getAll(LIST_ENTRIES)).toEqual([entry(8, 'a')]);

    // setAll skips the null instead of failing, and the result is sorted by id.
    await store.setAll(BACKGROUNDS, [{ id: 2 }, null, { id: 1 }]);
    expect(await store.getAll(BACKGROUNDS)).toEqual([{ id: 1 }, { id: 2 }]);
    await store.setAll(BACKGROUNDS, []);
    expect(await store.getAll(BACKGROUNDS)).toEqual([]);
  });

  it('returns null for empty values, and rejects undefined', async () => {
    // These values are really stored, since just null deletes, but getItem ends in `|| null`. A
    // caller therefore cannot tell a stored 0 from a missing key.
    for (const value of [false, 0, '']) {
      await store.keyValueStore.setItem('key', value);
      expect(await store.keyValueStore.getItem('key')).toBeNull();
    }
    await expect(store.keyValueStore.setItem('key', undefined)).rejects.toThrow('does not support storing undefined');
    await expect(store.setItem(BACKGROUNDS, { id: 1 }, undefined)).rejects.toThrow('does not support storing undefined');
  });

  it('reads an index backwards', async () => {
    // The newest activity is in the middle, so neither the order of insertion nor that of the
    // uuids would give the right answer.
    const activities = ['2024-01', '2024-03', '2024-02'].map((created_at, index) => entry(7, `${index}`, { created_at }));
    await store.setMultipleItems({ storeConfig: ACTIVITIES, values: activities });
    const newest = await store.getIndex({ storeConfig: ACTIVITIES, index: ACTIVITIES.indices.created_at }).then(
      (index) =>
        new Promise<any>((resolve) => {
          // The cursor is opened as soon as the index arrives, because the transaction ends if it
          // is left without a request. Going backwards from [7, '2025'], the first hit in list 7
          // is '2024-03'.
          index.openCursor(IDBKeyRange.upperBound([7, '2025']), 'prev').onsuccess = (event: any) => resolve(event.target.result.value);
        }),
    );
    expect(newest.created_at).toBe('2024-03');
  });

  it('replaces all records of a list or none', async () => {
    // keyOf logs the record without a uuid before the put throws.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    await store.setAllFor(LIST_ENTRIES, 7, [entry(7, 'a'), entry(7, 'b')]);
    // the last record has no key
    await expect(store.setAllFor(LIST_ENTRIES, 7, [entry(7, 'c'), { listId: 7 }])).rejects.toMatchObject({ name: 'DataError' });
    // By the time the invalid key throws, the old range is already deleted and 'c' is put.
    // Aborting the transaction takes back both.
    expect(await store.getAllFor(LIST_ENTRIES, 7)).toEqual([entry(7, 'a'), entry(7, 'b')]);
  });

  it('allows writing while it reads a long list', async () => {
    // Starting at 10,000 gives all keys five digits, so their text order equals their numeric
    // order. They do not look like uuids, so the list is not split: it is read as 250, 1000, 1000
    // and 250 records, one after the other.
    const long = Array.from({ length: 2500 }, (_, index) => entry(7, `${10_000 + index}`));
    await store.setAllFor(LIST_ENTRIES, 7, long);
    const order: string[] = [];
    const reading = store.getAllFor(LIST_ENTRIES, 7).finally(() => order.push('read'));
    // A write to another list still has to wait for a running read of the same object store. It
    // gets its turn because each chunk is read in its own transaction.
    const writing = store.setItem(LIST_ENTRIES, entry(8, 'a'), entry(8, 'a')).finally(() => order.push('written'));
    expect(await reading).toEqual(long);
    await writing;
    expect(order).toEqual(['written', 'read']);
  });

  it('pauses between the parts of a long list on request, but not for a short one', async () => {
    await store.setAllFor(LIST_ENTRIES, 7, [entry(7, 'a')]);
    // This promise stays pending, so the read would hang if a list of fewer than 250 records
    // called pause.
    const never = vi.fn(() => new Promise(() => {}));
    expect(await store.getAllFor(LIST_ENTRIES, 7, { pause: never })).toHaveLength(1);

    // Random uuids make the list splittable. If the 250th key starts with 1fff, for example, the
    // rest is cut at 2000, 4000 and so on up to e000.
    const long = Array.from({ length: 2000 }, () => entry(8, crypto.randomUUID()));
    await store.setAllFor(LIST_ENTRIES, 8, long);
    let goOn = () => {};
    const gate = new Promise<void>((resolve) => (goOn = resolve));
    const pause = vi.fn(() => gate);
    const getAll = vi.spyOn(IDBObjectStore.prototype, 'getAll');
    const reading = makeStorageHandlers({ tavrinIndexedDB: store }).LIST_ENTRIES?.load({ listId: 8 }, { pause });
    await vi.waitFor(() => expect(pause).toHaveBeenCalled());
    // Just the first part has been read. Both parallel readers now wait at the gate, and goOn
    // releases them together.
    expect(getAll).toHaveBeenCalledOnce();
    goOn();
    expect(await reading).toHaveLength(2000);
  });

  it('reads a long list completely and in order, regardless of its keys', async () => {
    const uuids = Array.from({ length: 3000 }, () => crypto.randomUUID() as string);
    const last = 'ffffffff-ffff-4fff-bfff-ffffffffffff';
    // The second set adds keys that are not uuids or lie at the very end, such as 'zz' after the
    // last cut. In the third, all keys start with f0, so the cuts cannot divide them evenly and
    // nearly all the rest falls into one part, which is then read in chunks of 1000.
    for (const keys of [uuids, [...uuids, last, '1', 'f', 'zz', uuids[0].toUpperCase()], uuids.map((uuid) => `f0${uuid.slice(2)}`)]) {
      // Compares by code units, as IndexedDB does. A comparison by locale would place the
      // upper-case uuid elsewhere.
      const sorted = keys.toSorted((one, other) => (one < other ? -1 : 1)).map((uuid) => entry(7, uuid));
      await store.setAllFor(LIST_ENTRIES, 7, sorted);
      // A neighbouring list with the highest uuid shows that the last part stops at the end of
      // list 7.
      await store.setItem(LIST_ENTRIES, { listId: 8, uuid: last }, entry(8, last));
      expect(await store.getAllFor(LIST_ENTRIES, 7)).toEqual(sorted);
    }
  });

  it('writes many records in several steps, but still all or none', async () => {
    // 1000 values make two steps of 500. The second starts when the last request of the first
    // succeeds.
    const values = Array.from({ length: 1000 }, (_, index) => entry(7, String(index)));
    await store.setMultipleItems({ storeConfig: LIST_ENTRIES, values });
    expect(await store.getAllFor(LIST_ENTRIES, 7)).toHaveLength(1000);

    // A function cannot be cloned, so record 900 fails in the second step, after the first 500
    // were put. The abort removes those too, and the caller gets the original error rather than
    // that of the aborted transaction.
    const others = values.map((value, index) => ({ ...value, listId: 8, ...(index === 900 && { cannotBeCopied() {} }) }));
    await expect(store.setMultipleItems({ storeConfig: LIST_ENTRIES, values: others })).rejects.toMatchObject({ name: 'DataCloneError' });
    expect(await store.getAllFor(LIST_ENTRIES, 8)).toEqual([]);
  });

  it('fails when the disk is full at the commit', async () => {
    await store.setAllFor(LIST_ENTRIES, 7, [entry(7, 'a')]);
    fillDisk();
    const full = { name: 'QuotaExceededError' };
    // Each put succeeds here, so a method that resolved with its request would report a lost write
    // as saved.
    await expect(store.setItem(LIST_ENTRIES, entry(7, 'b'), entry(7, 'b'))).rejects.toMatchObject(full);
    await expect(store.setMultipleItems({ storeConfig: LIST_ENTRIES, values: [entry(7, 'b')] })).rejects.toMatchObject(full);
    await expect(store.setAllFor(LIST_ENTRIES, 7, [entry(7, 'b')])).rejects.toMatchObject(full);
    await expect(store.keyValueStore.setItem('queue', [1])).rejects.toMatchObject(full);
    vi.restoreAllMocks();
    expect(await store.getAll(LIST_ENTRIES)).toEqual([entry(7, 'a')]);
  });
});

describe('two SDKs with the same store', () => {
  it("changes a shared value without losing the other's change", async () => {
    const other = makeIndexedDB({ factory });
    const add = (target: OfflineStore, value: string) =>
      target.keyValueStore.modifyItem('queue', (held: string[] | null) => [...(held ?? []), value]);
    // modifyItem reads and writes in one transaction, so the four calls run one after another even
    // across connections. With separate transactions, two could read the same array and one value
    // would be lost.
    await Promise.all([add(store, 'a'), add(other, 'b'), add(store, 'c'), add(other, 'd')]);
    expect((await store.keyValueStore.getItem<any>('queue')).toSorted()).toEqual(['a', 'b', 'c', 'd']);

    // The error is thrown inside a request handler, where the transaction would just report an
    // abort. modifyItem keeps it and rejects with it.
    const fail = () => {
      throw new Error('no');
    };
    await expect(store.keyValueStore.modifyItem('queue', fail)).rejects.toThrow('no');
    await store.keyValueStore.modifyItem('queue', () => null);
    expect(await other.keyValueStore.getItem('queue')).toBeNull();
  });

  it('clears the store for both, also while one of them writes', async () => {
    const other = makeIndexedDB({ factory });
    await other.setItem(BACKGROUNDS, { id: 1 }, { id: 1 });
    // Not awaited, so the deletion meets an open connection with a running write. That connection
    // closes on the versionchange event but finishes its transaction first, so the write must
    // still resolve.
    const writing = other.setItem(BACKGROUNDS, { id: 2 }, { id: 2 });
    await store.clear();
    await writing;
    expect(await store.getAll(BACKGROUNDS)).toEqual([]);
    // The other SDK forgot its closed connection and opens a new one here.
    await other.setItem(BACKGROUNDS, { id: 3 }, { id: 3 });
    expect(await store.getAll(BACKGROUNDS)).toEqual([{ id: 3 }]);
  });
});

it('reopens after closing, but not after it was terminated', async () => {
  await store.setItem(BACKGROUNDS, { id: 1 }, { id: 1 });
  await store.close();
  expect(await store.getAll(BACKGROUNDS)).toHaveLength(1);

  await store.terminate();
  // terminate keeps the closed connection, and starting a transaction on it throws. close forgets
  // it, so the next read opens a new one.
  await expect(store.getAll(BACKGROUNDS)).rejects.toMatchObject({ name: 'InvalidStateError' });
  await expect(store.setItem(BACKGROUNDS, { id: 1 }, null)).rejects.toMatchObject({ name: 'InvalidStateError' });
  await store.close();
  expect(await store.getAll(BACKGROUNDS)).toHaveLength(1);
  await store.terminate();
  // clear must also drop the terminated connection, or the following read would fail.
  await store.clear();
  expect(await store.getAll(BACKGROUNDS)).toEqual([]);
});

const locked = new IDBFactory();
// deleteDatabase still works on this factory, so the probe passes its deletion and fails at
// opening. With null it already fails at the deletion, since null does not trigger the default
// parameter.
locked.open = () => {
  throw new DOMException('Blocked by the user.', 'SecurityError');
};
it.each([
  ['has no store', null as any],
  ['lets nobody open it', locked],
])('returns nothing and fails to write if the browser %s', async (_case, factory) => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  const none = makeIndexedDB({ factory });
  // Still undefined, because the probe is asynchronous. It then resolves to false instead of
  // rejecting.
  expect(none.isSupported).toBeUndefined();
  expect(await none.initialLoad).toBe(false);
  expect(await none.getItem(BACKGROUNDS, { id: 1 })).toBeNull();
  expect(await none.getAll(BACKGROUNDS)).toEqual([]);
  await expect(none.keyValueStore.setItem('key', 1)).rejects.toThrow('IndexedDB is not supported');
  await expect(none.getIndex({ storeConfig: BACKGROUNDS, index: ['id'] })).rejects.toThrow('Not supported');
  await none.clear();
});

describe('resources that are stored inside others', () => {
  const list = (id: number, workspaceId: number, more = {}) => ({ id, workspaceId, ...more });
  const workspaces = [
    { id: 1, lists: [list(10, 1)] },
    { id: 2, lists: [] },
  ];
  let save: (kind: string, identifiers: any, value: any) => Promise<any>;
  const stored = () => store.keyValueStore.getItem<any>('workspaces-with-lists');

  beforeEach(async () => {
    const handlers: Record<string, any> = makeStorageHandlers({ tavrinIndexedDB: store });
    // An unknown kind resolves without saving anything, so a test has to check what is stored
    // afterwards.
    save = async (kind, identifiers, value) => handlers[kind]?.save(identifiers, value);
    await save('WORKSPACES_WITH_LISTS', {}, workspaces);
  });

  it('moves, adds and removes lists', async () => {
    await save('LIST', { id: 10 }, list(10, 2, { name: 'Plants' }));
    expect(await stored()).toEqual([
      { id: 1, lists: [] },
      { id: 2, lists: [list(10, 2, { name: 'Plants' })] },
    ]);
    // No stored workspace has the id 9, so the list leaves its old workspace and is added nowhere.
    await save('LIST', { id: 10 }, list(10, 9));
    expect((await stored()).flatMap(({ lists }: any) => lists)).toEqual([]);
  });

  it('keeps the lists of a workspace that is saved without them', async () => {
    await save('WORKSPACE', { id: 1 }, { id: 1, name: 'Garden' });
    await save('WORKSPACE', { id: 3 }, { id: 3 });
    // A deprecated workspace is removed, while the unknown workspace 3 is added with empty lists.
    await save('WORKSPACE', { id: 2 }, { id: 2, deprecated_at: '2024-01-01' });
    expect(await stored()).toEqual([
      { id: 1, name: 'Garden', lists: [list(10, 1)] },
      { id: 3, lists: [] },
    ]);
  });

  it('changes organizations and sort orders in place', async () => {
    await save('ORGANIZATIONS', {}, { organizations: [{ id: 1, name: 'Acme', seats: 5 }], myOrganizationId: 1 });
    // The new fields are merged into the stored ones, so seats stays 5. An unknown id is appended,
    // and null for an unknown id changes nothing.
    await save('ORGANIZATION', { id: 1 }, { id: 1, name: 'Apex' });
    await save('ORGANIZATION', { id: 2 }, { id: 2 });
    await save('ORGANIZATION', { id: 9 }, null);
    expect(await store.keyValueStore.getItem('organizations-container')).toEqual({
      organizations: [{ id: 1, name: 'Apex', seats: 5 }, { id: 2 }],
      myOrganizationId: 1,
    });

    // Saving element 1 again replaces its entry, which keeps its place.
    for (const elementId of [1, 2, 1]) await save('CATEGORY_SORT_ORDER', { listId: 7, elementId }, { listId: 7, elementId });
    expect((await store.keyValueStore.getItem<any>('list:7:category-sort-orders')).map((order: any) => order.elementId)).toEqual([1, 2]);
  });

  it('fails for resources that are not stored', async () => {
    const handlers = makeStorageHandlers({ tavrinIndexedDB: store });
    await expect(handlers.WORKSPACE?.load({ id: 9 })).rejects.toThrow('WORKSPACE storageHandler: Workspace not found: 9');
    await expect(handlers.LIST?.load({ id: 9 })).rejects.toThrow('LIST storageHandler: List not found: 9');
    await expect(handlers.LIST_SYNCHRONIZATIONS?.save({}, {})).rejects.toThrow('Not implemented.');
  });
});
