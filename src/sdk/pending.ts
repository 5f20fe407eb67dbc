import type { MergeHandlers, OptimisticState, OptimisticStateTools, Synchronization, SynchronizationTools } from './types';

/** Whatever is called by that name says that it is not built. */
const refusing = <Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, () => Promise.reject(new Error(`${name} is not built yet.`))] as const)) as Record<
    Name,
    () => Promise<never>
  >;

const nobody = () => () => {};

function makePlainState({ inMemoryDb, resourceHandlers }: OptimisticStateTools): OptimisticState {
  const storeAndPublish = async (resource: string, value: unknown) => {
    await inMemoryDb.update(resource, {}, value);
    resourceHandlers[resource].publish({ identifiers: {}, publishType: 'CHANGED', resource: value });
  };
  const mergeHandlers: MergeHandlers = {
    ...refusing(
      'onListEntriesArrived',
      'onListActivitiesArrived',
      'onWorkspaceActivitiesArrived',
      'onListElementsArrived',
      'onListViewsArrived',
      'onCategorySortOrdersArrived',
      'onAccessChanged',
      'onNotificationsArrived',
    ),
    onUserViewsArrived: ({ userViews }) => storeAndPublish('USER_VIEWS', userViews),
    onWorkspacesWithListsArrived: ({ workspacesWithLists }) => storeAndPublish('WORKSPACES_WITH_LISTS', workspacesWithLists),
    async onListsArrived({ lists, user }) {
      for (const list of lists) {
        await inMemoryDb.update('LIST', { id: list.id }, list);
        resourceHandlers.LIST.publish({ identifiers: { id: list.id }, publishType: 'CHANGED', resource: list, user });
      }
    },
  };
  return {
    ...inMemoryDb,
    ...mergeHandlers,
    ...refusing(
      'getActionErrorDetails',
      'dispatch',
      'revertAction',
      'retryAction',
      'dropAction',
      'commitTransaction',
      'rollbackTransaction',
    ),
    isQueueEmpty: () => true,
    isActionQueuedFor: () => false,
    onQueueChange: nobody,
    clearQueue: async () => {},
    beginTransaction() {
      throw new Error('beginTransaction is not built yet.');
    },
  };
}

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
  // actions/optimisticState/makeOptimisticState.ts
  makeOptimisticState: {
    meanwhile: 'The user sees what the service sent, and changes are refused. Few of the things that the service pushes are stored.',
    make: makePlainState,
  },
  // loaders/synchronization/service.ts
  makeSynchronization: { meanwhile: 'No list becomes available offline.', make: makeIdleSynchronization },
};
