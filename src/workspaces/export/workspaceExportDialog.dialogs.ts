import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';

const exportFormat = 'json';

lazyModule('tavrin.dialogs').factory(
  'WorkspaceExportDialog',
  inject(
    ['$injector', '$translate', 'SharedAppLogic', 'TavrinFileService', 'TavrinUiDialogService', 'utils', 'WorkspaceModelService'],
    ($injector, $translate, SharedAppLogic, TavrinFileService, TavrinUiDialogService, utils, WorkspaceModelService) =>
      ({ workspace, filter }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('EXPORT_LIST_DIALOG.HEADING_JSON', { list: workspace.name }),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-workspace-export-dialog',
          controller: inject(['$scope'], ($scope) => {
            const hasFilter = Boolean(filter) && !isFilterEmpty(filter);
            const exportListFiltered$ = ObservableValue<boolean>(false);
            const includeComments$ = ObservableValue<boolean>(true);
            const includeDeprecatedEntries$ = ObservableValue<boolean>(false);
            const generatingExport$ = ObservableValue<boolean>(false);
            const exportGenerated$ = ObservableValue<boolean>(false);
            let text = '';

            async function generateExport() {
              if (generatingExport$.getValue()) return;
              const tellFailure = startAttempt($injector, { textId: 'EXPORT_FAILED', action: 'workspace export' });
              generatingExport$.setValue(true);
              exportGenerated$.setValue(false);
              try {
                const body = await WorkspaceModelService.exportWorkspace({
                  workspaceId: workspace.id,
                  exportFormat,
                  ...(hasFilter && exportListFiltered$.getValue() ? { filter } : {}),
                  includeComments: includeComments$.getValue(),
                  includeDeprecatedEntries: includeDeprecatedEntries$.getValue(),
                });
                text = JSON.stringify(body);
                exportGenerated$.setValue(true);
              } catch (error) {
                tellFailure(error);
              } finally {
                generatingExport$.setValue(false);
              }
            }

            expose($scope, {
              entryInterpolateParams: SharedAppLogic.getEntryInterpolateParamsForList(),
              hasFilter,
              exportListFiltered$,
              includeComments$,
              includeDeprecatedEntries$,
              generatingExport$,
              exportGenerated$,
              generateExport,
              downloadExport: () =>
                TavrinFileService.downloadBlob({
                  blob: new Blob([text], { type: 'application/json;charset=utf-8' }),
                  filename: `${workspace.name}.${exportFormat}`,
                }),
              copyExportToClipboard: () => utils.copyToClipboardWithToast(text),
            });
          }),
        }),
  ),
);
