import { differenceBy, isEmpty } from 'lodash-es';
import type { ActionObject, OfflineStore, StorageHandlers } from '../../types';

/** The version of the data in the offline store. Raise it when the format changes: the store is then emptied at the next start. */
export const SCHEMA_VERSION = 31;

type KeptChange = Pick<ActionObject, 'uuid'> & { keptFor?: number };
/** The changes of a queue, or the access token. */
type Kept = KeptChange[] | string;

/** Data that a user cannot get back from the server: unsent changes and the sign-in. */
const KEPT_KEYS = ['tavrin-offline-storage-queue', 'access-token', 'tavrin-ended-changes'];

/** How long in ms a start with data of another version waits for the server before it uses them. */
const PATIENCE = 5000;

/** Tabs that start together must not empty the store between another's reading of the kept values and their return. */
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
    // A frame that is denied storage is denied locks too. It runs from memory, which it shares with nobody.
    return task();
  }
}

interface Dependencies {
  storageHandlers: StorageHandlers;
  tavrinIndexedDB: OfflineStore;
}

/** Empties the offline store without losing what only the store has. */
export function makeStoreReset({ storageHandlers: { DB_VERSION }, tavrinIndexedDB: store }: Dependencies) {
  const readKept = () => Promise.all(KEPT_KEYS.map((key) => store.keyValueStore.getItem<Kept>(key)));
  /** After a sign-out: the changes that wait for the next sign-in of their user. */
  async function readLeftChanges() {
    const [queue] = await readKept();
    return [(Array.isArray(queue) ? queue : []).filter(({ keptFor }) => keptFor !== undefined)];
  }

  /** Recreates the store, with the values for `KEPT_KEYS`. */
  async function recreate(kept: (Kept | null)[]) {
    if (store.isSupported === false) return;
    await store.clear();
    await DB_VERSION?.save({}, SCHEMA_VERSION);
    // by now another tab may have stored its sign-in or changes of its own
    const merge = (held: Kept | null, former: Kept | null) =>
      Array.isArray(held) ? [...differenceBy(former as KeptChange[], held, 'uuid'), ...held] : (held ?? former);
    await Promise.all(
      KEPT_KEYS.map((key, index) =>
        isEmpty(kept[index]) ? undefined : store.keyValueStore.modifyItem<Kept>(key, (held) => merge(held, kept[index])),
      ),
    );
  }

  return {
    /** Empties a store whose data have another version, if `askServer` resolves in time. */
    resetIfOutdated: (askServer: () => Promise<unknown>) =>
      withLock(async () => {
        const version = await DB_VERSION?.load({});
        if (version === SCHEMA_VERSION || store.isSupported === false) return;
        // what is deleted comes back from the server only: without a connection the old data serves until a later start
        const canReplace =
          version === null ||
          (await Promise.race([
            askServer().then(Boolean, () => false),
            new Promise<false>((resolve) => setTimeout(resolve, PATIENCE, false)),
          ]));
        if (canReplace) await recreate(await readKept());
      }),

    /** Recreates a store that cannot be read, with the kept values if those can be. */
    repair: () => withLock(async () => recreate(await readKept().catch(() => []))),

    reset: ({ stayLoggedIn }: { stayLoggedIn: boolean }) =>
      withLock(async () => recreate(await (stayLoggedIn ? readKept() : readLeftChanges()))),
  };
}
export type StoreReset = ReturnType<typeof makeStoreReset>;
