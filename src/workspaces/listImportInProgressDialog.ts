import { ObservableValue } from '../binding/observableValue';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

module('tavrin.collection').factory(
  'ListImportInProgressDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ list }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('LIST_IMPORT_IN_PROGRESS_DIALOG.HEADING'),
          templateUrl: '/templates/collections/list-import-in-progress-dialog',
          isForm: false,
          controller: inject(['$scope', '$dialog', 'ListActionsService'], ($scope, $dialog, ListActionsService) => {
            const isDeleting$ = ObservableValue<boolean>(false);
            expose($scope, {
              isDeleting$,
              async deleteList() {
                if (isDeleting$.getValue()) return;
                isDeleting$.setValue(true);
                try {
                  await ListActionsService.deleteList(list);
                  $dialog.submit();
                } catch {
                  // the user has cancelled or has been told the reason, and can try again
                  isDeleting$.setValue(false);
                }
              },
            });
          }),
        }),
  ),
);
