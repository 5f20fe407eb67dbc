/*
 * Brings the offline copy of one list up to date with the server. A run compares the server's
 * timestamps with the watermarks in the synchronization record, starts the due downloads in
 * parallel and marks the record as complete once they have all ended. Paged data goes through
 * `downloadPages`, data that is only available as a whole through `downloadWhole`, and both stop
 * when the download is no longer wanted. Until the copy is complete, a run also fills gaps in the
 * store. Entries and activities can be updated alone, which leaves the completion fields of the
 * record untouched.
 */
import { isEqual } from 'lodash-es';
import type {
  AccessesResponse,
  Activity,
  CategorySortOrder,
  ListElement,
  ListEntry,
  ListFilter,
  ListTimestamps,
  NewPaths,
  RecurrenceRule,
  Stamp,
  Uuid,
  View,
} from '../../../shared/records';
import { now } from '../../../shared/utils/now';
import { isOutdated } from '../../isOutdated';
import { indexEntries } from '../../runtime/state/entryIndex';
import type { HeldKind, IdentifiersOf, ListSynchronization, PublishType, ResourceHandler, SynchronizationTools } from '../../types';
import { mergePeople } from '../mergePeople';
import {
  activitiesStamp,
  checkedWatermark,
  downloadPages,
  downloadWhole,
  getExcludeBefore,
  shouldSyncResource,
  workOnCopy,
} from './downloads';
import { makeListCopyRemoval, type OfList } from './listCopyRemoval';
import type { ListDownload, ListRecords } from './records';
import type { SyncStatusHandler } from './status';
import { makeTreePaths } from './treePaths';

/** Lists with more entries are only available offline if a user requests it. */
const MOST_ENTRIES_OF_AUTOMATIC_COPY = 50_000;

/** If the server has no such data for a list, an empty collection is stored. */
const POSSIBLY_EMPTY: OfList[] = ['LIST_ENTRIES', 'ACTIVITIES', 'LIST_FILTERS', 'RECURRENCE_RULES', 'CATEGORY_SORT_ORDERS_PER_LIST'];

const forced = { forcePersist: true };

interface Dependencies extends SynchronizationTools {
  records: ListRecords;
  status: SyncStatusHandler;
}

