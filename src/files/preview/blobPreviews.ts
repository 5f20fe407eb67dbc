/*
 * Defines the components that preview a blob by file type. tavrinShowBlob works out the mode and
 * notices broken files; the format components hand their own reader to readContent, which supplies
 * observables for the content, the loading state and the error. Text-like formats end as text or
 * HTML, while CSV and Excel end as rows of cells that tavrinFilePreviewTable can draw. Excel
 * chains two reads, first the workbook and then the selected sheet.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type ArchivedFile, cutTable, groupByFolder, toCodeBlock } from './previewContent';

type Blob$ = ReadOnlyObservableValue<Blob | null | undefined>;
type Name$ = ReadOnlyObservableValue<string | undefined>;

/** Reads the content whenever the source changes. Results for previous sources are dropped. */
function readContent<Source, Content>(
  scope: angular.IScope,
  source$: ReadOnlyObservableValue<Source | null | undefined>,
  read: (source: Source) => PromiseLike<Content>,
) {
  const content$ = ObservableValue<Content | null>(null);
  const isLoading$ = ObservableValue<boolean>(true);
  const error$ = ObservableValue<unknown>(null);
  // Identifies the newest load. If source A is request 1 and B is request 2, a late result of A
  // compares 1 with 2 and is dropped.
  let latestRequest = 0;

  async function load(source: Source | null | undefined) {
    const request = ++latestRequest;
    // Cleared before the read starts, so the previous file's content or error never stands beside
    // the new source.
    content$.setValue(null);
    error$.setValue(null);
    isLoading$.setValue(true);
    // Without a source the state stays "loading" with no content, which suits a blob that has yet
    // to arrive. The counter was raised already, so a read still running for the former source is
    // outdated.
    if (!source) return;
    try {
      const content = await read(source);
      if (request === latestRequest) content$.setValue(content);
    } catch (error) {
      console.warn('The file could not be read for its preview.', error);
      // Null means "no error" here, so a rejection without a value is stored as true to remain
      // visible.
      if (request === latestRequest) error$.setValue(error ?? true);
    }
    if (request === latestRequest) isLoading$.setValue(false);
    // Code after an await runs outside AngularJS's digest, so one is requested to bring the new
    // values to the template.
    scope.$applyAsync();
  }

  // Raising the counter at the end of the scope makes a running read outdated, so it can no longer
  // write its result.
  onScopeEnd(scope, source$.stream(load), () => latestRequest++);
  return { content$, isLoading$, error$ };
}

/**
 * The optional toMarkdown step lets source code share this path: it wraps the raw text before the
 * Markdown is converted. loadMarkdown is awaited with the finished text, so the conversion must
 * stay after it.
 */
async function renderMarkdown($injector: Injector, blob: Blob, toMarkdown = (text: string) => text) {
  const texts = $injector.get('TextfieldControlService');
  const markdown = toMarkdown(await $injector.get('TavrinFileService').readFileAsText(blob));
  await texts.loadMarkdown(markdown);
  return texts.convertRichText(markdown, 'markdown', 'html');
}

