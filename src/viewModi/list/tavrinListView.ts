/*
 * Prepares everything the list view shows and does. The list, its fields and the view are followed
 * as observables, and the task data, filter, counts and flags are derived from them, so changes by
 * other clients reach the page without a reload. Filter, order and grouping are handed out through
 * the scope, and the loaded entries come back through setVisibleEntries, which triggers the
 * counting of done ones. CollectionService is the link to the rest of the page: it supplies the
 * selected filter and receives the totals. The subscriptions end with the scope.
 */
import { inDigest } from '../../binding/digest';
import { followRight, hasRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, followResource, onScopeEnd } from '../../binding/screen';
import { getFocused, isTextField } from '../../binding/utils/focus';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listAddons } from '../../shared/constants/addons';
import type { FilterTree, List, ListElement, ListEntry, OrderTerm } from '../../shared/records';
import { getTaskProgress, type TaskData } from '../../shared/utils/entries/tasks';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { newEntryPlace } from '../../shared/utils/texts/textPlace';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';
import { followEntryCounts } from '../entryData/entryCounts';
import { buildDoneFilter, buildGroups } from './doneEntries';

/**
 * The uuid breaks ties, so entries with the same sortOrder keep a fixed order from one loaded page
 * to the next.
 */
const manualOrder: OrderTerm[] = [
  { column: 'sortOrder', direction: 'asc' },
  { column: 'uuid', direction: 'asc' },
];
const openFirst: OrderTerm[] = [{ column: 'taskIsDone', direction: 'asc' }, ...manualOrder];

interface ListViewSettings extends ViewSettings {
  /** For task lists. */
  doneTasksAreVisible?: boolean;
}

/**
 * The list, its fields and the filter are used as starting values. Later states come from list$,
 * listElements$ and CollectionService, so code that runs later must read those instead.
 */
interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

