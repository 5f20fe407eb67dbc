/*
 * Tests how the first tree comes about: from the store, from the server, or from both, and what
 * happens if either fails. Most tests fill a store with one SDK, change or break something in it,
 * and start a second SDK on the same data. `started` is used where the load should succeed, and
 * `start` where the test itself awaits a rejection. Throughout, the session and unsent changes
 * have to outlive any replacement of the store.
 */
import 'fake-indexeddb/auto';
import { describe, expect, it, vi } from 'vitest';
import { SCHEMA_VERSION } from '../store/storeReset';
import { backgrounds, categories, fill, namesOf, noConnection, QUEUE, type Storage, useStore } from './testing';

const { start, started } = useStore();

describe('the start', () => {
  it('creates a store for a new user, and notifies of a single change', async () => {
    const { db, store, storage, changes } = await started();
    expect(changes()).toBe(1);
    expect(db.getData().elementcategories).toEqual(categories);
    expect(await storage.DB_VERSION.load({})).toBe(SCHEMA_VERSION);
    expect(await store.keyValueStore.getItem(QUEUE)).toBeNull();
    // The static lists are saved after the load has resolved, so the test has to wait for them.
    await vi.waitFor(async () => expect(await storage.ELEMENTCATEGORIES.load({})).toEqual(categories));
  });

  it('restores everything while offline', async () => {
    await fill(await started());
    const { db, store } = await started({ get: noConnection });
    expect(db.getData()).toMatchObject({ accessToken: 'secret', currentUser: { id: 1 }, elementcategories: categories });
    // Entries are not part of the initial load, so they are read from the store only now.
    await db.ensureListStateIsLoaded({ listId: 7 });
    expect(namesOf(db)).toEqual(['a']);
    expect(await store.keyValueStore.getItem(QUEUE)).toHaveLength(1);
  });

  it('uses the stored constants of the server for this run, and the new ones for the next', async () => {
    await fill(await started());
    // The stored categories are not empty, so the start does not use this answer for its tree, but
    // it is still saved.
    const get = async () => [{ id: 2, name: 'New' }];
    const { db, storage } = await started({ get });
    expect(db.getData().elementcategories).toEqual(categories);
    await vi.waitFor(async () => expect(await storage.ELEMENTCATEGORIES.load({})).toEqual(await get()));
  });

  it('replaces data of another version, but not the session and unsent changes', async () => {
    const old = await started();
    await fill(old);
    // Makes the stored data look outdated, so that the next start resets it once the server has
    // answered.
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
    // Backgrounds are saved in the background. If the next start came earlier, it would miss them
    // and fail without a connection.
    await vi.waitFor(async () => expect(await old.storage.BACKGROUNDS.load({})).toEqual(backgrounds));
    await old.storage.DB_VERSION.save({}, SCHEMA_VERSION - 1);

    // Runs timers without their delay, so that the case without an answer does not have to wait in
    // real time.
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
      // Fails for as long as `isBroken` is set, so the second attempt after the repair fails as
      // well.
      USERS.load = (identifiers) => (isBroken ? Promise.reject(new Error('Broken')) : load(identifiers));
    };
    const { db } = start({ adapt });
    await expect(db.initialLoad).rejects.toThrow('Broken');
    isBroken = false;
    // The store works again, but the failed load is remembered, because no request was at fault.
    // Only `clear` marks the state as loaded.
    await expect(db.update('ACCESS_TOKEN', {}, 'secret')).rejects.toThrow('Broken');
    await db.clear();
    await db.update('ACCESS_TOKEN', {}, 'secret');
    expect(db.getData()).toMatchObject({ accessToken: 'secret', elementcategories: categories });
  });

  it('fails without the constants of the server, and deletes nothing', async () => {
    const old = await started();
    await fill(old);
    await vi.waitFor(async () => expect(await old.storage.BACKGROUNDS.load({})).toEqual(backgrounds));
    // An empty list counts as missing, so the start has to request it, which fails without a
    // connection.
    await old.storage.ELEMENTCATEGORIES.save({}, []);

    const { db, storage } = start({ get: noConnection });
    await expect(db.initialLoad).rejects.toThrow('Failed to fetch');
    // After a failed request the load is forgotten, so this update starts a new attempt, which
    // fails in the same way.
    await expect(db.update('CURRENT_USER', {}, null)).rejects.toThrow('Failed to fetch');
    expect(console.error).toHaveBeenCalledWith('Second attempt to load initial state failed.', expect.any(TypeError));
    // The store is not recreated when a request was the cause, so the user is still there.
    expect(await storage.CURRENT_USER.load({})).toEqual({ id: 1 });
  });

  it('recreates a damaged store, with the session and unsent changes', async () => {
    await fill(await started());
    let isDamaged = true;
    const adapt = (storage: Storage) => {
      const load = storage.USERS.load as any;
      // Fails only once: the first attempt leads to the repair, and the second one reads the
      // recreated store.
      (storage.USERS as any).load = async () => {
        if (!isDamaged) return load({});
        isDamaged = false;
        throw new Error('damaged');
      };
    };
    const { db, store } = await started({ adapt });
    expect(db.getData().accessToken).toBe('secret');
    // The workspaces were lost with the old store, which shows that it was really recreated.
    expect(db.getData().workspacesWithLists).toBeUndefined();
    expect(await store.keyValueStore.getItem(QUEUE)).toHaveLength(1);
  });
});
