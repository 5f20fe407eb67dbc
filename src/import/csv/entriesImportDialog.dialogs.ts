import { chunk, groupBy, memoize, pickBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource, onScopeEnd } from '../../binding/screen';
import type { CsvDelimiter, CsvParseResult } from '../../files/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ElementCategory, ListElement } from '../../shared/records';
import { numberRows } from '../../shared/utils/csvRows';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { findFileFormats } from '../../shared/utils/fileFormats';
import { shorten } from '../../shared/utils/text';
import { buildEntries, type Column, type CsvImportParseError, getColumns, type Matching, matchByName } from './matching';
import type { PreviewTable } from './previewTable.dialogs';
import {
  type ColumnFormats,
  ELEMENT_VALUE_STRINGIFIER_BY_ELEMENTCATEGORY_NAME,
  findColumnFormats,
  VALUE_PARSER_BY_ELEMENTCATEGORY_NAME,
} from './values';

const IMPORT = 'import-entries';
const PREVIEW_ROWS = 100;
const ROWS_PER_TASK = 500;
const NAMED_ROWS = 3;

const isSupportedElementcategory = ({ isStatic, name }: ElementCategory) => !isStatic && name in VALUE_PARSER_BY_ELEMENTCATEGORY_NAME;

function getErrorId(parsed: CsvParseResult | null) {
  if (!parsed) return null;
  if (parsed.errors.length) return 'ORGANIZATION_USER_IMPORT_COULD_NOT_PARSE_FILE';
  return parsed.data.length ? null : 'ORGANIZATION_USER_IMPORT_FILE_IS_EMPTY';
}

/** Returns the text that is shown instead of the preview. */
function getPlaceholder(file: File | null, rows: readonly unknown[], hasFailedCells: boolean) {
  if (!file) return { title: 'CSV_IMPORT.NO_FILE.TITLE', hint: 'CSV_IMPORT.NO_FILE.HINT' };
  if (!rows.length) return { title: 'CSV_IMPORT.NO_ROWS.TITLE', hint: 'CSV_IMPORT.NO_ROWS.HINT' };
  if (hasFailedCells) return { title: 'CSV_IMPORT.FAILED_CELLS.TITLE', hint: 'CSV_IMPORT.FAILED_CELLS.HINT' };
  return { title: 'CSV_IMPORT.NO_MATCH.TITLE', hint: 'CSV_IMPORT.NO_MATCH.HINT' };
}

