import { isPlainObject, orderBy } from 'lodash-es';
import type { ListTimestamps, WorkspaceTimestamps } from '../../../shared/records';
import type { SynchronizationTools, SyncItem } from '../../types';
import type { SyncStatusHandler } from './status';

const MOST_AT_ONCE = 10;

interface Dependencies extends Pick<SynchronizationTools, 'tavrinFetch' | 'connectionChecker' | 'onListsGone'> {
  status: SyncStatusHandler;
  runListSync(params: { listId: number; timestamps?: Partial<ListTimestamps> }): Promise<void>;
  runWorkspaceSync(params: { workspaceId: number; timestamps?: Partial<WorkspaceTimestamps> }): Promise<void>;
  onRunEnded(hasFailed: boolean): void;
}

/** Processes the items in their order, up to `atOnce` at a time. */
async function workOff<Item>(items: readonly Item[], atOnce: number, work: (item: Item) => Promise<unknown>) {
  const waiting = items.values();
  const worker = async () => {
    for (const item of waiting) await work(item);
  };
  await Promise.all(Array.from({ length: atOnce }, worker));
}

type Timestamps = Partial<ListTimestamps & WorkspaceTimestamps>;

/**
 * Starts a run whenever something is queued and no run is in progress. Create it before anything else observes the status: it is
 * called for every change, including those made by a run itself.
 */
export function makeRunner(dependencies: Dependencies) {
  const { status, tavrinFetch, connectionChecker, runListSync, runWorkspaceSync, onListsGone, onRunEnded } = dependencies;
  let currentSynchronizationRun: Promise<null> | null = null;
  let itemsOfRun: SyncItem[] = [];

  /** Returns the time of the last change by id. Ids without access are missing in the response. */
  async function ask(path: string, key: 'listIds' | 'workspaceIds', ids: number[]): Promise<Record<number, Timestamps>> {
    if (!ids.length) return {};
    const response = await tavrinFetch.post<Record<number, Timestamps>>(path, { [key]: ids });
    // the sign-in page of a public network must not be read as "all lists were deleted"
    if (!isPlainObject(response)) throw new Error(`Unexpected answer to ${path}.`);
    return response;
  }

  async function run(batch: SyncItem[]): Promise<null> {
    let isReachable = true;
    try {
      const [lists, workspaces] = await Promise.all([
        ask(
          'multiple-lists/updated-at',
          'listIds',
          batch.flatMap((item) => ('listId' in item ? item.listId : [])),
        ),
        ask(
          'multiple-workspaces/updated-at',
          'workspaceIds',
          batch.flatMap((item) => ('workspaceId' in item ? item.workspaceId : [])),
        ),
      ]);
      const timestampsOf = (item: SyncItem) => ('listId' in item ? lists[item.listId] : workspaces[item.workspaceId]);
      const lastActivity = (item: SyncItem) => Date.parse(timestampsOf(item)?.activities ?? '') || Number.NEGATIVE_INFINITY;

      await workOff(orderBy(batch, lastActivity, 'desc'), MOST_AT_ONCE, async (item) => {
        const timestamps = timestampsOf(item);
        const work = 'listId' in item ? runListSync({ ...item, timestamps }) : runWorkspaceSync({ ...item, timestamps });
        // the error is already logged and stored, and the other items continue
        await work.catch(() => {});
      });
      if (batch.some((item) => 'listId' in item && !lists[item.listId])) onListsGone();
    } catch (error) {
      console.error('Not synchronized:', error);
      isReachable = false;
    }

    currentSynchronizationRun = null;
    itemsOfRun = [];
    onRunEnded(!isReachable || status.getStatus().failed.length > 0);
    if (isReachable && status.getStatus().todo.length) start();
    else status.onSyncEnded();
    return null;
  }

  function tryToFlushTheQueue(): Promise<null> {
    if (currentSynchronizationRun) return currentSynchronizationRun;
    if (!connectionChecker.isOnline()) return Promise.reject(new Error('Cannot sync lists when offline.'));
    const { todo } = status.getStatus();
    if (todo.length) {
      itemsOfRun = todo;
      currentSynchronizationRun = run(todo);
    }
    return currentSynchronizationRun ?? Promise.resolve(null);
  }

  function start() {
    // while offline, the queue waits until the next change of the status
    tryToFlushTheQueue().catch(() => {});
  }
  status.onChange(start);

  return {
    tryToFlushTheQueue,
    /** If true, changes that are made from now on may be missing in the current run. */
    hasAskedFor: ({ key }: SyncItem) => itemsOfRun.some((item) => item.key === key),
    /** Resolves when the current run has ended. */
    whenRunHasEnded: async () => {
      await currentSynchronizationRun;
    },
  };
}
