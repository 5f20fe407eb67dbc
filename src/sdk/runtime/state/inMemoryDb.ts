/*
 * Connects the parts of the state, which share one history, one write queue and one read tracker,
 * and implements clearing on top of them. The tree starts empty and is replaced once the initial
 * load ends. A clear waits for loads, reads and writes to end, resets the store, reads a new tree
 * from it and then swaps that into the history. Work that depends on the state waits for
 * `whenReady`, which covers both the initial load and the latest clear.
 */
import { isEmpty, noop } from 'lodash-es';
import type { Activity } from '../../../shared/records';
import { ChangeCallbackMixin } from '../../../shared/utils/changeCallback';
import { sizeOfObjectInBytes } from '../../../shared/utils/sizeOfObjectInBytes';
import { flag, validateParameters } from '../../../shared/utils/validateParameters';
import type { InMemoryDb, OfflineStore, ResourceHandlers, SdkEvent, StorageHandlers, TavrinFetch } from '../../types';
import { makeStoreReset } from '../store/storeReset';
import { makeWriteQueue } from '../store/writeQueue';
import { makeEntryLoading } from './entryLoading';
import { makeFreshTree } from './freshTree';
import { makeInitialLoad } from './initialLoad';
import { makeOfflineAvailability } from './offlineAvailability';
import { makeOnDemandLoading } from './onDemandLoading';
import { makeReadPriority } from './readPriority';
import { makeReadTracker } from './readTracker';
import { makeStateHistory } from './stateHistory';
import { makeStaticLists, type StaticList } from './staticLists';
import { makeUpdates } from './updates';
import { changeTree } from './workingCopy';

interface Dependencies {
  resourceHandlers: ResourceHandlers;
  storageHandlers: StorageHandlers;
  tavrinIndexedDB: OfflineStore;
  tavrinFetch: Pick<TavrinFetch, 'get'>;
  /** Sends the event to every page. */
  emitEvent(event: SdkEvent): void;
  isUserActive?(): boolean;
}

/**
 * The data that the server has confirmed, as one immutable tree, mirrored in the offline store. `initialLoad.ts` makes the tree,
 * `updates.ts` changes it, and `onDemandLoading.ts` and `entryLoading.ts` add the stored data of a list when it is first needed.
 */
