import { orderBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, Workspace } from '../../shared/records';

interface Content {
  title: string;
  explanationId: string;
  lists$: ReadOnlyObservableValue<readonly List[]>;
  workspacesById$: ReadOnlyObservableValue<Readonly<Record<number, Workspace>>>;
  isAffected(list: List, workspace: Workspace | undefined, userId: number): boolean;
}

/** Shows the lists that the user is about to lose, so that they can first transfer each to somebody else. Returns null if there are none. */
function createDialog($injector: Injector, { title, explanationId, lists$, workspacesById$, isAffected }: Content) {
  const findAffected = (lists: readonly List[], workspacesById: Readonly<Record<number, Workspace>>) => {
    const userId = $injector.get('AuthenticationService').getCurrentUserId();
    const owned = lists.filter((list) => list.created_by === userId && isAffected(list, workspacesById[list.workspaceId], userId));
    return orderBy(owned, 'updated_at', 'desc');
  };
  const { isLoading$, hasFailed$, retry } = $injector.get('WorkspacesAndListsLiveCache');
  const areListsKnown = !isLoading$.getValue() && !hasFailed$.getValue();
  if (areListsKnown && !findAffected(lists$.getValue(), workspacesById$.getValue()).length) return null;

  return $injector.get('TavrinUiDialogService').createDialog({
    title,
    isForm: true,
    templateUrl: '/lazy-modules/tavrin.dialogs/ownership-transfer-before-leaving',
    controller: inject(['$scope', 'TransferOwnershipDialog'], ($scope, TransferOwnershipDialog) => {
      expose($scope, {
        explanationId,
        isLoading$,
        hasFailed$,
        retry,
        workspacesById$,
        lists$: computed($scope, [lists$, workspacesById$], findAffected),
        getTransferDialog: (list: List) => TransferOwnershipDialog({ list }),
      });
    }),
  });
}

lazyModule('tavrin.dialogs')
  .factory(
    'OwnershipTransferBeforeAccountDeletionDialog',
    inject(
      ['$injector', '$translate', 'WorkspacesAndListsLiveCache'],
      ($injector, $translate, { allLists$, allWorkspacesById$ }) =>
        () =>
          createDialog($injector, {
            title: $translate.instant('DELETE_ACCOUNT_CONFIRMATION.HEADING'),
            explanationId: 'DELETE_ACCOUNT_CONFIRMATION.EXPLANATION',
            lists$: allLists$,
            workspacesById$: allWorkspacesById$,
            isAffected: () => true,
          }),
    ),
  )
  .factory(
    'OwnershipTransferBeforeUninstallingAppDialog',
    inject(
      ['$injector', '$translate', 'globals', 'SharedAppLogic', 'WorkspacesAndListsLiveCache'],
      ($injector, $translate, { appType }, SharedAppLogic, { allLists$, workspacesById$ }) => {
        const isOwnedByEdition = ({ resourceTags }: List | Workspace) => resourceTags.some((tag) => tag.appType === appType && tag.isOwner);
        return () =>
          createDialog($injector, {
            title: $translate.instant('UNINSTALL_APP_CONFIRMATION.HEADING', { appName: SharedAppLogic.getAppName(appType) }),
            explanationId: 'UNINSTALL_APP_CONFIRMATION.OWNED_LISTS',
            lists$: allLists$,
            workspacesById$,
            isAffected: (list, workspace, userId) =>
              workspace?.created_by === userId && isOwnedByEdition(workspace) && isOwnedByEdition(list),
          });
      },
    ),
  );
