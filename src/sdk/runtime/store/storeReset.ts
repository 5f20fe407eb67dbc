import { differenceBy, isEmpty } from 'lodash-es';
import type { ActionObject, OfflineStore, StorageHandlers } from '../../types';

/** The version of the data in the offline store. Raise it when the format changes: the store is then emptied at the next start. */
export const SCHEMA_VERSION = 31;

type KeptChange = Pick<ActionObject, 'uuid'> & { keptFor?: number };
/** The changes of a queue, the access token, or the opened links. */
type Kept = KeptChange[] | string;

/** Data that a user cannot get back from the server: unsent changes and the sign-in. */
const KEPT_KEYS = ['tavrin-offline-storage-queue', 'access-token', 'opened-links', 'tavrin-ended-changes'];

/** The time in ms that a start with outdated data waits for the server. After that, it uses the old data. */
const PATIENCE = 5000;

/** Runs the task exclusively. Otherwise a tab could empty the store while another one is restoring the kept values. */
async function withLock<Result>(task: () => Promise<Result>): Promise<Result> {
  let hasStarted = false;
  const start = () => {
    hasStarted = true;
    return task();
  };
  try {
    return await (globalThis.navigator?.locks ? navigator.locks.request('tavrin-offline-storage-reset', start) : start());
  } catch (error) {
    if (hasStarted) throw error;
    // a frame without access to storage has no access to locks either, and only uses memory
    return task();
  }
}

interface Dependencies {
  storageHandlers: StorageHandlers;
  tavrinIndexedDB: OfflineStore;
}

/** Recreates the offline store without losing data that only exists there. */
export function makeStoreReset({ storageHandlers: { DB_VERSION }, tavrinIndexedDB: store }: Dependencies) {
  const readKept = () => Promise.all(KEPT_KEYS.map((key) => store.keyValueStore.getItem<Kept>(key)));
  /** After a sign-out, returns the changes that are kept for the next sign-in of their user. */
  async function readLeftChanges() {
    const [queue] = await readKept();
    return [(Array.isArray(queue) ? queue : []).filter(({ keptFor }) => keptFor !== undefined)];
  }

  /** Recreates the store, with the values for `KEPT_KEYS`. */
  async function recreate(kept: (Kept | null)[]) {
    if (store.isSupported === false) return;
    await store.clear();
    await DB_VERSION?.save({}, SCHEMA_VERSION);
    // another tab may have stored its sign-in or changes in the meantime
    const merge = (held: Kept | null, former: Kept | null) =>
      Array.isArray(held) ? [...differenceBy(former as KeptChange[], held, 'uuid'), ...held] : (held ?? former);
    await Promise.all(
      KEPT_KEYS.map((key, index) =>
        isEmpty(kept[index]) ? undefined : store.keyValueStore.modifyItem<Kept>(key, (held) => merge(held, kept[index])),
      ),
    );
  }

  return {
    /** Empties the store if its data has another version and `askServer` resolves in time. */
    resetIfOutdated: (askServer: () => Promise<unknown>) =>
      withLock(async () => {
        const version = await DB_VERSION?.load({});
        if (version === SCHEMA_VERSION || store.isSupported === false) return;
        // The deleted data has to be loaded from the server again. Without a connection, the old data is used until a later start.
        const canReplace =
          version === null ||
          (await Promise.race([
            askServer().then(Boolean, () => false),
            new Promise<false>((resolve) => setTimeout(resolve, PATIENCE, false)),
          ]));
        if (canReplace) await recreate(await readKept());
      }),

    /** Recreates a store that cannot be read. Restores the kept values if they can be read. */
    repair: () => withLock(async () => recreate(await readKept().catch(() => []))),

    reset: ({ stayLoggedIn }: { stayLoggedIn: boolean }) =>
      withLock(async () => recreate(await (stayLoggedIn ? readKept() : readLeftChanges()))),
  };
}
export type StoreReset = ReturnType<typeof makeStoreReset>;
