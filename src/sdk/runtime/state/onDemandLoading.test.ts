/*
 * Exercises loading stored lists into the tree, mostly by filling the store with one SDK instance
 * and then starting a second one that has not read anything yet. Replaced `load` and `save`
 * functions act as gates that hold a read or write open while the test makes competing changes.
 * The tests then check which value wins, how often the store is read and how many changes are
 * announced. The last group checks what ends the pause of a background read.
 */
import 'fake-indexeddb/auto';
import { describe, expect, it, test, vi } from 'vitest';
import { entriesById } from './entryIndex';
import { entry, fill, namesOf, type Sdk, useStore } from './testing';

const { started } = useStore();

describe('stored data of a list', () => {
  it('is read once, when it is first needed', async () => {
    await fill(await started());
    const { db, changes, storage } = await started();
    // Counts the reads of the entries. Naming list 7 twice and asking for it again afterwards must
    // share a single read.
    const read = vi.spyOn(storage.LIST_ENTRIES, 'load');
    const before = changes();
    await db.ensureStatesAreLoaded({ listIds: [7, 7], workspaceIds: [1] });
    await db.ensureListStateIsLoaded({ listId: 7 });
    expect(read).toHaveBeenCalledTimes(1);
    expect(namesOf(db)).toEqual(['a']);
    // One announcement covers the list and the workspace, because the combined call silences the
    // individual ones.
    expect(changes() - before).toBe(1);
    await db.ensureStatesAreLoaded({});
    expect(changes() - before).toBe(1);
  });

  it('does not overwrite changes that are made while it is read, and is read again after a failure', async () => {
    await fill(await started());
    let goOn = () => {};
    // Holds the entries back after they have been read from the store, so that later writes
    // compete with an already outdated result.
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
    // The first call rejects, and later calls fall through to the gated `load`. The failed read
    // must be forgotten, otherwise the next request would get the same rejection.
    const read = vi.spyOn(storage.LIST_ENTRIES, 'load').mockRejectedValueOnce(new Error('The store was closed.'));
    await expect(db.ensureListStateIsLoaded({ listId: 7 })).rejects.toThrow('closed');

    const loading = db.ensureListStateIsLoaded({ listId: 7 });
    const atOnce = db.update('LIST_FILTERS', { listId: 7 }, [{ listId: 7, uuid: 'filter' }]);
    // The second read must have begun before the following writes are made, as they would
    // otherwise not compete with it.
    await vi.waitFor(() => expect(read).toHaveBeenCalledTimes(2));
    const writing = Promise.all([
      db.update('VIEWS', { listId: 7 }, [{ listId: 7, uuid: 'view' }]),
      db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry('a')], remove: true }),
      db.update('LIST_ENTRY', { listId: 7, uuid: 'b' }, entry('b')),
    ]);
    // Gives the writes time to queue up behind the read before the gate opens.
    await new Promise((resolve) => setTimeout(resolve, 20));
    goOn();
    await Promise.all([loading, atOnce, writing]);
    // The read still delivers `a`, so its removal has to be applied afterwards. Entry `b` must
    // survive the merge as well.
    expect(namesOf(db)).toEqual(['b']);
    expect(Object.keys(db.getData().viewsPerList[7])).toEqual(['view']);
    expect(Object.keys(db.getData().filtersPerList[7])).toEqual(['filter']);
  });

  it('keeps changes that are made while the entries of a long list are merged', async () => {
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
          // The ids run against the order of the array, from 12,000 down to 1, so the sorted ids
          // at the end cannot simply come from the reading order.
          return Array.from({ length: 12_000 }, (_, index) => ({ ...entry(name(index)), id: 12_000 - index }));
        };
      },
    });
    const loading = db.ensureListStateIsLoaded({ listId: 7 });
    await isRead;
    // The first slice is done after one turn of the event loop.
    await new Promise((resolve) => setTimeout(resolve));
    // The merge is still under way here, which makes the following writes fall between two slices.
    expect(db.areEntriesLoaded({ listId: 7 })).toBe(false);
    // The id matches the generated one: index 3 gives 12,000 - 3 = 11,997.
    const edited = { ...entry(name(3)), id: 11_997, displayString: 'Edited' };
    const arrived = { ...entry('arrived'), id: 12_001 };
    await Promise.all([
      db.update('LIST_ENTRY', { listId: 7, uuid: edited.uuid }, edited),
      db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [arrived] }),
      db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry(name(5))], remove: true }),
      loading,
    ]);

    const held = db.getData().entriesPerList[7];
    // 12,000 read, one arrived and one removed leaves 12,000.
    expect(Object.keys(held)).toHaveLength(12_000);
    expect([held[edited.uuid], held.arrived, held[name(5)]]).toEqual([edited, arrived, undefined]);
    const ids = entriesById(db.getData(), 7).map(({ id }) => id);
    // Ids 1 to 12,001 without 11,995, which belonged to the removed entry with index 5. The sorted
    // index must agree with the merged entries.
    expect(ids).toEqual(Array.from({ length: 12_001 }, (_, index) => index + 1).filter((id) => id !== 11_995));
  });

  it('only contains the last used view if the list has no offline copy; reading it again does not change the state or overwrite a newer view', async () => {
    const kind = 'LAST_USED_VIEW_UUID_PER_LIST';
    const { db, changes, storage } = await started();
    const show = (uuid: string) => db.update(kind, { listId: 8 }, uuid);
    await show('table');
    // The tree is compared by identity below, so even an equal copy would count as a change.
    const [count, tree] = [changes(), db.getData()];
    await db.ensureListStateIsLoaded({ listId: 8 });
    expect(changes()).toBe(count);
    expect(db.getData()).toBe(tree);

    const { load } = storage[kind];
    // Opens another view after the stored one was read but before it is returned. The outdated
    // result must not replace `calendar`.
    storage[kind].load = async (identifiers) => {
      const stored = await load(identifiers);
      await show('calendar');
      return stored;
    };
    await db.ensureListStateIsLoaded({ listId: 8 });
    expect(db.getData().lastUsedViewIdPerList[8]).toBe('calendar');
  });

  it('does not wait for other writes if the list has no offline copy', async () => {
    const { db, storage } = await started();
    await db.update('LAST_USED_VIEW_UUID_PER_LIST', { listId: 8 }, 'table');
    let goOn = () => {};
    const gate = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    // This write cannot finish until `goOn` is called, which happens after the load. If the load
    // waited for pending writes, the test would hang.
    storage.ACCESSES.save = () => gate;
    const writing = db.update('ACCESSES', {}, []);
    await db.ensureListStateIsLoaded({ listId: 8 });
    goOn();
    await writing;
  });

  it('is not loaded after the user has lost access to the list, until access is restored', async () => {
    const sdk = await started();
    await fill(sdk);
    await sdk.db.update('LIST', { id: 7 }, null);
    const { db } = await started();
    // The stored data still exists, but the tree no longer contains the list, so the result is
    // dropped. Such a read is not remembered as done, which is why the same call succeeds once the
    // list is back.
    await db.ensureListStateIsLoaded({ listId: 7 });
    expect(db.getData().entriesPerList).toEqual({});
    await db.update('LIST', { id: 7 }, { id: 7, workspaceId: 1 });
    await db.ensureListStateIsLoaded({ listId: 7 });
    expect(namesOf(db)).toEqual(['a']);
  });
});

