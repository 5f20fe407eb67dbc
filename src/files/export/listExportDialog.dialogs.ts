/*
 * Registers the dialog that exports one list as CSV, PDF or JSON. The factory validates its input
 * and picks the mode before the dialog is created; the controller then keeps the user's choices in
 * observables that are read when an export is generated. The result lands in export$, and
 * downloading, copying, printing and bundling with files all take it from there, so they need a
 * successful generateExport first.
 */
import { startAttempt } from '../../binding/failureToast';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { viewTypes } from '../../shared/constants/views';
import type { FilterTree, List, View } from '../../shared/records';
import { describedError } from '../../shared/utils/errorOf';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { FilterOrTree } from '../../workspaces/contracts';
import { type ExportOption, exportModes, exportOptions, getLayoutOfView } from './exportModes';

/**
 * Accepts either a plain filter tree or an object that can build one, and reduces both to a tree.
 * A plain tree is returned as it is, since the list can only be compared for the other kind.
 */
function toTree(filter: FilterOrTree | null | undefined, list: List): FilterTree | undefined {
  if (!filter) return undefined;
  const listFilter = filter as { listId?: number; buildFilterCriteria?(): FilterTree };
  if (!listFilter.buildFilterCriteria) return filter as FilterTree;
  // A filter of another list would refer to the wrong entries, so it is logged and dropped. The
  // dialog then opens as if no filter had been given.
  if (listFilter.listId === list.id) return listFilter.buildFilterCriteria();
  console.error('ListExportDialog: The passed filter does not belong to the passed list.');
  return undefined;
}

/**
 * The lookup ignores case, so "pdf" and "PDF" find the same mode. An unknown name yields CSV with
 * a warning instead of an error.
 */
function findMode(name: string) {
  const mode = exportModes[name.toUpperCase()];
  if (!mode) console.warn(`ListExportDialog: Unknown mode "${name}", using CSV.`);
  return mode ?? exportModes.CSV;
}

