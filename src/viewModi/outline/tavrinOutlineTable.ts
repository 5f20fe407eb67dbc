/*
 * Filters, sorts and shows the pages of a notebook, and lets the user select, reorder, open and
 * create them. The entries become rows, the scroller logic turns the size and scroll position of
 * the container into a range of row indexes, and markup is built just for the pages in that range.
 * In the grid several pages share one index, so indexes have to be converted with pagesPerRow$ on
 * the way to pages and back.
 */
import { orderBy as sortRows } from 'lodash-es';
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { holdKeysDuring } from '../../binding/keys/typeAhead';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { escapeMarkup } from '../../shared/utils/html';
import type { DragAndDropConfiguration, ModelDrop } from '../../ui/contracts';
import type { PageColumn, PageRow } from './contracts';

const CARD = { width: 170, height: 220, marginOfGrid: 30, previewLength: 220 };
const ROW = { height: 64, heightOnPhone: 56, previewLength: 100 };

/** The maximum time in ms for which the text that follows a new title is held back. */
const longestWaitForPage = 3000;
/** Resolves when the new page, which takes the focus, can be written in. */
const whenFocusMoves = () =>
  new Promise<unknown>((resolve) => {
    addEventListener('focusin', resolve, { once: true });
    // Ends the wait if nothing takes the focus. A promise settles once, so the later of the two
    // calls has no effect.
    setTimeout(resolve, longestWaitForPage);
  });

