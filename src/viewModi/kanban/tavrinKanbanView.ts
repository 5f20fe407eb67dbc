/*
 * Loads the entries of a list and keeps one board object in step with the filter, the view
 * settings and the fields. Every reason to rebuild goes through requestRebuild, which waits for
 * dragGate and then runs rebuildKanbanView. That function runs build in a loop, one at a time,
 * until the loaded data matches the latest request. The variables board, filterTree, isOutdated
 * and missedChanges are shared by these steps, so the order in which they are set matters. Changes
 * that leave the layout alone only reach settings$, without a new load.
 */
import { cloneDeep, debounce, isEqual, range } from 'lodash-es';
import { makeLoadFailure } from '../../binding/failedLoad';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, List, ListElement } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { EntryChanges } from '../../shell/contracts';
import type { Drake, SelectionFocus } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import { classes } from './boardContext';
import { areSettingsValid, buildApiParameters, getDefaultSettings } from './boardSettings';
import { makeCardDragAndDrop } from './cardDragAndDrop';
import type { KanbanApi, KanbanViewSettings, SnappingState } from './contracts';
import { makeDragGate } from './dragGate';
import { makeViewSettingsHandler } from './viewSettingsHandler';

/**
 * In milliseconds. A burst of filter events leads to one comparison after the last of them.
 */
const FILTER_DELAY = 500;
/** The number of cards loaded for each cell at first. More are loaded while the cell is scrolled. */
const CARDS_PER_CELL = 50;
/**
 * With 10 columns there are 10 dots; with 11 the list of dots is empty.
 */
const MAX_SCROLL_SNAPPING_DOTS = 10;

interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

/**
 * Returns null both for a missing filter and for one without conditions, so that the two compare
 * as equal. The copy keeps later edits of the criteria from changing the tree that onFilterChanged
 * compares with.
 */
function toFilterTree(filter: ListFilter | null | undefined): FilterTree | null {
  const tree = filter?.buildFilterCriteria();
  return tree && !isFilterEmpty(tree) ? cloneDeep(tree) : null;
}

/**
 * The settings that require a new load when they differ. Missing values become null, so { sortByX:
 * 'a' } and { sortByX: 'a', sortByY: null } both give ['a', null, null] and cause no rebuild.
 */
const pickLayout = ({ sortByX, sortByY, orderBy }: KanbanViewSettings) => [sortByX, sortByY ?? null, orderBy ?? null];

