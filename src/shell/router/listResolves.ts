import { inject } from '../../framework/injectables';

/** The list of an address with its workspace. */
export const listResolves = {
  /** Texts of entries are shown at once, in one go. */
  markdown: inject(['$injector', 'secondPart'], ($injector) => $injector.get('TextfieldControlService').loadMarkdown()),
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
