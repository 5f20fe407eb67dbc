import type { Access, Activity, OrganizationGroup, Stamp, User, View, WorkspaceTimestamps } from '../../../shared/records';
import { now } from '../../../shared/utils/now';
import type { SynchronizationTools, WorkspaceSynchronization } from '../../types';
import { mergePeople } from '../mergePeople';
import { activitiesStamp, downloadPages, downloadWhole, shouldSyncResource, workOnCopy } from './downloads';
import type { WorkspaceDownload, WorkspaceRecords } from './records';
import type { SyncStatusHandler } from './status';

const forced = { forcePersist: true };

interface Dependencies extends SynchronizationTools {
  records: WorkspaceRecords;
  status: SyncStatusHandler;
}

/** Updates the offline copy of a workspace. Its lists have their own copies. */
export function makeWorkspaceSync({ tavrinFetch, inMemoryDb, optimisticState, resourceHandlers, records, status }: Dependencies) {
  const synchronizeWorkspaceActivities = (download: WorkspaceDownload) =>
    downloadPages<WorkspaceSynchronization, Activity>({
      download,
      tavrinFetch,
      path: tavrinFetch.buildUrl('workspaces/:workspaceAllId/activities/sync', { workspaceAllId: download.id }),
      mark: 'nextActivitiesWatermark',
      options: { filter: download.record.activitiesFilter },
      items: 'activities',
      store: (workspaceActivities) =>
        optimisticState.onWorkspaceActivitiesArrived({
          workspaceId: download.id,
          workspaceActivities,
          forcePersist: true,
          publishChanges: inMemoryDb.isWorkspaceAvailableOffline({ workspaceId: download.id }),
        }),
    });

  const whole =
    <Result>(
      kind: 'ACCESSES_PER_WORKSPACE' | 'WORKSPACE_VIEWS',
      mark: keyof WorkspaceSynchronization,
      template: string,
      store: (workspaceId: number, response: Result) => Promise<unknown>,
    ) =>
    (download: WorkspaceDownload, updatedAt: Stamp | null | undefined) => {
      const workspaceId = download.id;
      return downloadWhole({
        download,
        mark,
        updatedAt,
        getHeld: () => resourceHandlers[kind].get(inMemoryDb.getData(), { workspaceId }),
        read: () => tavrinFetch.get<Result>(tavrinFetch.buildUrl(template, { workspaceAllId: workspaceId })),
        store: (response) => store(workspaceId, response),
      });
    };

  const synchronizeWorkspaceAccesses = whole(
    'ACCESSES_PER_WORKSPACE',
    'nextWorkspaceAccessesWatermark',
    'workspaces/:workspaceAllId/accesses',
    (workspaceId, { users, groups, accesses }: { users: User[]; groups: OrganizationGroup[]; accesses: Access[] }) =>
      Promise.all([
        mergePeople(inMemoryDb, { users, groups }),
        inMemoryDb.update('ACCESSES_PER_WORKSPACE', { workspaceId }, accesses, forced),
      ]),
  );
  const synchronizeWorkspaceViews = whole(
    'WORKSPACE_VIEWS',
    'nextViewWatermark',
    'workspaces/:workspaceAllId/views',
    (workspaceId, workspaceViews: View[]) =>
      optimisticState.onWorkspaceViewsArrived({ workspaceId, workspaceViews, forcePersist: true, publishChanges: true }),
  );

  async function synchronizeWorkspace(download: WorkspaceDownload, timestamps: Partial<WorkspaceTimestamps>) {
    const { id: workspaceId, record } = download;
    const { accesses, views } = timestamps;
    const downloads: Promise<unknown>[] = [];
    const latestActivity = { timestamp: activitiesStamp(record, timestamps), watermark: record.nextActivitiesWatermark?.updated_at };
    if (record.hasMoreActivities || shouldSyncResource(latestActivity)) {
      downloads.push(synchronizeWorkspaceActivities(download));
    }
    if (shouldSyncResource({ timestamp: accesses, watermark: record.nextWorkspaceAccessesWatermark })) {
      downloads.push(synchronizeWorkspaceAccesses(download, accesses));
    }
    if (shouldSyncResource({ timestamp: views, watermark: record.nextViewWatermark })) {
      downloads.push(synchronizeWorkspaceViews(download, views));
    }
    if (downloads.length) status.onWorkspaceSyncStarted(workspaceId);
    await Promise.all(downloads);

    if (!download.isWanted()) return;
    if (!record.wasSynchronizedAtLeastOnce) {
      // store an empty feed for workspaces without activities, so that it does not seem to be missing
      await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId });
      await inMemoryDb.modify('ACTIVITIES_PER_WORKSPACE', { workspaceId }, (held) => (held ? undefined : []));
    }
    await download.update({ wasSynchronizedAtLeastOnce: true, last_completed_at: now(), error: null });
  }

  async function deleteWorkspaceSynchronization({ workspaceId }: { workspaceId: number }) {
    await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId });
    // Remove the record first. Data without a record is downloaded again, but a record without data would hide the loss.
    await records.replace(workspaceId, () => null);
    await Promise.all([
      inMemoryDb.update('ACCESSES_PER_WORKSPACE', { workspaceId }, null, forced),
      inMemoryDb.update('ACTIVITIES_PER_WORKSPACE', { workspaceId }, null, forced),
    ]);
  }

  async function runWorkspaceSync({ workspaceId, timestamps }: { workspaceId: number; timestamps?: Partial<WorkspaceTimestamps> }) {
    if (!records.get(workspaceId)) {
      status.removeWorkspaceIdsFromQueue([workspaceId]);
      return;
    }
    await workOnCopy<WorkspaceSynchronization>({
      id: workspaceId,
      records,
      failure: 'Workspace synchronization failed: ',
      status: {
        onDone: status.onWorkspaceSyncDone,
        onFailed: status.onWorkspaceSyncFailed,
        queueAgain: () => status.queueIds({ workspaceIds: [workspaceId], prioritize: true }),
      },
      async run(open) {
        if (!timestamps) return deleteWorkspaceSynchronization({ workspaceId });
        const download = open();
        if (download) await synchronizeWorkspace(download, timestamps);
      },
    });
  }

  return { runWorkspaceSync, deleteWorkspaceSynchronization };
}