/** Shows the pages of a notebook as rows or cards, when no root is selected. */
lazyModule('tavrin.viewModi.outline').component('tavrinOutlineTable', {
  templateUrl: '/lazy-modules/tavrin.viewModi.outline/tavrin-outline-table',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$translate',
      'OutlineRenderService',
      'OutlineTableService',
      'QuilloryEntriesService',
      'tavgularComponentBindings',
    ],
    ($attrs, $element, $injector, $scope, $translate, render, OutlineTableService, entries, tavgularComponentBindings) => {
      const { canCreate$ } = tavgularComponentBindings<{ canCreate$: Observable<boolean> }>($scope, $attrs, { canCreate$: '<' });
      const notebook = $injector.get('QuilloryCurrentNotebookService');
      const OutlineService = $injector.get('OutlineService');
      const pages = $injector.get('QuilloryPageService');
      const selection = $injector.get('CollectionServiceSelectedEntries');
      const { queryString$, termsToHighlight$ } = $injector.get('QuillorySearchService');
      const isOnPhone = $injector.get('tavrinIsOnMobilePhone');
      const listId = notebook.list$.getValue()?.id ?? 0;
      const { preferredPageViewMode$: pageViewMode$ } = OutlineTableService;
      const isGrid$ = computed($scope, [pageViewMode$], ({ id }) => id === 'pages' && !isOnPhone);

      /* ------------------------------------------------------------------------- rows */

      const showDiaryPages$ = ObservableValue(true);
      const orderBy$ = OutlineTableService.buildOrderByObservable({ scope: $scope, listId });
      const columns$ = computed($scope, [notebook.permissions$], ({ notesList }) =>
        $injector.get('QuilloryService').getSortingColumnsForPages({ restrictColumnsForReadOnlyMode: !notesList.access }),
      );
      const isDiaryPage = (page: ListEntry) => Boolean(getEntryValue(page, entries.diaryDateElement$.getValue(), 'date'));

      // Each term has to occur somewhere on the page, but not all in the same text: red and fox
      // match a page titled Red list with a block about a fox. Without terms the texts are not
      // collected, and every returns true for the empty list.
      function hasTerms({ listEntry, children }: PageRow, terms: string[]) {
        const texts = terms.length > 0 ? [listEntry, ...children].map((entry) => entries.getText(entry).toLowerCase()) : [];
        return terms.every((term) => texts.some((text) => text.includes(term.toLowerCase())));
      }

      // The callback does not take the last source, the open task counts. It is listed so that the
      // rows are filtered and sorted again when they change.
      const rows$ = computed(
        $scope,
        [columns$, orderBy$, showDiaryPages$, termsToHighlight$, entries.openTasksCountPerConnectedEntryIncludingDescendents$],
        (columns, { key, direction }, showsDiaryPages, terms) => {
          const rows = entries.pages$
            .getValue()
            .filter((page) => showsDiaryPages || !isDiaryPage(page))
            .map((listEntry) => ({ listEntry, children: entries.findAll(entries.getDescendentUuids(listEntry)) }))
            .filter((row) => hasTerms(row, terms));
          // The stored key can name a column that is not offered, for example with the restricted
          // set for read-only access.
          const column = columns.find((candidate) => candidate.key === key) ?? columns[0];
          // Without lower case, Zebra would sort before apple. Numbers stay numbers, so that 9
          // comes before 10.
          const toSortKey = (value: string | number) => (typeof value === 'string' ? value.toLowerCase() : value);
          return sortRows(rows, (row) => toSortKey(column.getValue(row)), direction);
        },
      );

      // Adds whole blocks until the limit is reached, because cutting the markup could split a
      // tag. The result may exceed the limit: with 100 and blocks of 60, 70 and 50 characters it
      // stops after the second, at 131 with the space between.
      function getContentPreviewForRow({ children }: PageRow, enoughCharacters: number) {
        let html = '';
        for (const listEntry of children) {
          if (html.length >= enoughCharacters) break;
          html = `${html} ${render.getHtmlTitleForListEntry({ listEntry, highlightTerms: termsToHighlight$.getValue() })}`.trim();
        }
        // The result is used as markup, so the plain translation has to be escaped.
        return html || escapeMarkup($translate.instant('OUTLINE.EMPTY_PAGE'));
      }

      /* -------------------------------------------------------------------- scrolling */

      const [scrollContainerWidth$, scrollContainerHeight$] = [ObservableValue(0), ObservableValue(0)];
      const rowHeight$ = computed($scope, [isGrid$], (isGrid) => (isGrid ? CARD.height : isOnPhone ? ROW.heightOnPhone : ROW.height));
      // A width of 900 gives (900 - 30) / 170 = 5.1, so 5 cards. The minimum of 1 covers the
      // initial width 0, which would give -1, and narrow containers, where rowCount$ would divide
      // by zero.
      const pagesPerRow$ = computed($scope, [isGrid$, scrollContainerWidth$], (isGrid, width) =>
        isGrid ? Math.max(1, Math.floor((width - CARD.marginOfGrid) / CARD.width)) : 1,
      );
      // The scroller sees a line of cards as one row of a single column as wide as the container,
      // so 23 pages at 5 per row count as 5 rows.
      const scrollerLogic = $injector.get('VirtualScrollerLogic')({
        viewportWidth$: scrollContainerWidth$,
        viewportHeight$: scrollContainerHeight$,
        columnWidth$: scrollContainerWidth$,
        columnCount$: ObservableValue(1),
        rowHeight$,
        rowCount$: computed($scope, [rows$, pagesPerRow$], ({ length }, perRow) => Math.ceil(length / perRow)),
        cleanUpThresholdRows: 100,
        preRenderRows: 1,
      });
      const { firstRenderedRowIndex$, lastRenderedRowIndex$ } = scrollerLogic;
      const [scroller] = $element.find('.tavrin-outline-table__scroller');
      scroller.addEventListener('scroll', () => scrollerLogic.scrollTop$.setValue(scroller.scrollTop), { passive: true });

      const toShownRow = (row: PageRow) => ({
        uuid: row.listEntry.uuid,
        name: render.getName(row.listEntry),
        href: render.getHref(row.listEntry),
        titleHtml:
          render.getPathPrefix(row.listEntry) +
          render.getHtmlTitleForListEntry({
            listEntry: row.listEntry,
            showPlaceholderForUntitled: true,
            highlightTerms: termsToHighlight$.getValue(),
          }),
        previewHtml: getContentPreviewForRow(row, (isGrid$.getValue() ? CARD : ROW).previewLength),
        cells: columns$
          .getValue()
          .slice(2)
          .map(({ key, getText }) => ({ key, text: getText(row) })),
      });
      // Converts scroller rows to pages. The last index is inclusive, hence the + 1: with 5 per
      // row, rows 2 to 4 become slice(10, 25). Math.max guards against a negative first index,
      // which slice would count from the end.
      const shownRows$ = computed(
        $scope,
        [rows$, firstRenderedRowIndex$, lastRenderedRowIndex$, pagesPerRow$, followToday($scope)],
        (rows, first, last, perRow) => rows.slice(Math.max(first, 0) * perRow, (last + 1) * perRow).map(toShownRow),
      );

      /* -------------------------------------------------------- selecting and dragging */

      const readSelection = () => new Set(selection.getSelectedListEntryUuids({ listId }));
      const selectedEntryUuids$ = followChanges($scope, selection, readSelection);
      const allPagesSelected$ = computed(
        $scope,
        [rows$, selectedEntryUuids$],
        (rows, selected) => rows.length > 0 && rows.every(({ listEntry }) => selected.has(listEntry.uuid)),
      );
      // ALL covers the rows that pass the filter, including those not rendered, and clears the
      // selection if they are all selected already.
      function toggleSelectPage(listEntryUuid: Uuid | 'ALL') {
        if (listEntryUuid !== 'ALL') selection.toggleListEntrySelected({ listId, listEntryUuid });
        else if (allPagesSelected$.getValue()) selection.resetSelection({ listId });
        else selection.replaceSelection({ listId, selectedUuids: rows$.getValue().map(({ listEntry }) => listEntry.uuid) });
      }

      // The target holds just the rendered pages in their new order. A page dropped first among
      // them goes after the last page above the rendered range: with 10 pages above, that is index
      // 9. At the very top there is none, and the anchor is null.
      function onDrop({ target, targetIndex }: ModelDrop<{ uuid: Uuid }>) {
        const firstShown = Math.max(firstRenderedRowIndex$.getValue(), 0) * pagesPerRow$.getValue();
        const anchor = entries.find(target[targetIndex - 1]?.uuid) ?? rows$.getValue()[firstShown - 1]?.listEntry ?? null;
        const listEntry = entries.find(target[targetIndex].uuid);
        // The store reports a failure.
        if (listEntry) OutlineService.move({ listEntry, anchor, targetDepth: 0 }).catch(console.warn);
      }
      const dndConfig: DragAndDropConfiguration = {
        name: 'tavrin-outline-table-dnd',
        options: {
          direction: 'mixed',
          mirrorContainer: document.body,
          // onDrop takes the page shown above as the anchor, which is the preceding page of the
          // outline just in ascending path order.
          moves: () => notebook.mayEdit() && orderBy$.getValue().key === 'path' && orderBy$.getValue().direction === 'asc',
        },
        on: { 'drop-model': (_event, _item, _target, _source, drop) => onDrop(drop) },
      };

      // The scroller logic is created without $scope, so it has to be ended by hand.
      onScopeEnd($scope, scrollerLogic.destroy);

      expose($scope, {
        canCreate$,
        queryString$,
        isGrid$,
        pageViewMode$,
        pageViewOptions: OutlineTableService.getPageViewOptions(),
        showDiaryPages$,
        hasDiaryPages$: computed($scope, [entries.pages$], (all) => all.some(isDiaryPage)),
        hasPages$: computed($scope, [entries.pages$], ({ length }) => length > 0),
        columns$,
        orderBy$,
        rows$,
        shownRows$,
        scrollContainerWidth$,
        scrollContainerHeight$,
        canvasStyle$: computed(
          $scope,
          [scrollerLogic.canvasHeight$, scrollerLogic.canvasOffsetTop$, pagesPerRow$],
          (height, offset, perRow) => ({ height: `${height}px`, paddingTop: `${offset}px`, '--pages-per-row': String(perRow) }),
        ),
        notificationCountPerPage$: entries.notificationCountPerEntryIncludingDescendents$,
        selectedEntryUuids$,
        allPagesSelected$,
        toggleSelectPage,
        dndConfig,
        orderBy({ key, defaultOrderByDirection }: PageColumn) {
          const current = orderBy$.getValue();
          const direction = current.key !== key ? defaultOrderByDirection : current.direction === 'asc' ? 'desc' : 'asc';
          OutlineTableService.setOrderByForList({ listId, orderBy: { key, direction } });
        },
        getDirectionString: (direction: string) =>
          $translate.instant(direction === 'asc' ? 'TABLE_VIEW.SORT_DIRECTIONS.ASC' : 'TABLE_VIEW.SORT_DIRECTIONS.DESC'),
        onRowClicked(uuid: Uuid, event: JQuery.ClickEvent) {
          if (event.ctrlKey || event.metaKey || event.target.closest('button')) return;
          event.preventDefault();
          event.stopPropagation();
          // A click made with the keyboard has detail 0 and no cursor movement to check.
          if (event.detail && $injector.get('TavrinGlobalEventService').didCursorMoveDuringLastClick()) return;
          if (event.shiftKey) $injector.get('QuilloryDockedSidebarService').addEntryToSidebar(uuid);
          else if (event.altKey) toggleSelectPage(uuid);
          else pages.openPage(entries.find(uuid) ?? { uuid });
        },
        /** Handles Enter in the search field: opens the page with that title, and creates it first if there is none. */
        async createNewPage() {
          const title = queryString$.getValue()?.trim();
          // Case is ignored, so groceries opens Groceries. An empty title could match an untitled
          // page, which the next line rules out.
          const known = entries.pages$.getValue().find((page) => entries.getText(page).toLowerCase() === title?.toLowerCase());
          if (!title || (!known && !canCreate$.getValue())) return;
          queryString$.setValue('');
          if (known) return pages.openPage(known);
          const create = async () => pages.openPage({ uuid: await OutlineService.createPage({ title }) });
          // whenFocusMoves is called first, so that its listener is in place before create can
          // move the focus. Keys typed meanwhile are held until the focus has moved, or the wait
          // ran out, and the page is opened.
          if (isOnPhone) await create();
          else holdKeysDuring(() => Promise.all([whenFocusMoves(), create()]));
        },
      });
    },
  ),
});
