/*
 * Wires the controller of a component that loads entries and shows them as one column of rows.
 * Lists and their fields are turned into sources, the sources drive the loading, and the loaded
 * entries pass through grouping into rows, from which the row count, the rendered part, keyboard
 * selection and PDF export are derived. The steps are linked by observables on the component's
 * scope, so a change upstream flows down by itself. The first sources are set only at the end of
 * the controller, once everything that follows them exists.
 */
import { keyBy } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { makeLoadFailure } from '../../binding/failedLoad';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { FilterTree, List, ListElement, ListEntry, OrderTerm } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { ViewModel } from '../../workspaces/contracts';
import type { AddItemControlConfig, GroupedListEntriesApi } from '../contracts';
import { toPdfRows } from '../print/pdfRows';
import { makeAddLineConfig } from './addLineConfig';
import { makeEntryLoading } from './entryLoading';
import { makeKeyboardSelection } from './keyboardSelection';
import { followListFacts } from './listFacts';
import { makeRenderedRows } from './renderedRows';
import { makeReordering } from './reordering';
import { buildRows, type EntryGroupDescription, type EntryRow, groupEntries, noteMoves } from './rows';
import { followSources, type Source } from './sources';

/**
 * Host functions that take these locals are called once per list, with the fields of that list
 * alone.
 */
type OfList = { list: List; listElements: ListElement[] };
type OfEntry = OfList & { listEntry: ListEntry };

interface Bindings {
  lists$: ReadOnlyObservableValue<List[] | null>;
  /**
   * Read only while the sources are built, so a changed order takes effect when the lists, their
   * fields or filterDependencies$ change.
   */
  orderBy(locals: OfList): OrderTerm[];
  /** May throw if the filter does not fit the list. */
  filter(locals: OfList): FilterTree;
  /**
   * A change rebuilds the sources. If splitElementsFilter is bound, it also publishes the badge
   * configuration again.
   */
  filterDependencies$: ReadOnlyObservableValue<unknown>;
  view?: ViewModel;
  badgeConfig?: object;
  /**
   * Only the result false leaves the source out. undefined, null or 0 keep it.
   */
  sourceFilter?(locals: OfList & { source: Source }): unknown;
  addItemControlConfig$?: ReadOnlyObservableValue<Partial<AddItemControlConfig> | null | undefined>;
  /** Entries that are shown in order among those of the sources, such as coming occurrences. They are not counted as loaded. */
  additionalEntries$?: ReadOnlyObservableValue<ListEntry[] | undefined>;
  allowDragAndDrop: boolean;
  dragAndDropDisabled$?: ReadOnlyObservableValue<boolean>;
  customSplitElements?(locals: object): ListElement[];
  /**
   * Works like sourceFilter: a field is hidden only by the result false.
   */
  splitElementsFilter?(locals: object): unknown;
  onListEntriesChanged?(locals: { listEntries: ListEntry[]; skipped: number }): void;
  /**
   * An entry for which this returns undefined belongs to no group and therefore gets no row.
   */
  groupBy?(locals: OfEntry): EntryGroupDescription | undefined;
  groupByDependencies$?: ReadOnlyObservableValue<unknown>;
  /**
   * Takes precedence over groupBy, and is called only when there is at least one entry.
   */
  buildGroups?(locals: {
    listEntries: ListEntry[];
    listElementsPerList: Readonly<Record<number, ListElement[]>> | null;
    listsById: Readonly<Record<number, List>>;
  }): EntryGroupDescription[];
  shortcuts?: boolean;
  swipeMenuEnabled$?: ReadOnlyObservableValue<boolean>;
  /**
   * Counts as true if missing. Even then the placeholder appears only when there are no groups, no
   * rows to expect and no failed loading.
   */
  showPlaceholder$?: ReadOnlyObservableValue<boolean>;
  placeholderText$?: ReadOnlyObservableValue<string | null | undefined>;
  /**
   * Written by this component, not read: the host passes an observable and gets the reloading
   * state in it.
   */
  isReloading$?: Observable<boolean>;
  /**
   * Filled while the controller is set up and reset to null when the scope ends, so the host must
   * expect null before and after.
   */
  api$?: Observable<GroupedListEntriesApi | null>;
}

