import { inject } from '../../framework/injectables';

/** Resolves the list that the URL refers to, and its workspace. */
export const listResolves = {
  /** The titles of notes are Markdown. Other lists load the renderer with their first text that needs it. */
  markdown: inject(['$injector', 'initialList', 'secondPart'], ($injector, initialList) =>
    initialList.resourceTags?.some(({ tag }) => tag === 'notes') ? $injector.get('TextfieldControlService').loadMarkdown() : undefined,
  ),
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
