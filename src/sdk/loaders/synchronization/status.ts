import { differenceBy, unionBy } from 'lodash-es';
import { ChangeCallbackMixin } from '../../../shared/utils/changeCallback';
import type { SyncItem, SyncStatus } from '../../types';

/**
 * The prefix keeps a list and a workspace with the same number apart, since both share one queue.
 */
export const listItem = (listId: number): SyncItem => ({ key: `list-${listId}`, listId });
export const workspaceItem = (workspaceId: number): SyncItem => ({ key: `workspace-${workspaceId}`, workspaceId });

const idle: SyncStatus = { inProgress: false, current: [], todo: [], done: [], failed: [] };

const without = (items: SyncItem[], others: SyncItem[]) => differenceBy(items, others, 'key');
/**
 * An item that is already contained keeps its place and is not added twice.
 */
const withItem = (items: SyncItem[], item: SyncItem) => unionBy(items, [item], 'key');

/**
 * Keeps track of the items that are being synchronized and those that are queued. All observers are called before a change returns.
 * The runner comes first, so that the synchronization has started when the pages are notified.
 */
export function makeSyncStatusHandler() {
  const { onChange, triggerChange } = ChangeCallbackMixin();
  let status = idle;

  const change = (changes: Partial<SyncStatus>) => {
    status = { ...status, ...changes };
    triggerChange();
  };
  const isQueued = ({ key }: SyncItem) => status.todo.some((item) => item.key === key);

  const start = (item: SyncItem) =>
    change({ inProgress: true, current: withItem(status.current, item), todo: without(status.todo, [item]) });

  const end = (item: SyncItem, outcome: 'done' | 'failed') => {
    const { current, todo, done, failed } = status;
    const others = { done: without(done, [item]), failed: without(failed, [item]) };
    change({
      inProgress: true,
      current: without(current, [item]),
      todo: without(todo, [item]),
      ...others,
      [outcome]: [...others[outcome], item],
    });
  };
  // Affects only waiting items; those in current are left alone.
  const drop = (items: SyncItem[]) => change({ todo: without(status.todo, items) });

  return {
    getStatus: () => status,
    onChange,

    queueIds({
      listIds = [],
      workspaceIds = [],
      prioritize = false,
    }: {
      listIds?: number[];
      workspaceIds?: number[];
      prioritize?: boolean;
    }) {
      const items = [...listIds.map(listItem), ...workspaceIds.map(workspaceItem)];
      // Without ids the observers are not notified, so no run starts.
      if (!items.length) return;
      // items that are being processed are not queued again
      const waiting = without(items, status.current);
      // The first occurrence wins in unionBy. With 1, 2 waiting, queueing 2, 3 gives 2, 3, 1 if
      // prioritized and 1, 2, 3 otherwise.
      change({
        todo: prioritize ? unionBy(waiting, status.todo, 'key') : unionBy(status.todo, waiting, 'key'),
        done: without(status.done, items),
        failed: without(status.failed, items),
      });
    },
    isListQueued: (listId: number) => isQueued(listItem(listId)),
    isWorkspaceQueued: (workspaceId: number) => isQueued(workspaceItem(workspaceId)),
    removeListIdsFromQueue: (listIds: number[]) => drop(listIds.map(listItem)),
    removeWorkspaceIdsFromQueue: (workspaceIds: number[]) => drop(workspaceIds.map(workspaceItem)),

    onListSyncStarted: (listId: number) => start(listItem(listId)),
    onListSyncDone: (listId: number) => end(listItem(listId), 'done'),
    onListSyncFailed: (listId: number) => end(listItem(listId), 'failed'),
    onWorkspaceSyncStarted: (workspaceId: number) => start(workspaceItem(workspaceId)),
    onWorkspaceSyncDone: (workspaceId: number) => end(workspaceItem(workspaceId), 'done'),
    onWorkspaceSyncFailed: (workspaceId: number) => end(workspaceItem(workspaceId), 'failed'),
    // Clears done and failed as well, so the runner reads the failures before it calls this.
    onSyncEnded: () => change(idle),
  };
}

export type SyncStatusHandler = ReturnType<typeof makeSyncStatusHandler>;