/** The default view of a list. Shows all entries below each other, and those of a task list split into open and done ones. */
lazyModule('tavrin.viewModi.list').component('tavrinListView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.list/list-view',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$state',
      '$translate',
      'AuthenticationService',
      'BulkOperationService',
      'CollectionService',
      'CollectionServiceSelectedEntries',
      'EntryService',
      'TavrinStore',
      'tavgularComponentBindings',
      'tavrinIsOnMobile',
      'tavrinIsOnMobilePhone',
      'utils',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope,
      $state,
      $translate,
      AuthenticationService,
      BulkOperationService,
      CollectionService,
      CollectionServiceSelectedEntries,
      EntryService,
      TavrinStore,
      tavgularComponentBindings,
      tavrinIsOnMobile,
      tavrinIsOnMobilePhone,
      utils,
    ) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', filter: '*', listElements: '*', view: '*' });
      const { view } = given;
      const listId = given.list.id;
      const elementcategories = Object.values(TavrinStore.getEcMap());

      const list$ = followResource($scope, TavrinStore.list({ id: listId }), given.list);
      const listElements$ = followResource($scope, TavrinStore.elements({ listId }), given.listElements, ({ elements }) => elements);
      // Each change passes on the same view object, so compare its settings and not its identity.
      const view$ = followChanges($scope, view, () => view);

      // Null means that the list is not handled as a task list. Then there is a single group
      // without a title, the manual order applies and no done filter is added.
      const taskData$ = computed($scope, [list$, listElements$], (list, listElements) =>
        utils.getTaskData({ list, listElements, elementcategories }),
      );
      // The view reports any change of its settings. Equal values are dropped here, so that an
      // unrelated setting does not make the entries reload or regroup.
      const doneTasksAreVisible$ = ObservableValue.withOptions(true, { distinctUntilChanged: true });
      onScopeEnd(
        $scope,
        view$.stream((current) => doneTasksAreVisible$.setValue(current.getSettings<ListViewSettings>().doneTasksAreVisible ?? true)),
      );

      /* ------------------------------------------------------------- filter and totals */

      const baseFilterTree$ = ObservableValue.withOptions<FilterTree>(given.filter?.buildFilterCriteria() ?? {}, {
        distinctUntilChanged: true,
      });
      // A removed filter becomes an empty tree instead of null, because the counts, the done
      // filter and the placeholder all expect a tree.
      onScopeEnd(
        $scope,
        CollectionService.onSelectedFilterChanged((filter) =>
          baseFilterTree$.setValue(filter?.buildFilterCriteria() ?? ({} as FilterTree)),
        ),
      );

      // Writes the loading state and both totals into CollectionService, from where countDone
      // reads the filtered total. The delay gathers quick changes of the filter into one count.
      onScopeEnd(
        $scope,
        followEntryCounts({
          baseFilterTree$,
          count: (filter) => TavrinStore.entries({ listId }).count({ filter }),
          page: CollectionService,
          delay: utils.debounceValueForReloadingViewsAfterFilterChanged,
        }),
      );

      // entries are loaded in pages, so the done ones can be counted only after the last page
      const visibleEntries$ = ObservableValue<ListEntry[]>([]);
      const doneCount$ = ObservableValue<number | null>(null);
      /** True if all remaining entries are done and hidden, so that the page does not claim that the list is empty. */
      const areAllDone$ = ObservableValue(false);
      // With 30 of 50 matching entries loaded, doneCount$ is null. With all 50 loaded and 12 of
      // them done it is 12, and with none done it is null again. If done entries are hidden, no
      // entry is loaded and the filtered total is 3, areAllDone$ becomes true.
      const countDone = () => {
        const listEntries = visibleEntries$.getValue();
        const isComplete = listEntries.length === CollectionService.countFilteredEntries();
        doneCount$.setValue(isComplete ? getTaskProgress({ taskData: taskData$.getValue(), listEntries }).done || null : null);
        const isHidingDone = taskData$.getValue() !== null && !doneTasksAreVisible$.getValue();
        areAllDone$.setValue(isHidingDone && listEntries.length === 0 && CollectionService.countFilteredEntries() > 0);
      };
      // Entries and totals arrive independently and in either order, so each source has to start
      // the calculation again.
      for (const source of [visibleEntries$, doneTasksAreVisible$, taskData$]) onScopeEnd($scope, source.onChange(countDone));
      onScopeEnd($scope, CollectionService.onEntryCountsChanged(countDone));

      // Call this only while there is task data, because buildDoneFilter reads the field and the
      // done category from it. The current fields are read at each call.
      const doneFilter = (baseFilterTree: FilterTree, negated = false) =>
        buildDoneFilter({
          taskData: taskData$.getValue()!,
          listElements: listElements$.getValue(),
          elementcategories,
          baseFilterTree,
          negated,
        });

      /* -------------------------------------------------------------- adding entries */

      const selectionModeActive$ = ObservableValue(CollectionServiceSelectedEntries.isEntrySelectionModeActive({ listId }));
      onScopeEnd(
        $scope,
        CollectionServiceSelectedEntries.onChange(() =>
          selectionModeActive$.setValue(CollectionServiceSelectedEntries.isEntrySelectionModeActive({ listId })),
        ),
      );
      // what was typed before the page ended is in sight
      const hasDraft = Boolean($injector.get('TextDrafts').get(newEntryPlace(listId)));
      // On a phone the add line stays closed until the floating button opens it. A draft opens it
      // from the start.
      const addEntryControlIsVisibleOnMobilePhone$ = ObservableValue(hasDraft);
      const usesDialog$ = computed($scope, [list$], (list) => EntryService.useDialogForCreationOfEntriesInList({ list }));
      const isAddLineHidden$ = ObservableValue(false);
      // A creation dialog or the selection mode hides the line on every device. The third value
      // matters on phones alone, where a line that has not been opened is hidden as well.
      onScopeEnd(
        $scope,
        ObservableValue.stream(
          [usesDialog$, selectionModeActive$, addEntryControlIsVisibleOnMobilePhone$],
          (usesDialog, isSelecting, isOpened) =>
            isAddLineHidden$.setValue(usesDialog || isSelecting || (tavrinIsOnMobilePhone && !isOpened)),
        ),
      );
      const findAddInput = () => $element.find('tavrin-add-item-control .tavrin-ui-dynamic-input');
      // Works once: it disconnects at the first input it finds, so that later redraws of the line
      // do not take the focus again.
      const lineAppears = new MutationObserver(() => {
        const input = findAddInput();
        if (input.length === 0) return;
        lineAppears.disconnect();
        // keep the focus if the user has started typing elsewhere
        if (!isTextField(getFocused())) input.trigger('focus');
      });
      onScopeEnd($scope, () => lineAppears.disconnect());
      /** The input is drawn together with the entries, which may still be loading. */
      function focusAddInput() {
        // An input that exists gets the focus at once. Otherwise the observer waits for it to be
        // drawn, and then checks first that the user is not typing elsewhere.
        const input = findAddInput();
        if (input.length > 0) input.trigger('focus');
        else lineAppears.observe($element[0], { childList: true, subtree: true });
      }
      /** The first entry of a new list can be typed at once, as in an empty board. */
      async function focusLineOfEmptyList() {
        const mayAdd = await hasRight(TavrinStore, given.list, 'createListEntries');
        // These conditions are checked after the wait for the right, since the line may have been
        // hidden or a dialog opened in the meantime.
        if (mayAdd && !isAddLineHidden$.getValue() && !getFocused()?.closest('.tavrin-ui-dialog-window')) focusAddInput();
      }
      if (!tavrinIsOnMobile) {
        // The first report of the counts decides, and the subscription ends with it, so a list
        // that is emptied later does not pull the focus. The total is checked and not the filtered
        // count, because a filter without matches does not make a list new.
        const stopWaiting = CollectionService.onEntryCountsChanged(() => {
          stopWaiting();
          if (CollectionService.countEntries() === 0) void focusLineOfEmptyList();
        });
        onScopeEnd($scope, stopWaiting);
      }
      if (tavrinIsOnMobilePhone) {
        $element.on('focusout', '.tavrin-ui-dynamic-input', ({ target }) => {
          // wait, because the entries move up, and the tap that took the focus must reach its target first
          setTimeout(() => {
            // The line stays open if the input has the focus again or still holds text.
            if (target === document.activeElement || (target as Element).textContent?.trim()) return;
            // The timer runs outside of the digest of AngularJS, so the change has to be brought
            // into one to be drawn.
            inDigest($scope, () => addEntryControlIsVisibleOnMobilePhone$.setValue(false));
          }, 100);
        });
      }

      /* ------------------------------------------------------------------- task hint */

      const isHintWanted = !AuthenticationService.isGuest() && AuthenticationService.getUserSettings().taskAddonInfoDismissed === false;
      const mayUpdate$ = followRight($scope, TavrinStore, given.list, 'updateList');
      // False for guests, and also for users whose setting is missing: only an explicit false asks
      // for the hint.
      const isHintVisible$ = ObservableValue(isHintWanted);
      // The followed list is one of the sources, so the hint disappears as soon as the list
      // becomes a task list, no matter who turned it into one.
      const taskOnboarding = {
        visible$: computed(
          $scope,
          [isHintVisible$, mayUpdate$, list$],
          (isVisible, mayUpdate, list) => isVisible && mayUpdate && !utils.isTaskList({ list }),
        ),
        // Hides the hint right away and does not wait until the setting is saved.
        dismiss() {
          isHintVisible$.setValue(false);
          void TavrinStore.dispatch(TavrinStore.currentUser().updateSettings({ taskAddonInfoDismissed: true }));
        },
        // The hint is dismissed only if the settings dialog succeeds. A cancelled dialog skips
        // that step, and the hint stays.
        async onClick() {
          const addons = $injector.get('TavrinAddonService');
          await ignoreCancel(
            addons
              .openSettingsForListAddon(list$.getValue(), addons.getListAddon(list$.getValue(), listAddons.TASKS.id))
              .then(taskOnboarding.dismiss),
          );
        },
      };

      expose($scope, {
        list$,
        listElements$,
        view,
        view$,
        lists$: computed($scope, [list$], (list) => [list]),
        workspace$: $injector.get('NavigationBarParameterService').workspace$,
        taskData$,
        doneTasksAreVisible$,
        baseFilterTree$: baseFilterTree$.readOnly(),
        filterDependencies$: computed($scope, [baseFilterTree$, doneTasksAreVisible$, taskData$], (...dependencies) => dependencies),
        groupByDependencies$: computed($scope, [doneTasksAreVisible$, taskData$], (...dependencies) => dependencies),
        selectionModeActive$: selectionModeActive$.readOnly(),
        addItemControlConfig$: computed($scope, [isAddLineHidden$], (isHidden) => (isHidden ? null : { showListSelection: false })),
        renderFloatingPlusButton$: computed(
          $scope,
          [usesDialog$, addEntryControlIsVisibleOnMobilePhone$, selectionModeActive$],
          (usesDialog) => tavrinIsOnMobilePhone && !usesDialog,
        ),
        addEntryControlIsVisibleOnMobilePhone$,
        entryNamePlural$: computed($scope, [list$], (list) => utils.getListEntryNameForList({ list, plural: true })),
        numberOfValidBadgeElements$: computed(
          $scope,
          [listElements$],
          (listElements) => listElements.filter(({ elementcategory }) => !TavrinStore.getEcMap()[elementcategory]?.isStatic).length,
        ),
        taskOnboarding,

        // Reads the current values and does not follow them. Whoever uses the groups must build
        // them again when groupByDependencies$ changes.
        buildGroups: ({ listEntries }: { listEntries: ListEntry[] }) =>
          buildGroups(listEntries, {
            taskData: taskData$.getValue(),
            doneTasksAreVisible: doneTasksAreVisible$.getValue(),
            doneTitle: $translate.instant('NEW_LIST_TEMPLATE.STAGE_CATEGORIES.DONE'),
          }),
        // Hidden done entries are excluded by the filter itself, so they are not loaded at all.
        // That is why the filtered total, which uses the plain base filter, can be above zero
        // while no entry is visible.
        getFilterTreeForGroupedListEntries: ({
          baseFilterTree,
          doneTasksAreVisible,
        }: {
          baseFilterTree: FilterTree;
          doneTasksAreVisible: boolean;
        }) => (taskData$.getValue() && !doneTasksAreVisible ? doneFilter(baseFilterTree, true) : baseFilterTree),
        getOrderByForGroupedListEntries: ({ taskData }: { taskData: TaskData | null }) => (taskData ? openFirst : manualOrder),
        doneCount$,
        areAllDone$,
        placeholderText$: computed($scope, [baseFilterTree$, areAllDone$], (filter, areAllDone) => {
          // This goes before the test of the filter, because with a filter set the matching
          // entries can also be all done and hidden.
          if (areAllDone) return $translate.instant('LIST_VIEW.ALL_DONE');
          return isFilterEmpty(filter) ? undefined : $translate.instant('LIST_VIEW.NOTHING_MATCHES');
        }),
        // The sole source of visibleEntries$, whose change runs countDone.
        setVisibleEntries(listEntries: ListEntry[], skipped: number) {
          CollectionService.setVisibleEntries(listEntries, skipped);
          visibleEntries$.setValue(listEntries);
        },

        // The flag is not set here. It follows the settings of the view through view$, as it does
        // for a change from elsewhere.
        setDoneTasksVisibility(isVisible: boolean) {
          view.extendSettings<ListViewSettings>({ doneTasksAreVisible: isVisible });
          return view.save();
        },
        // Asks for a fresh count, because doneCount$ is unknown until the last page is loaded. The
        // action covers the done entries that match the current filter, loaded or not.
        async bulkActionForDoneListEntries() {
          const filter = doneFilter(baseFilterTree$.getValue());
          const { filteredTotal } = await TavrinStore.entries({ listId }).count({ filter });
          return BulkOperationService.openModalAndSetValues({
            filter,
            listEntriesFilteredTotal: filteredTotal,
            availableListElementsInDialog: listElements$.getValue(),
            selectedListElementInDialog: taskData$.getValue()!.listElement,
            list: list$.getValue(),
            elementcategories,
            useSelection: false,
          });
        },
        // No uuids are listed, since the filter alone describes the entries. It includes the base
        // filter, so done entries that the page filters out are left alone.
        deprecateDoneListEntries: () =>
          BulkOperationService.deprecateListEntriesViaFilter({
            list: list$.getValue(),
            listElements: listElements$.getValue(),
            listEntryUuids: [],
            shouldDeleteAll: true,
            filter: doneFilter(baseFilterTree$.getValue()),
          }),

        ignoreCancel,

        onFloatingPlusButtonClicked() {
          addEntryControlIsVisibleOnMobilePhone$.setValue(true);
          // The line is drawn after this handler has returned, so the search for its input is put
          // off until then.
          setTimeout(focusAddInput);
        },
        goHome: () => $state.go('index'),
        openGlobalAddEntryModal: () => ignoreCancel($injector.get('GlobalAddEntryService').openDialog()),
      });
    },
  ),
});
