/*
 * Registers a dialog that shows the lists created by the current user, the most recently updated
 * first, and offers a transfer dialog for each. The rows are computed from the live cache within
 * the dialog's scope, so a list that gets another creator drops out while the dialog is open.
 */
import { orderBy } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';

/** Who deletes his account can hand over his lists first. */
lazyModule('tavrin.dialogs').factory(
  'OwnershipTransferBeforeAccountDeletionDialog',
  inject(
    ['$injector', '$translate', 'TavrinUiDialogService'],
    ($injector, $translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('DELETE_ACCOUNT_CONFIRMATION.HEADING'),
        isForm: true,
        templateUrl: '/lazy-modules/tavrin.dialogs/ownership-transfer-before-account-deletion',
        controller: inject(
          ['$scope', 'AuthenticationService', 'WorkspacesAndListsLiveCache'],
          ($scope, AuthenticationService, { allLists$, allWorkspacesById$ }) => {
            expose($scope, {
              allWorkspacesById$,
              lists$: computed($scope, [allLists$], (lists) =>
                orderBy(
                  lists.filter(({ created_by }) => created_by === AuthenticationService.getCurrentUserId()),
                  'updated_at',
                  'desc',
                ),
              ),
              // The transfer dialog is looked up when it is requested, not when this dialog is
              // registered or opened.
              getTransferDialog: (list: List) => $injector.get('TransferOwnershipDialog')({ list }),
            });
          },
        ),
      }),
  ),
);