export function makeInMemoryDb({
  resourceHandlers,
  storageHandlers,
  tavrinIndexedDB,
  tavrinFetch,
  emitEvent,
  isUserActive = () => false,
}: Dependencies): InMemoryDb {
  const handlers = { resourceHandlers, storageHandlers, tavrinIndexedDB };
  const history = makeStateHistory(makeFreshTree());
  const getData = history.getTree;
  const { onChange, triggerChange } = ChangeCallbackMixin();
  const availability = makeOfflineAvailability(getData);
  const { isListAvailableOffline } = availability;

  const storeReset = makeStoreReset(handlers);
  const staticLists = makeStaticLists({ storageHandlers, tavrinFetch });
  const initialLoad = makeInitialLoad({
    ...handlers,
    staticLists,
    storeReset,
    onLoad(tree) {
      history.replace(tree);
      triggerChange();
    },
  });
  // Starts loading without waiting for a caller. A failure is not unhandled here, because `load`
  // attaches its own handler, and later callers receive the same rejection.
  void initialLoad.load();

  /** Resolves when no `clear` is running. */
  let clearing: Promise<unknown> = Promise.resolve();
  let isClearing = false;
  // use the `clear` at the time of the call, because later ones take longer
  const whenReady = () => Promise.all([initialLoad.load(), clearing]);

  const writes = makeWriteQueue(emitEvent);
  const reads = makeReadTracker();
  const readPriority = makeReadPriority(isUserActive);
  const tools = { ...handlers, history, reads, writes, whenReady, triggerChange: () => triggerChange(), isListAvailableOffline };
  // `loadEntries` is kept out of the returned object and only handed to the on-demand loading
  // below.
  const { loadEntries, ...entryLoading } = makeEntryLoading({ ...tools, readPriority });

  async function clear(stayLoggedIn: boolean) {
    // This runs synchronously within the call, before `clearing` is reassigned, so it waits for
    // the previous clear and not for itself. Failures are ignored, so that clearing also works
    // after an initial load that failed.
    await Promise.allSettled([initialLoad.load(), clearing]);
    const endNeed = readPriority.need();
    await reads.whenAllHaveEnded();
    endNeed();
    // data that is written later would remain after the deletion
    await writes.latest;
    // Must be read before the tree is replaced below.
    const accessToken = getData().accessToken ?? null;
    await storeReset.reset({ stayLoggedIn });

    const getMissing = (kind: StaticList) =>
      staticLists.request(kind).catch((error) => {
        // Without a connection, the lists in the current tree are used again. If there are none
        // either, the clear rejects here, before the tree is replaced.
        const held: unknown[] = resourceHandlers[kind].get(getData(), {}) ?? [];
        if (isEmpty(held)) throw error;
        staticLists.provide(kind, held);
        return held;
      });
    // Reading comes before `saveAll`, because it may provide the held lists through `getMissing`.
    const fresh = await initialLoad.readTree(getMissing);
    await staticLists.saveAll();
    if (stayLoggedIn && tavrinIndexedDB.isSupported !== false) {
      // Not awaited, and a failure is ignored: the token is then still in the tree, but may be
      // missing at the next start.
      writes.add(async () => storageHandlers.ACCESS_TOKEN?.save({}, accessToken), 'ACCESS_TOKEN').catch(noop);
    }
    // Replaces the result of a failed initial load, so that `whenReady` no longer rejects.
    initialLoad.markAsLoaded();
    history.replace(stayLoggedIn ? changeTree(fresh, (data) => resourceHandlers.ACCESS_TOKEN.set(data, {}, accessToken)) : fresh);
    triggerChange();
  }

  return {
    get initialLoad() {
      return initialLoad.load();
    },
    onChange,
    triggerChange: () => triggerChange(),
    getData,
    isIndexedDBSupported: () => tavrinIndexedDB.isSupported,
    derive: (change) => void history.change(change),
    ...availability,
    ...makeUpdates(tools),
    ...entryLoading,
    ...makeOnDemandLoading({ ...tools, loadEntries }),

    // While a clear runs, the old tree may still hold the list, but it is about to be replaced, so
    // the list counts as not loaded.
    isListStateLoaded: ({ listId }) =>
      !isClearing && isListAvailableOffline({ listId }) && reads.isRead('listId', listId) && entryLoading.areEntriesLoaded({ listId }),

    clear(params) {
      const { stayLoggedIn } = validateParameters(params, { stayLoggedIn: flag(false) });
      isClearing = true;
      const cleared = clear(stayLoggedIn);
      // Never rejects, so a failed clear does not block later calls. If a second clear starts
      // during the first, `clearing` already belongs to the second when the first ends, and
      // `isClearing` stays true until the second has ended too.
      const ended = cleared.catch(noop).then(() => {
        if (clearing === ended) isClearing = false;
      });
      clearing = ended;
      return cleared;
    },

    async loadAllActivities() {
      const { ACTIVITIES, ACTIVITIES_PER_WORKSPACE } = tavrinIndexedDB.OBJECT_STORES;
      // Reads the activities from the store, as the tree only has those that were loaded. They are
      // not sorted: those of the first store come first.
      const perStore = await Promise.all([ACTIVITIES, ACTIVITIES_PER_WORKSPACE].map((name) => tavrinIndexedDB.getAll<Activity>(name)));
      return perStore.flat();
    },

    async getSizeOfStorageInBytes() {
      // Where the browser offers no estimate, or it fails, the size of the tree is used instead. A
      // usage of 0 is kept.
      const estimate = await globalThis.navigator?.storage?.estimate?.().catch(() => null);
      return estimate?.usage ?? sizeOfObjectInBytes(getData());
    },
  };
}
