/*
 * Keeps a stored record for each offline copy and decides when its download is queued. Creating,
 * triggering, matching and the background passes all lead to status.queueIds, which notifies the
 * runner; if that is online and not busy, it takes the whole queue, requests timestamps and calls
 * the list or workspace sync. The runner, both syncs and the functions below share one status
 * handler. Pushes pass through the throttle first, and a run with failures schedules a retry.
 * Matching and background passes wait until the current run has ended before they queue anything.
 */
import { noop } from 'lodash-es';
import { activityTypes } from '../../../shared/constants/activities';
import type { Activity } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Synchronization, SynchronizationTools, SyncItem, SyncOptions } from '../../types';
import { makeListSync } from './listSync';
import { freshRecord, makeListRecords, makeWorkspaceRecords } from './records';
import { makeRunner } from './runner';
import { listItem, makeSyncStatusHandler, workspaceItem } from './status';
import { makeThrottle } from './throttle';
import { makeWorkspaceSync } from './workspaceSync';

const { FILTER } = activityTypes;
/**
 * Five minutes in milliseconds. This is also the upper limit of both growing retry delays below.
 */
const BETWEEN_BACKGROUND_PASSES = 300_000;
const BEFORE_FIRST_RETRY = 10_000;

/** Downloads lists and workspaces, so that they can be read and changed offline, and keeps them up to date. */
export function makeSynchronization(tools: SynchronizationTools): Synchronization {
  const { globals, inMemoryDb, optimisticState, resourceHandlers, connectionChecker, tavrinFetch, isListShown } = tools;
  const status = makeSyncStatusHandler();
  // The count that tells outdated downloads from current ones is kept inside this object, so the
  // list sync must get the same instance that makeListRecord calls replace on.
  const lists = makeListRecords(inMemoryDb);
  const workspaces = makeWorkspaceRecords(inMemoryDb);
  const listSync = makeListSync({ ...tools, status, records: lists });
  const workspaceSync = makeWorkspaceSync({ ...tools, status, records: workspaces });
  // must subscribe to the status first
  const runner = makeRunner({
    ...tools,
    status,
    runListSync: listSync.runListSync,
    runWorkspaceSync: workspaceSync.runWorkspaceSync,
    onRunEnded(hasFailed) {
      if (hasFailed) retryLater();
      else failuresInARow = 0;
    },
  });
  const { runThrottledByKey } = makeThrottle();

  // The runner's callback above uses this variable before its declaration. That works because a
  // run can only end after something was queued, which is later than this line.
  let failuresInARow = 0;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;

  /** Changes are only pushed once, and the next background synchronization is minutes away. The delay grows with each failure. */
  function retryLater() {
    // Several failures while a timer is pending count as one, so the delay doubles once per retry
    // and not once per failed item.
    if (retryTimer) return;
    // The delays are 10, 20, 40, 80 and 160 seconds; the sixth would be 320 and is cut to 300. The
    // counter is raised after its use, so the first delay is not doubled.
    const pause = Math.min(BEFORE_FIRST_RETRY * 2 ** failuresInARow++, BETWEEN_BACKGROUND_PASSES);
    retryTimer = setTimeout(() => {
      // Cleared before the synchronization starts, otherwise a failure of that run could not
      // schedule the next retry.
      retryTimer = undefined;
      // without a connection, its return starts the next synchronization
      synchronizeAllDownloadedListsAndWorkspaces().catch(noop);
    }, pause);
  }

  /* ---------------------------------------------------------- the records */

  const optionsOf = ({ activitiesFilter, wasCreatedAutomatically }: SyncOptions) => ({
    activitiesFilter: activitiesFilter ?? FILTER.COMMENTS,
    wasCreatedAutomatically: wasCreatedAutomatically ?? false,
  });
  /**
   * The store still contains the data of an earlier record, including items that were removed since. To find out about these, the
   * download starts with the date of the earlier record.
   */
  const startOf = (held: { created_at?: string } | undefined) => (held?.created_at ? { created_at: held.created_at } : {});

  // Going through replace makes a download in progress for this list unwanted, so it can no longer
  // update the new record. The earlier created_at is spread after freshRecord and therefore wins
  // over the current time.
  const makeListRecord = ({ listId, ...options }: SyncOptions & { listId: number }) =>
    lists.replace(listId, (held) => ({ ...freshRecord(), ...startOf(held), ...optionsOf(options), listId }));

  const makeWorkspaceRecord = ({ workspaceId, ...givenOptions }: SyncOptions & { workspaceId: number }) =>
    workspaces.replace(workspaceId, (held) => {
      // Defaults are filled in before the comparison below, so a call without a filter counts as
      // choosing FILTER.COMMENTS.
      const options = optionsOf(givenOptions);
      const { nextActivitiesWatermark, hasMoreActivities = false, ...others } = held ?? {};
      // with a different filter for activities, older ones are missing
      const isSameChoice = held?.activitiesFilter === options.activitiesFilter;
      // Later spreads win: the old fields come first, freshRecord resets the completion state,
      // startOf restores the earlier created_at, and the options overwrite the previous choice.
      // The watermark was taken out of the old fields, so it only returns if the filter is the
      // same.
      return {
        ...others,
        ...(isSameChoice && nextActivitiesWatermark && { nextActivitiesWatermark, hasMoreActivities }),
        ...freshRecord(),
        ...startOf(held),
        ...options,
        workspaceId,
      };
    });

  /** Loads the latest comment of each chat, so that the page can show it long before the copies are complete. */
  async function loadLatestActivities(listIds: number[], workspaceIds: number[]) {
    const { byList, byWorkspace }: Record<'byList' | 'byWorkspace', Record<string, Activity | null> | undefined> = await tavrinFetch.post(
      'latest-activities',
      { listIds, workspaceIds, filter: FILTER.COMMENTS },
    );
    const arrival = { forcePersist: true, publishChanges: true };
    // The response is keyed by id, and object keys are strings, hence the conversion to numbers.
    // Chats with null instead of an activity are skipped.
    await Promise.all([
      ...Object.entries(byList ?? {}).map(
        ([listId, activity]) =>
          activity && optimisticState.onListActivitiesArrived({ ...arrival, listId: Number(listId), listActivities: [activity] }),
      ),
      ...Object.entries(byWorkspace ?? {}).map(
        ([workspaceId, activity]) =>
          activity &&
          optimisticState.onWorkspaceActivitiesArrived({ ...arrival, workspaceId: Number(workspaceId), workspaceActivities: [activity] }),
      ),
    ]);
  }

  // The keys must become numbers, because the Set in difference would not find the number 7 if it
  // contained the string "7".
  const idsOf = (records: object) => Object.keys(records).map(Number);
  // Returns the ids that are not among the others, without duplicates: [1, 2, 2, 3] and [3] give
  // [1, 2]. A duplicate would replace the same record twice.
  const difference = (ids: number[], others: number[]) => {
    const known = new Set(others);
    return [...new Set(ids)].filter((id) => !known.has(id));
  };

  // Makes the records equal to the wanted ids: missing ones are created, superfluous active ones
  // deleted, and only the new ones queued. Ids that are left out count as an empty list, so a call
  // without listIds deletes all active list records.
  async function matchRecords({
    listIds = [],
    workspaceIds = [],
    syncOptionsByListId = {},
    syncOptionsByWorkspaceId = {},
  }: Partial<Parameters<Synchronization['ensureSynchronizations']>[0]>) {
    const active = idsOf(inMemoryDb.getActiveListSynchronizations());
    // keep lists offline only if the user has not disabled that
    const deactivated = idsOf(inMemoryDb.getDeactivatedListSynchronizations());
    const heldWorkspaces = idsOf(inMemoryDb.getActiveWorkspaceSynchronizations());
    const madeLists = difference(listIds, [...active, ...deactivated]);
    const madeWorkspaces = difference(workspaceIds, heldWorkspaces);
    // Spread after the given options, so records made here are marked as automatic whatever the
    // caller passed.
    const automatic = { wasCreatedAutomatically: true };

    await Promise.all([
      ...madeLists.map((listId) => makeListRecord({ ...syncOptionsByListId[listId], ...automatic, listId })),
      ...difference(active, listIds).map((listId) => listSync.deleteListSynchronization({ listId })),
      ...madeWorkspaces.map((workspaceId) => makeWorkspaceRecord({ ...syncOptionsByWorkspaceId[workspaceId], ...automatic, workspaceId })),
      ...difference(heldWorkspaces, workspaceIds).map((workspaceId) => workspaceSync.deleteWorkspaceSynchronization({ workspaceId })),
    ]);
    // Deletions need no download, so without new records there is nothing to queue.
    if (!madeLists.length && !madeWorkspaces.length) return;

    // the copies also contain the comments, but arrive later
    if (globals.appType === 'murmo') await loadLatestActivities(madeLists, madeWorkspaces).catch(noop);
    await whenNextRunAsksAnew();
    status.queueIds({ listIds: madeLists, workspaceIds: madeWorkspaces });
  }

  let lastMatching: Promise<unknown> = Promise.resolve();
  // Shared by all calls and reset by any success. The delays grow like those of retryLater, from
  // 10 seconds up to five minutes.
  let failedMatches = 0;
  let latestWanted: Parameters<Synchronization['ensureSynchronizations']>[0] | undefined;

  // Waits for its turn, matches the records and passes a failure on to the caller, but also
  // schedules another attempt with the same argument.
  async function ensureSynchronizations(wanted: Parameters<Synchronization['ensureSynchronizations']>[0]) {
    await inMemoryDb.initialLoad;
    // Only an explicit false ends the call here. This error is thrown before the try block, so it
    // is not followed by another attempt.
    if (inMemoryDb.isIndexedDBSupported() === false) {
      throw new Error('SynchronizationService.ensureSynchronizations: IndexedDB not supported.');
    }
    // run one after the other, even if one fails
    const matching = lastMatching.then(() => matchRecords(wanted));
    // The chain continues with the caught promise, so the next call starts after a failure too,
    // while this call still awaits the one that rejects.
    lastMatching = matching.catch(noop);
    latestWanted = wanted;
    const userId = inMemoryDb.getData().currentUser?.id;
    const tryAgain = () => {
      // The argument is compared by identity: any newer call replaces it, even one with equal ids.
      // An attempt is also dropped if another user has signed in or the user has signed out since.
      const isStillWanted = wanted === latestWanted && inMemoryDb.getData().currentUser?.id === userId;
      if (isStillWanted) ensureSynchronizations(wanted).catch(noop);
    };
    try {
      await matching;
      failedMatches = 0;
    } catch (error) {
      // The store may have rejected a single write, and the pages only call this again after a change of the lists.
      setTimeout(tryAgain, Math.min(BEFORE_FIRST_RETRY * 2 ** failedMatches++, BETWEEN_BACKGROUND_PASSES));
      throw error;
    }
  }

  /* ------------------------------------------------------------ who queues */

  function triggerListSynchronization(params: { listId: number }) {
    const { listId } = validateParameters(params, { listId: { type: 'number' } });
    // Puts the list at the front of the queue. If no run is in progress and there is a connection,
    // the run starts before this returns; otherwise the list waits. A list that is just being
    // processed is not queued.
    status.queueIds({ listIds: [listId], prioritize: true });
  }

  function triggerWorkspaceSynchronization(params: { workspaceId: number }) {
    const { workspaceId } = validateParameters(params, { workspaceId: { type: 'number' } });
    status.queueIds({ workspaceIds: [workspaceId], prioritize: true });
  }

  /** Waits for the current run to end, because it may process new items with timestamps that it has requested earlier. */
  async function whenNextRunAsksAnew() {
    await Promise.all([inMemoryDb.initialLoad, runner.whenRunHasEnded()]);
  }

  /** Whether a later run will request the changes anyway. */
  const isComing = (item: SyncItem) =>
    ('listId' in item ? status.isListQueued(item.listId) : status.isWorkspaceQueued(item.workspaceId)) && !runner.hasAskedFor(item);

  /** Downloads something outside the queue. */
  const eventually =
    (what: string, synchronize: (listId: number) => Promise<void>) =>
    ({ listId }: { listId: number }) => {
      const item = listItem(listId);
      // Being queued is not enough to skip the work: items of the current run stay in the queue
      // until their turn, although their timestamps were requested at its start and may miss this
      // change.
      if (isComing(item)) return;
      // the watermark is unchanged after an error, so the next run downloads the data
      const work = () => isComing(item) || synchronize(listId).catch(retryLater);
      // The key includes the kind of data, so a burst of activities does not delay the entries of
      // the same list. The work checks the queue again, because it may run after a delay.
      runThrottledByKey(work, { key: `${item.key}-${what}`, isUrgent: () => isListShown(listId) });
    };

  function eventuallyTrigger(item: SyncItem, trigger: () => void) {
    if (isComing(item)) return;
    const work = async () => {
      // While the item belongs to the current run, its timestamps may be outdated, and queueing it
      // during its own download would have no effect. Triggering after the run makes the next one
      // ask again.
      if (runner.hasAskedFor(item)) await runner.whenRunHasEnded();
      trigger();
    };
    // Workspaces are never urgent here, so their delays can grow up to the maximum.
    runThrottledByKey(work, { key: item.key, isUrgent: () => 'listId' in item && isListShown(item.listId) });
  }

  // Queues everything that is active, behind what is already waiting. It rejects when offline or
  // signed out, so callers that can do without the result catch the error.
  async function synchronizeAllDownloadedListsAndWorkspaces() {
    if (!connectionChecker.isOnline()) throw new Error('Cannot sync when offline.');
    await inMemoryDb.initialLoad;
    // Checked only after the initial load has been awaited, unlike the connection, which needs no
    // stored data.
    if (!resourceHandlers.ACCESS_TOKEN.get(optimisticState.getData(), {})) {
      throw new Error('Cannot sync without an authentication token.');
    }
    await whenNextRunAsksAnew();
    status.queueIds({
      listIds: idsOf(inMemoryDb.getActiveListSynchronizations()),
      workspaceIds: idsOf(inMemoryDb.getActiveWorkspaceSynchronizations()),
    });
  }

  // Once false, this stays false until the first connection event, because followConnection can
  // only lower it. A start that failed offline is thus repeated at the next event that reports a
  // connection, even if it returned in between.
  let wasOnline = connectionChecker.isOnline();
  let hasStartedInBackground = false;

  function followConnection() {
    const synchronize = () => synchronizeAllDownloadedListsAndWorkspaces().catch(noop);
    setInterval(synchronize, BETWEEN_BACKGROUND_PASSES);
    // the first synchronization may have failed because there was no connection
    wasOnline &&= connectionChecker.isOnline();
    connectionChecker.onConnectionChanged(({ onLine }) => {
      // Only the change from offline to online counts; repeated online events do not start more
      // passes.
      const hasReturned = onLine && !wasOnline;
      wasOnline = onLine;
      if (hasReturned) void synchronize();
    });
  }

  return {
    getSyncStatus: status.getStatus,
    onListSynchronizationChanged: lists.onChange,
    onWorkspaceSynchronizationChanged: workspaces.onChange,
    onSyncStatusChanged: status.onChange,

    // Resolves when the record is stored and the list is queued, not when the download is
    // complete.
    async createListSynchronization(params) {
      await makeListRecord(params);
      triggerListSynchronization({ listId: params.listId });
    },
    deleteListSynchronization: listSync.deleteListSynchronization,
    deactivateListSynchronization: listSync.deactivateListSynchronization,
    triggerListSynchronization,
    eventuallyTriggerListSynchronization: ({ listId }) => eventuallyTrigger(listItem(listId), () => triggerListSynchronization({ listId })),
    eventuallySynchronizeListEntries: eventually('entries', listSync.synchronizeEntries),
    eventuallySynchronizeListActivities: eventually('activities', listSync.synchronizeActivities),

    triggerWorkspaceSynchronization,
    eventuallyTriggerWorkspaceSynchronization: ({ workspaceId }) =>
      eventuallyTrigger(workspaceItem(workspaceId), () => triggerWorkspaceSynchronization({ workspaceId })),
    deleteWorkspaceSynchronization: workspaceSync.deleteWorkspaceSynchronization,
    async createWorkspaceSynchronization(params) {
      await makeWorkspaceRecord(params);
      triggerWorkspaceSynchronization({ workspaceId: params.workspaceId });
    },

    ensureSynchronizations,
    async startBackgroundSynchronization() {
      if (hasStartedInBackground) return null;
      // Set before the first await, so that a second call during the first pass does not install
      // another interval and listener.
      hasStartedInBackground = true;
      try {
        await synchronizeAllDownloadedListsAndWorkspaces();
      } finally {
        // Also runs if the first pass was rejected, for example offline. The caller still gets the
        // error, but later passes take place.
        followConnection();
      }
      return null;
    },
    triggerBackgroundSynchronization: synchronizeAllDownloadedListsAndWorkspaces,
  };
}
