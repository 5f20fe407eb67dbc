import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { moment } from '../shared/dateTime';
import type { CsvDelimiter, TavrinCSVService } from './contracts';

const automatic: CsvDelimiter = {
  id: 'automatic',
  delimiter: null,
  translateId: 'CSV_IMPORT.IMPORT_PREVIEW.AUTOMATIC_DELIMITER',
};
const comma: CsvDelimiter = {
  id: 'comma',
  delimiter: ',',
  translateId: 'CSV_DELIMITERS.COMMA',
  descriptionTranslateId: 'CSV_DELIMITERS_DESCRIPTION.COMMA',
};
const semicolon: CsvDelimiter = {
  id: 'semicolon',
  delimiter: ';',
  translateId: 'CSV_DELIMITERS.SEMICOLON',
  descriptionTranslateId: 'CSV_DELIMITERS_DESCRIPTION.SEMICOLON',
};
const delimiters: CsvDelimiter[] = [
  comma,
  semicolon,
  { id: 'colon', delimiter: ':', translateId: 'CSV_DELIMITERS.COLON' },
  { id: 'space', delimiter: ' ', translateId: 'CSV_DELIMITERS.SPACE' },
  { id: 'tabulator', delimiter: '\t', translateId: 'CSV_DELIMITERS.TABULATOR' },
];

lazyModule('tavrin.dialogs').factory(
  'TavrinCSVService',
  inject(
    ['$translate', 'globals', 'tavrinIsInLegacyBrowser', 'tavrinLazyLoad'],
    ($translate, globals, tavrinIsInLegacyBrowser, tavrinLazyLoad): TavrinCSVService => {
      const lazyLoad = () => tavrinLazyLoad.load('tavrin.csv', ['csvParser']).then(({ csvParser }) => csvParser);
      const defaults = { worker: !globals.isMobileApp && !tavrinIsInLegacyBrowser, skipEmptyLines: true, header: false };

      return {
        lazyLoad,
        parse: (input, options) => lazyLoad().then((parser) => parser.parse(input, { ...defaults, ...options })),
        stringify: (table, options) => lazyLoad().then(({ unparse }) => unparse(table, options)),

        getParseDelimiters: () => [automatic, ...delimiters],
        getExportDelimiters: () => [...delimiters],
        getDelimiterSelectionDialog: ({ delimiters: options, selectedDelimiter }) =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'TavrinUiSelectDialog',
          )({
            options,
            key: 'id',
            displayKey: 'translateId',
            translateOptions: true,
            titleTranslateId: 'DELIMITER',
            initialOption: selectedDelimiter,
            getSubTitleForOption: ({ descriptionTranslateId }: CsvDelimiter) =>
              descriptionTranslateId && $translate.instant(descriptionTranslateId),
          }),
        // in regions with a decimal comma, spreadsheets expect a semicolon
        getDefaultExportDelimiter: () => (moment.tz.guess()?.startsWith('Europe/') ? semicolon : comma),
        makeCSVBlob: (text) => new Blob(['\uFEFF', text], { type: 'text/csv;charset=UTF-8' }),
      };
    },
  ),
);