/** Shows the entries as a board. Loads the data, and rebuilds the board when the filter, a grouping field or the order changes. */
lazyModule('tavrin.viewModi.kanban').component('tavrinKanbanView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.kanban/kanban-view',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$translate',
      'CollectionService',
      'CollectionServiceSelectedEntries',
      'TavrinStore',
      'tavgularComponentBindings',
    ],
    ($attrs, $element, $injector, $scope, $translate, CollectionService, selection, TavrinStore, tavgularComponentBindings) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', filter: '*', listElements: '*', view: '*' });
      const { view } = given;
      const { id: listId } = given.list;
      const categories = TavrinStore.getEcMap();
      const entriesModel = TavrinStore.entries({ listId });

      const list$ = followResource($scope, TavrinStore.list({ id: listId }), given.list);
      const listElements$ = followResource($scope, TavrinStore.elements({ listId }), given.listElements, ({ elements }) => elements);
      // A copy, so that onViewChanged still has the former values to compare with if the settings
      // of the view are modified in place.
      const settings$ = ObservableValue<KanbanViewSettings>(cloneDeep(view.getSettings()));
      const viewSettingsHandler = makeViewSettingsHandler({ scope: $scope, view, settings$, list$, listElements$, categories });
      const dragGate = makeDragGate();
      // The filter currently selected in the collection takes precedence over the one passed in.
      let filterTree = toFilterTree(CollectionService.getFilter() ?? given.filter);
      // Filled by onDrakeReady at the end of the controller; each build hands its current value to
      // the new board.
      let cardDrake: Drake;
      let board: KanbanApi | undefined;
      let boardScope: angular.IScope | undefined;
      let isDestroyed = false;

      /* ------------------------------------------------------- column indicator on phones */

      const mobileScrollSnappingState$ = ObservableValue<SnappingState>({
        columnCount: 0,
        columnCountWithoutAddColumn: 0,
        activeIndex: -1,
        userHasPermissionsToAddColumn: false,
      });
      // Merges the changes and then derives two fields again. With 5 columns including the one for
      // adding, columnCountWithoutAddColumn is 4, and an activeIndex of 7 is lowered to 4, the
      // last index. With no columns the index becomes -1.
      function updateMobileScrollSnappingState(changes: Partial<SnappingState>) {
        const state = { ...mobileScrollSnappingState$.getValue(), ...changes };
        const columnCountWithoutAddColumn = state.columnCount - (state.userHasPermissionsToAddColumn ? 1 : 0);
        const activeIndex = Math.min(state.activeIndex, state.columnCount - 1);
        mobileScrollSnappingState$.setValue({ ...state, columnCountWithoutAddColumn, activeIndex });
      }
      $scope.$on('tavrin-ui-scroll-snap-start', (_event, { columnIndex }) => updateMobileScrollSnappingState({ activeIndex: columnIndex }));

      /* ---------------------------------------------------------------------- building */

      // If only some cards are missing, the board loads them when they are scrolled to.
      const failure = makeLoadFailure($scope, $injector, () => board || requestRebuild());
      function showLoadFailure() {
        const entryNamePlural = $injector.get('utils').getListEntryNameForList({ list: list$.getValue(), plural: true });
        failure.show({
          message: $translate.instant('LIST_ENTRIES.ERRORS.LOADING_FAILED', { entryNamePlural }),
          uniqueKey: 'tavrin-kanban-view--loading-failed',
        });
      }

      const hasValidSettings = () => areSettingsValid(view.getSettings(), listElements$.getValue(), categories);
      // Computed from the current settings, fields and filter at each call. The board receives
      // this function in addition to the fixed parameters its first cards were loaded with.
      const buildKanbanApiParameters = () => buildApiParameters(view.getSettings(), listElements$.getValue(), filterTree);
      const hasPermissionsToAddCategories$ = followRight($scope, TavrinStore, list$, 'updateListElements');
      const hasPermissionsToAddListUsers$ = followRight($scope, TavrinStore, list$, 'createListAccesses');

      // Keeps a second loop from starting, and switches on the collecting of entry changes.
      let isBuilding = false;
      /** True if the data being loaded no longer matches what the board should show. */
      let isOutdated = false;
      // Stays true until a board has been created, so a failed first load does not use up the
      // autofocus. Later boards do not take the focus this way.
      let isFirstBuild = true;
      // Entry changes reported during a load, which the loaded data may not contain. Each round
      // starts a new array instead of emptying the old one, because the board is given the array
      // itself.
      let missedChanges: EntryChanges[] = [];

      // Loads the fields and checks the settings against them once more before replacing anything.
      // Only if they are still invalid are the defaults written and saved. The loaded fields are
      // returned because listElements$ may not have caught up yet.
      async function repairSettings() {
        const listElements = await TavrinStore.elements({ listId }).load();
        // The settings may refer to a new field that is not in the list yet.
        if (areSettingsValid(view.getSettings(), listElements, categories)) return listElements;
        view.extendSettings<KanbanViewSettings>(getDefaultSettings(listElements, categories));
        await view.saveRepairs();
        return listElements;
      }

      // One round of loading. It ends with a new board, with a discarded result if the view is
      // gone or the data is outdated, or with an error that ends the loop of the caller.
      async function build() {
        const listElements = hasValidSettings() ? listElements$.getValue() : await repairSettings();
        const parameters = buildApiParameters(view.getSettings(), listElements, filterTree);
        // Reset only after a possible repair and directly after the parameters were read. Requests
        // made before this point are covered by those parameters; a later one sets the flag again
        // and causes another round.
        isOutdated = false;
        missedChanges = [];
        // The error is shown here and thrown again, so that rebuildKanbanView leaves its loop and
        // removes the board.
        const loaded = await entriesModel.loadForKanbanView({ ...parameters, limitPerCategory: CARDS_PER_CELL }).catch((error: unknown) => {
          if (!isDestroyed) showLoadFailure();
          throw error;
        });
        // An outdated result is dropped before the old board is touched; the loop then loads again
        // with the new parameters.
        if (isDestroyed || isOutdated) return;
        failure.clear();

        // Must be read before removeBoard, which clears the reference. Reading it after the load
        // also picks up what was typed in the meantime.
        const newCard = board?.getValuesOfFocusedAddItemControl();
        removeBoard();
        // Each board has its own child scope, so it can be torn down without ending the scope of
        // the view.
        boardScope = $scope.$new();
        board = $injector.get('KanbanVirtualScroller')({
          scope: boardScope,
          scrollContainer: $element.find('[kanban-view-scroll-container]'),
          list$,
          listElements$,
          view,
          viewSettingsHandler,
          parameters,
          loaded,
          missedChanges,
          buildKanbanApiParameters,
          cardDrake,
          dragGate,
          autofocusFirstAddItemControlIfKanbanListIsEmpty: isFirstBuild && !$injector.get('tavrinIsOnMobile'),
          hasPermissionsToAddCategories$,
          hasPermissionsToAddListUsers$,
          onLoadFailed: showLoadFailure,
          updateMobileScrollSnappingState,
        });
        isFirstBuild = false;
        if (newCard) board.continueNewCard(newCard);
      }

      // The reference is cleared first, so handlers that run during $destroy no longer find the
      // board. AngularJS ignores a second $destroy of the same scope, so repeated calls do no
      // harm.
      function removeBoard() {
        board = undefined;
        boardScope?.$destroy();
      }

      // While a round is running, a call only marks its data as outdated. If the filter changes
      // during a load, for example, the running build drops its result and the loop starts a
      // second round with the new filterTree.
      async function rebuildKanbanView() {
        isOutdated = true;
        if (isBuilding || isDestroyed) return;
        isBuilding = true;
        // Somebody who is typing a new card can go on until the new board is loaded.
        if (!board?.getValuesOfFocusedAddItemControl()) removeBoard();
        try {
          while (isOutdated && !isDestroyed) await build();
        } catch (error) {
          // Also removes a board that was kept for somebody typing. With no board left, the retry
          // action of the failure message requests a complete rebuild.
          removeBoard();
          console.error('Could not initialize kanban.', error);
        }
        // Reached after success and failure alike, so a later request can start again and the
        // loading state does not stay on.
        isBuilding = false;
        if (isDestroyed) return;
        CollectionService.setCollectionLoadingTo(false);
        // Code after an await runs outside the AngularJS digest, so the template would not be
        // updated without this.
        $scope.$applyAsync();
      }
      // Waits until dragGate is idle, so that the board is not replaced under a card being
      // dragged.
      const requestRebuild = () => dragGate.whenIdle(() => void rebuildKanbanView());

      // Compares contents, not objects: switching from filter A to B and back to A within the
      // delay loads nothing. The loading state set here is ended by rebuildKanbanView.
      const onFilterChanged = debounce((filter: ListFilter | null) => {
        const tree = toFilterTree(filter);
        if (isEqual(tree, filterTree)) return;
        filterTree = tree;
        CollectionService.setCollectionLoadingTo(true);
        requestRebuild();
      }, FILTER_DELAY);

      // settings$ is updated before the layout is compared, so its followers see every change. A
      // new aggregateBy, for instance, gets no further than this, while a new sortByX also
      // requests a rebuild.
      function onViewChanged() {
        const [former, settings] = [settings$.getValue(), cloneDeep(view.getSettings<KanbanViewSettings>())];
        if (isEqual(former, settings)) return;
        settings$.setValue(settings);
        if (!isEqual(pickLayout(former), pickLayout(settings))) requestRebuild();
      }

      // A change of the fields requests a rebuild only if the settings no longer fit them. Entry
      // changes are collected only during a build.
      onScopeEnd(
        $scope,
        view.onChange(onViewChanged),
        CollectionService.onSelectedFilterChanged(onFilterChanged),
        listElements$.onChange(() => hasValidSettings() || requestRebuild()),
        entriesModel.subscribe((changes) => isBuilding && missedChanges.push(changes)),
        entriesModel.onReloadNeeded(requestRebuild),
        $injector.get('KanbanShortcutsFactory')(() => board).destroy,
        () => {
          // Stops a load still in progress from creating a board or showing an error. The board
          // scope needs no call here, since AngularJS destroys child scopes along with their
          // parent.
          isDestroyed = true;
          board = undefined;
          // A delayed filter event would otherwise still fire after the view is gone.
          onFilterChanged.cancel();
        },
      );

      /* ------------------------------------------------------------ focus and dragging */

      function scrollToCellOf(element: Element) {
        const { index } = $injector.get('VirtualScroller').ATTRIBUTES;
        const [rowIndex, columnIndex] = [classes.row, classes.column].map((name) => element.closest(`.${name}`)?.getAttribute(index));
        // The attributes are strings, so the index "0" passes this check; only a missing or empty
        // one ends the function.
        if (!rowIndex || !columnIndex) return;
        const position = { rowIndex: Number(rowIndex), columnIndex: Number(columnIndex) };
        board?.kanbanListScroller.scrollTo({ ...position, animationDuration: 200, minimalMovement: true });
      }
      // The browser cannot scroll a virtual scroller to the focused element.
      $element.on('focusin', `.tavrin-add-item-control, .${classes.header}`, ({ target }) => {
        // Buttons clicked with the mouse normally do not match, so the board does not move under
        // the pointer.
        if (target.matches(':focus-visible')) scrollToCellOf(target);
      });

      const selectionFocus: SelectionFocus = {
        // The last selected entry is the cursor. There is none if nothing is selected or if the
        // select-all flag is set, as no single entry stands out then.
        getCursor: () => (selection.getSelectAllFlag({ listId }) ? undefined : selection.getSelectedListEntryUuids({ listId }).at(-1)),
        isSelected: (listEntryUuid) => selection.isListEntrySelected({ listId, listEntryUuid, isDeprecated: false }),
        onChange: selection.onChange,
        onItemsChange: CollectionService.onVisibleEntriesChanged,
        locate: (uuid) => board?.locate(uuid),
        // Selects at once and scrolls once the column and section of the entry are known. The
        // board is read again at that point because it may have been replaced. A card the cell
        // does not find has the index -1, which is raised to 0, the start of the cell.
        select(uuid) {
          selection.replaceSelection({ listId, selectedUuids: [uuid] });
          void board?.getValuesXYForListEntryUuid(uuid).then((values) => {
            const cell = board?.listApi(values);
            cell?.reveal(Math.max(0, cell.indexOf(uuid)));
          });
        },
      };

      expose($scope, {
        view,
        list$,
        listElements$,
        settings$,
        viewSettingsHandler,
        selectionFocus,
        isOnMobilePhone: $injector.get('tavrinIsOnMobilePhone'),
        mobileScrollSnappingState$,
        scrollSnappingDots$: computed($scope, [mobileScrollSnappingState$], ({ columnCountWithoutAddColumn: count }) =>
          count > MAX_SCROLL_SNAPPING_DOTS ? [] : range(count),
        ),
        listEntriesDragAndDrop: makeCardDragAndDrop($injector, {
          scope: $scope,
          element: $element,
          list: given.list,
          // A function rather than the board itself, because every rebuild creates another one.
          getBoard: () => board,
          // Both a missing and an empty orderBy count as not ordered.
          isOrderedByField: () => Boolean(settings$.getValue().orderBy?.length),
          scrollToCellOf,
          onDrakeReady(drake) {
            cardDrake = drake;
            dragGate.follow(drake);
          },
        }),
      });
      // Comes last, so that the listeners and the drag and drop are set up before the first load
      // is requested.
      requestRebuild();
    },
  ),
});
