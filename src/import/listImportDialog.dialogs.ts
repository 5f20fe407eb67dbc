/*
 * Registers a factory for the dialog that offers the importers in their sort order and hands over
 * to the chosen one. A click first settles the target workspace, then creates the importer's own
 * dialog. This dialog submits only once the other one exists, so it stays open if the selection of
 * a workspace is cancelled.
 */
import { sortBy } from 'lodash-es';
import { ignoreCancel } from '../binding/ignoreCancel';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { Workspace } from '../shared/records';
import type { ListImporter } from './contracts';

lazyModule('tavrin.dialogs').factory(
  'ListImportDialog',
  inject(
    ['$injector', '$translate', 'TavrinListImporters', 'TavrinUiDialogService'],
    ($injector, $translate, TavrinListImporters, TavrinUiDialogService) =>
      ({ workspace } = {}) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('CREATE_LIST_DIALOG.IMPORT'),
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-import-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            async function open(importer: ListImporter) {
              const makeDialog = importer.getDialogFactory();
              const target =
                workspace || importer.skipWorkspaceSelection
                  ? workspace
                  : await $injector.get('SelectWorkspaceDialog')().open({ showHeader: true });
              // only importers that skip the selection get no workspace, and they do not use it
              const dialog = await makeDialog({ workspace: target as Workspace });
              // Without a dialog there is nothing to hand over to, so the list stays open for
              // another choice.
              if (!dialog) return;
              $dialog.submit();
              // Not awaited, since this dialog has already ended. Cancelling the importer's dialog
              // is a normal outcome here.
              void ignoreCancel(dialog.open());
            }
            expose($scope, {
              importers: sortBy(Object.values(TavrinListImporters), 'sortOrder'),
              select: (importer: ListImporter) =>
                open(importer).catch((error) => {
                  // cancelling the selection of a workspace is not an error
                  if (error instanceof Error) console.error(error);
                }),
            });
          }),
        }),
  ),
);
