import type { Synchronization, SynchronizationTools } from './types';

/** Whatever is called by that name says that it is not built. */
const refusing = <Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, () => Promise.reject(new Error(`${name} is not built yet.`))] as const)) as Record<
    Name,
    () => Promise<never>
  >;

const nobody = () => () => {};

const makeIdleSynchronization = (_tools: SynchronizationTools): Synchronization => ({
  getSyncStatus: () => ({ inProgress: false, current: [], todo: [], done: [], failed: [] }),
  onSyncStatusChanged: nobody,
  onListSynchronizationChanged: nobody,
  onWorkspaceSynchronizationChanged: nobody,
  ...refusing(
    'createListSynchronization',
    'deleteListSynchronization',
    'deactivateListSynchronization',
    'createWorkspaceSynchronization',
    'deleteWorkspaceSynchronization',
    'triggerBackgroundSynchronization',
  ),
  triggerListSynchronization() {},
  eventuallyTriggerListSynchronization() {},
  eventuallySynchronizeListEntries() {},
  eventuallySynchronizeListActivities() {},
  triggerWorkspaceSynchronization() {},
  eventuallyTriggerWorkspaceSynchronization() {},
  ensureSynchronizations: async () => {},
  startBackgroundSynchronization: async () => null,
});

/**
 * What stands in for parts of the data SDK that are not built yet. Whoever builds one lets `runtime/bootstrap.ts` import
 * it from the place named here and deletes the line.
 */
export default {
  // loaders/synchronization/service.ts
  makeSynchronization: { meanwhile: 'No list becomes available offline.', make: makeIdleSynchronization },
};
