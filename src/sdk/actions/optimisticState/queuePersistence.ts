import { v4 as createUuid } from 'uuid';
import type { ActionObject, OptimisticStateTools } from '../../types';
import { isHeldByOpenTransaction } from '../actionHandler';
import { printable, withoutPasswords } from './secrets';
import { makeStoredFiles } from './storedFiles';

const KEY = 'tavrin-offline-storage-queue';
const LIFE = 'tavrin-queue-of-';
const TAKEOVER = 'tavrin-queue-takeover';

/**
 * `keptBy` names the SDK that stored the action and sends it. `keptFor` is the user whose session ended before it was sent: the
 * action waits for his next sign-in.
 */
type StoredAction = ActionObject & { keptBy?: string; keptFor?: number };

/**
 * The stored queue. All SDKs over one store share it: each writes only its own actions, and a starting one takes over
 * those of SDKs that are gone. A lock that an SDK holds for its life tells which these are.
 */
export function makeQueuePersistence({ globals, actionHandlers, inMemoryDb, tavrinIndexedDB: store, locks }: OptimisticStateTools) {
  const ownId = createUuid();
  const files = makeStoredFiles(globals);
  let hasTakenOver = false;

  const isAlive = new Promise<boolean>((resolve) => {
    if (!locks) return resolve(false);
    const untilTheEnd = () => {
      resolve(true);
      return new Promise<void>(() => {});
    };
    locks.request(LIFE + ownId, untilTheEnd).catch(() => resolve(false));
  });

  /** In browsers without locks there is nobody else: their SDK is shared by all tabs. */
  async function amongOthers<Result>(task: (livingIds: Set<string>) => Promise<Result>): Promise<Result> {
    if (!(await isAlive) || !locks) return task(new Set());
    return locks.request(TAKEOVER, async () => {
      const { held = [] } = await locks.query();
      return task(new Set(held.flatMap(({ name }) => (name?.startsWith(LIFE) ? name.slice(LIFE.length) : []))));
    });
  }

  /** Actions of open transactions are not stored: nobody could commit them after a restart. */
  const toStored = (queue: readonly ActionObject[]) =>
    files.beforeWrite(queue.filter((action) => !isHeldByOpenTransaction(action)).map(withoutPasswords));
  const isOfOthers = ({ keptBy }: StoredAction) => keptBy !== ownId;

  return {
    /** The actions that were left behind, which belong to this SDK from now on. */
    async takeOver(): Promise<ActionObject[]> {
      // the start may make the store anew, and keeps the queue meanwhile in its own hands
      await inMemoryDb.initialLoad.catch(() => {});
      // without locks only the start may suppose that there is nobody else
      if (store.isSupported === false || (hasTakenOver && !(await isAlive))) return [];
      const isEmpty = !(await store.keyValueStore.getItem(KEY))?.length;
      hasTakenOver = true;
      if (isEmpty) return [];

      const taken: ActionObject[] = [];
      await amongOthers((livingIds) =>
        store.keyValueStore.modifyItem(KEY, (stored: StoredAction[] | null) =>
          (stored ?? []).map((entry) => {
            const { keptBy, keptFor, ...action } = entry;
            if (keptBy && (keptBy === ownId || livingIds.has(keptBy))) return entry;
            if (keptFor !== undefined && keptFor !== inMemoryDb.getData().currentUser?.id) return entry;
            if (!actionHandlers[action.action]) {
              // it stays where it is, for a version that knows it
              console.error('A stored change is of a kind that this version does not know.', printable(action));
              return entry;
            }
            taken.push(action);
            return { ...action, keptBy: ownId };
          }),
        ),
      );
      return files.afterRead(taken);
    },

    async write(queue: readonly ActionObject[]): Promise<void> {
      if (store.isSupported === false) return;
      const own = await toStored(queue);
      await store.keyValueStore.modifyItem(KEY, (stored: StoredAction[] | null) => [
        ...(stored ?? []).filter(isOfOthers),
        ...own.map((action): StoredAction => ({ ...action, keptBy: ownId })),
      ]);
    },

    /** Leaves the actions for the next sign-in of the user, as if they had never been tried. */
    async leaveFor(userId: number, queue: readonly ActionObject[]): Promise<void> {
      if (store.isSupported === false) return;
      const left = await toStored(queue);
      await store.keyValueStore.modifyItem(KEY, (stored: StoredAction[] | null) => [
        ...(stored ?? []).filter(isOfOthers),
        ...left.map((action): StoredAction => ({ ...action, error: null, attemptCount: 0, retryCount: 0, keptFor: userId })),
      ]);
    },
  };
}

export type QueuePersistence = ReturnType<typeof makeQueuePersistence>;