lazyModule('tavrin.filePreviewDialog')
  .component('tavrinShowBlob', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-show-blob',
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings', 'TavrinFileService'],
      ($attrs, $element, $scope, tavgularComponentBindings, files) => {
        const { blob$, blobName$ } = tavgularComponentBindings<{ blob$: Blob$; blobName$: Name$ }>($scope, $attrs, {
          blob$: '<',
          blobName$: '$',
        });
        // Holds the broken blob itself instead of a flag. A new blob differs from it, so the
        // broken state ends without a reset.
        const brokenBlob$ = ObservableValue<unknown>(null);
        // Images and videos that cannot be decoded trigger an event that does not bubble.
        const onError = ({ target }: Event) => {
          // The selector limits this to elements that carry both attributes, so errors from other
          // elements inside the component are ignored.
          if ((target as Element).matches('[blob-src][src]')) $scope.$applyAsync(() => brokenBlob$.setValue(blob$.getValue()));
        };
        // The last argument selects the capture phase, which passes through ancestors even for
        // events that don't bubble.
        $element[0].addEventListener('error', onError, true);
        // Frames do not report invalid PDF files, so check the signature. Readers accept it within the first kilobyte.
        async function checkPdf(blob: Blob | null | undefined) {
          // The type is compared first, so other files are not read at all. An empty PDF blob
          // gives an empty text without the signature and therefore counts as broken.
          if (blob?.type !== 'application/pdf' || (await blob.slice(0, 1024).text()).includes('%PDF-')) return;
          // The blob may have been replaced while its first bytes were read, and a late verdict
          // must not mark the wrong one.
          if (blob === blob$.getValue()) brokenBlob$.setValue(blob);
        }
        onScopeEnd($scope, blob$.stream(checkPdf));

        expose($scope, {
          blob$,
          blobName$,
          mode$: computed($scope, [blob$, blobName$, brokenBlob$], (blob, fileName, broken) => {
            if (!blob) return null;
            // Compares by identity, so two blobs with equal bytes are still different files here.
            // A broken file gets its own mode before the type is considered.
            return blob === broken ? 'broken' : files.getPreviewMode({ mimetype: blob.type, fileName });
          }),
        });
      },
    ),
  })

  .component('tavrinFilePreviewStatus', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-file-preview-status',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      type Flag$ = ReadOnlyObservableValue<boolean>;
      const { isLoading$, error$ } = tavgularComponentBindings<{ isLoading$: Flag$; error$: Flag$ }>($scope, $attrs, {
        isLoading$: '!$',
        error$: '!$',
      });
      expose($scope, { isLoading$, error$ });
    }),
  })

  // Tables have thousands of cells, so they are drawn as plain elements without bindings.
  .component('tavrinFilePreviewTable', {
    controller: inject(
      ['$attrs', '$element', '$scope', '$translate', 'tavgularComponentBindings'],
      ($attrs, $element, $scope, $translate, tavgularComponentBindings) => {
        const { rows$ } = tavgularComponentBindings<{ rows$: ReadOnlyObservableValue<string[][] | null> }>($scope, $attrs, { rows$: '<' });
        // Redraws the whole table for each new value. Null, as during loading, is treated as an
        // empty table, which removes the rows of the previous file.
        function draw(table: string[][] | null) {
          const { cells, ...size } = cutTable(table ?? []);
          // If cutTable shows 2 of 3 rows, 2 < 3 sets the flag and the hint appears above the
          // table. The same numbers fill the placeholders of the translated text.
          const isCut = size.shownRows < size.rows || size.shownColumns < size.columns;
          const hint = Object.assign(document.createElement('p'), {
            className: 'tavrin-file-preview-table__hint',
            textContent: $translate.instant('FILES.PREVIEW.TABLE_IS_CUT', size),
          });
          const drawn = Object.assign(document.createElement('table'), { className: 'tavrin-file-preview-table' });
          for (const [index, texts] of cells.entries()) {
            const row = drawn.insertRow();
            // Counts to the shared width instead of the row's own length, so short rows are
            // padded: with three shown columns, a row of one text gets two empty cells. Row 0
            // supplies the header cells, and textContent keeps markup in a file as plain text.
            for (let column = 0; column < size.shownColumns; column++) {
              row.append(Object.assign(document.createElement(index === 0 ? 'th' : 'td'), { textContent: texts[column] ?? '' }));
            }
          }
          $element[0].replaceChildren(...(isCut ? [hint] : []), drawn);
        }
        onScopeEnd($scope, rows$.stream(draw));
      },
    ),
  })

  .component('tavrinTextFilePreview', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-text-file-preview',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinFileService'],
      ($attrs, $scope, tavgularComponentBindings, files) => {
        const { blob$ } = tavgularComponentBindings<{ blob$: Blob$ }>($scope, $attrs, { blob$: '<' });
        // The reader is passed without its service object and later called as a plain function, so
        // it must not depend on "this".
        const { content$, isLoading$, error$ } = readContent($scope, blob$, files.readFileAsText);
        expose($scope, { text$: content$, isLoading$, error$ });
      },
    ),
  })

  .component('tavrinMarkdownFilePreview', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-html-file-preview',
    controller: inject(
      ['$attrs', '$injector', '$scope', 'tavgularComponentBindings'],
      ($attrs, $injector, $scope, tavgularComponentBindings) => {
        const { blob$ } = tavgularComponentBindings<{ blob$: Blob$ }>($scope, $attrs, { blob$: '<' });
        const { content$, isLoading$, error$ } = readContent($scope, blob$, (blob) => renderMarkdown($injector, blob));
        expose($scope, { html$: content$, isLoading$, error$ });
      },
    ),
  })

  .component('tavrinCodeFilePreview', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-html-file-preview',
    controller: inject(
      ['$attrs', '$injector', '$scope', 'tavgularComponentBindings', 'TavrinFileService'],
      ($attrs, $injector, $scope, tavgularComponentBindings, files) => {
        const { blob$, blobName$ } = tavgularComponentBindings<{ blob$: Blob$; blobName$: Name$ }>($scope, $attrs, {
          blob$: '<',
          blobName$: '$',
        });
        // The extension is looked up during the conversion, from the name at that moment. Only a
        // new blob starts a conversion; a changed name alone does not.
        const asCode = (text: string) => toCodeBlock(text, files.getFileExtension({ fileName: blobName$.getValue() }));
        const { content$, isLoading$, error$ } = readContent($scope, blob$, (blob) => renderMarkdown($injector, blob, asCode));
        expose($scope, { html$: content$, isLoading$, error$ });
      },
    ),
  })

  .component('tavrinWordFilePreview', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-html-file-preview',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinFileService', 'TavrinWordService'],
      ($attrs, $scope, tavgularComponentBindings, files, TavrinWordService) => {
        const { blob$ } = tavgularComponentBindings<{ blob$: Blob$ }>($scope, $attrs, { blob$: '$' });
        const { content$, isLoading$, error$ } = readContent($scope, blob$, async (blob) => {
          // Reading the file and loading the converter run side by side, and both must finish
          // before the conversion. Only the first result is kept.
          const [arrayBuffer] = await Promise.all([files.readFileAsArrayBuffer(blob), TavrinWordService.preloadDependencies()]);
          return (await TavrinWordService.convertToHtml({ arrayBuffer })).value;
        });
        expose($scope, { html$: content$, isLoading$, error$ });
      },
    ),
  })

  .component('tavrinCsvFilePreview', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-csv-file-preview',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinCSVService'],
      ($attrs, $scope, tavgularComponentBindings, csv) => {
        const { blob$ } = tavgularComponentBindings<{ blob$: Blob$ }>($scope, $attrs, { blob$: '<' });
        const { content$, isLoading$, error$ } = readContent($scope, blob$, async (blob) => {
          const { data, errors } = await csv.parse(blob);
          // A single parse error rejects the whole file, even if some rows were read, so the
          // preview shows an error instead of partial data. The complete list stays available as
          // the cause.
          if (errors.length > 0) throw new Error(errors[0].message, { cause: errors });
          return data;
        });
        expose($scope, { rows$: content$, isLoading$, error$ });
      },
    ),
  })

  .component('tavrinExcelFilePreview', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-excel-file-preview',
    controller: inject(
      ['$attrs', '$scope', '$translate', 'tavgularComponentBindings', 'TavrinExcelService', 'TavrinFileService', 'tavrinLazyLoad'],
      ($attrs, $scope, $translate, tavgularComponentBindings, TavrinExcelService, files, { makeDialog }) => {
        const { blob$ } = tavgularComponentBindings<{ blob$: Blob$ }>($scope, $attrs, { blob$: '<' });
        // First stage: lists the sheets without turning them into rows. The index serves as id,
        // and the name is what the selection dialog displays.
        const workbook = readContent($scope, blob$, async (blob) => {
          const { SheetNames, Sheets } = await TavrinExcelService.parseAsWorkbook({ buffer: await files.readFileAsArrayBuffer(blob) });
          // Without this error, an empty workbook would leave no selected sheet, and the second
          // stage would wait without ever reporting a problem.
          if (SheetNames.length === 0) throw new Error('The workbook has no sheet.');
          return SheetNames.map((name, id) => ({ id, name, sheet: Sheets[name] }));
        });
        const sheets$ = workbook.content$;
        const selectedSheet$ = ObservableValue(sheets$.getValue()?.[0]);
        // A new blob first sets the sheets to null, which clears the selection and with it the old
        // rows. Once the workbook is read, its first sheet is selected.
        sheets$.onChange((sheets) => selectedSheet$.setValue(sheets?.[0]));
        // Second stage: follows the selection, so choosing another sheet converts just that one
        // and leaves the workbook as read.
        const table = readContent($scope, selectedSheet$, TavrinExcelService.getSheetAsTwoDimensionalArray);

        expose($scope, {
          selectedSheet$,
          rows$: table.content$,
          error$: computed($scope, [workbook.error$, table.error$], (ofWorkbook, ofSheet) => ofWorkbook ?? ofSheet),
          // The options are read when the dialog is made, so they match the current workbook;
          // before it has loaded, the list is empty.
          getSheetDialog: () =>
            makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({
              title: $translate.instant('FILES.PREVIEW.SHEET'),
              options: sheets$.getValue() ?? [],
              key: 'name',
              displayKey: 'name',
              initialOption: selectedSheet$.getValue(),
            }),
        });
      },
    ),
  })

  .component('tavrinZipFilePreview', {
    templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-zip-file-preview',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinFileService', 'TavrinUiBlobPreviewDialog', 'TavrinZipService'],
      ($attrs, $scope, tavgularComponentBindings, files, TavrinUiBlobPreviewDialog, TavrinZipService) => {
        const { blob$ } = tavgularComponentBindings<{ blob$: Blob$ }>($scope, $attrs, { blob$: '<' });
        // Folders and empty files both have a compressed size of two bytes, so compare the original size.
        const { content$, isLoading$, error$ } = readContent($scope, blob$, async (file) =>
          groupByFolder(await TavrinZipService.unzip({ file, parseAsBlob: true, filter: ({ originalSize }) => originalSize > 0 })),
        );
        expose($scope, {
          folders$: content$,
          isLoading$,
          error$,
          getIconForFile: files.getIconForFile,
          // Entries were unpacked as blobs, so one can go straight into its own preview dialog
          // without reading the archive again.
          openFile: ({ content, filename }: ArchivedFile) =>
            ignoreCancel(TavrinUiBlobPreviewDialog({ blob: content, blobName: filename }).open()),
          downloadFile: ({ content, filename }: ArchivedFile) => files.downloadBlob({ blob: content, filename }),
        });
      },
    ),
  });