const dataKey = 'tavrinGroupedListEntriesApi';

/** Shows the entries of one or several lists as a long column of cards, grouped if the host wants it. */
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
      'MobileStateTransitionService',
      'SharedAppLogic',
      'tavgularBindings',
      'tavrinIsOnMobile',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope: angular.IScope,
      $transclude,
      $translate,
      MobileStateTransitionService,
      SharedAppLogic,
      tavgularBindings,
      tavrinIsOnMobile,
    ) => {
      // The symbols have to agree with the Bindings interface by hand: a question mark where the
      // property is optional, and a dollar sign where the host's value arrives as a read-only
      // observable.
      const bound = tavgularBindings<Bindings>($scope.$parent, $attrs, {
        lists$: '$',
        orderBy: '&',
        filter: '&',
        filterDependencies$: '$',
        view: '?*',
        badgeConfig: '?*',
        sourceFilter: '?&',
        addItemControlConfig$: '?$',
        additionalEntries$: '?$',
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
      // Ties a subscription to the scope. The stream and onChange calls below return the function
      // that ends them, and it is passed on here.
      const follow = (end: () => void) => onScopeEnd($scope, end);

      // As long as the host has no lists, null becomes an empty array. Deprecated lists are
      // dropped here once, so sources, label, add line and export do not have to check for them.
      const lists$ = computed($scope, [bound.lists$], (lists) => (lists ?? []).filter((list) => !list.deprecated_at));
      const listsById$: ReadOnlyObservableValue<Record<number, List>> = computed($scope, [lists$], (lists) => keyBy(lists, 'id'));
      // The function declaration is hoisted and can be passed on here, but it uses failure, which
      // is initialised further down. The callback must therefore not run before the controller has
      // got that far.
      const facts = followListFacts($scope, $injector, { listsById$, onFailed: reportLoadingFailed });
      const { listElementsPerList$, createPermissions$, updatePermissions$ } = facts;

      const sources$ = ObservableValue.withOptions<Source[]>([], { distinctUntilChanged: true });
      // Gives at most one source per list, in the order of lists$. With lists 3, 5 and 8, fields
      // for 3 and 8 only, and a sourceFilter that returns false for 8, the result is the single
      // source of list 3. An empty result can also mean that the fields have not arrived yet.
      function buildSources(): Source[] {
        const elementsPerList = listElementsPerList$.getValue();
        if (!elementsPerList) return [];
        return lists$.getValue().flatMap((list) => {
          const listElements = elementsPerList[list.id];
          if (!listElements) return [];
          let filter: FilterTree;
          try {
            // Only this call is guarded. An error thrown by orderBy or sourceFilter is passed on
            // to the caller.
            filter = bound.filter({ list, listElements });
          } catch {
            return []; // the host's filter does not fit the list
          }
          // Whatever isFilterEmpty accepts is replaced by a plain empty object, so differently
          // shaped empty filters lead to the same source.
          const source = {
            listId: list.id,
            orderBy: bound.orderBy({ list, listElements }),
            filter: isFilterEmpty(filter) ? {} : filter,
          };
          return bound.sourceFilter?.({ source, list, listElements }) === false ? [] : [source];
        });
      }

      const animationsAreActive$ = ObservableValue(false);
      let animationTimer: ReturnType<typeof setTimeout> | undefined;
      const loaded = followSources({
        $injector,
        scope: $scope,
        sources$,
        listsById$,
        listElementsPerList$,
        // Each live change restarts the timer, so animations end 100 ms after the last one. With
        // changes at 0 and 60 ms, they stay active until 160 ms.
        onLiveChange() {
          animationsAreActive$.setValue(true);
          clearTimeout(animationTimer);
          animationTimer = setTimeout(() => animationsAreActive$.setValue(false), 100);
        },
      });

      // Without fields there are no sources, so retrying the entries alone would have nothing to
      // load. Both loading and facts are looked up when the user retries, not now.
      const failure = makeLoadFailure($scope, $injector, () =>
        // loading the fields also loads the entries
        listElementsPerList$.getValue() ? loading.retry() : facts.reloadFields(),
      );
      // Failures of the fields and of the entries both end up here and share one key and one
      // message.
      function reportLoadingFailed() {
        failure.show({
          message: $translate.instant('LIST_ENTRIES.ERRORS.LOADING_FAILED', {
            entryNamePlural: $translate.instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL'),
          }),
          uniqueKey: 'tavrin-grouped-list-entries--loading-failed',
        });
      }
      // A function rather than a stored element, so the search runs at the time of use and finds
      // what the template has rendered by then.
      const findScrollContainer = () => $element.find('.tavrin-grouped-list-entries__scroll-container');
      const loading = makeEntryLoading({ scope: $scope, $injector, sources$, loaded, findScrollContainer, onFailed: reportLoadingFailed });
      const { initialLoadInProgress$, entriesAreReloading$, loadMoreListEntries, loadAllListEntries } = loading;
      if (bound.isReloading$) follow(entriesAreReloading$.stream((isReloading) => bound.isReloading$!.setValue(isReloading)));
      // No sources can mean two things. With two lists whose fields are still null, the answer is
      // not known yet and nothing happens here. With no lists, or with fields but no usable
      // source, the loading is run on the empty set.
      const updateSources = () => {
        sources$.setValue(buildSources());
        // there is nothing to load
        if (sources$.getValue().length === 0 && (listElementsPerList$.getValue() || lists$.getValue().length === 0)) void loading.reload();
      };

      const listEntries$ = loaded.entries$;
      const groups$: ReadOnlyObservableValue<EntryGroupDescription[]> = computed(
        $scope,
        [listEntries$, listElementsPerList$, listsById$, bound.groupByDependencies$, bound.additionalEntries$],
        (_loaded, listElementsPerList, listsById, _dependencies, additionalEntries) => {
          // The first argument only triggers the computation. The entries are fetched again from
          // loaded, which puts the additional ones in among them.
          const listEntries = loaded.getEntriesWith(additionalEntries ?? []);
          if (listEntries.length === 0) return [];
          if (bound.buildGroups) return bound.buildGroups({ listEntries, listElementsPerList, listsById });
          if (!bound.groupBy) return [{ id: null, title: null, listEntries }];
          // While the list or its fields are missing, the callback gives undefined, so groupBy can
          // rely on having both.
          return groupEntries(listEntries, (listEntry) => {
            const list = listsById[listEntry.listId];
            const listElements = listElementsPerList?.[listEntry.listId];
            return list && listElements && bound.groupBy!({ list, listEntry, listElements });
          });
        },
      );
      // Kept outside the observable because the next computation compares its rows with these. It
      // has to be replaced after noteMoves, or the comparison would be between equal rows.
      let lastRows: readonly EntryRow[] = [];
      const rows$ = computed($scope, [groups$], (groups) => {
        const rows = buildRows(groups, loaded.getSkipped());
        // Moves get a time only if the change came from others. Otherwise undefined is passed.
        noteMoves(rows, lastRows, loaded.isChangedByOthers() ? performance.now() : undefined);
        lastRows = rows;
        return rows;
      });
      /** Among the loaded entries, only those with a group have a row. */
      const rowCount$ = computed($scope, [loaded.total$, rows$], (total, rows) => total - listEntries$.getValue().length + rows.length);
      // Rows without a uuid or an entry become an empty array, which flatMap drops. What remains
      // are the entries in the order shown, which keyboard selection and the host's callback work
      // with.
      const sortedListEntriesAfterGrouping$ = computed($scope, [rows$], (rows) =>
        rows.flatMap(({ uuid, listEntry }) => (uuid && listEntry) || []),
      );
      if (bound.onListEntriesChanged) {
        follow(
          sortedListEntriesAfterGrouping$.stream((listEntries) =>
            bound.onListEntriesChanged!({ listEntries, skipped: loaded.getSkipped() }),
          ),
        );
      }

      const rendered = makeRenderedRows({ scope: $scope, $injector, element: $element, rows$, rowCount$, getSkipped: loaded.getSkipped });
      const { scroller, forceRerender } = rendered;
      // The loading had to be created before the rows, since they are computed from loaded
      // entries. It learns which rows are in view only here.
      loading.loadWhatComesIntoView({ ...rendered, rows$, rowCount$ });

      // On top of the first load, this waits for a running state transition to finish.
      const readyToRender$ = computed(
        $scope,
        [initialLoadInProgress$, MobileStateTransitionService.inProgress$],
        (isLoading, isMoving) => !isLoading && !isMoving,
      );
      // The list may still have entries if loading has failed, or if only entries without a group have been loaded so far.
      const showPlaceholder$ = computed(
        $scope,
        [bound.showPlaceholder$, groups$, loading.hasLoadingFailed$, rowCount$],
        (isWanted, groups, hasFailed, rowCount) => (isWanted ?? true) && groups.length === 0 && !hasFailed && rowCount === 0,
      );

      // The host's badgeConfig comes last and so wins over these defaults. If there is a view, its
      // settings then replace the two values for the number of elements and the image position.
      const badgeConfig$ = ObservableValue<Record<string, unknown>>({
        maxNumberOfElementsInBadge: 'MAX',
        imagePosition: 'right',
        // If the host binds no filter, the call gives undefined, which is not false, so every
        // field is shown.
        splitElementsFilter: (args: object) => bound.splitElementsFilter?.(args) !== false,
        customSplitElements: bound.customSplitElements ?? null,
        showOnlyTime: () => false,
        onOpen() {},
        noActionOnOpen: false,
        oneLine: true,
        ...bound.badgeConfig,
      });
      if (bound.view) {
        // Copies the current value first, so that the other badge options survive a change of the
        // view. A setting that is undefined falls back to the default.
        const followView = () => {
          const { maxNumberOfElementsInBadge = 'MAX', badgeImagePosition = 'right' } = bound.view!.getSettings();
          badgeConfig$.setValue({ ...badgeConfig$.getValue(), maxNumberOfElementsInBadge, imagePosition: badgeImagePosition });
        };
        followView();
        follow(bound.view.onChange(followView));
      }

      // The host's choice of fields may depend on them: a task that becomes overdue also shows its date.
      for (const dependency$ of bound.splitElementsFilter ? [bound.filterDependencies$, bound.groupByDependencies$] : [])
        if (dependency$) follow(dependency$.onChange(() => badgeConfig$.setValue({ ...badgeConfig$.getValue() })));

      const addLine = makeAddLineConfig({
        scope: $scope,
        $injector,
        config$: bound.addItemControlConfig$,
        lists$,
        listsById$,
        listElementsPerList$,
        createPermissions$,
        initialLoadInProgress$,
        sources$,
        getFilter: bound.filter,
      });

      // isDestroyed is passed as a function because the flag changes later. Passing its value
      // would fix it at false.
      const keyboard = makeKeyboardSelection({
        scope: $scope,
        $injector,
        element: $element,
        isWanted: bound.shortcuts ?? true,
        lists$,
        sources$,
        rows$,
        entries$: sortedListEntriesAfterGrouping$,
        loaded,
        scroller,
        loadPage: loading.loadPage,
        isDestroyed: () => isDestroyed,
      });

      // A placeholder text of null or undefined gives way to the translated default, while an
      // empty string stays empty. The invitation to write needs undefined: with null, the default
      // text is shown without it.
      expose($scope, {
        listsById$,
        listElementsPerList$,
        listEntries$,
        filteredTotal$: loaded.total$,
        groups$,
        rows$,
        rowCount$,
        ...rendered.shown,
        sortedListEntriesAfterGrouping$,
        initialLoadInProgress$,
        entriesAreReloading$,
        animationsAreActive$,
        readyToRender$,
        showPlaceholder$,
        badgeConfig$,
        ...addLine,
        swipeMenuEnabled$: bound.swipeMenuEnabled$ ?? ObservableValue(true),
        placeholderText$: computed(
          $scope,
          [bound.placeholderText$, lists$],
          (text, lists) =>
            text ?? $translate.instant('NO_ENTRIES', SharedAppLogic.getEntryInterpolateParamsForList(lists.length === 1 ? lists[0] : null)),
        ),
        /** Whether the placeholder invites the user to type in the row above. On touch devices, that row has a button instead. */
        invitesToWrite$: computed(
          $scope,
          [addLine.addItemControlConfig$, bound.placeholderText$],
          (config, text) => config !== null && text === undefined && !tavrinIsOnMobile,
        ),
        hasPlaceholder: $transclude.isSlotFilled('placeholder'),
        hasGroupTitle: $transclude.isSlotFilled('groupTitle'),
        ...keyboard,
        label$: computed($scope, [lists$], (lists) => lists.map(({ name }) => name).join(', ')),
        loadMoreListEntries,
        loadAllListEntries,
        forceRerender,
        // Only entry rows carry a uuid attribute. Rows of other types have no entry to read it
        // from.
        getAttributesForRow: ({ type, listEntry }: EntryRow) => (type === 'listEntry' ? { listEntryUuid: listEntry!.uuid } : {}),
        dragAndDropConfig: bound.allowDragAndDrop
          ? makeReordering({
              $injector,
              rows$,
              updatePermissions$,
              // Asked at each call, so the host can switch dragging on and off without a new
              // configuration. A missing binding counts as enabled.
              isDisabled: () => Boolean(bound.dragAndDropDisabled$?.getValue()),
              getScrollContainer: findScrollContainer,
              forceRerender,
            })
          : null,
      });

      const exportAsPDF: GroupedListEntriesApi['exportAsPDF'] = async ({ title, filterListElements }) => {
        const { makeRowsPdf } = await $injector.get('tavrinLazyLoad').load('tavrin.list.export', ['makeRowsPdf']);
        // This is a promise that is passed on without waiting, so makeRowsPdf is called while the
        // entries may still be loading.
        const rows = loadAllListEntries().then(() => {
          const shown = lists$.getValue().map((list) => ({
            list,
            listElements: filterListElements({ list, listElements: listElementsPerList$.getValue()?.[list.id] ?? [] }),
          }));
          // The rows have to be read after loadAllListEntries has finished. Read earlier, they
          // would lack the entries not loaded until then.
          return toPdfRows($injector, rows$.getValue(), shown);
        });
        return makeRowsPdf({ title, rows });
      };

      const api: GroupedListEntriesApi = { listsById$, listElementsPerList$, listEntries$, forceRerender, exportAsPDF };
      // The same object is offered in two ways, as data on the element and through the host's
      // binding. Both are withdrawn when the scope ends.
      $element.data(dataKey, api);
      bound.api$?.setValue(api);

      // The first run must come after loading and its followers are set up. Later runs are
      // triggered by the three observables below.
      updateSources();
      for (const source of [lists$, listElementsPerList$, bound.filterDependencies$]) follow(source.onChange(updateSources));
      // Clearing the timer keeps it from writing to animationsAreActive$ after the scope has
      // ended.
      follow(() => {
        isDestroyed = true;
        clearTimeout(animationTimer);
        $element.removeData(dataKey);
        bound.api$?.setValue(null);
      });
    },
  ),
});
