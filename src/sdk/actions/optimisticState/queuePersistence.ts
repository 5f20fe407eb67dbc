import { v4 as createUuid } from 'uuid';
import type { Uuid } from '../../../shared/records';
import type { ActionObject, OptimisticStateTools } from '../../types';
import { isHeldByOpenTransaction } from '../actionHandler';
import { printable, withoutPasswords } from './secrets';
import { makeStoredFiles } from './storedFiles';

const KEY = 'tavrin-offline-storage-queue';
const LIFE = 'tavrin-queue-of-';
const TAKEOVER = 'tavrin-queue-takeover';
const HANDOVER = 'tavrin-queue-handover';
/** The uuids of changes that have left the queue because they were saved, dropped or reverted. The newest ones come first. */
const ENDED = 'tavrin-ended-changes';
/**
 * The number of uuids to remember. This is enough, because the changes of a closed page are soon passed on by the next page or by
 * another open one.
 */
const REMEMBERED = 500;

/**
 * `keptBy` is the id of the SDK that has stored the action and sends it. `keptFor` is the id of a user whose session ended before the
 * action was sent: it waits until they sign in again.
 */
type StoredAction = ActionObject & { keptBy?: string; keptFor?: number };

/**
 * The stored queue. All SDKs with the same store share it. Each writes only its own actions, and a new SDK takes over the actions of
 * those that have ended. An SDK holds a lock while it runs, which shows the others that it is still there.
 */
export function makeQueuePersistence({ globals, actionHandlers, inMemoryDb, tavrinIndexedDB: store, locks }: OptimisticStateTools) {
  const ownId = createUuid();
  const files = makeStoredFiles(globals);
  let hasTakenOver = false;
  let ownUuids = new Set<Uuid>();
  /** The actions of other SDKs at the last read or write. */
  let actionsOfOthers: StoredAction[] = [];

  const isAlive = new Promise<boolean>((resolve) => {
    if (!locks) return resolve(false);
    const untilTheEnd = () => {
      resolve(true);
      return new Promise<void>(() => {});
    };
    locks.request(LIFE + ownId, untilTheEnd).catch(() => resolve(false));
  });

  /** Runs the task with the ids of all running SDKs. In browsers without locks all tabs share one SDK, so there are no others. */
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

  /** Without locks, there is no way to find out whether the SDK that stored them is still running. */
  function noteActionsOfOthers(stored: readonly StoredAction[] | null) {
    const willBeSent = (action: StoredAction) => action.keptFor === undefined && action.action in actionHandlers;
    actionsOfOthers = locks ? (stored ?? []).filter((action) => isOfOthers(action) && willBeSent(action)) : [];
  }

  return {
    has: (uuid: Uuid) => store.isSupported === false || ownUuids.has(uuid),
    getActionsOfOthers: (): readonly ActionObject[] => actionsOfOthers.filter(({ uuid }) => !ownUuids.has(uuid)),

    /** Returns the actions that other SDKs have left behind. They belong to this SDK from now on. */
    async takeOver(): Promise<ActionObject[]> {
      // The start may recreate the store. It then keeps the queue in memory.
      await inMemoryDb.initialLoad.catch(() => {});
      // without locks, only a starting SDK can assume that there is no other one
      if (store.isSupported === false || (hasTakenOver && !(await isAlive))) return [];
      const present: StoredAction[] | null = await store.keyValueStore.getItem(KEY);
      noteActionsOfOthers(present);
      if (!present?.some(isOfOthers)) {
        hasTakenOver = true;
        return [];
      }

      const taken: ActionObject[] = [];
      await amongOthers((livingIds) =>
        store.keyValueStore.modifyItem(KEY, (stored: StoredAction[] | null) =>
          (stored ?? []).map((entry) => {
            const { keptBy, keptFor, ...action } = entry;
            if (keptBy && (keptBy === ownId || livingIds.has(keptBy))) return entry;
            if (keptFor !== undefined && keptFor !== inMemoryDb.getData().currentUser?.id) return entry;
            if (!actionHandlers[action.action]) {
              // leave it in the store for a version that knows this action
              console.error('Unknown kind of stored change.', printable(action));
              return entry;
            }
            taken.push(action);
            return { ...action, keptBy: ownId };
          }),
        ),
      );
      hasTakenOver = true;
      for (const { uuid } of taken) ownUuids.add(uuid);
      return files.afterRead(taken);
    },

    async write(queue: readonly ActionObject[]): Promise<void> {
      if (store.isSupported === false) return;
      const own = await toStored(queue);
      const remaining = new Set(own.map(({ uuid }) => uuid));
      const ended = [...ownUuids].filter((uuid) => !remaining.has(uuid));
      const remember = (former: Uuid[] | null) => [...ended, ...(former ?? [])].slice(0, Math.max(REMEMBERED, ended.length));
      await store.keyValueStore.modifyItem(
        KEY,
        (stored: StoredAction[] | null) => {
          noteActionsOfOthers(stored);
          return [...(stored ?? []).filter(isOfOthers), ...own.map((action): StoredAction => ({ ...action, keptBy: ownId }))];
        },
        ended.length ? { key: ENDED, change: remember } : undefined,
      );
      ownUuids = remaining;
    },

    /** Calls `task` with those uuids that no SDK has ever stored. Only one SDK at a time can do this. */
    async withUnknown(uuids: Uuid[], task: (unknown: Set<Uuid>) => Promise<void>): Promise<void> {
      // without a store, there is no record of the saved changes
      if (store.isSupported === false) return;
      const run = async () => {
        const stored: StoredAction[] = (await store.keyValueStore.getItem(KEY)) ?? [];
        const ended: Uuid[] = (await store.keyValueStore.getItem(ENDED)) ?? [];
        const known = new Set([...stored.map(({ uuid }) => uuid), ...ended]);
        await task(new Set(uuids.filter((uuid) => !known.has(uuid))));
      };
      await (locks ? locks.request(HANDOVER, run) : run());
    },

    /** Stores the actions for the next sign-in of the user, without their attempts and errors. */
    async leaveFor(userId: number, queue: readonly ActionObject[]): Promise<void> {
      if (store.isSupported === false) return;
      const left = await toStored(queue);
      const keep = (action: StoredAction): StoredAction => ({ ...action, error: null, attemptCount: 0, retryCount: 0, keptFor: userId });
      await store.keyValueStore.modifyItem(KEY, (stored: StoredAction[] | null) => [
        // also include actions of closed tabs that no other tab has taken over yet
        ...(stored ?? []).filter(isOfOthers).map((action) => (action.keptFor === undefined ? keep(action) : action)),
        ...left.map(keep),
      ]);
    },
  };
}

export type QueuePersistence = ReturnType<typeof makeQueuePersistence>;