/** Updates the offline copy of a list. */
export function makeListSync(tools: Dependencies) {
  const { tavrinFetch, inMemoryDb, optimisticState, resourceHandlers, records, status } = tools;
  // Both placeholders get the same id, because some templates use `:listAllId` and others
  // `:listId`.
  const pathOf = (template: string, listId: number) => tavrinFetch.buildUrl(template, { listAllId: listId, listId });
  const held = <Name extends HeldKind>(kind: Name, identifiers: IdentifiersOf<Name>) =>
    resourceHandlers[kind].get(inMemoryDb.getData(), identifiers);
  // Asked anew on each call, because the answer changes once the first download of the list is
  // complete.
  const isAvailable = (listId: number) => inMemoryDb.isListAvailableOffline({ listId });

  const { hasTree, whenNewEntriesAreSent, closeGaps, renewPathsAfterOwnChanges } = makeTreePaths(tools);
  const { clearSynchronizedListData, deleteListSynchronization, deactivateListSynchronization, removeList } = makeListCopyRemoval(tools);

  /* -------------------------------------------------------- the downloads */

  /** For each list, the uuids of the entries in the first download, if this SDK has made it from the beginning. */
  const firstDownloads = new Map<number, Set<Uuid>>();

  async function synchronizeEntries(download: ListDownload) {
    if (isAvailable(download.id) && hasTree(download.id)) await whenNewEntriesAreSent(download.id);
    // Without a watermark the download begins at the first page, so the set will name every entry
    // of the copy. A download that continues after a restart has a watermark and gets no set, and
    // `keepDownloadedEntries` then does nothing. A retry within the same session goes on filling
    // the set it already has.
    if (!download.record.nextWatermark && !isAvailable(download.id)) firstDownloads.set(download.id, new Set());
    return downloadPages<ListSynchronization, ListEntry>({
      download,
      tavrinFetch,
      path: pathOf('lists/:listAllId/entries/sync', download.id),
      mark: 'nextWatermark',
      // if the whole list is available offline, new paths are sent separately from the entries
      options: isAvailable(download.id) ? { takesNewPaths: true } : undefined,
      items: 'listEntries',
      canSkip: true,
      async store(listEntries, { newPaths = [] }) {
        // publish these first, so that the pages can position new entries among them
        for (const ofChange of newPaths as NewPaths[]) {
          // Awaited one by one, so that the changes are applied in the order of the response.
          await optimisticState.onNewPathsArrived({ listId: download.id, newPaths: ofChange });
        }
        for (const { uuid } of listEntries) firstDownloads.get(download.id)?.add(uuid);
        return optimisticState.onListEntriesArrived({
          listId: download.id,
          listEntries,
          forcePersist: true,
          publishChanges: isAvailable(download.id),
        });
      },
    });
  }

  // There is no `canSkip` here, so a response without activities ends the download and leaves the
  // watermark where it was.
  const synchronizeActivities = (download: ListDownload) =>
    downloadPages<ListSynchronization, Activity>({
      download,
      tavrinFetch,
      path: pathOf('lists/:listAllId/activities/sync', download.id),
      mark: 'nextActivitiesWatermark',
      options: { filter: download.record.activitiesFilter },
      items: 'activities',
      store: (listActivities) =>
        optimisticState.onListActivitiesArrived({
          listId: download.id,
          listActivities,
          forcePersist: true,
          publishChanges: isAvailable(download.id),
        }),
    });

  async function synchronizeDeletedEntries(download: ListDownload) {
    const listId = download.id;
    const { created_at, nextDeletedEntriesWatermark: watermark } = download.record;
    // Deletions arrive in one response, not in pages. `getExcludeBefore` sends the earlier of the
    // creation time and the watermark, so older deletions can be left out.
    const { listEntries, nextWatermark }: { listEntries: Pick<ListEntry, 'uuid'>[]; nextWatermark?: unknown } = await tavrinFetch.post(
      pathOf('lists/:listAllId/deleted-entries/sync', listId),
      { excludeDeletedBefore: getExcludeBefore(created_at, watermark), watermark },
    );
    // The copy may have been removed or recreated during the request, and this response must not
    // change its successor.
    if (!download.isWanted()) return;

    if (listEntries?.length) {
      // `held` only sees what is in memory, so entries that are still only in the store would be
      // missing from `known`.
      await inMemoryDb.ensureListStateIsLoaded({ listId });
      // Read before the removal below, which takes the values away. Uuids that this SDK does not
      // hold are dropped.
      const known = listEntries.flatMap(({ uuid }) => held('LIST_ENTRY', { listId, uuid }) ?? []);
      await inMemoryDb.updateMultipleOf({
        resource: 'LIST_ENTRY',
        values: listEntries as ListEntry[],
        getIdentifiers: ({ uuid }) => ({ listId, uuid }),
        remove: true,
        ...forced,
      });
      const { publish }: ResourceHandler = resourceHandlers.LIST_ENTRIES;
      if (known.length) publish({ identifiers: { listId }, publishType: 'REMOVED', resource: known });
      // the server only returns their uuids
      publish({ identifiers: { listId }, publishType: 'DELETED', resource: listEntries.map((entry) => ({ ...entry, listId })) });
      if (isAvailable(listId) && known.some(({ deprecated_at }) => !deprecated_at)) {
        // This may need entries that have not arrived yet. They contain their own paths.
        await closeGaps(listId);
      }
    }
    // Written last: if a step above throws, the old watermark stays and the same deletions are
    // requested again.
    if (nextWatermark) await download.update({ nextDeletedEntriesWatermark: checkedWatermark(nextWatermark) });
  }

  function areDeletionsDue({ created_at, nextDeletedEntriesWatermark }: ListSynchronization, timestamp: Stamp | null | undefined) {
    // entries that were deleted before the copy existed are not part of it
    const isDeletionOfCopy = !timestamp || !created_at || Date.parse(timestamp) >= Date.parse(created_at);
    // Null passes the first check but is refused by `shouldSyncResource`, while a missing
    // timestamp passes both. With a copy created at 10:00, a deletion at 09:00 is not due, one at
    // 11:00 is, and it stops being due once the watermark has reached 11:00.
    return isDeletionOfCopy && shouldSyncResource({ timestamp, watermark: nextDeletedEntriesWatermark?.updated_at });
  }

  /** The push only says that entries have changed. Some may have been deleted, or this user may no longer see them. */
  async function synchronizeChangedEntries(download: ListDownload) {
    const response = await synchronizeEntries(download);
    // A response without `deletedListEntries` counts as null, which means no deletions. Left
    // undefined, it would count as unknown and cause a second request after every push.
    if (response && download.isWanted() && areDeletionsDue(download.record, response.deletedListEntries ?? null)) {
      await synchronizeDeletedEntries(download);
    }
  }

  // Binds a kind of data to its watermark field and its two steps. The returned function takes the
  // server's timestamp, which becomes the new watermark only after `store` has succeeded.
  const whole =
    <Response>(
      kind: OfList,
      mark: keyof ListSynchronization,
      read: (listId: number) => Promise<Response>,
      store: (listId: number, response: Response) => Promise<unknown>,
    ) =>
    (download: ListDownload, updatedAt: Stamp | null | undefined) =>
      downloadWhole({
        download,
        mark,
        updatedAt,
        // `downloadWhole` compares this by identity before and after the request. A change made in
        // the meantime is therefore only noticed if it replaces the collection object, and then
        // the data is requested again.
        getHeld: () => held(kind, { listId: download.id }),
        read: () => read(download.id),
        store: (response) => store(download.id, response),
      });

  const get =
    <Response>(template: string) =>
    (listId: number) =>
      tavrinFetch.get<Response>(pathOf(template, listId));

  const synchronizeElements = whole(
    'LIST_ELEMENTS',
    'nextElementWatermark',
    get<ListElement[]>('lists/:listAllId/elements'),
    (listId, listElements) => optimisticState.onListElementsArrived({ listId, listElements, forcePersist: true, publishChanges: true }),
  );
  const synchronizeCategorySortOrders = whole(
    'CATEGORY_SORT_ORDERS_PER_LIST',
    'nextCategorySortOrderWatermark',
    (listId) => tavrinFetch.post<CategorySortOrder[]>(pathOf('lists/:listAllId/category-sort-orders', listId), {}),
    (listId, categorySortOrders) => optimisticState.onCategorySortOrdersArrived({ listId, categorySortOrders, forcePersist: true }),
  );
  /** Stores data that was changed while there was no connection, and notifies the pages, because there was no push. */
  async function storeAndPublish(kind: 'VIEWS' | 'LIST_FILTERS', listId: number, response: readonly View[] | readonly ListFilter[]) {
    const identifiers = { listId };
    const { get: read, publish }: ResourceHandler = resourceHandlers[kind];
    const readShown = () => read(optimisticState.getData(), identifiers) as Record<Uuid, object> | undefined;
    // Has to be read before the update, because the comparison below needs the former state.
    const before = readShown();
    await inMemoryDb.update(kind, identifiers, response, forced);
    // If nothing was stored before, the page that shows the data has loaded it itself. But the first filter of a list is always published.
    if (!before) return;
    const after = readShown() ?? {};
    // For example, if `before` holds a and b, and `after` holds an altered b and c, then c is
    // added, b is changed and a is removed. A removed item is published with its former value,
    // since `after` no longer has it.
    const groups = {
      ADDED: Object.keys(after).filter((uuid) => !before[uuid]),
      CHANGED: Object.keys(after).filter((uuid) => before[uuid] && !isEqual(before[uuid], after[uuid])),
      REMOVED: Object.keys(before).filter((uuid) => !after[uuid]),
    };
    for (const [publishType, uuids] of Object.entries(groups) as [PublishType, Uuid[]][]) {
      if (uuids.length) publish({ identifiers, publishType, resource: uuids.map((uuid) => after[uuid] ?? before[uuid]) });
    }
  }
  const synchronizeListViews = whole('VIEWS', 'nextViewWatermark', get<View[]>('users/me/lists/:listAllId/views'), (listId, views) =>
    storeAndPublish('VIEWS', listId, views),
  );
  const synchronizeFilters = whole(
    'LIST_FILTERS',
    'nextFilterWatermark',
    get<ListFilter[]>('users/me/lists/:listAllId/filters'),
    (listId, filters) => storeAndPublish('LIST_FILTERS', listId, filters),
  );
  const synchronizeRecurrenceRules = whole(
    'RECURRENCE_RULES',
    'nextRecurrenceRuleWatermark',
    get<RecurrenceRule[]>('/lists/:listId/recurrence/rules'),
    (listId, rules) => inMemoryDb.update('RECURRENCE_RULES', { listId }, rules, forced),
  );
  // The accesses replace those of the list, but the people are merged, because users and groups
  // are shared with other lists.
  const synchronizeListAccesses = whole(
    'ACCESSES_PER_LIST',
    'nextListAccessesWatermark',
    get<AccessesResponse>('lists/:listAllId/accesses'),
    (listId, { users, groups, accesses }) =>
      Promise.all([mergePeople(inMemoryDb, { users, groups }), inMemoryDb.update('ACCESSES_PER_LIST', { listId }, accesses, forced)]),
  );

  /* --------------------------------------------------------- the whole list */

  /** Starts the downloads of everything that has changed on the server. */
  function startDueDownloads(download: ListDownload, timestamps: Partial<ListTimestamps>): Promise<unknown>[] {
    const { record } = download;
    // Null means nothing to load, a missing timestamp means unknown. So `{ listElements: null }`
    // skips the elements but still requests the filters, the views and the other kinds it does not
    // mention.
    const isDue = (timestamp: Stamp | null | undefined, watermark: Stamp | undefined) => shouldSyncResource({ timestamp, watermark });

    // The second item of a row is a function, so that nothing is requested before the filter below
    // has dropped the rows that are not due. `hasMoreEntries` and `hasMoreActivities` override the
    // timestamps, because an interrupted download must continue even if the server reports no
    // change.
    const table: [isDue: boolean, start: () => Promise<unknown>][] = [
      [record.hasMoreEntries || isDue(timestamps.listEntries, record.nextWatermark?.updated_at), () => synchronizeEntries(download)],
      [isDue(timestamps.listElements, record.nextElementWatermark), () => synchronizeElements(download, timestamps.listElements)],
      [
        isDue(timestamps.categorySortOrders, record.nextCategorySortOrderWatermark),
        () => synchronizeCategorySortOrders(download, timestamps.categorySortOrders),
      ],
      [isDue(timestamps.views, record.nextViewWatermark), () => synchronizeListViews(download, timestamps.views)],
      [isDue(timestamps.filters, record.nextFilterWatermark), () => synchronizeFilters(download, timestamps.filters)],
      [
        isDue(timestamps.recurrenceRules, record.nextRecurrenceRuleWatermark),
        () => synchronizeRecurrenceRules(download, timestamps.recurrenceRules),
      ],
      [areDeletionsDue(record, timestamps.deletedListEntries), () => synchronizeDeletedEntries(download)],
      [
        record.hasMoreActivities || isDue(activitiesStamp(record, timestamps), record.nextActivitiesWatermark?.updated_at),
        () => synchronizeActivities(download),
      ],
      [isDue(timestamps.listAccesses, record.nextListAccessesWatermark), () => synchronizeListAccesses(download, timestamps.listAccesses)],
    ];
    return table.filter(([due]) => due).map(([, start]) => start());
  }

  /**
   * Once the first download is complete, the list is read from the store. So the store must also contain newer data: changes of the
   * user, and entries that were loaded from the server after the download had passed them.
   */
  async function storeWhatIsNewer({ id: listId, record }: ListDownload) {
    // Without a stamp nothing of this kind was downloaded, so all items count as newer. With a
    // stamp of 10:00, an item from 10:00 is left out and one from 10:01 is stored.
    const newerThan = <Item extends { updated_at: Stamp }>(items: Record<string, Item> | undefined, stamp: Stamp | undefined) =>
      Object.values(items ?? {}).filter(({ updated_at }) => !stamp || Date.parse(updated_at) > Date.parse(stamp));
    const of = { listId };
    const entries = newerThan(held('LIST_ENTRIES', of), record.nextWatermark?.updated_at);
    const elements = newerThan(held('LIST_ELEMENTS', of), record.nextElementWatermark);
    const views = newerThan(held('VIEWS', of), record.nextViewWatermark);
    const filters = newerThan(held('LIST_FILTERS', of), record.nextFilterWatermark);
    const rules = newerThan(held('RECURRENCE_RULES', of), record.nextRecurrenceRuleWatermark);
    await Promise.all([
      inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values: entries, ...forced }),
      inMemoryDb.updateMultipleOf({ resource: 'LIST_ELEMENT', values: elements, ...forced }),
      inMemoryDb.updateMultipleOf({ resource: 'VIEW', values: views, ...forced }),
      inMemoryDb.updateMultipleOf({ resource: 'LIST_FILTER', values: filters, ...forced }),
      inMemoryDb.updateMultipleOf({ resource: 'RECURRENCE_RULE', values: rules, ...forced }),
      optimisticState.onListActivitiesArrived({
        listId,
        listActivities: newerThan(held('ACTIVITIES', of), record.nextActivitiesWatermark?.updated_at),
        publishChanges: false,
        ...forced,
      }),
    ]);
  }

  /** Adds empty collections, so that the data does not seem to be missing. */
  async function addEmptyCollections(listId: number) {
    // Only in memory, because the store may contain data that was downloaded before a restart.
    const missing = POSSIBLY_EMPTY.filter((kind) => !held(kind, { listId }));
    await Promise.all(missing.map((kind) => inMemoryDb.update(kind, { listId }, [])));
  }

  /** Keeps entries in memory that this SDK has just downloaded, so that they need not be read from the store. */
  async function keepDownloadedEntries({ id: listId, record }: ListDownload) {
    const downloaded = firstDownloads.get(listId);
    // Deleted even if the steps below fail, so later runs on the complete copy do not go on
    // collecting uuids.
    firstDownloads.delete(listId);
    if (!downloaded) return;
    // a page has loaded it before the copy existed, and it was removed since
    const isLeftOver = (entry: ListEntry) => !downloaded.has(entry.uuid) && !isOutdated(record.nextWatermark, entry);
    // An entry that arrived after the download had passed it is missing from the set too, but
    // `isOutdated` keeps it from counting as left over.
    const values = Object.values<ListEntry>(held('LIST_ENTRIES', { listId }) ?? {}).filter(isLeftOver);
    await inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values, remove: true });
    inMemoryDb.markEntriesAsLoaded({ listId });
    // Built after the removal, so that the index does not name entries that are gone.
    indexEntries(inMemoryDb.getData(), listId);
  }

  async function synchronizeList(download: ListDownload, timestamps: Partial<ListTimestamps>) {
    const downloads = startDueDownloads(download, timestamps);
    if (downloads.length) status.onListSyncStarted(download.id);
    // If one download fails, this rejects at once and the completion below is skipped. The others
    // are not cancelled.
    await Promise.all(downloads);
    if (!download.isWanted()) return;
    if (isAvailable(download.id)) await renewPathsAfterOwnChanges(download.id);
    else {
      // These steps come before the update of the record, so a failure in one of them leaves the
      // copy unmarked. Otherwise an incomplete store could be taken for the whole list.
      await keepDownloadedEntries(download);
      await storeWhatIsNewer(download);
      await addEmptyCollections(download.id);
    }
    // Also clears the error of an earlier failed run.
    await download.update({ wasSynchronizedAtLeastOnce: true, last_completed_at: now(), error: null });
  }

  /* ------------------------------------------------------ one list of a run */

  async function runListSync({ listId, timestamps }: { listId: number; timestamps?: Partial<ListTimestamps> }) {
    const record = records.get(listId);
    if (!record) {
      console.error('runListSync: Expected synchronization to exist for list', listId);
      // Without a record there is nowhere to keep an error, so the id is taken out of the queue
      // directly instead of through `workOnCopy`.
      status.removeListIdsFromQueue([listId]);
      return;
    }
    await workOnCopy<ListSynchronization>({
      id: listId,
      records,
      failure: 'Synchronization failed: ',
      status: {
        onDone: status.onListSyncDone,
        onFailed: status.onListSyncFailed,
        queueAgain: () => status.queueIds({ listIds: [listId], prioritize: true }),
      },
      async run(open) {
        // No timestamps means that the server did not name this list. `open` is not called, so
        // `workOnCopy` does not report the list as done.
        if (!timestamps) return removeList(listId);
        const isUnasked = record.wasCreatedAutomatically && !record.wasSynchronizedAtLeastOnce;
        // Only the first download of a copy that nobody asked for is limited: 50,000 entries are
        // still copied, 50,001 deactivate the copy. A missing count is treated as 0 and passes.
        if (isUnasked && (timestamps.listEntryCount ?? 0) > MOST_ENTRIES_OF_AUTOMATIC_COPY) {
          await deactivateListSynchronization({ listId });
          return undefined;
        }

        const { syncId } = timestamps;
        // Both ids must exist. A record that has none yet only receives the id below, and its data
        // stays.
        const isNewGeneration = Boolean(syncId && record.syncId && !isEqual(syncId, record.syncId));
        // Clearing replaces the record, so the download is opened afterwards and works on the new
        // one.
        if (isNewGeneration) await clearSynchronizedListData(listId);
        const download = open();
        if (!download) return;
        // Clearing carries the former `syncId` over, so this line also stores the id of a new
        // generation. If the run stops before it, the next run still sees a difference and clears
        // again.
        if (syncId && !isEqual(syncId, record.syncId)) await download.update({ syncId });
        await synchronizeList(download, timestamps);
        // Published only after the download is complete, so that pages do not reload a half-filled
        // list. The null resource stands for the whole collection instead of single entries.
        if (isNewGeneration) {
          const user = resourceHandlers.CURRENT_USER.get(optimisticState.getData(), {});
          resourceHandlers.LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'CHANGED', resource: null, user });
        }
      },
    });
  }

  /** Updates a single kind of data without the rest of the list. */
  const alone = (synchronize: (download: ListDownload) => Promise<unknown>) => async (listId: number) => {
    // Does nothing if the list has no open record. Errors go to the caller and are neither stored
    // in the record nor shown in the status.
    const download = records.open(listId);
    if (download) await synchronize(download);
  };

  return {
    runListSync,
    deleteListSynchronization,
    deactivateListSynchronization,
    synchronizeEntries: alone(synchronizeChangedEntries),
    synchronizeActivities: alone(synchronizeActivities),
  };
}