const makeController = (listId: number) =>
  inject(
    [
      '$dialog',
      '$scope',
      '$translate',
      'AuthenticationService',
      'CollectionService',
      'SharedAppLogic',
      'TavrinCSVService',
      'TavrinFileService',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUiSelectDialog',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $dialog,
      $scope,
      $translate,
      AuthenticationService,
      { getIconClassNamesForListElement },
      SharedAppLogic,
      TavrinCSVService,
      TavrinFileService,
      { makeDialog },
      TavrinStore,
      TavrinUiSelectDialog,
      liveCache,
    ) => {
      const settings = AuthenticationService.getUserSettings();
      const categories = TavrinStore.getEcMap();
      const categoryNameOf = (element: ListElement) => getElementCategoryName(element, categories);
      const delimiters = TavrinCSVService.getParseDelimiters();

      const selectedFile$ = ObservableValue<File | null>(null);
      const selectedDelimiter$ = ObservableValue<CsvDelimiter>(delimiters[0]);
      const useFirstRowAsHeader$ = ObservableValue<boolean>(true);
      const parsingCSV$ = ObservableValue<boolean>(false);
      const parsed$ = ObservableValue<(CsvParseResult & { rowNumbers: number[] }) | null>(null);
      const matching$ = ObservableValue<Matching>({});

      let latestParse = 0;
      async function parse(file: File | null, { delimiter }: CsvDelimiter) {
        const own = ++latestParse;
        parsingCSV$.setValue(true);
        const parsed =
          file &&
          (await TavrinCSVService.parse(file, { delimiter, skipEmptyLines: false }).catch((error) => ({
            data: [],
            delimiter: '',
            errors: [error],
          })));
        if (own !== latestParse) return;
        parsed$.setValue(parsed && { ...parsed, ...numberRows(parsed.data) });
        parsingCSV$.setValue(false);
      }
      onScopeEnd(
        $scope,
        ObservableValue.stream([selectedFile$, selectedDelimiter$], (file, delimiter) => void parse(file, delimiter)),
      );

      const model = TavrinStore.elements({ listId });
      const { value$: allElements$, hasFailed$, reload } = loadResource<ListElement[]>($scope, model, () => model.load());
      const elements$ = computed($scope, [allElements$], (all) =>
        (all ?? []).filter((element) => isSupportedElementcategory(categories[element.elementcategory])),
      );
      const areElementsLoaded$ = computed($scope, [allElements$, hasFailed$], (all, hasFailed) => Boolean(all) || hasFailed);

      const rows$ = computed($scope, [parsed$], (parsed) => (parsed && !getErrorId(parsed) ? parsed.data : []));
      const columns$ = computed($scope, [rows$, useFirstRowAsHeader$], (rows, hasHeader) =>
        getColumns(rows, hasHeader, (number) => $translate.instant('ORGANIZATION_USER_IMPORT_COLUMN', { number })),
      );
      // Only react to the first value. Later changes of the fields would undo the selection of no column.
      const hasElements$ = computed($scope, [allElements$], Boolean);
      onScopeEnd(
        $scope,
        ObservableValue.stream([columns$, hasElements$], (columns) =>
          matching$.setValue(matchByName(matching$.getValue(), columns, elements$.getValue())),
        ),
      );

      const elementsMatchingReady$ = computed(
        $scope,
        [areElementsLoaded$, parsingCSV$, rows$],
        (areLoaded, isParsing, rows) => areLoaded && !isParsing && rows.length > 0,
      );
      const matchedElements$ = computed($scope, [elements$, matching$], (elements, matching) =>
        elements.filter(({ uuid }) => matching[uuid] != null),
      );
      // Cache the results, because dates are slow to parse, and every change of the matching reads all rows again.
      const parserOf = memoize(
        (element: ListElement, formats: ColumnFormats) =>
          memoize((value: string) => VALUE_PARSER_BY_ELEMENTCATEGORY_NAME[categoryNameOf(element)]!({ element, value, formats })),
        ({ uuid, elementcategory }, formats) => `${uuid} ${elementcategory} ${Object.values(formats)}`,
      );
      const result$ = ObservableValue(buildEntries([], []));
      const readingCells$ = ObservableValue<boolean>(false);
      let latestReading = 0;
      /** Reads the cells in chunks, so that the page stays responsive with a large file. */
      async function readCells(rows: readonly string[][], elements: readonly ListElement[]) {
        const own = ++latestReading;
        const cellsOf = ({ uuid }: ListElement) => rows.flatMap((row) => row[matching$.getValue()[uuid]!] || []);
        const [numbers, dates] = ['Number', 'Date'].map((name) =>
          elements.filter((element) => categoryNameOf(element) === name).map(cellsOf),
        );
        const formats = findFileFormats({ delimiter: parsed$.getValue()?.delimiter ?? '', numbers, dates: dates.flat() }, settings);
        const readers = elements.map((element) => {
          const index = matching$.getValue()[element.uuid]!;
          return {
            elementUUID: element.uuid,
            index,
            parse: parserOf(element, findColumnFormats(categoryNameOf(element), cellsOf(element), { ...settings, ...formats })),
          };
        });
        const results = [];
        for (const slice of chunk(rows, ROWS_PER_TASK)) {
          if (results.length > 0) {
            readingCells$.setValue(true);
            await new Promise((resume) => setTimeout(resume));
            if (own !== latestReading) return;
          }
          results.push(buildEntries(slice, readers));
        }
        result$.setValue({
          entries: results.flatMap(({ entries }) => entries),
          errors: results.flatMap(({ errors }, slice) => errors.map((error) => ({ ...error, row: error.row + slice * ROWS_PER_TASK }))),
        });
        readingCells$.setValue(false);
      }
      onScopeEnd(
        $scope,
        ObservableValue.stream(
          [rows$, useFirstRowAsHeader$, matchedElements$],
          (rows, hasHeader, elements) => void readCells(hasHeader ? rows.slice(1) : rows, elements),
        ),
        () => void latestReading++,
      );
      const hasFailedCells$ = computed($scope, [result$], ({ errors }) => errors.length > 0);
      const parsedEntries$ = computed($scope, [result$], ({ entries, errors }) => (errors.length ? [] : entries));
      const parsedEntriesReady$ = computed(
        $scope,
        [elementsMatchingReady$, matchedElements$, hasFailedCells$, readingCells$],
        (isReady, elements, hasFailedCells, isReading) => isReady && !isReading && elements.length > 0 && !hasFailedCells,
      );

      function formatParsedEntriesErrors(errors: CsvImportParseError[] | undefined) {
        if (!errors) return undefined;
        const rowNumbers = parsed$.getValue()?.rowNumbers.slice(useFirstRowAsHeader$.getValue() ? 1 : 0) ?? [];
        const numbers = errors.slice(0, NAMED_ROWS).map(({ row, value }) => `${rowNumbers[row]} (${shorten(value, 20)})`);
        return $translate.instant('CSV_PARSE_ROW_FOR_ELEMENT_ERROR_MESSAGE', {
          rows: errors.length,
          numbers: numbers.join(', ') + (errors.length > NAMED_ROWS ? ' …' : ''),
        });
      }
      const columnOf = ({ uuid }: ListElement) => columns$.getValue()[matching$.getValue()[uuid] ?? -1] ?? null;

      expose($scope, {
        selectedFile$,
        selectedDelimiter$,
        useFirstRowAsHeader$,
        parsingCSV$,
        isBusy$: computed($scope, [parsingCSV$, readingCells$], (isParsing, isReading) => isParsing || isReading),
        hasFailed$,
        reload,
        elementsMatchingReady$,
        parsedEntries$,
        placeholder$: computed($scope, [selectedFile$, rows$, hasFailedCells$], getPlaceholder),
        parsedEntriesReady$,
        previewRows: PREVIEW_ROWS,
        fileInfo$: computed($scope, [selectedFile$], (file) => file && TavrinFileService.getFileBlobInfoString(file)),
        parsedCSVErrorMessage$: computed($scope, [parsed$], (parsed) => {
          const id = getErrorId(parsed);
          return id && $translate.instant(id);
        }),
        matches$: computed($scope, [elements$, columns$, matching$, result$], (elements, _columns, _matching, { errors }) => {
          const errorsByElement = groupBy(errors, 'elementUUID');
          return elements.map((element) => ({
            element,
            iconClassNames: getIconClassNamesForListElement(element),
            column: columnOf(element),
            error: formatParsedEntriesErrors(errorsByElement[element.uuid]),
          }));
        }),
        entriesCountText$: computed($scope, [parsedEntries$], ({ length: count }) =>
          $translate.instant('ENTRIES_COUNT', { ...SharedAppLogic.getEntryInterpolateParamsForList(), count }),
        ),
        preview$: computed(
          $scope,
          [matchedElements$, parsedEntries$],
          (elements, entries): PreviewTable => ({
            columns: elements.map((element) => ({
              name: element.name,
              iconClassNames: getIconClassNamesForListElement(element),
              isNumber: categoryNameOf(element) === 'Number',
            })),
            rows: entries
              .slice(0, PREVIEW_ROWS)
              .map((entry) =>
                elements.map((element) =>
                  ELEMENT_VALUE_STRINGIFIER_BY_ELEMENTCATEGORY_NAME[categoryNameOf(element)]!({ element, entry, settings }),
                ),
              ),
          }),
        ),

        setSelectedFile([file]: File[]) {
          if (!parsingCSV$.getValue()) selectedFile$.setValue(file ?? null);
        },
        toggleUseFirstRowAsHeader: () => useFirstRowAsHeader$.setValue(!useFirstRowAsHeader$.getValue()),
        DelimiterSelectDialog: () =>
          TavrinCSVService.getDelimiterSelectionDialog({ delimiters, selectedDelimiter: selectedDelimiter$.getValue() }),
        ElementMatchingDialog: (element: ListElement) =>
          TavrinUiSelectDialog<Column>({
            title: element.name,
            options: columns$.getValue(),
            key: 'index',
            displayKey: 'name',
            nullable: true,
            nullOptionTitle: $translate.instant('CSV_IMPORT.NO_COLUMN'),
            initialOption: columnOf(element),
            isOptionDisabled: (column) =>
              Boolean(column) && elements$.getValue().some((other) => other.uuid !== element.uuid && columnOf(other) === column),
          }),
        updateElementMatching({ element, column }: { element: ListElement; column: Column | null }) {
          const others = pickBy(matching$.getValue(), (index) => index !== column?.index);
          matching$.setValue({ ...others, [element.uuid]: column?.index ?? null });
        },
        CreateElementDialog() {
          const list = liveCache.listsById$.getValue()[listId];
          if (!list) return null;
          return makeDialog(
            'tavrin.dialogs',
            'CreateListElementDialog',
          )({
            list,
            elements: allElements$.getValue() ?? [],
            selectableElementcategories: Object.values(categories).filter(isSupportedElementcategory),
          });
        },
        importEntries: () => $dialog.submit(IMPORT),
      });

      $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
        if (reasonToClose !== IMPORT) return reject();
        const entries = parsedEntries$.getValue();
        if (!parsedEntriesReady$.getValue() || !entries.length) return undefined;
        // the store reports a failure, and the dialog does not change
        return TavrinStore.dispatch(TavrinStore.entries({ listId }).create(entries)).then(resolve, console.warn);
      });
    },
  );

lazyModule('tavrin.dialogs').factory(
  'CSVEntriesImportDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ listId }: { listId: number }) =>
        TavrinUiDialogService.createDialog({
          listId,
          title: $translate.instant('CSV_IMPORT.HEADING'),
          isWizard: true,
          dialogClassNames: ['tavrin-ui-dialog--extra-large'],
          templateUrl: '/lazy-modules/tavrin.dialogs/csv-entries-import-dialog',
          controller: makeController(listId),
        }),
  ),
);
