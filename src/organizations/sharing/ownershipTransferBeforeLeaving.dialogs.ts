/*
 * Warns users about lists they would lose by deleting their account or uninstalling an app, and
 * lets them transfer these first. Both registered factories return a function that calls
 * createDialog with their texts, their cache observables and a test for affected lists.
 * createDialog first decides from a snapshot whether a dialog is needed, then computes the same
 * selection live inside it. Account deletion also loads a succession, which adds workspaces and
 * the fate of each entry.
 */
import { orderBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Fate, List, Succession, Workspace } from '../../shared/records';
import type { TextId } from '../../shared/textIds';

interface Content {
  title: string;
  explanationId: TextId;
  lists$: ReadOnlyObservableValue<readonly List[]>;
  workspacesById$: ReadOnlyObservableValue<Readonly<Record<number, Workspace>>>;
  /**
   * The workspace is undefined if the map has no entry for the list's workspaceId, so an
   * implementation must cope with that. It is asked only about lists that the user created.
   */
  isAffected(list: List, workspace: Workspace | undefined, userId: number): boolean;
  /** Loads what becomes of the user's lists and workspaces. The dialog then shows both, with the person who gets them. */
  loadSuccession?: () => PromiseLike<Succession>;
}

/**
 * Shows the lists that the user is about to lose, so that they can first transfer each to somebody else. Returns null if there are none, and
 * no workspace with lists of others either.
 */
function createDialog($injector: Injector, { title, explanationId, lists$, workspacesById$, isAffected, loadSuccession }: Content) {
  const userId = $injector.get('AuthenticationService').getCurrentUserId();
  // Serves both the check before opening and the live rows, so the two cannot disagree about which
  // lists count.
  const findAffected = (lists: readonly List[], workspacesById: Readonly<Record<number, Workspace>>) => {
    const owned = lists.filter((list) => list.created_by === userId && isAffected(list, workspacesById[list.workspaceId], userId));
    return orderBy(owned, 'updated_at', 'desc');
  };
  const { isLoading$, hasFailed$, retry } = $injector.get('WorkspacesAndListsLiveCache');
  // While the cache is loading or has failed, an empty result proves nothing. The dialog then
  // opens anyway and can show the loading state or offer a retry.
  const areListsKnown = !isLoading$.getValue() && !hasFailed$.getValue();
  const [lists, workspacesById] = [lists$.getValue(), workspacesById$.getValue()];
  // True if some list, whoever created it, lies in a workspace of the user. For example, if the
  // user created workspace 7 and a colleague created its only list, no list is affected, yet the
  // dialog opens. A workspace without lists does not count, and without loadSuccession the check
  // is skipped.
  const passesOnWorkspace = loadSuccession && lists.some(({ workspaceId }) => workspacesById[workspaceId]?.created_by === userId);
  if (areListsKnown && !passesOnWorkspace && !findAffected(lists, workspacesById).length) return null;

  return $injector.get('TavrinUiDialogService').createDialog({
    title,
    isForm: true,
    templateUrl: '/lazy-modules/tavrin.dialogs/ownership-transfer-before-leaving',
    controller: inject(['$scope', '$translate', 'TransferOwnershipDialog'], ($scope, $translate, TransferOwnershipDialog) => {
      const owned$ = computed($scope, [lists$, workspacesById$], findAffected);
      // Without a loader the value stays undefined, so no workspaces are shown and no extra lists
      // are added.
      const succession$ = loadSuccession
        ? loadResource($scope, $injector.get('TavrinStore').accesses(), loadSuccession).value$
        : ObservableValue<Succession>();
      // The order of the checks matters: an heir wins over ends, so a fate with both is described
      // as passing to the heir. Only a fate with neither is described as staying. An id without a
      // fate gets no description, which is also the case before the succession has loaded.
      const describe = (fates: readonly Fate<{ id: number }>[] = [], id: number) => {
        const fate = fates.find(({ resource }) => resource.id === id);
        if (!fate) return '';
        if (fate.heir) return $translate.instant('DELETE_ACCOUNT_CONFIRMATION.PASSES_TO', { name: fate.heir });
        return $translate.instant(fate.ends ? 'DELETE_ACCOUNT_CONFIRMATION.ENDS' : 'DELETE_ACCOUNT_CONFIRMATION.STAYS');
      };
      // The owned lists come first, followed by those of the succession that have deprecated_at
      // set. Other lists of the succession are not appended, which keeps an owned list from
      // appearing twice.
      expose($scope, {
        explanationId,
        isLoading$,
        hasFailed$,
        retry,
        lists$: computed($scope, [owned$, succession$], (owned, succession) => [
          ...owned,
          ...(succession?.lists ?? []).flatMap(({ resource }) => (resource.deprecated_at ? resource : [])),
        ]),
        workspaces$: computed($scope, [succession$], (succession) => (succession?.workspaces ?? []).map(({ resource }) => resource)),
        workspacesById$,
        succession$,
        // Joins the workspace name and the fate. If the workspace is not in the map, its part is
        // left out together with the separator.
        describeList: ({ id, workspaceId }: List, byId: Readonly<Record<number, Workspace>>, succession?: Succession) =>
          [byId[workspaceId]?.name, describe(succession?.lists, id)].filter(Boolean).join(' · '),
        describeWorkspace: ({ id }: Workspace, succession?: Succession) => describe(succession?.workspaces, id),
        getTransferDialog: TransferOwnershipDialog,
      });
    }),
  });
}

lazyModule('tavrin.dialogs')
  .factory(
    'OwnershipTransferBeforeAccountDeletionDialog',
    inject(
      ['$injector', '$translate', 'TavrinRest', 'WorkspacesAndListsLiveCache'],
      ($injector, $translate, TavrinRest, { allLists$, allWorkspacesById$ }) =>
        () =>
          createDialog($injector, {
            title: $translate.instant('DELETE_ACCOUNT_CONFIRMATION.HEADING'),
            explanationId: 'DELETE_ACCOUNT_CONFIRMATION.EXPLANATION',
            lists$: allLists$,
            workspacesById$: allWorkspacesById$,
            // The creator check in findAffected is enough here: each list the user created counts,
            // whatever its workspace.
            isAffected: () => true,
            loadSuccession: () => TavrinRest.get<Succession>('users/me/succession'),
          }),
    ),
  )
  .factory(
    'OwnershipTransferBeforeUninstallingAppDialog',
    inject(
      ['$injector', '$translate', 'globals', 'SharedAppLogic', 'WorkspacesAndListsLiveCache'],
      ($injector, $translate, { appType }, SharedAppLogic, { allLists$, workspacesById$ }) => {
        // One and the same tag must match the app type and be the owner. A matching tag that is
        // not the owner, next to an owner tag of another app type, gives false.
        const isOwnedByEdition = ({ resourceTags }: List | Workspace) => resourceTags.some((tag) => tag.appType === appType && tag.isOwner);
        return () =>
          createDialog($injector, {
            title: $translate.instant('UNINSTALL_APP_CONFIRMATION.HEADING', { appName: SharedAppLogic.getAppName(appType) }),
            explanationId: 'UNINSTALL_APP_CONFIRMATION.OWNED_LISTS',
            lists$: allLists$,
            workspacesById$,
            // The creator comparison comes first because it also fails for a missing workspace, so
            // isOwnedByEdition never reads the tags of undefined. Workspace and list must both be
            // owned by the app.
            isAffected: (list, workspace, userId) =>
              workspace?.created_by === userId && isOwnedByEdition(workspace) && isOwnedByEdition(list),
          });
      },
    ),
  );
