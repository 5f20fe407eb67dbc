import { isEqual, keyBy, noop } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { onScopeEnd } from '../../binding/scopeEnd';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { FilterTree, List, ListElement, Uuid, WorkspaceWithLists } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filterTrees';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { SelectionFocus, ShortcutAction } from '../../ui/contracts';
import type { AddItemControlConfig, GroupedListEntriesApi } from '../contracts';
import { toPdfRows } from '../print/pdfRows';
import { makeReordering, reorderWithKeyboard } from './reordering';
import { buildRows, type EntryGroupDescription, type EntryRow, findRenderedRows, groupEntries, pageSize, planLoading } from './rows';
import { followSources, type Source } from './sources';

const pageSizeOfAll = 5000;
/** More requests in a row than that are a fault, not a long list. */
const maximalPages = 10;
const titleHeight = 44;

const prototypeParameters = { list: { type: 'object' }, text: { type: 'string' }, indexInBuffer: { type: 'number' } } as const;
const dataKey = 'tavrinGroupedListEntriesApi';

/** Entries of one or several lists as one long column of cards, in groups where the host wants them. */
module('tavrin.viewModi').component('tavrinGroupedListEntries', {
  templateUrl: '/templates/viewModi/tavrin-grouped-list-entries',
  transclude: { placeholder: '?tavrinGroupedListEntriesPlaceholder', groupTitle: '?tavrinGroupedListEntriesGroupTitle' },
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$transclude',
      '$translate',
      'CollectionService',
      'CollectionServiceSelectedEntries',
      'MobileStateTransitionService',
      'ObservableValue',
      'SharedAppLogic',
      'ShortcutService',
      'TavrinStore',
      'ToastService',
      'VirtualScrollerLogic',
      'WorkspacesAndListsLiveCache',
      'tavgularBindings',
      'tavrinIsOnMobile',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope: angular.IScope & Record<string, any>,
      $transclude,
      $translate,
      CollectionService,
      CollectionServiceSelectedEntries,
      MobileStateTransitionService,
      ObservableValue,
      SharedAppLogic,
      ShortcutService,
      TavrinStore,
      ToastService,
      VirtualScrollerLogic,
      WorkspacesAndListsLiveCache,
      tavgularBindings,
      tavrinIsOnMobile,
    ) => {
      const bound = tavgularBindings($scope.$parent, $attrs, {
        lists$: '$',
        orderBy: '&',
        filter: '&',
        filterDependencies$: '$',
        view: '?*',
        badgeConfig: '?*',
        sourceFilter: '?&',
        addItemControlConfig$: '?$',
        allowDragAndDrop: '!',
        dragAndDropDisabled$: '?$',
        customSplitElements: '?&',
        splitElementsFilter: '?&',
        onListEntriesChanged: '?&',
        groupBy: '?&',
        groupByDependencies$: '?$',
        buildGroups: '?&',
        shortcuts: '?!*',
        swipeMenuEnabled$: '?$',
        showPlaceholder$: '?$',
        placeholderText$: '?$',
        isReloading$: '?=',
        api$: '?=',
      });
      $element.addClass('tavrin-grouped-list-entries');
      let isDestroyed = false;
      const computed = $scope.ComputedObservableValue.bind($scope) as angular.IScope['ComputedObservableValue'];
      const follow = (end: () => void) => onScopeEnd($scope, end);

      /* ------------------------------------------------------ lists, fields, rights */

      const lists$ = computed([bound.lists$], (lists: List[] | null) => (lists ?? []).filter((list) => !list.deprecated_at));
      const listsById$: ReadOnlyObservableValue<Record<number, List>> = computed([lists$], (lists) => keyBy(lists, 'id'));
      const listElementsPerList$ = ObservableValue<Record<number, ListElement[]> | null>(null);

      /** Per list id; the answer to an older question is dropped. */
      function followPerList<Value>(ask: (list: List) => PromiseLike<Value>, take: (values: Record<number, Value>) => void) {
        let asked = 0;
        async function refresh() {
          asked += 1;
          const question = asked;
          try {
            const lists = Object.values(listsById$.getValue());
            const values = await Promise.all(lists.map(async (list) => [list.id, await ask(list)] as const));
            if (question === asked && !isDestroyed) inDigest($scope, () => take(Object.fromEntries(values)));
          } catch {
            // told where it happened; the last answer stays
          }
        }
        follow(listsById$.stream(refresh));
        return refresh;
      }
      followPerList(async ({ id: listId }) => {
        try {
          await TavrinStore.whenEcMapReady;
          return await TavrinStore.elements({ listId }).load();
        } catch (error) {
          console.error('Could not load listElements for', listId, error);
          // without fields nothing is ever shown
          if (!listElementsPerList$.getValue()) tellLoadingFailed();
          throw error;
        }
      }, listElementsPerList$.setValue);

      // fields that change while their list is shown: filters, groups and the order may ask for them at once
      let endFields: (() => void)[] = [];
      const releaseFields = () => {
        for (const end of endFields.splice(0)) end();
      };
      follow(
        listsById$.stream((listsById) => {
          releaseFields();
          endFields = Object.values(listsById).map(({ id: listId }) =>
            TavrinStore.elements({ listId }).subscribe(({ elements }) => {
              const known = listElementsPerList$.getValue();
              if (known) listElementsPerList$.setValue({ ...known, [listId]: elements });
            }),
          );
        }),
      );
      follow(releaseFields);

      const createPermissions$ = ObservableValue<Record<number, boolean> | null>(null);
      const updatePermissions$ = ObservableValue<Record<number, boolean> | null>(null);
      const mayIn =
        (permission: 'createListEntries' | 'updateListEntries') =>
        ({ id: listId, workspaceId }: List) =>
          TavrinStore.currentUser().hasPermissions({ listId, workspaceId, permissions: [permission] });
      // The user's role may change while the entries are shown.
      const ownAccesses = TavrinStore.accesses();
      follow(ownAccesses.subscribe(followPerList(mayIn('createListEntries'), createPermissions$.setValue)));
      follow(ownAccesses.subscribe(followPerList(mayIn('updateListEntries'), updatePermissions$.setValue)));

      /* -------------------------------------------------------------------- sources */

      const sources$ = ObservableValue.withOptions<Source[]>([], { distinctUntilChanged: true });
      function buildSources(): Source[] {
        const elementsPerList = listElementsPerList$.getValue();
        if (!elementsPerList) return [];
        return lists$.getValue().flatMap((list) => {
          const listElements = elementsPerList[list.id];
          if (!listElements) return [];
          let filter: FilterTree;
          try {
            filter = bound.filter({ list, listElements });
          } catch {
            return []; // the host's filter does not fit the list
          }
          const source = {
            listId: list.id,
            orderBy: bound.orderBy({ list, listElements }),
            filter: isFilterEmpty(filter) ? {} : filter,
          };
          return bound.sourceFilter?.({ source, list, listElements }) === false ? [] : [source];
        });
      }

      const initialLoadInProgress$ = ObservableValue(true);
      const entriesAreReloading$ = ObservableValue(true);
      const animationsAreActive$ = ObservableValue(false);
      if (bound.isReloading$) follow(entriesAreReloading$.stream((isReloading) => bound.isReloading$!.setValue(isReloading)));

      let animationTimer: ReturnType<typeof setTimeout> | undefined;
      const loaded = followSources({
        $injector,
        scope: $scope,
        sources$,
        listsById$,
        listElementsPerList$,
        onLiveChange() {
          animationsAreActive$.setValue(true);
          clearTimeout(animationTimer);
          animationTimer = setTimeout(() => animationsAreActive$.setValue(false), 100);
        },
      });

      function tellLoadingFailed() {
        if (isDestroyed) return;
        const toast = ToastService.create({
          type: 'error',
          message: $translate.instant('LIST_ENTRIES.ERRORS.LOADING_FAILED', {
            entryNamePlural: $translate.instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL'),
          }),
          showReloadButton: true,
          uniqueKey: 'tavrin-grouped-list-entries--loading-failed',
        });
        follow(() => toast.dismiss());
      }
      function onLoadingFailed(error: unknown): never {
        if (!isDestroyed) console.error(error);
        tellLoadingFailed();
        // it asks the user to sign in again if so; whether that check fails changes nothing here
        if ((error as { code?: string })?.code === TavrinErrorCodes.UNAUTHENTICATED.code)
          $injector.get('AuthenticationService').hasSessionEnded().then(noop, noop);
        throw error;
      }

      const findScrollContainer = () => $element.find('.tavrin-grouped-list-entries__scroll-container');
      const hasLoadingFailed$ = ObservableValue(false);
      let reloads = 0;
      async function reload() {
        reloads += 1;
        const run = reloads;
        let hasFailed = false;
        if (sources$.getValue().length === 0) loaded.clear();
        else {
          entriesAreReloading$.setValue(true);
          try {
            await loaded.reload(pageSize, 0).catch(onLoadingFailed);
          } catch {
            hasFailed = true;
          }
          // other entries, or another order: they are read from the start
          findScrollContainer().scrollTop(0);
        }
        if (run !== reloads || isDestroyed) return;
        inDigest($scope, () => {
          hasLoadingFailed$.setValue(hasFailed);
          entriesAreReloading$.setValue(false);
          initialLoadInProgress$.setValue(false);
        });
      }
      follow(sources$.onChange(reload));
      const updateSources = () => {
        sources$.setValue(buildSources());
        // nothing to wait for
        if (sources$.getValue().length === 0 && (listElementsPerList$.getValue() || lists$.getValue().length === 0)) void reload();
      };

      const loadMoreListEntries = (limit = pageSize) => loaded.loadMore(limit).catch(onLoadingFailed);
      let pagesOfAll = 0;
      async function loadAllListEntries(): Promise<void> {
        if (loaded.getSkipped() > 0) await loaded.reload(pageSize, 0).catch(onLoadingFailed);
        while (!loaded.isComplete()) {
          if (pagesOfAll > maximalPages) throw new Error('Too many requests');
          pagesOfAll += 1;
          await loadMoreListEntries(pageSizeOfAll);
        }
      }

      /* ------------------------------------------------------------ groups and rows */

      const listEntries$ = loaded.entries$;
      const groups$: ReadOnlyObservableValue<EntryGroupDescription[]> = computed(
        [listEntries$, listElementsPerList$, listsById$, bound.groupByDependencies$],
        (listEntries, listElementsPerList, listsById) => {
          if (listEntries.length === 0) return [];
          if (bound.buildGroups) return bound.buildGroups({ listEntries, listElementsPerList, listsById });
          if (!bound.groupBy) return [{ id: null, title: null, listEntries }];
          return groupEntries(listEntries, (listEntry) => {
            const list = listsById[listEntry.listId];
            const listElements = listElementsPerList?.[listEntry.listId];
            return list && listElements && bound.groupBy!({ list, listEntry, listElements });
          });
        },
      );
      const rows$ = computed([groups$], (groups) => buildRows(groups, loaded.getSkipped()));
      /** The index behind the last loaded row. */
      const endOf = (rows: readonly EntryRow[]) => loaded.getSkipped() + rows.length;
      /** Of the loaded entries, only those count that have a group. */
      const rowCount$ = computed([loaded.total$, rows$], (total, rows) => total - listEntries$.getValue().length + rows.length);
      const sortedListEntriesAfterGrouping$ = computed([rows$], (rows) => rows.flatMap(({ listEntry }) => listEntry ?? []));
      if (bound.onListEntriesChanged) {
        follow(
          sortedListEntriesAfterGrouping$.stream((listEntries) =>
            bound.onListEntriesChanged!({ listEntries, skipped: loaded.getSkipped() }),
          ),
        );
      }

      /* ------------------------------------------------------------------ rendering */

      const rowHeight = tavrinIsOnMobile ? 50 : 38;
      const heights = new Map<Uuid, number>();
      const heightsChanged$ = ObservableValue(0);
      const viewportWidth$ = ObservableValue(0);
      const viewportHeight$ = ObservableValue(0);
      const heightOf = ({ type, key }: EntryRow) => (type === 'title' ? Math.max(titleHeight, rowHeight) : heights.get(key as Uuid));
      const scroller = VirtualScrollerLogic({
        viewportWidth$,
        viewportHeight$,
        columnWidth$: viewportWidth$,
        rowHeight$: ObservableValue(rowHeight),
        // rows of one height need no sums
        rowHeights$: computed([rows$, heightsChanged$], (rows) =>
          heights.size > 0 || rows.some(({ type }) => type === 'title')
            ? new Array<number | undefined>(loaded.getSkipped()).concat(rows.map(heightOf))
            : null,
        ),
        columnCount$: ObservableValue(1),
        rowCount$,
      });
      follow(scroller.destroy);

      const visibleRows$ = ObservableValue<EntryRow[]>([]);
      const offsetTop$ = ObservableValue(0);
      let rendered: ReturnType<typeof findRenderedRows> | undefined;
      let isDragging = false;
      // also when the host does the dragging, as a board does
      const setDragging = (isOn: boolean) => {
        isDragging = isOn;
      };
      follow(
        $scope.$root.$on('tavrin-list-entries-dnd:drag', (_event, _scrollerId, item: Element) => setDragging($element[0].contains(item))),
      );
      follow($scope.$root.$on('tavrin-list-entries-dnd:dragend', () => setDragging(false)));
      const isSameRow = (one: EntryRow, other: EntryRow | undefined) =>
        one.key === other?.key && one.index === other?.index && one.listEntry === other?.listEntry && one.title === other?.title;

      function findRowsToRender() {
        const { firstIndex: first, lastIndex: last } = scroller.viewport$.getValue().rows.partiallyVisible;
        return findRenderedRows({ first, last }, rendered, endOf(rows$.getValue()), { keepsRendered: isDragging });
      }
      function renderRows({ isForced = false } = {}) {
        const skipped = loaded.getSkipped();
        const rowsOf = ({ first, last }: NonNullable<typeof rendered>) =>
          rows$.getValue().slice(Math.max(0, first - skipped), Math.max(0, last + 1 - skipped));
        const next = findRowsToRender();
        let rows = rowsOf(next);
        // After a far jump the rows stay where they are until its page comes, which then fills them instead of making others.
        if (rows.length === 0 && rendered) rows = rowsOf(rendered);
        else rendered = next;
        offsetTop$.setValue(scroller.getScrollTopForRow({ rowIndex: rows[0]?.index ?? 0 }));
        const shown = visibleRows$.getValue();
        if (!isForced && rows.length === shown.length && rows.every((row, index) => isSameRow(row, shown[index]))) return;
        visibleRows$.setValue(rows);
      }
      let isWaiting = false;
      const renderSoon = () => {
        if (isWaiting) return;
        isWaiting = true;
        $scope.$evalAsync(() => {
          isWaiting = false;
          renderRows();
        });
      };
      for (const source of [rows$, heightsChanged$]) follow(source.onChange(renderSoon));
      // scrolling among rows that are there costs no digest
      follow(scroller.viewport$.onChange(() => isEqual(findRowsToRender(), rendered) || renderSoon()));
      const forceRerender = () => inDigest($scope, () => renderRows({ isForced: true }));

      /** Pages come before the user reaches their rows. */
      let isPaging = false;
      async function loadVisibleRows() {
        if (isPaging) return;
        isPaging = true;
        try {
          let [count, lastView] = [0, -1];
          while (!entriesAreReloading$.getValue() && !loaded.isComplete() && !isDestroyed) {
            const { total, firstIndex: first, lastIndex: last } = scroller.viewport$.getValue().rows.partiallyVisible;
            const loadedRows = { first: loaded.getSkipped(), last: endOf(rows$.getValue()) - 1 };
            const plan = planLoading({ first, last }, loadedRows, rowCount$.getValue());
            if (total < 1 || !plan) return;
            count = first === lastView ? count + 1 : 0;
            lastView = first;
            if (count > maximalPages) {
              console.error(`Detected more than ${maximalPages} recursive calls to load entries. Aborting...`);
              return;
            }
            if (plan.skip === undefined) await loadMoreListEntries(plan.limit);
            else await loaded.reload(plan.limit, plan.skip).catch(onLoadingFailed);
          }
        } catch {
          // the user has been told
        } finally {
          isPaging = false;
        }
      }
      follow(scroller.viewport$.onChange(loadVisibleRows));
      follow(entriesAreReloading$.onChange(loadVisibleRows));

      const readyToRender$ = computed(
        [initialLoadInProgress$, MobileStateTransitionService.inProgress$],
        (isLoading, isMoving) => !isLoading && !isMoving,
      );
      // nobody knows whether there are entries when they could not be loaded
      const showPlaceholder$ = computed(
        [bound.showPlaceholder$, groups$, hasLoadingFailed$],
        (isWanted, groups, hasFailed) => (isWanted ?? true) && groups.length === 0 && !hasFailed,
      );

      /* ------------------------------------------------------------------ the cards */

      const badgeConfig$ = ObservableValue<Record<string, any>>({
        maxNumberOfElementsInBadge: 'MAX',
        imagePosition: 'right',
        splitElementsFilter: (args: object) => bound.splitElementsFilter?.(args) !== false,
        customSplitElements: bound.customSplitElements ?? null,
        onOpen() {},
        noActionOnOpen: false,
        oneLine: true,
        ...bound.badgeConfig,
      });
      if (bound.view) {
        const followView = () => {
          const { maxNumberOfElementsInBadge = 'MAX', badgeImagePosition = 'right' } = bound.view.getSettings();
          badgeConfig$.setValue({ ...badgeConfig$.getValue(), maxNumberOfElementsInBadge, imagePosition: badgeImagePosition });
        };
        followView();
        follow(bound.view.onChange(followView));
      }

      /* ------------------------------------------------------------- adding entries */

      const elementsOf = async ({ id: listId }: List) =>
        listElementsPerList$.getValue()?.[listId] ?? TavrinStore.elements({ listId }).load();

      async function defaultCreateListEntryPrototype(parameters: { list: List; text: string; indexInBuffer: number }) {
        const { list, text } = validateParameters(parameters, prototypeParameters) as typeof parameters;
        return CollectionService.getListEntryUpdateOrCreateParams({ text, list, listElements: await elementsOf(list) });
      }
      function defaultGetFilter({ list }: { list: List }) {
        const source = sources$.getValue().find(({ listId }) => listId === list.id);
        return source ? source.filter : elementsOf(list).then((listElements) => bound.filter({ list, listElements }));
      }
      const addItemControlConfig$: ReadOnlyObservableValue<AddItemControlConfig | null> = computed(
        [bound.addItemControlConfig$, createPermissions$, initialLoadInProgress$],
        (config: AddItemControlConfig | null | undefined, permissions, isLoading) => {
          const answers = Object.values(permissions ?? {});
          const mayCreate = permissions && (answers.length === 0 || answers.includes(true));
          if (!mayCreate || !config || isLoading) return null;
          const initialList =
            listsById$.getValue()[sources$.getValue()[0]?.listId] ??
            lists$.getValue()[0] ??
            WorkspacesAndListsLiveCache.workspaces$.getValue().find(({ lists }) => lists.length > 0)?.lists[0];
          // a new user has no list yet
          if (!config.initialList && !initialList) return null;
          return {
            initialList,
            createListEntryPrototype: defaultCreateListEntryPrototype,
            getFilter: defaultGetFilter,
            getRecentLists: () => [],
            onListSelected() {},
            showListSelection: true,
            ...config,
          };
        },
      );
      const workspacesForAddItemControl$ = computed(
        [addItemControlConfig$, sources$, WorkspacesAndListsLiveCache.allWorkspaces$],
        (config, sources, workspaces) => {
          const given = config?.workspaces;
          if (given) return ObservableValue.isObservable(given) ? given.getValue() : given;
          const ids = new Set(sources.map(({ listId }) => listId));
          return workspaces.flatMap((workspace: WorkspaceWithLists) => {
            const lists = workspace.lists.filter(({ id }) => ids.has(id));
            return lists.length > 0 ? { ...workspace, lists } : [];
          });
        },
      );

      /* ------------------------------------------------------------------- keyboard */

      const findAddInput = () => $element.find('tavrin-add-item-control .tavrin-ui-dynamic-input');

      function select({ direction, amount, extend }: ShortcutAction, event: Event, list: List) {
        const selected = CollectionServiceSelectedEntries.getSelectedListEntryUuids({ listId: list.id });
        // with all of them selected, these are the exceptions
        if (selected.length > 1 || CollectionServiceSelectedEntries.getSelectAllFlag({ listId: list.id })) return;
        event.preventDefault();
        const isToTheEnd = amount === ShortcutService.AMOUNT_AS_MUCH_AS_POSSIBLE;
        const isFarAway = Number(direction) < 0 ? loaded.getSkipped() > 0 : !loaded.isAtEnd();
        // the user has been told of a failure
        if (isToTheEnd && isFarAway) return void selectFarEnd(Number(direction), list).catch(noop);
        const entries = sortedListEntriesAfterGrouping$.getValue();
        let current = entries.findIndex(({ uuid }) => uuid === selected[0]);
        // after a far jump the selected entry is not loaded: the keys go on from what is in view
        if (current === -1 && loaded.getSkipped() > 0) {
          current = scroller.viewport$.getValue().rows.completelyVisible.firstIndex - loaded.getSkipped() - 1;
        }
        let steps = Number(amount);
        if (isToTheEnd) steps = entries.length;
        if (amount === ShortcutService.AMOUNT_ONE_PAGE) steps = Math.max(1, scroller.viewport$.getValue().rows.completelyVisible.total);
        const lowest = extend || isToTheEnd || loaded.getSkipped() > 0 ? 0 : -1;
        const next = Math.min(Math.max(current + Number(direction) * steps, lowest), entries.length - 1);

        const { id: listId } = list;
        if (next === -1) {
          findAddInput().trigger('focus');
          CollectionServiceSelectedEntries.resetSelection({ listId });
          return;
        }
        const entry = entries[next];
        if (!entry) return;
        findAddInput().trigger('blur');
        selectEntry(listId, entry.uuid);
      }

      async function selectFarEnd(direction: number, { id: listId }: List) {
        const skip = direction < 0 ? 0 : Math.max(0, loaded.total$.getValue() - pageSize);
        // one more than there should be, so that the response shows the end
        await loaded.reload(pageSize + 1, skip).catch(onLoadingFailed);
        const entry = sortedListEntriesAfterGrouping$.getValue().at(direction < 0 ? 0 : -1);
        if (entry && !isDestroyed) inDigest($scope, () => selectEntry(listId, entry.uuid));
      }

      function scrollToEntry(uuid: Uuid) {
        const row = rows$.getValue().find(({ key }) => key === uuid);
        if (row) findScrollContainer().scrollTop(scroller.getScrollTopForRow({ rowIndex: row.index, minimalMovement: true }));
      }

      function selectEntry(listId: number, uuid: Uuid) {
        CollectionServiceSelectedEntries.replaceSelection({ listId, selectedUuids: [uuid] });
        scrollToEntry(uuid);
      }

      const hasShortcuts = !tavrinIsOnMobile && (bound.shortcuts ?? true);
      const onlyListId$ = computed([lists$], (lists) => (hasShortcuts && lists.length === 1 ? lists[0].id : null));
      /** Where no key moves the selection, the cards stay links that Tab reaches one by one. */
      const selectionFocus$ = computed([onlyListId$], (listId): SelectionFocus | null =>
        listId === null
          ? null
          : {
              getCursor() {
                // with all of them selected, these are the exceptions
                if (CollectionServiceSelectedEntries.getSelectAllFlag({ listId })) return undefined;
                return CollectionServiceSelectedEntries.getSelectedListEntryUuids({ listId }).at(-1);
              },
              isSelected: (listEntryUuid) =>
                CollectionServiceSelectedEntries.isListEntrySelected({ listId, listEntryUuid, isDeprecated: false }),
              select: (uuid) => selectEntry(listId, uuid),
              onChange: CollectionServiceSelectedEntries.onChange,
            },
      );

      function onShortcut({ shortcutAction, event }: { shortcutAction: ShortcutAction; event: Event }) {
        const lists = lists$.getValue();
        if (lists.length !== 1) return;
        const [list] = lists;
        if (shortcutAction.type === 'SELECT') select(shortcutAction, event, list);
        if (shortcutAction.type === 'REORDER') {
          void reorderWithKeyboard({
            $injector,
            list,
            orderBy: sources$.getValue()[0]?.orderBy,
            rows: rows$.getValue(),
            selectedUuids: CollectionServiceSelectedEntries.getSelectedListEntryUuids({ listId: list.id }),
            direction: Number(shortcutAction.direction),
            event,
          });
        }
      }

      /* ---------------------------------------------------------------- the template */

      Object.assign($scope, {
        listsById$,
        listElementsPerList$,
        listEntries$,
        filteredTotal$: loaded.total$,
        groups$,
        rows$,
        rowCount$,
        visibleRows$,
        sortedListEntriesAfterGrouping$,
        initialLoadInProgress$,
        entriesAreReloading$,
        animationsAreActive$,
        readyToRender$,
        showPlaceholder$,
        badgeConfig$,
        addItemControlConfig$,
        workspacesForAddItemControl$,
        swipeMenuEnabled$: bound.swipeMenuEnabled$ ?? ObservableValue(true),
        canvasHeight$: scroller.canvasHeight$,
        offsetTop$,
        /** Where the rows end that are loaded; null when all are. */
        loadedHeight$: computed([rows$, rowCount$, heightsChanged$], (rows, rowCount) =>
          endOf(rows) < rowCount ? scroller.getScrollTopForRow({ rowIndex: endOf(rows) }) : null,
        ),
        /** The height of the rows before the loaded ones. */
        skippedHeight$: computed([rows$], () => loaded.getSkipped() * rowHeight),
        viewportWidth$,
        viewportHeight$,
        placeholderText$: computed(
          [bound.placeholderText$, lists$],
          (text, lists) =>
            text ??
            $translate.instant('NO_ENTRIES', SharedAppLogic.getEntryInterpolateParamsForList(lists.length === 1 ? lists[0] : null) as any),
        ),
        /** The line for new entries stands right above; on touch devices it comes with a button. */
        invitesToWrite$: computed(
          [addItemControlConfig$, bound.placeholderText$],
          (config, text) => config !== null && text === undefined && !tavrinIsOnMobile,
        ),
        hasPlaceholder: ($transclude as any).isSlotFilled('placeholder'),
        hasGroupTitle: ($transclude as any).isSlotFilled('groupTitle'),
        hasShortcuts,
        selectionFocus$,
        label$: computed([lists$], (lists) => lists.map(({ name }) => name).join(', ')),
        loadMoreListEntries,
        loadAllListEntries,
        forceRerender,
        onShortcut,
        defaultCreateListEntryPrototype,
        defaultGetFilter,
        getAttributesForRow: ({ type, listEntry }: EntryRow) => (type === 'listEntry' ? { listEntryUuid: listEntry!.uuid } : {}),
        getStylesForRow: (row: EntryRow) => (row.type === 'title' ? { height: `${heightOf(row)}px` } : { minHeight: `${rowHeight}px` }),
        dragAndDropConfig: bound.allowDragAndDrop
          ? makeReordering({
              $injector,
              rows$,
              updatePermissions$,
              isDisabled: () => Boolean(bound.dragAndDropDisabled$?.getValue()),
              getScrollContainer: findScrollContainer,
              forceRerender,
            })
          : null,

        /** The browser scrolls; what comes into view is drawn before it paints. */
        onScroll(container: HTMLElement) {
          scroller.scrollTop$.setValue(container.scrollTop);
          if (isWaiting && !$scope.$root.$$phase) $scope.$digest();
        },
        /** Each change moves all rows below: those that are measured together count as one. */
        onHeightsMeasured(measured: { row: EntryRow; height: number }[]) {
          const changed = measured.filter(
            ({ row, height }) => row.type === 'listEntry' && Math.abs((heightOf(row) ?? rowHeight) - height) >= 0.5,
          );
          for (const { row, height } of changed) heights.set(row.key as Uuid, height);
          if (changed.length > 0) heightsChanged$.setValue(heightsChanged$.getValue() + 1);
        },
      });

      const exportAsPDF: GroupedListEntriesApi['exportAsPDF'] = async ({ title, filterListElements }) => {
        const { makeRowsPdf } = await $injector.get('tavrinLazyLoad').load('tavrin.list.export', ['makeRowsPdf']);
        const rows = loadAllListEntries().then(() => {
          const shown = lists$.getValue().map((list) => ({
            list,
            listElements: filterListElements({ list, listElements: listElementsPerList$.getValue()?.[list.id] ?? [] }),
          }));
          return toPdfRows($injector, rows$.getValue(), shown);
        });
        return makeRowsPdf({ title, rows });
      };

      const api: GroupedListEntriesApi = { listsById$, listElementsPerList$, listEntries$, forceRerender, exportAsPDF };
      $element.data(dataKey, api);
      (bound.api$ as Observable<any> | undefined)?.setValue(api);

      updateSources();
      for (const source of [lists$, listElementsPerList$, bound.filterDependencies$]) follow(source.onChange(updateSources));
      follow(() => {
        isDestroyed = true;
        clearTimeout(animationTimer);
        $element.removeData(dataKey);
        (bound.api$ as Observable<any> | undefined)?.setValue(null);
      });
    },
  ),
});
