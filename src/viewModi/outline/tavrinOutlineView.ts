/*
 * Derives the state of the notebook screen from the URL and the connected entries of one list. The
 * id in the URL selects a root entry, and the root in turn gives the page, the title, the
 * neighbours and the name of the screen to draw. Streams of these values drive the side effects:
 * resetting the selection and scroll position, reporting counts, and moving the focus. The
 * observables and the actions on entries are handed to `expose` at the end. A second, small
 * component does no more than end the loading state of the collection.
 */
import { uniq } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { retryFailedLoad } from '../../binding/failedLoad';
import { followRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { getFocused } from '../../binding/utils/focus';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, List, ListEntry, Uuid } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { indexOfUuid } from '../entryData/tree';
import { makeDiaryDate } from './diaryDate';
import { followReferences } from './references';
import { followShortcuts } from './shortcuts';

/**
 * Both values are read once, when the controller runs. `filter` is thus only the initial filter,
 * and later ones arrive through `onSelectedFilterChanged`.
 */
interface Bindings {
  list: List;
  filter?: ListFilter | null;
}

/**
 * Elements in which a click keeps the selection. They are matched with `closest`, so a click on an
 * icon inside a button counts as a click on the button.
 */
const ownClicks = 'tavrin-outline, a, button, label, input';
const distinct = { distinctUntilChanged: true };