// Each case changes one thing that must end the pause early: user activity, a need for the
// entries, a waiting write or signing out.
test.each([
  ['the user rests', ({ rest }: { rest(): void }) => rest()],
  ['somebody waits for the entries', ({ db }: Sdk) => void db.ensureListStateIsLoaded({ listId: 7 })],
  ['a removed entry waits for the end of the reading', ({ db }: Sdk) => void db.update('LIST_ENTRY', { listId: 7, uuid: 'a' }, null)],
  ['the user signs out', ({ db }: Sdk) => void db.clear()],
])('reading unneeded entries continues when %s', async (_case, change) => {
  await fill(await started());
  let isActive = true;
  const steps: string[] = [];
  const sdk = await started({
    isUserActive: () => isActive,
    adapt({ LIST_ENTRIES }) {
      const { load } = LIST_ENTRIES;
      // Pauses once explicitly and then reads without the options, so `read on` is logged exactly
      // when the pause ends.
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
  // Long enough for several looks at the conditions, which are 50 ms apart. The read must still be
  // paused afterwards.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(steps).toEqual(['begun']);
  const before = Date.now();
  change({ ...sdk, rest: () => (isActive = false) });
  await reading;
  // The pause would end by itself after 2000 ms. About 200 ms have passed, so reaching that limit
  // would take some 1800 ms more and fail here.
  expect(Date.now() - before).toBeLessThan(1000);
});
