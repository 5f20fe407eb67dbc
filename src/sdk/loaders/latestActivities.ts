/*
 * Finds the latest activity for lists, workspaces and single entries in IndexedDB, or asks the
 * server if IndexedDB isn't supported. The requested workspaces are first expanded to their lists
 * using the data in memory. Three index searches then run side by side, with one cursor per key,
 * and their results are matched to the keys by position. Finally, the activities of lists compete
 * with those of the workspaces themselves.
 */
import { activityTypes } from '../../shared/constants/activities';
import type { Activity, ActivityFilter, Uuid } from '../../shared/records';
import type { LoaderTools, StoreDescriptor } from '../types';

const { FILTER, TYPE } = activityTypes;

/** Later than every timestamp. */
const END_OF_TIME = new Date(99_999_999_999_999).toISOString();

export interface Wanted {
  listIds?: number[];
  /** Includes all lists of these workspaces. */
  workspaceIds?: number[];
  filter?: ActivityFilter;
  listEntryIdentifiers?: { listId: number; uuid: Uuid }[];
}

/**
 * Without a filter, or with a value other than these two, every activity passes.
 */
export const passesFilter = ({ type }: Activity, filter: number | undefined): boolean => {
  if (filter === FILTER.COMMENTS) return type === TYPE.COMMENT;
  if (filter === FILTER.SYSTEM_MESSAGES) return type !== TYPE.COMMENT;
  return true;
};

type Latest = Activity | null;

/**
 * Returns the latest activity of each given list, workspace and entry. Reads the store from the newest activity backwards, and stops
 * as soon as possible.
 */
export function makeLoadLatestActivities({ tavrinFetch, tavrinIndexedDB, inMemoryDb, resourceHandlers }: LoaderTools) {
  const { ACTIVITIES, ACTIVITIES_PER_WORKSPACE } = tavrinIndexedDB.OBJECT_STORES;

  async function findLatest(what: string, storeConfig: StoreDescriptor, index: string, keys: IDBValidKey[][], filter?: ActivityFilter) {
    // Avoids opening the index when nothing was asked for.
    if (!keys.length) return [];
    const handle = await tavrinIndexedDB.getIndex({ storeConfig, index: storeConfig.indices?.[index] as string[] });
    // open all cursors at once, before the transaction of the index ends
    return Promise.all(
      keys.map(
        (key) =>
          new Promise<Latest>((resolve, reject) => {
            // IndexedDB sorts an array before longer arrays that begin with it. The range from [5]
            // to [5, END_OF_TIME] thus covers every timestamp of list 5 and nothing of list 6.
            // 'prev' starts at the newest.
            const request = handle.openCursor(IDBKeyRange.bound(key, [...key, END_OF_TIME]), 'prev');
            request.onerror = () => reject(request.error ?? new Error(`loadLatestActivities.${what}: Unknown Error`));
            request.onsuccess = () => {
              const cursor = request.result;
              // Resolves with the first match, or with null when the cursor has run out. Otherwise
              // `continue` moves to the next older activity and fires onsuccess again.
              if (!cursor || passesFilter(cursor.value, filter)) resolve(cursor?.value ?? null);
              else cursor.continue();
            };
          }),
      ),
    );
  }

  return async ({ listIds = [], workspaceIds = [], filter, listEntryIdentifiers = [] }: Wanted = {}) => {
    if (tavrinIndexedDB.isSupported === false) return tavrinFetch.post('latest-activities', { listIds, workspaceIds, filter });

    // The workspaces are read from memory below, so the initial load has to be finished by then.
    await inMemoryDb.initialLoad;
    const workspaces: { id: number; lists: { id: number }[] }[] =
      resourceHandlers.WORKSPACES_WITH_LISTS.get(inMemoryDb.getData(), {}) ?? [];
    const listsOfWorkspaces = workspaces.filter(({ id }) => workspaceIds.includes(id)).flatMap(({ lists }) => lists ?? []);
    // A list may be asked for both directly and through its workspace. Lists 1 and 2, plus a
    // workspace with lists 2 and 3, give [1, 2, 3]. The order matters, since `byList` matches the
    // results by position.
    const examined = [...new Set([...listIds, ...listsOfWorkspaces.map(({ id }) => id)])];

    const toKey = (id: number) => [id];
    // Each result has the same order as its keys, because Promise.all keeps positions. Don't
    // filter or sort one without the other.
    const [ofEntries, ofLists, ofWorkspaces] = await Promise.all([
      findLatest(
        'byListAndEntry',
        ACTIVITIES,
        'created_at_per_entry',
        listEntryIdentifiers.map(({ listId, uuid }) => [listId, uuid]),
        filter,
      ),
      findLatest('byList', ACTIVITIES, 'created_at', examined.map(toKey), filter),
      findLatest('byWorkspace', ACTIVITIES_PER_WORKSPACE, 'created_at', workspaceIds.map(toKey), filter),
    ]);

    const byListAndEntry: Record<number, Record<Uuid, Latest>> = {};
    for (const [index, { listId, uuid }] of listEntryIdentifiers.entries()) {
      byListAndEntry[listId] ??= {};
      byListAndEntry[listId][uuid] = ofEntries[index];
    }
    // Starts with the activities of the workspaces themselves. The loop below replaces them where
    // a list has a newer one.
    const byWorkspace: Record<number, Latest> = Object.fromEntries(workspaceIds.map((id, index) => [id, ofWorkspaces[index]]));
    for (const activity of ofLists) {
      // Skips lists without a matching activity, and activities that name no workspace.
      if (!activity?.workspaceId) continue;
      const latest = byWorkspace[activity.workspaceId];
      // If the workspace's own activity is from 10:00 and one of its lists has one from 11:00, the
      // latter wins. On a tie the earlier choice stays. A list that was asked for directly also
      // adds its workspace here, even if that wasn't requested.
      if (!latest || Date.parse(activity.created_at) > Date.parse(latest.created_at)) byWorkspace[activity.workspaceId] = activity;
    }
    return {
      listIds: examined,
      byList: Object.fromEntries(examined.map((id, index) => [id, ofLists[index]])),
      byWorkspace,
      byListAndEntry,
    };
  };
}
