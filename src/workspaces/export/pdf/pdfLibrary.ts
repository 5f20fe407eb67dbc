/*
 * Creates the PDF of a list as a blob. It first loads the font, entries, fields and optional
 * comments side by side, then derives columns and rows from them and passes both to `writePdf`.
 * Columns and rows are linked by data keys, so a new column needs a property of the same name in
 * the rows.
 */
import { groupBy } from 'lodash-es';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { activityTypes } from '../../../shared/constants/activities';
import { textTypes } from '../../../shared/constants/texts';
import type { Activity, ListElement, ListEntry } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { htmlToLines } from '../../../shared/utils/texts/htmlToLines';
import type { ListPdfOptions } from '../../contracts';
import { getChecklistsText, getShownElements, loadAllPages, pageSize } from './listTable';
import { type PdfColumn, writePdf } from './writePdf';

declare module '../../../framework/injectables' {
  // Makes the name known to the typed injector, so that `load` and `factory` calls can check it.
  interface Injectables {
    /** In the lazy module "tavrin.list.export". */
    makeListPdf: (options: ListPdfOptions) => Promise<Blob>;
  }
}

const columnWidths = { id: 20, text: 50, other: 35 };

lazyModule('tavrin.list.export').factory(
  'makeListPdf',
  inject(
    [
      '$filter',
      '$http',
      '$injector',
      '$translate',
      'ElementsTextTemplates',
      'TavrinFileService',
      'TavrinStore',
      'TavrinUrlService',
      'TextfieldControlService',
    ],
    (
      $filter,
      $http,
      $injector,
      $translate,
      ElementsTextTemplates,
      TavrinFileService,
      TavrinStore,
      TavrinUrlService,
      TextfieldControlService,
    ) => {
      async function loadFont() {
        try {
          const { data } = await $http.get<Blob>(TavrinUrlService.getStaticStylePath('fonts/Roboto-Regular.ttf'), { responseType: 'blob' });
          // The `await` matters: without it, a failed conversion would escape the `catch` and make
          // the whole export fail.
          return await TavrinFileService.readFileAsBase64(data);
        } catch {
          // Use the built-in font instead.
          return null;
        }
      }

      const loadEntries = ({ listId, includeDeprecatedEntries: allowDeprecated, filter, orderBy }: ListPdfOptions) =>
        loadAllPages(async (page) => {
          // Bypasses the cache, so that the export does not print entries loaded earlier.
          const items = await TavrinStore.entries({ listId }).load({ ...page, loadFromCache: false, allowDeprecated, filter, orderBy });
          // The store returns a bare array, so a full page is the only hint that more may follow.
          // For exactly 500 entries a second, empty page is requested, while 499 need one request.
          return { items, hasMore: items.length === pageSize };
        });

      const loadComments = (id: number) =>
        loadAllPages(async (page) => {
          const response = await TavrinStore.list({ id }).loadActivities({ ...page, filter: activityTypes.FILTER.COMMENTS });
          // Deleted comments are removed after paging, so a page may be short although more
          // follow. The response itself must tell whether to continue.
          return { items: response.activities.filter(({ deprecated_at }) => !deprecated_at), hasMore: response.thereAreMoreResults };
        });

      function getCommentText({ userDisplayname, created_at, enrichments, message }: Activity) {
        const time = $filter<(timestamp: string) => string>('dateLocale')(created_at);
        // The chat service is fetched only for a comment with attachments. Their summary comes
        // before the message, on a line of its own.
        const attachments = enrichments?.length
          ? `${$injector.get('SharedChatService').getEnrichmentSummaryDisplayString(enrichments)}\n`
          : '';
        return `${userDisplayname ?? ''} (${time}) > ${attachments}${message ?? ''}`;
      }

      /** Returns the lines of a formatted text without its markup. */
      function getFormattedText(element: ListElement, listEntry: ListEntry) {
        const text = getEntryValue(listEntry, element, 'text') ?? '';
        const type = getEntryValue(listEntry, element, 'textType') ?? textTypes.PLAIN;
        if (type === textTypes.HTML) return htmlToLines(text);
        const plain = TextfieldControlService.convertRichText(text, type, textTypes.PLAIN);
        // Converted Markdown may contain runs of line breaks. Three or more shrink to two, which
        // leaves one blank line: 'a\n\n\n\nb' becomes 'a\n\nb'. Other types keep their spacing.
        return type === textTypes.MARKDOWN ? plain.replace(/\n{3,}/g, '\n\n').trim() : plain;
      }

      return async (options) => {
        const { listId, includeChecklists, includeComments, includeRichText } = options;
        // Any rejection here fails the export, except for the font, which falls back to null. The
        // Markdown loader has no named result but is awaited too, since the rows convert rich text
        // synchronously. Entries passed by the caller replace loading, so the filter and order in
        // the options are then not applied.
        const [font, entries, allElements, ecMap, comments] = await Promise.all([
          loadFont(),
          options.listEntries ?? loadEntries(options),
          TavrinStore.elements({ listId }).load(),
          TavrinStore.whenEcMapReady,
          includeComments ? loadComments(listId) : [],
          includeRichText ? TextfieldControlService.loadMarkdown() : null,
        ]);
        // The category is determined once per field, since both the column widths and the cell
        // texts depend on it.
        const elements = getShownElements(allElements, options).map((element) => ({
          element,
          category: getElementCategoryName(element, ecMap),
        }));
        const commentsByEntry = groupBy(comments, 'listEntryId');

        const columns: PdfColumn[] = [
          { header: 'Id', dataKey: 'id', width: columnWidths.id, repeats: true },
          ...elements.map(({ element, category }) => ({
            header: element.name,
            dataKey: element.uuid,
            width: category === 'Textfield' ? columnWidths.text : columnWidths.other,
            repeats: element.isPrimary,
          })),
        ];
        // Empty columns of fields can be filled in by hand.
        if (includeChecklists && entries.some(({ checklists }) => checklists?.length))
          columns.push({ header: $translate.instant('CHECKLISTS'), dataKey: 'checklists', width: columnWidths.other });
        // Comments are loaded for the whole list, but the column appears only if an exported entry
        // has one. Entries without comments have no group, so the lookup gives undefined.
        if (entries.some(({ id }) => commentsByEntry[id]))
          columns.push({ header: $translate.instant('ACTIVITIES.COMMENTS'), dataKey: 'comments', width: columnWidths.other });

        // Rows carry the texts for checklists and comments even if no such column was added. Text
        // fields skip their template when rich text is wanted, and a category without a template
        // gives an empty cell.
        const rows = entries.map((listEntry) => ({
          id: listEntry.id,
          checklists: getChecklistsText(listEntry.checklists),
          comments: (commentsByEntry[listEntry.id] ?? []).map(getCommentText).join('\n'),
          ...Object.fromEntries(
            elements.map(({ element, category }) => [
              element.uuid,
              category === 'Textfield' && includeRichText
                ? getFormattedText(element, listEntry)
                : (ElementsTextTemplates[category]?.({ element, listEntry }) ?? ''),
            ]),
          ),
        }));
        // A null font is passed on as it is, so `writePdf` has to cope without one.
        return writePdf(columns, rows, font);
      };
    },
  ),
);