lazyModule('tavrin.dialogs').factory(
  'ListExportDialog',
  inject(
    ['$injector', '$translate', 'TavrinCSVService', 'TavrinFileService', 'TavrinStore', 'TavrinUiDialogService', 'utils'],
    ($injector, $translate, TavrinCSVService, TavrinFileService, TavrinStore, TavrinUiDialogService, utils) =>
      ({ list, listEntries, ...given }) => {
        const filter = toTree(given.filter, list);
        const mode = findMode(given.mode);
        const { exportFormat } = mode;
        // Both checks run before the dialog is created, so a wrong call fails at once. A filter
        // that toTree has dropped no longer counts here.
        if (filter && listEntries) throw new Error('You can pass either a filter or listEntries, not both');
        if (listEntries && exportFormat !== 'pdf') throw new Error('Passing listEntries is only support in PDF mode right now.');

        const listId = list.id;
        // The format doubles as the extension: a list named Tasks gives "Tasks.csv" in CSV mode.
        // The same name is used for the export inside the archive in downloadWithFiles.
        const filename = `${list.name}.${exportFormat}`;
        // The controller receives the loaded results under these same names, so a key renamed here
        // has to be renamed in its injection list and parameters too.
        const resolve = {
          tableViews: async () => (await TavrinStore.listViews({ listId }).load()).filter(({ type }) => type === viewTypes.TABLE),
          elements: () => TavrinStore.elements({ listId }).load(),
        };

        return TavrinUiDialogService.createDialog({
          listId,
          title: $translate.instant(mode.title, { list: list.name }),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-export-dialog',
          resolve,
          controller: inject(['$scope', local(resolve, 'tableViews'), local(resolve, 'elements')], ($scope, tableViews, elements) => {
            // Spreading copies each switch, so toggling in one dialog leaves the shared defaults
            // untouched for the next one.
            const options$ = ObservableValue(mode.options.map((key) => ({ key, ...exportOptions[key] })));
            const exportListFiltered$ = ObservableValue<boolean>(false);
            // The first table view is preselected. A list without table views starts with null,
            // which getLayoutOfView turns into the default layout.
            const selectedView$ = ObservableValue<View | null>(tableViews[0] ?? null);
            const selectedDelimiter$ = ObservableValue(TavrinCSVService.getDefaultExportDelimiter());
            const generatingExport$ = ObservableValue<boolean>(false);
            const export$ = ObservableValue<{ blob: Blob; text?: string } | null>(null);

            // Reduces the switches to flags by key, such as { includeComments: true, quoted: false
            // }. Only options of the current mode appear, so a JSON request carries no entry for
            // quoted.
            const getOptions = (): Partial<Record<ExportOption, boolean>> =>
              Object.fromEntries(options$.getValue().map(({ key, isOn }) => [key, isOn]));
            const getFilter = () => (exportListFiltered$.getValue() ? filter : undefined);

            // Collects the current choices on each call, so a change made after an export takes
            // effect with the next one. PDF yields a blob only; CSV and JSON also yield the text
            // that copying needs.
            async function makeExport() {
              const request = { ...getOptions(), listId, filter: getFilter(), ...getLayoutOfView(selectedView$.getValue(), elements) };
              if (exportFormat === 'pdf') {
                // The entries are copied into a new array, so the service does not work on the
                // caller's own. If none were passed, the field stays undefined.
                return {
                  blob: await $injector.get('ListExportService').exportAsPdf({ ...request, listEntries: listEntries && [...listEntries] }),
                };
              }
              // Spreading false adds nothing, so only CSV requests contain a delimiter.
              const body = await $injector.get('ListModelService').exportList({
                ...request,
                exportFormat,
                dateFormat: $injector.get('AuthenticationService').getUserSettings().dateFormat!,
                ...(exportFormat === 'csv' && { delimiter: selectedDelimiter$.getValue().delimiter! }),
              });
              // For CSV the content is in the string field of the response, while for JSON the
              // whole response is the content and is serialized here.
              if (exportFormat === 'csv') return { text: body.string, blob: TavrinCSVService.makeCSVBlob(body.string) };
              const text = JSON.stringify(body);
              return { text, blob: new Blob([text], { type: 'application/json;charset=utf-8' }) };
            }

            async function generateExport() {
              // A second call during a running export is ignored. The check comes before
              // startAttempt, so an ignored call does not begin a new attempt either.
              if (generatingExport$.getValue()) return;
              const tellFailure = startAttempt($injector, { textId: 'EXPORT_FAILED', action: 'list export' });
              generatingExport$.setValue(true);
              // Clearing the previous result first means that a failed run leaves null behind, not
              // an export made with older choices.
              export$.setValue(null);
              try {
                export$.setValue(await makeExport());
              } catch (error) {
                console.warn('The list could not be exported.', error);
                // While offline, the original error is replaced by a message that the feature
                // needs a connection. The original is still logged above.
                tellFailure(
                  TavrinStore.isOnline() ? error : describedError($translate.instant('ACTION_FAILED_DIALOG.FEATURE_NOT_AVAILABLE_OFFLINE')),
                );
              } finally {
                // Runs after failures too; otherwise the guard at the top would block every later
                // attempt.
                generatingExport$.setValue(false);
              }
            }

            // Needs a finished export, as the blob is read without a null check. The export
            // travels as bytes into the files dialog, which returns one archive for everything.
            async function downloadWithFiles() {
              const bytes = new Uint8Array(await TavrinFileService.readFileAsArrayBuffer(export$.getValue()!.blob));
              const dialog = $injector.get('ExportFilesDialog')({
                listId,
                includedFiles: { [filename]: bytes },
                filter: getFilter(),
                includeDeprecatedEntries: getOptions().includeDeprecatedEntries || undefined,
              });
              // There is no archive to save when the user cancels the files dialog.
              const archive = await ignoreCancel(dialog.open());
              if (archive) void TavrinFileService.downloadBlob({ blob: archive, filename: `${list.name}.zip` });
            }

            expose($scope, {
              mode,
              format: exportFormat.toUpperCase(),
              entryInterpolateParams: $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list),
              hasFilter: filter !== undefined && !isFilterEmpty(filter),
              exportListFiltered$,
              options$,
              // Builds a new array with a new object for the toggled option instead of changing
              // the old ones, so the observable receives a new value.
              toggleOption: (key: ExportOption) =>
                options$.setValue(options$.getValue().map((option) => (option.key === key ? { ...option, isOn: !option.isOn } : option))),

              selectedDelimiter$,
              getDelimiterDialog: () =>
                TavrinCSVService.getDelimiterSelectionDialog({
                  delimiters: TavrinCSVService.getExportDelimiters(),
                  selectedDelimiter: selectedDelimiter$.getValue(),
                }),
              selectedView$,
              // The selection may be empty. A null view is valid and exports with the default
              // columns and no sort order.
              getViewDialog: () =>
                $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')({
                  options: tableViews,
                  key: 'uuid',
                  displayKey: 'name',
                  titleTranslateId: 'SHORTCUTS.SCOPES.TABLE_VIEW',
                  initialOption: selectedView$.getValue(),
                  nullable: true,
                  nullOptionTitle: $translate.instant('NO_SELECTION'),
                }),

              generatingExport$,
              export$,
              generateExport,
              downloadExport: () => TavrinFileService.downloadBlob({ blob: export$.getValue()!.blob, filename }),
              downloadWithFiles,
              // Works for CSV and JSON only, because a PDF export has no text.
              copyExportToClipboard: () => utils.copyToClipboardWithToast(export$.getValue()!.text!),
              printExport() {
                const tellFailure = startAttempt($injector, { action: 'print' });
                // if there is no reason, the phone app has told the user
                return ignoreCancel(TavrinFileService.printBlob({ blob: export$.getValue()!.blob, filename })).catch(() =>
                  tellFailure(describedError($translate.instant('EXPORT_LIST_DIALOG.ERRORS.PRINTING_FAILED', { list: list.name }))),
                );
              },
            });
          }),
        });
      },
  ),
);
