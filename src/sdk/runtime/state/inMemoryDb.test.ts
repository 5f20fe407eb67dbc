/*
 * Tests clearing and the mode without a store, against a fake IndexedDB. Calling `started` again
 * within a test opens the same stored data with a fresh tree, much like a page reload, so the
 * tests can compare what is held in memory with what survives in the store.
 */
import 'fake-indexeddb/auto';
import { describe, expect, it, vi } from 'vitest';
import { backgrounds, categories, fill, noConnection, QUEUE, useStore } from './testing';

const { started } = useStore();

describe('clearing', () => {
  it('removes everything when the user signs out, also offline', async () => {
    await fill(await started());
    const { db, store, storage } = await started({ get: noConnection });
    // Deliberately not awaited, so that the write is still pending when `clear` begins. `clear`
    // waits for the latest write before it deletes, otherwise this user would reappear in the
    // store afterwards.
    const late = db.update('CURRENT_USER', {}, { id: 1, name: 'late' });
    await db.clear();
    await late;
    // The request for the static lists fails here, so these come from the tree that was held
    // before the clearing.
    expect(db.getData()).toMatchObject({ elementcategories: categories, backgrounds, users: [] });
    expect(db.getData().accessToken).toBeUndefined();
    expect(db.getData().currentUser).toBeUndefined();
    expect(await storage.CURRENT_USER.load({})).toBeNull();
    expect(await store.keyValueStore.getItem(QUEUE)).toBeNull();
    // the next user can start without a connection as well
    expect((await started({ get: noConnection })).db.getData().elementcategories).toEqual(categories);
  });

  it('keeps the session and unsent changes if only the storage is cleared', async () => {
    const sdk = await started();
    await fill(sdk);
    await sdk.db.clear({ stayLoggedIn: true });
    expect(sdk.db.getData().accessToken).toBe('secret');
    expect(sdk.db.getData().workspacesWithLists).toBeUndefined();
    expect(await sdk.store.keyValueStore.getItem(QUEUE)).toHaveLength(1);
    expect((await started()).db.getData().accessToken).toBe('secret');
  });

  it('does not break another SDK that uses the same store', async () => {
    const one = await started();
    await fill(one);
    const two = await started();
    // Neither SDK has the other's new list in its own tree. All three ids are only stored if each
    // write adds to the stored workspace instead of replacing it.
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

it('works in memory if the browser has no store', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  const { db } = await started({ hasStore: false });
  expect(db.isIndexedDBSupported()).toBe(false);
  await db.update('CURRENT_USER', {}, { id: 1 });
  // With `forcePersist` the update rejects instead of being kept in memory only, and the tree
  // still holds user 1.
  await expect(db.update('CURRENT_USER', {}, { id: 2 }, { forcePersist: true })).rejects.toThrow('IndexedDB is not supported');
  expect(db.getData().currentUser).toEqual({ id: 1 });
  await db.update('WORKSPACE_VIEW', { workspaceId: 1, uuid: 'view' }, { workspaceId: 1, uuid: 'view' });
  // Loading finds nothing stored, and must not replace the view that exists only in the tree.
  await db.ensureWorkspaceStateIsLoaded({ workspaceId: 1 });
  expect(Object.keys(db.getData().viewsPerWorkspace[1])).toEqual(['view']);
  await db.clear();
  expect(db.getData().currentUser).toBeUndefined();
});
