import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { CsvImport } from './importPreviewDialog.dialogs';
import { makeExampleCsv, readableSize } from './newListTexts';

lazyModule('tavrin.dialogs').factory(
  'CreateListFromCsvDialog',
  inject(
    ['CSVImportPreviewDialog', 'ImportLogic', 'TavrinFileService'],
    (CSVImportPreviewDialog, logic, TavrinFileService) => (parameters) =>
      logic.createDialog('CSV', () => {
        const { workspace } = validateParameters(parameters, { workspace: { type: 'object' } });
        return {
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-create-list-from-csv',
          controller: inject(['$dialog', '$element', '$scope'], ($dialog, $element, $scope) => {
            const fileInfo$ = ObservableValue<string>('');
            // the content of a file is not added to the text area, because a large one would freeze it
            const pastedText$ = ObservableValue<string>('');
            const csvString$ = ObservableValue<string>('');
            let previewName: CsvImport['previewName'];

            function showPreview() {
              const csvImport = { previewName, csvString: csvString$.getValue() };
              if (!csvImport.csvString) return;
              void ignoreCancel(CSVImportPreviewDialog({ csvImport, workspace }).open({ containerKey: $dialog.containerKey }));
            }

            function paste(text: string) {
              pastedText$.setValue(text);
              csvString$.setValue(text);
            }
            onScopeEnd(
              $scope,
              pastedText$.onChange((text) => csvString$.setValue(text)),
            );

            expose($scope, {
              fileInfo$,
              pastedText$,
              csvString$,
              async updateFileInfo(file: File | undefined) {
                if (!file) return;
                previewName = file.name;
                fileInfo$.setValue(`${file.name} · ${readableSize(file.size)}`);
                paste('');
                logic.clearError();
                try {
                  csvString$.setValue(await TavrinFileService.readFileAsText(file));
                  showPreview();
                } catch (error) {
                  logic.showError(error);
                }
              },
              showExampleData() {
                paste(makeExampleCsv());
                $element[0].querySelector('textarea')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
              },
            });

            // only the preview page closes the wizard
            $dialog.setCloseHandler(({ isCancel, reject }) => (isCancel ? reject() : showPreview()));
          }),
        };
      }),
  ),
);
