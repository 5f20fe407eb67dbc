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
/** The uuids of the changes that have left the queue, newest first: done, dropped or taken back. */
const ENDED = 'tavrin-ended-changes';
/** A page that was left is soon followed by another, or others are open and hear of it. */
const REMEMBERED = 500;

/**
 * `keptBy` names the SDK that stored the action and sends it. `keptFor` is the user whose session ended before it was sent: the
 * action waits until they sign in again.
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
  let ownUuids = new Set<Uuid>();
  /** As of the last read or write. */
  let actionsOfOthers: StoredAction[] = [];

  const isAlive = new Promise<boolean>((resolve) => {
    if (!locks) return resolve(false);
    const untilTheEnd = () => {
      resolve(true);
      return new Promise<void>(() => {});
    };
    locks.request(LIFE + ownId, untilTheEnd).catch(() => resolve(false));
  });

  /** Browsers without locks have no other SDKs: all tabs share one. */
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

  /** Without locks nobody could tell whether the SDK that has them is still there. */
  function noteActionsOfOthers(stored: readonly StoredAction[] | null) {
    const willBeSent = (action: StoredAction) => action.keptFor === undefined && action.action in actionHandlers;
    actionsOfOthers = locks ? (stored ?? []).filter((action) => isOfOthers(action) && willBeSent(action)) : [];
  }

  return {
    has: (uuid: Uuid) => store.isSupported === false || ownUuids.has(uuid),
    getActionsOfOthers: (): readonly ActionObject[] => actionsOfOthers.filter(({ uuid }) => !ownUuids.has(uuid)),

    /** The actions that were left behind, which belong to this SDK from now on. */
    async takeOver(): Promise<ActionObject[]> {
      // the start may make the store anew, and keeps the queue meanwhile in its own hands
      await inMemoryDb.initialLoad.catch(() => {});
      // without locks only the start may suppose that there is nobody else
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
              // it stays where it is, for a version that knows it
              console.error('A stored change is of a kind that this version does not know.', printable(action));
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

    /** Gives `task` those of the uuids that no SDK has ever stored; one SDK after the other. */
    async withUnknown(uuids: Uuid[], task: (unknown: Set<Uuid>) => Promise<void>): Promise<void> {
      // without a store nobody could tell what was done
      if (store.isSupported === false) return;
      const run = async () => {
        const stored: StoredAction[] = (await store.keyValueStore.getItem(KEY)) ?? [];
        const ended: Uuid[] = (await store.keyValueStore.getItem(ENDED)) ?? [];
        const known = new Set([...stored.map(({ uuid }) => uuid), ...ended]);
        await task(new Set(uuids.filter((uuid) => !known.has(uuid))));
      };
      await (locks ? locks.request(HANDOVER, run) : run());
    },

    /** Leaves the actions for the next sign-in of the user, as if they had never been tried. */
    async leaveFor(userId: number, queue: readonly ActionObject[]): Promise<void> {
      if (store.isSupported === false) return;
      const left = await toStored(queue);
      const keep = (action: StoredAction): StoredAction => ({ ...action, error: null, attemptCount: 0, retryCount: 0, keptFor: userId });
      await store.keyValueStore.modifyItem(KEY, (stored: StoredAction[] | null) => [
        // Those of a closed tab, which no other has taken over yet, would be forgotten with the session.
        ...(stored ?? []).filter(isOfOthers).map((action) => (action.keptFor === undefined ? keep(action) : action)),
        ...left.map(keep),
      ]);
    },
  };
}

export type QueuePersistence = ReturnType<typeof makeQueuePersistence>;