/** Shows a notebook: the table of its pages, or the page or block given by the URL. */
lazyModule('tavrin.viewModi.outline').component('tavrinOutlineView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.outline/outline-view',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$translate',
      'AuthenticationService',
      'CollectionService',
      'QuilloryEntriesService',
      'QuilloryPageService',
      'TavrinStore',
      'TavrinUrlService',
      'tavgularComponentBindings',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope,
      $translate,
      AuthenticationService,
      CollectionService,
      entries,
      pages,
      TavrinStore,
      TavrinUrlService,
      tavgularComponentBindings,
    ) => {
      const { list, filter } = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', filter: '*' });
      const notebook = $injector.get('QuilloryCurrentNotebookService');
      const render = $injector.get('OutlineRenderService');
      const selection = $injector.get('CollectionServiceSelectedEntries');
      const { previousEntry$ } = $injector.get('QuilloryMobileNavigationService');
      const isOnPhone = $injector.get('tavrinIsOnMobilePhone');
      const { connectedListEntries$, connectedListEntriesAreLoading$: initialLoadInProgress$, hasLoadFailed$ } = entries;
      const listId = list.id;
      notebook.open($scope, list);
      // Passes the getter and not its current value, so that the state can be read at the time of
      // a retry.
      retryFailedLoad($scope, $injector, hasLoadFailed$.getValue, entries.reload);

      /* ------------------------------------------------------------------------- root */

      const entryAllId$ = computed($scope, [TavrinUrlService.state$], ({ name, params }): string | null =>
        name === TavrinUrlService.getEntryStateName() ? String(params.entryAllId) : null,
      );
      // The URL may hold the numeric id, the short id or the uuid. The numeric one is compared as
      // text, so id 42 matches '42'. The result is null both without an id in the URL and when no
      // connected entry has that id; `screen$` tells the two cases apart by `entryAllId$`.
      const rootEntry$ = computed($scope, [entryAllId$, connectedListEntries$], (allId, connected) =>
        allId ? (connected.find(({ id, shortId, uuid }) => [String(id), shortId, uuid].includes(allId)) ?? null) : null,
      );
      const rootEntryUuid$ = computed($scope, [rootEntry$], (root) => root?.uuid ?? null);
      const page$ = computed($scope, [rootEntry$], entries.getPageForEntry);
      // The root is updated with every change of the connected entries.
      const nextAndPreviousEntry$ = computed($scope, [rootEntry$], (root) => {
        if (!root) return { next: null, previous: null };
        const connected = connectedListEntries$.getValue();
        const index = indexOfUuid(connected, root.uuid);
        // Accepts a parent as well as a sibling, and skips deeper entries. With the depths 0, 1,
        // 1, 0, the last entry has the first one as its previous entry, and so does the second
        // one.
        const isOnLevel = (entry: ListEntry) => entries.getDepth(entry) <= entries.getDepth(root);
        // Relies on the descendants following directly after their entry in the connected list. A
        // root at index 4 with 3 descendants has its next entry at index 4 + 1 + 3 = 8. An index
        // past the end gives undefined, which becomes null.
        return {
          next: connected[index + 1 + entries.getDescendentUuids(root).length] ?? null,
          previous: connected.slice(0, index).findLast(isOnLevel) ?? null,
        };
      });
      const screen$ = computed(
        $scope,
        [initialLoadInProgress$, hasLoadFailed$, entryAllId$, rootEntry$],
        (isLoading, hasFailed, allId, root) => {
          // Must come before the check of the root: while entries are still missing, an id in the
          // URL finds no root and would be shown as 'notFound'. If both flags are set, 'loading'
          // wins.
          if (isLoading || hasFailed) return isLoading ? 'loading' : 'failed';
          return root ? 'outline' : allId ? 'notFound' : 'pages';
        },
      );

      // Starts the newly opened place afresh: nothing selected, scrolled to the top. A null uuid
      // stands for no root, as in the table of pages.
      function onRootChanged(uuid: Uuid | null, formerUuid?: Uuid | null) {
        const page = entries.getPageForEntry(entries.find(uuid));
        selection.resetSelection({ listId });
        // Only a phone remembers the former entry, and only when another entry was opened. In the
        // other cases this is null, which also clears an older value. The breadcrumb depends on
        // it.
        previousEntry$.setValue((isOnPhone && uuid && entries.find(formerUuid)) || null);
        $element.find('.tavrin-outline-view__scroll-container').scrollTop(0);
        // Ignore a failure, since the list of recent entries is only a convenience.
        if (page) $injector.get('TavrinRecentListEntriesService').setMostRecentListEntry({ listEntry: page }).catch(console.warn);
      }

      /** What led to another page is gone with the former one, and would take the focus along. */
      let shownPlace: string | undefined;
      // Moves the focus into the new screen after a change of place, unless an enabled element
      // still has it. The first place shown is just recorded, so opening the view does not take
      // the focus.
      function keepFocus() {
        const [screen, uuid, former] = [screen$.getValue(), rootEntryUuid$.getValue(), shownPlace];
        // Returns before `shownPlace` is written, so that a reload does not count as a change:
        // going from 'outline A' through 'loading' back to 'outline A' leaves the focus alone.
        if (screen === 'loading') return;
        shownPlace = `${screen} ${uuid}`;
        if (former === undefined || former === shownPlace || isOnPhone) return;
        const selector = screen === 'pages' ? '.tavrin-outline-table__tools input' : '.tavrin-outline__rows';
        // Waits for the timeout because the new screen has to be in the document before its
        // element can be found.
        void $injector.get('$timeout')(() => {
          // "Next" is disabled on the last page, and loses the focus soon
          const hasFocus = getFocused()?.matches(':not(:disabled)');
          // Without a focused element the match is undefined, which also leads to focusing.
          // `preventScroll` keeps the scroll position that `onRootChanged` has set. On a screen
          // without the element, nothing happens.
          if (!hasFocus) $element.find(selector)[0]?.focus({ preventScroll: true });
        });
      }

      const filterTree$ = ObservableValue.withOptions<FilterTree | null>(filter?.buildFilterCriteria() ?? null, distinct);
      const selectedUuids$ = ObservableValue<Uuid[]>([]);
      const title$ = computed($scope, [rootEntry$], (root) =>
        root ? render.getName(root) : $injector.get('SharedAppLogic').getListName(list),
      );
      /** Counts the blocks of the open page that match the filter. The table of pages has no filter. */
      function countShown() {
        // Without a root or an effective filter this returns the number of all connected entries,
        // the same number that is reported as the total, so both counts agree.
        const [root, filter] = [rootEntry$.getValue(), filterTree$.getValue()];
        if (!root || !filter || isFilterEmpty(filter)) return connectedListEntries$.getValue().length;
        // A page is not one of its own blocks, but a block opened as root is counted with its
        // descendants. With 5 descendants, the filter is applied to 5 entries for a page and to 6
        // for a block.
        const blocks = entries.findAll(entries.getDescendentUuids(root));
        return TavrinStore.entries({ listId }).applyFilterSync({
          listEntries: entries.isListEntryAPage(root) ? blocks : [root, ...blocks],
          filter,
          listElements: entries.listElements$.getValue(),
          elementcategories: Object.values(TavrinStore.getEcMap()),
          currentUser: AuthenticationService.currentUser$.getValue(),
        }).length;
      }
      onScopeEnd(
        $scope,
        CollectionService.onSelectedFilterChanged((selected) => filterTree$.setValue(selected?.buildFilterCriteria() ?? null)),
        selection.onChange(() => selectedUuids$.setValue(selection.getSelectedListEntryUuids({ listId }))),
        initialLoadInProgress$.stream((isLoading) => CollectionService.setCollectionLoadingTo(isLoading)),
        ObservableValue.stream([connectedListEntries$, rootEntry$, filterTree$], (connected) => {
          // The total covers the whole notebook even while one page is open, whereas a filtered
          // count covers just the open page. The root and the filter are streamed to trigger a
          // recount; `countShown` reads them itself.
          CollectionService.setEntriesCount(connected.length);
          CollectionService.setFilteredEntriesCount(countShown());
        }),
        title$.stream((title) => $injector.get('TavrinTitleService').setTitle(title)),
        rootEntryUuid$.stream(onRootChanged),
        ObservableValue.stream([screen$, rootEntryUuid$], keepFocus),
      );

      /** Clears the selection on a click next to the blocks. Blocks handle their own clicks. */
      function deselectByClickBeside({ target, shiftKey }: MouseEvent) {
        // The click has to be inside the scroll container, so that toolbars or dialogs outside it
        // do not clear the selection.
        const isBeside = (target as Element).closest('.tavrin-outline-view__scroll-container') && !(target as Element).closest(ownClicks);
        // Shift is left out because it may belong to extending a selection. With nothing selected,
        // returning here also saves a digest.
        if (!isBeside || shiftKey || selectedUuids$.getValue().length === 0) return;
        // Dragging, for example to mark text, also ends with a click event and must not clear the
        // selection.
        if ($injector.get('TavrinGlobalEventService').didCursorMoveDuringLastClick()) return;
        // The listener is a native one, which AngularJS does not follow with a digest by itself.
        inDigest($scope, () => selection.resetSelection({ listId }));
      }
      $element[0].addEventListener('click', deselectByClickBeside);

      /* ---------------------------------------------------------------------- actions */

      function openDetailsView(entry: ListEntry, event?: { shiftKey: boolean }) {
        // With shift, the entry is added to the sidebar and the current page stays open. Callers
        // without a mouse event may leave out `event`.
        if (event?.shiftKey) $injector.get('QuilloryDockedSidebarService').addEntryToSidebar(entry.uuid);
        else pages.openPage(entry);
      }
      const goToPages = () => TavrinUrlService.goToViewState({});
      const showInGraph = (focusedListEntryUuids: Uuid[]) =>
        $injector.get('$state').go('outlineGraph', { listShortId: list.shortId, focusedListEntryUuids });
      const getSelectedEntries = () => entries.findAll(selectedUuids$.getValue());

      // The first argument of `makeDialog` has to equal the name under which the lazy module of
      // the dialogs is declared.
      const { makeDialog } = $injector.get('tavrinLazyLoad');
      const QuilloryPDFExportDialog = makeDialog('tavrin.quillory.dialogs', 'QuilloryPDFExportDialog');
      // Gets observables and functions instead of values, so that a shortcut acts on the root,
      // filter and page of the moment it is pressed.
      const { deprecateSelectedListEntries } = followShortcuts({
        $injector,
        scope: $scope,
        listId,
        rootEntry$,
        filterTree$,
        // A negative direction means the previous entry, any other the next one. The result is
        // null at either end of the list.
        getNeighbour: (direction) => nextAndPreviousEntry$.getValue()[direction < 0 ? 'previous' : 'next'],
        getExportDialog: () => QuilloryPDFExportDialog({ entry: page$.getValue() }),
      });

      // The user serves only as a trigger here; the settings are read from the service each time.
      const userSettings$ = computed($scope, [AuthenticationService.currentUser$], () => AuthenticationService.getUserSettings());
      const createsBlockOnEnter$ = computed($scope, [userSettings$], (settings) => Boolean(settings.quilloryNewBlockOnEnter));
      // Zero and undefined both choose `emptyId`: a task count of 3 gives 'TASK_COUNT' with the
      // number, and 0 gives 'TASKS'.
      const countInfo = (count: number | undefined, id: string, emptyId: string): string =>
        $translate.instant(count ? id : emptyId, { count });

      // Some rules behind these values: collapsed entries are stored under a key with the list id,
      // so each notebook keeps its own. A page width of 0 or none sets no maximum. On a phone, the
      // breadcrumb of a page is shown only if there is a previous entry to return to.
      expose($scope, {
        screen$,
        rootEntry$,
        rootEntryUuid$,
        page$,
        filterTree$,
        nextAndPreviousEntry$,
        selectedUuids$,
        references: followReferences($injector, $scope, rootEntry$),
        permissions$: notebook.permissions$,
        currentUser$: AuthenticationService.currentUser$,
        canUpdateListEntries$: computed($scope, [notebook.permissions$], ({ notesList }) => notesList.updateListEntries),
        canCreateListEntries$: followRight($scope, TavrinStore, list, 'createListEntries'),
        canDeprecateListEntries$: followRight($scope, TavrinStore, list, 'deprecateListEntries'),
        collapsedEntryUuids$: $scope.PersistedObservableValue<Uuid[]>({
          key: `tavrin-quillory-collapsed-entry-uuids-${listId}`,
          value: [],
        }),
        termsToHighlightInMainOutline$: $injector.get('QuillorySearchService').termsToHighlight$,
        pageStyle$: computed($scope, [userSettings$], ({ quilloryMaxOutlineWidth: width }) => ({ maxWidth: width ? `${width}px` : null })),
        showBreadcrumb$: computed(
          $scope,
          [rootEntry$, previousEntry$],
          (root, previous) => !isOnPhone || Boolean(previous) || !entries.isListEntryAPage(root),
        ),
        showListNameInBreadcrumb$: computed($scope, [previousEntry$], Boolean),
        isRootAPage$: computed($scope, [rootEntry$], entries.isListEntryAPage),
        taskCountInfo$: computed(
          $scope,
          [rootEntryUuid$, entries.openTasksCountPerConnectedEntryIncludingDescendents$, entries.taskListOpenTasksCount$],
          (uuid, counts, total) => countInfo(uuid ? counts.get(uuid) : total, 'TASK_COUNT', 'TASKS'),
        ),
        hasTaskList$: computed($scope, [entries.taskList$], Boolean),
        commentCountInfo$: computed($scope, [rootEntry$], (root) => countInfo(root?.comment_count, 'COMMENT_COUNT', 'ACTIVITIES.COMMENTS')),
        ...makeDiaryDate($injector, $scope, page$),
        createsBlockOnEnter$,
        // Stores the opposite of the current setting. It stays out of the undo stack, so that
        // undoing an edit does not flip a preference.
        toggleNewBlockOnEnter: () =>
          TavrinStore.dispatch(TavrinStore.currentUser().updateSettings({ quilloryNewBlockOnEnter: !createsBlockOnEnter$.getValue() }), {
            addToUndoStack: false,
          }),

        reload: entries.reload,
        goToPages,
        openDetailsView,
        deprecateSelectedListEntries,
        // Opens the page only once its uuid is known. If creating it fails, the current screen
        // stays, and the same holds for duplicating.
        createNewPage: async () => pages.openPage({ uuid: await pages.findOrCreateNewPage() }),
        duplicatePage: async (listEntry: ListEntry) => pages.openPage({ uuid: await pages.duplicatePage({ listEntry }) }),
        convertBlockToPage: (listEntry: ListEntry) => pages.convertBlockToPage({ listEntry }),
        // Leaves for the table of pages only after the entry has been deprecated. A failure
        // rejects before that, so the entry stays open.
        async deprecateRootEntry({ uuid }: ListEntry) {
          await pages.deprecateListEntry({ listId, uuid });
          await goToPages();
        },
        // The link has to be absolute because it is opened from outside the app.
        shareEntryLink: (entry: ListEntry) =>
          $injector.get('TavrinShareService').shareLink({ link: render.getHref(entry, { absolute: true }), text: render.getName(entry) }),
        focusOnPageInGraph: (page: ListEntry | null) => showInGraph(page ? [page.uuid] : []),
        // Several selected blocks of one page give its uuid once. Entries for which no page is
        // found are dropped by the empty list.
        focusOnSelectedEntriesInGraph: () =>
          showInGraph(uniq(getSelectedEntries().flatMap((entry) => entries.getPageForEntry(entry)?.uuid ?? []))),
        verifyContentOfSelectedPages() {
          // Selected blocks are skipped, since only pages are verified. The list may therefore be
          // empty.
          const listEntryUuids = getSelectedEntries().flatMap((entry) => (entries.isListEntryAPage(entry) ? entry.uuid : []));
          return $injector.get('QuilloryPageExpirationService').verifyContentOfListEntries({ listEntryUuids });
        },
        openWorkspaceModal() {
          const workspace = notebook.selectedWorkspace$.getValue();
          // The dialog is not awaited, and closing it by cancelling is not treated as an error.
          if (workspace)
            void ignoreCancel($injector.get('TavrinWorkspaceSettingsDialogService').openWorkspaceSettingsDialogModal({ workspace }));
        },
        isPDFExportSupported: $injector.get('QuilloryExportService').isExportSupported(),
        QuilloryPDFExportDialog,
        QuilloryEntryMarkdownExportDialog: makeDialog('tavrin.quillory.dialogs', 'QuilloryEntryMarkdownExportDialog'),
        QuilloryTasksDialog: makeDialog('tavrin.quillory.dialogs', 'QuilloryTasksDialog'),
        QuilloryCommentsDialog: makeDialog('tavrin.quillory.dialogs', 'QuilloryCommentsDialog'),
        QuilloryFavoritesDialog: makeDialog('tavrin.quillory.dialogs', 'QuilloryFavoritesDialog'),
      });
    },
  ),
});

// `tavrinOutlineView` is not there to report the end of loading, so this component does it as soon
// as it is created.
lazyModule('tavrin.viewModi.outline').component('tavrinOutlineViewNotSupported', {
  templateUrl: '/lazy-modules/tavrin.viewModi.outline/outline-view-not-supported',
  controller: inject(['CollectionService'], (CollectionService) => CollectionService.setCollectionLoadingTo(false)),
});
