/*
 * Registers the dialog that exports just the files of a list. It gathers the choices about filter
 * and deprecated entries, and leaves collecting the files to a second dialog, ExportFilesDialog,
 * whose result is kept in archive$. Downloading is a separate step that needs this archive.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';

lazyModule('tavrin.dialogs').factory(
  'ListExportFilesDialog',
  inject(
    ['$translate', 'appConfig', 'CollectionService', 'ExportFilesDialog', 'SharedAppLogic', 'TavrinFileService', 'TavrinUiDialogService'],
    ($translate, appConfig, CollectionService, ExportFilesDialog, SharedAppLogic, TavrinFileService, TavrinUiDialogService) =>
      ({ list }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('EXPORT_FILES'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-export-files-dialog',
          controller: inject(['$scope'], ($scope) => {
            // Read once when the controller starts. Without a filter for the list the value is
            // undefined, and hasFilter becomes false.
            const filter = CollectionService.getFilterFor({ listId: list.id })?.buildFilterCriteria();
            const exportListFiltered$ = ObservableValue<boolean>(false);
            const includeDeprecatedEntries$ = ObservableValue<boolean>(false);
            const generatingExport$ = ObservableValue<boolean>(false);
            const archive$ = ObservableValue<Blob | undefined>(undefined);

            async function generateExport() {
              // Ignores calls while the inner dialog is still open, so that two runs cannot write
              // to archive$.
              if (generatingExport$.getValue()) return;
              archive$.setValue(undefined);
              generatingExport$.setValue(true);
              // The filter is passed only if the user chose the filtered export. A switched-off
              // flag is passed as undefined instead of false.
              const dialog = ExportFilesDialog({
                listId: list.id,
                filter: exportListFiltered$.getValue() ? filter : undefined,
                includeDeprecatedEntries: includeDeprecatedEntries$.getValue() || undefined,
              });
              // The flag is reset inside, directly on the inner promise, so it also falls back
              // when that dialog is cancelled or fails. The old archive was cleared before, so
              // none is offered after such a run.
              archive$.setValue(await ignoreCancel(dialog.open().finally(() => generatingExport$.setValue(false))));
            }

            expose($scope, {
              entryInterpolateParams: SharedAppLogic.getEntryInterpolateParamsForList(list),
              supportsListFilters: appConfig.get('supportsListFilters'),
              hasFilter: filter !== undefined && !isFilterEmpty(filter),
              exportListFiltered$,
              includeDeprecatedEntries$,
              generatingExport$,
              archive$,
              generateExport,
              // Reads the archive without a null check, so it may be called only once archive$ has
              // a value.
              downloadExport: () => TavrinFileService.downloadBlob({ blob: archive$.getValue()!, filename: `${list.name}.zip` }),
            });
          }),
        }),
  ),
);
