import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { describeError } from '../../shared/utils/errorOf';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';

const exportFormat = 'json';

lazyModule('tavrin.dialogs').factory(
  'WorkspaceExportDialog',
  inject(
    ['$translate', 'SharedAppLogic', 'TavrinFileService', 'TavrinUiDialogService', 'ToastService', 'utils', 'WorkspaceModelService'],
    ($translate, SharedAppLogic, TavrinFileService, TavrinUiDialogService, ToastService, utils, WorkspaceModelService) =>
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
                const message = describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION');
                ToastService.create({ type: 'error', message, showOkayButton: true });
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
