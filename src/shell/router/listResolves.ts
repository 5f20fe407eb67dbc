import { inject } from '../../framework/injectables';

/** The list of an address with its workspace. */
export const listResolves = {
  initialList: inject(
    ['$q', '$transition$', 'TavrinErrorCodes', 'WorkspacesAndListsLiveCache'],
    ($q, $transition$, TavrinErrorCodes, WorkspacesAndListsLiveCache) => {
      const { listShortId } = $transition$.params();
      return listShortId ? WorkspacesAndListsLiveCache.getList({ shortId: listShortId }) : $q.reject(TavrinErrorCodes.NOT_FOUND);
    },
  ),
  initialWorkspaceWithLists: inject(['WorkspacesAndListsLiveCache', 'initialList'], (WorkspacesAndListsLiveCache, initialList) =>
    WorkspacesAndListsLiveCache.getWorkspace({ id: initialList.workspaceId }),
  ),
};
