/*
 * Checks with random operations that the offline store and the state in memory do not drift apart.
 * Each run fills a database, then mixes overlapping reads and updates while some writes to the
 * store are refused. Afterwards a second database starts from the same fake IndexedDB, both load
 * everything, and their normalized contents have to be equal.
 */
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { omit } from 'lodash-es';
import { afterEach, expect, it, vi } from 'vitest';
import type { StateInTests } from '../../testing';
import type { StateTree, StorageHandler } from '../../types';
import { makeIndexedDB } from '../store/indexedDb';
import { makeStorageHandlers } from '../store/storageHandlers';
import { makeInMemoryDb } from './inMemoryDb';
import { makeResources } from './resourceHandlers';

afterEach(() => {
  vi.restoreAllMocks();
});

/** Returns a pseudo-random generator that always produces the same numbers. */
function makeRandom(seed: number) {
  // The state stays below 2147483647, so the product is below 2^53 and exact. Seed 7919 first
  // gives the state 382258049, which is 1 for `below` = 4.
  let state = seed;
  return (below: number) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

/**
 * Starts a database on the given factory. Two calls with the same factory share the stored data,
 * which is how a restart is simulated.
 */
async function start(factory: IDBFactory, mayWrite = () => true): Promise<StateInTests> {
  const store = makeIndexedDB({ factory });
  const storageHandlers = makeStorageHandlers({ tavrinIndexedDB: store });
  for (const handler of Object.values(storageHandlers) as StorageHandler[]) {
    for (const name of ['save', 'saveMultiple'] as const) {
      // Keeps the original method, since the handler's property is overwritten next. Handlers
      // without this method are skipped.
      const write = handler[name] as ((...values: any[]) => Promise<any>) | undefined;
      // `mayWrite` is asked anew for each write. A refused one rejects without reaching the store.
      if (write) handler[name] = async (...values: any[]) => (mayWrite() ? write(...values) : Promise.reject(new Error('refused')));
    }
  }
  const db = makeInMemoryDb({
    resourceHandlers: makeResources({ emitResourceChanged: () => {} }),
    storageHandlers,
    tavrinIndexedDB: store,
    tavrinFetch: { get: async () => [{ id: 1 }] as any },
    emitEvent: () => {},
  });
  await db.initialLoad;
  return db;
}

/**
 * Loads both lists, both workspaces and the organization that the random steps use as owners, so
 * that the comparison does not depend on what was read before.
 */
const readAll = (db: StateInTests) =>
  Promise.all([
    db.ensureStatesAreLoaded({ listIds: [1, 2], workspaceIds: [1, 2] }),
    db.ensureOrganizationStateIsLoaded({ organizationId: 1 }),
  ]);

/** Removes the order, which is different in the store, and empty collections. */
function plain(value: any): any {
  // Treats null like undefined, so that a removed value equals one that was never stored.
  if (typeof value !== 'object' || !value) return value ?? undefined;
  if (Array.isArray(value)) return value.map(plain).toSorted((one, other) => (JSON.stringify(one) < JSON.stringify(other) ? -1 : 1));
  // Sorted keys are necessary because the arrays are ordered by their JSON, which depends on the
  // order of the keys.
  const members = Object.keys(value).toSorted();
  // Members are normalized first, so emptiness spreads upwards: { a: { b: {} } } becomes {}. Empty
  // arrays are kept.
  const kept = members
    .map((key) => [key, plain(value[key])])
    .filter(([, member]) => member !== undefined && JSON.stringify(member) !== '{}');
  return Object.fromEntries(kept);
}
const contentOf = (db: StateInTests): StateTree => plain(omit(db.getData(), 'backgrounds'));

it.each(Array.from({ length: 30 }, (_, index) => index + 1))(
  'a restart restores the last state, regardless of simultaneous reads, writes and failures (%i)',
  async (seed) => {
    for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
    // The same generator chooses the steps and the refused writes, so an additional call anywhere
    // changes the rest of the run.
    const random = makeRandom(seed * 7919);
    const factory = new IDBFactory();
    let isFull = false;
    // Once `isFull` is set, a write is refused when the generator returns 0, which is about one in
    // four.
    const db = await start(factory, () => !isFull || random(4) > 0);
    const lists = [1, 2].map((id) => ({ id, workspaceId: 1 }));
    // The initial data is written before failures begin, so each run starts from a complete store.
    await db.update('WORKSPACES_WITH_LISTS', {}, [
      { id: 1, lists },
      { id: 2, lists: [] },
    ]);
    for (const { id: listId } of lists) {
      await db.update('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: true }, { forcePersist: true });
    }

    isFull = true;
    const tasks: Promise<unknown>[] = [];
    for (let step = 0; step < 40; step++) {
      // The small ranges make steps hit the same records often: two lists, two workspaces, ids 1
      // to 3 and uuids '0' to '3'.
      const [listId, workspaceId, id, uuid] = [1 + random(2), 1 + random(2), 1 + random(3), `${random(4)}`];
      // About a quarter of the updates are removals. `step` makes every written value
      // distinguishable.
      const one = (kind: string, identifiers: object) => db.update(kind, identifiers, random(4) ? { ...identifiers, step } : null);
      const all = (kind: string, identifiers: object, key: object) =>
        db.update(kind, identifiers, random(4) ? [{ ...identifiers, ...key, step }] : null);
      // These are functions, so only the chosen change is executed.
      const changes = [
        () => readAll(db),
        () => db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [uuid, 'x'].map((each) => ({ listId, uuid: each, step })) }),
        () => one('LIST_ENTRY', { listId, uuid }),
        () => all('LIST_ENTRIES', { listId }, { uuid }),
        () => one('RECURRENCE_RULE', { listId, id }),
        () => all('ACCESSES_PER_LIST', { listId }, {}),
        () => db.update('CATEGORY_SORT_ORDER', { listId, elementId: id }, { listId, elementId: id, sortedCategoryIds: [step] }),
        () => db.update('LAST_USED_VIEW_UUID_PER_LIST', { listId }, uuid),
        () => db.update('LIST', { id: listId }, { id: listId, workspaceId, step }),
        () => db.update('WORKSPACE', { id: workspaceId }, { id: workspaceId, step }),
        () => one('WORKSPACE_VIEW', { workspaceId, uuid }),
        () => all('ACTIVITIES_PER_WORKSPACE', { workspaceId }, { uuid }),
        () => all('ACCESSES_PER_ORGANIZATION', { organizationId: 1 }, {}),
        () => one('ORGANIZATION', { id }),
        () => one('ACCESS', { resourceType: 'list', resourceId: id }),
        () => one('USER_VIEW', { uuid }),
      ];
      // Refused writes may reject an update. That is expected here and must not end the run.
      tasks.push(changes[random(changes.length)]().catch(() => {}));
      // Waits after about a third of the steps. In between, operations overlap.
      if (random(3) === 0) await Promise.all(tasks);
    }
    // Pending operations have to end before failures stop and the second database starts.
    await Promise.all(tasks);
    isFull = false;

    const next = await start(factory);
    await Promise.all([db, next].map(readAll));
    expect(contentOf(next)).toEqual(contentOf(db));
  },
);
