import { inject } from '../../framework/injectables';

/** Resolves the list that the URL refers to, and its workspace. */
export const listResolves = {
  /** Loaded before the screen, so that texts of entries are rendered immediately. */
  markdown: inject(['$injector', 'secondPart'], ($injector) => $injector.get('TextfieldControlService').loadMarkdown()),
  initialList: inject(
    ['$q', '$transition$', 'AuthenticationService', 'TavrinErrorCodes', 'WorkspacesAndListsLiveCache'],
    ($q, $transition$, AuthenticationService, TavrinErrorCodes, WorkspacesAndListsLiveCache) => {
      const { listShortId } = $transition$.params();
      if (!listShortId) return $q.reject(TavrinErrorCodes.NOT_FOUND);
      const load = () => WorkspacesAndListsLiveCache.getList({ shortId: listShortId });
      const wasGuest = AuthenticationService.isGuest();
      // If the browser has cleared its storage, the list is first requested as a visitor, while the cookie signs the user in.
      return load().catch((error) =>
        wasGuest ? AuthenticationService.requestCurrentUser().then((user) => (user ? load() : $q.reject(error))) : $q.reject(error),
      );
    },
  ),
  initialWorkspaceWithLists: inject(['WorkspacesAndListsLiveCache', 'initialList'], (WorkspacesAndListsLiveCache, initialList) =>
    WorkspacesAndListsLiveCache.getWorkspace({ id: initialList.workspaceId }),
  ),
};
