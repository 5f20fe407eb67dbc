import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { decimalFormats } from '../../shared/constants/formats';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CsvPreview, Workspace } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { DialogHandle } from '../../ui/contracts';
import type { PreviewTable } from './previewTable.dialogs';

/** The result of the first page of the wizard. */
export interface CsvImport {
  /** The name of the last selected file. */
  previewName?: string;
  csvString: string;
}

type Parameters = { csvImport: CsvImport; workspace: Workspace };

declare module '../../framework/injectables' {
  interface Injectables {
    CSVImportPreviewDialog: (parameters: Parameters) => DialogHandle;
  }
}

interface Delimiter {
  name: string;
  value: string;
  iconClass?: string;
}

const delimiters: Delimiter[] = [
  { name: 'CSV_IMPORT.IMPORT_PREVIEW.AUTOMATIC_DELIMITER', value: 'automatic', iconClass: 'fa fa-magic' },
  { name: 'CSV_DELIMITERS.COMMA', value: ',' },
  { name: 'CSV_DELIMITERS.SEMICOLON', value: ';' },
  { name: 'CSV_DELIMITERS.COLON', value: ':' },
  { name: 'CSV_DELIMITERS.SPACE', value: ' ', iconClass: 'fa fa-window-minimize' },
  { name: 'CSV_DELIMITERS.TABULATOR', value: '\t', iconClass: 'fa fa-long-arrow-right' },
];

const makeController = ({ csvImport: { previewName, csvString }, workspace }: Parameters) =>
  inject(
    [
      '$dialog',
      '$filter',
      '$scope',
      '$translate',
      'AuthenticationService',
      'CollectionService',
      'ImportLogic',
      'ListModelService',
      'TavrinStore',
      'TavrinUiSelectDialog',
      'TavrinUrlService',
    ],
    (
      $dialog,
      $filter,
      $scope,
      $translate,
      AuthenticationService,
      CollectionService,
      logic,
      ListModelService,
      TavrinStore,
      TavrinUiSelectDialog,
      TavrinUrlService,
    ) => {
      const selectedDelimiter$ = ObservableValue<Delimiter>(delimiters[0]);
      const shouldUseFirstRowAsHeader$ = ObservableValue<boolean>(true);
      const preparingPreview$ = ObservableValue<boolean>(false);
      const parseError$ = ObservableValue<string | false>(false);
      const preview$ = ObservableValue<CsvPreview | null>(null);
      const isBlocked$ = computed($scope, [preparingPreview$, parseError$], (isPreparing, error) => isPreparing || Boolean(error));

      const getSource = () => ({
        importMethod: 'csv',
        delimiter: selectedDelimiter$.getValue().value,
        csvString,
        shouldUseFirstRowAsHeader: shouldUseFirstRowAsHeader$.getValue(),
      });

      let latestRequest = 0;
      async function previewCsv() {
        const request = ++latestRequest;
        preparingPreview$.setValue(true);
        logic.clearError();
        try {
          const preview: CsvPreview = await ListModelService.previewCsv(workspace.id ?? 'default', { name: previewName, ...getSource() });
          if (request !== latestRequest) return;
          preview$.setValue(preview);
          selectedDelimiter$.setValue(delimiters.find(({ value }) => value === preview.delimiter) ?? delimiters[0]);
          parseError$.setValue(false);
        } catch (failure) {
          if (request !== latestRequest) return;
          const error = errorOf(failure);
          if (error?.code === TavrinErrorCodes.SPREADSHEET_PARSING_ERROR.code) parseError$.setValue(error.description ?? '');
          else {
            // the table would show the rows as they were read with the former options
            preview$.setValue(null);
            logic.showError(failure);
          }
        }
        preparingPreview$.setValue(false);
      }

      function formatValue(value: unknown, { elementcategoryName, elementData }: CsvPreview['header'][number]): string | null {
        if (value == null) return null;
        if (elementcategoryName === 'Date') return $filter<(date: unknown, hasTime: boolean) => string>('dateLocale')(value, false);
        if (elementcategoryName !== 'Number') return String(value);
        const decimalFormat = Number(AuthenticationService.getUserSettings().decimalFormat ?? decimalFormats.DECIMAL_POINT);
        return getFormattedNumberText({ number: Number(value), decimalFormat, listElement: { elementData } });
      }

      const toTable = ({ header, exampleData }: Pick<CsvPreview, 'header' | 'exampleData'>): PreviewTable => ({
        columns: header.map(({ name, isPrimary, elementcategory, elementcategoryName }) => ({
          name,
          isPrimary,
          isNumber: elementcategoryName === 'Number',
          iconClassNames: CollectionService.getIconClassNamesForElementcategory(TavrinStore.getEcMap()[elementcategory]),
        })),
        rows: exampleData.map((row) => header.map((column) => formatValue(row[column.name], column))),
      });

      expose($scope, {
        selectedDelimiter$,
        shouldUseFirstRowAsHeader$,
        preparingPreview$,
        parseError$,
        preview$,
        previewCsv,
        isBlocked$,
        table$: computed($scope, [preview$], (preview) => toTable(preview ?? { header: [], exampleData: [] })),
        toggleHeader() {
          shouldUseFirstRowAsHeader$.setValue(!shouldUseFirstRowAsHeader$.getValue());
          void previewCsv();
        },
        DelimiterDialog: () =>
          TavrinUiSelectDialog<Delimiter>({
            titleTranslateId: 'CSV_IMPORT.IMPORT_PREVIEW.DELIMITERS_HEADING',
            options: delimiters,
            key: 'value',
            initialOption: selectedDelimiter$.getValue(),
            getTitleForOption: ({ name, value, iconClass }) => $translate.instant(name) + (iconClass ? '' : ` (${value})`),
            getIconClassNamesForOption: ({ iconClass }) => iconClass,
          }),
        selectDelimiter(delimiter: Delimiter) {
          selectedDelimiter$.setValue(delimiter);
          void previewCsv();
        },
      });

      async function importCsv() {
        const name = preview$.getValue()?.name || previewName?.replace(/\.[^.]*$/, '') || $translate.instant('LIST');
        const { list } = await ListModelService.importCsv(workspace.shortId || 'default', {
          list: { name, uuid: createUuid() },
          ...getSource(),
        });
        // the list exists, so a failed navigation must not lead to a second import
        await TavrinUrlService.goToListState({ listShortId: list.shortId }).catch(console.warn);
        return list;
      }

      logic.importOnSubmit($dialog, () => (isBlocked$.getValue() ? null : importCsv()));
      void previewCsv();
    },
  );

lazyModule('tavrin.dialogs').factory(
  'CSVImportPreviewDialog',
  inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => (parameters: Parameters) => {
    validateParameters({ ...parameters }, { csvImport: { type: 'object' }, workspace: { type: 'object' } });
    return TavrinUiDialogService.createDialog({
      title: $translate.instant('CSV_IMPORT.PREVIEW_BUTTON'),
      isWizard: true,
      templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-csv-spreadsheet-import-preview',
      controller: makeController(parameters),
    });
  }),
);
