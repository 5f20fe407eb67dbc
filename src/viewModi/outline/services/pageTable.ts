/*
 * Supplies the list of pages with its columns, and remembers how the user wants to view and sort
 * it. One service persists the view mode and an order for each list. The other builds the column
 * definitions once; their functions take a row and read the current fields and entries when
 * called, so they follow later changes.
 */
import { computed } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { TextId } from '../../../shared/textIds';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import type { OutlineTableService, PageColumn, PageOrderBy, PageRow, PageViewOption } from '../contracts';

const pageViewOptions = { pages: { id: 'pages' }, rows: { id: 'rows' } } as const;
const outlineOrder: PageOrderBy = { key: 'path', direction: 'asc' };

lazyModule('tavrin.viewModi.outline')
  .factory(
    'OutlineTableService',
    inject(['$rootScope'], ($rootScope): OutlineTableService => {
      // One persisted object holds the orders of all lists, with the list id as the key.
      const orders$ = $rootScope.PersistedObservableValue<Record<number, PageOrderBy>>({ key: 'tavrin-quillory-page-order', value: {} });
      return {
        preferredPageViewMode$: $rootScope.PersistedObservableValue<PageViewOption>({
          key: 'tavrin-quillory-page-view-mode',
          value: pageViewOptions.rows,
        }),
        getPageViewOptions: () => pageViewOptions,
        // A list without a saved order is sorted by path, which is the order of the outline.
        buildOrderByObservable: ({ scope, listId }) => computed(scope, [orders$], (orders) => orders[listId] ?? outlineOrder),
        // Copies the object, so that the orders of the other lists are kept.
        setOrderByForList: ({ listId, orderBy }) => orders$.setValue({ ...orders$.getValue(), [listId]: orderBy }),
      };
    }),
  )
  .factory(
    'QuilloryService',
    inject(['$filter', 'QuilloryEntriesService'], ($filter, entries) => {
      const humanize = $filter<(timestamp: string) => string>('dateLocaleHumanized');
      const count = (key: string, titleTranslateId: TextId, getValue: (row: PageRow) => number): PageColumn => ({
        key,
        titleTranslateId,
        defaultOrderByDirection: 'desc',
        getValue,
        // A count of 0 leaves the cell empty, while 3 gives "3". Sorting still uses the number
        // from `getValue`.
        getText: (row) => String(getValue(row) || ''),
      });
      const timestamp = (key: string, titleTranslateId: TextId, getValue: (row: PageRow) => string): PageColumn => ({
        key,
        titleTranslateId,
        defaultOrderByDirection: 'desc',
        getValue,
        // An empty timestamp stays empty and does not reach the filter.
        getText: (row) => getValue(row) && humanize(getValue(row)),
      });
      /** Makes a text column. The title has a cell of its own, and the path has none. */
      const text = (key: string, titleTranslateId: TextId, getValue: (row: PageRow) => string): PageColumn => ({
        key,
        titleTranslateId,
        defaultOrderByDirection: 'asc',
        getValue,
        getText: () => '',
      });

      // The `updated` column takes the latest timestamp of the page and its children. It compares
      // them as strings, so they must share a format that sorts by time.
      const forReaders = [
        text(
          'path',
          'OUTLINE.COLUMNS.ORDER',
          ({ listEntry }) => getEntryValue(listEntry, entries.subentriesElement$.getValue(), 'path') ?? '',
        ),
        text('title', 'OUTLINE.COLUMNS.TITLE', ({ listEntry }) => entries.getText(listEntry)),
        count('references', 'OUTLINE.COLUMNS.REFERENCES', ({ listEntry }) => entries.findAll(entries.getReferrerUuids(listEntry)).length),
        timestamp('updated', 'OUTLINE.COLUMNS.UPDATED', ({ listEntry, children }) =>
          children.reduce((latest, { updated_at }) => (updated_at > latest ? updated_at : latest), listEntry.updated_at ?? ''),
        ),
      ];
      // A page that is missing from the map of open tasks counts as 0, and one that was never
      // verified has an empty timestamp.
      const forMembers = [
        count(
          'tasks',
          'OUTLINE.COLUMNS.OPEN_TASKS',
          ({ listEntry }) => entries.openTasksCountPerConnectedEntryIncludingDescendents$.getValue().get(listEntry.uuid) ?? 0,
        ),
        timestamp(
          'verified',
          'OUTLINE.COLUMNS.VERIFIED',
          ({ listEntry }) => getEntryValue(listEntry, entries.contentVerifiedAtElement$.getValue(), 'date') ?? '',
        ),
      ];
      return {
        // Readers get the same array on each call, so callers must not change it.
        getSortingColumnsForPages: ({ restrictColumnsForReadOnlyMode }: { restrictColumnsForReadOnlyMode: boolean }) =>
          restrictColumnsForReadOnlyMode ? forReaders : [...forReaders, ...forMembers],
      };
    }),
  );
