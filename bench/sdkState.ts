/*
 * Times the in-memory state of the SDK on top of IndexedDB, and sets each figure beside the least
 * work that could do the same. A first instance stores five lists of 10,000 entries and closes its
 * database. A second instance then starts from that stored data, and its loaded state is used for
 * the measured changes. The order matters, since the second one has nothing to load until the
 * first has written.
 */
import { makeInMemoryDb } from '../src/sdk/runtime/state/inMemoryDb';
import { makeResources } from '../src/sdk/runtime/state/resourceHandlers';
import { makeIndexedDB } from '../src/sdk/runtime/store/indexedDb';
import { makeStorageHandlers } from '../src/sdk/runtime/store/storageHandlers';
import type { StateInTests } from '../src/sdk/testing';

const LISTS = 5;
const ENTRIES = 10_000;

const makeEntry = (listId: number, index: number) => ({
  listId,
  uuid: `entry-${index}`,
  title: `Entry ${index}`,
  ...Object.fromEntries(Array.from({ length: 20 }, (_, field) => [`field${field}`, { value: `${field} of ${index}` }])),
});

function start() {
  const tavrinIndexedDB = makeIndexedDB();
  // No server takes part: the `get` stub gives the same answer to each request, and events are
  // dropped.
  const db = makeInMemoryDb({
    resourceHandlers: makeResources({ emitResourceChanged: () => {} }),
    storageHandlers: makeStorageHandlers({ tavrinIndexedDB }),
    tavrinIndexedDB,
    tavrinFetch: { get: async <Answer>() => [{ id: 1 }] as Answer },
    emitEvent: () => {},
  });
  return { db: db as StateInTests, tavrinIndexedDB };
}

async function time(run: () => unknown) {
  const started = performance.now();
  await run();
  return performance.now() - started;
}

async function median(run: () => unknown) {
  const times: number[] = [];
  for (let round = 0; round < 21; round++) times.push(await time(run));
  // The middle of 21 sorted times.
  return times.sort((a, b) => a - b)[10];
}

/** Compares starting with 50,000 stored entries with just reading them, and changing a list of 10,000 with just copying it. */
export default async () => {
  const listIds = Array.from({ length: LISTS }, (_, index) => index + 1);
  const first = start();
  await first.db.update('WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists: listIds.map((id) => ({ id, workspaceId: 1, sortOrder: id })) }]);
  for (const listId of listIds) {
    await first.db.update('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: true }, { forcePersist: true });
    await first.db.update(
      'LIST_ENTRIES',
      { listId },
      Array.from({ length: ENTRIES }, (_, index) => makeEntry(listId, index)),
    );
  }
  await first.tavrinIndexedDB.close();

  const bareReading = await time(() => first.tavrinIndexedDB.getAll(first.tavrinIndexedDB.OBJECT_STORES.LIST_ENTRIES));
  const { db } = start();
  const started = await time(() => db.initialLoad);
  const loaded = await time(() => db.ensureStatesAreLoaded({ listIds }));
  // Entries are keyed within their list, so the count below shows that all 10,000 of list 1
  // arrived. An incomplete load would otherwise look fast.
  const entries = db.getData().entriesPerList[1];
  if (Object.keys(entries).length !== ENTRIES) throw new Error('The entries are not there.');

  const bareCopy = await median(() => ({ ...entries }));
  let changed = 0;
  // measures the time until subscribers are notified; writing continues in the background
  const change = await median(
    () =>
      new Promise<void>((resolve) => {
        // Subscribes before updating, so that the notification cannot be missed, and unsubscribes
        // at the first one, so that each round has a single subscriber of its own.
        const end = db.onChange(() => {
          end();
          resolve();
        });
        // The counter gives each round a new title, from `Changed 0` to `Changed 20`, so no update
        // repeats the stored value.
        db.update('LIST_ENTRY', { listId: 1, uuid: 'entry-5' }, { ...makeEntry(1, 5), title: `Changed ${changed++}` });
      }),
  );
  return {
    'start, ms': started,
    'load 50,000 stored entries, ms': loaded,
    'beside the bare reading': loaded / bareReading,
    'change one of 10,000 entries, ms': change,
    'beside a bare copy': change / bareCopy,
  };
};
