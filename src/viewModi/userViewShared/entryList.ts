import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { AddItemControlConfig, GroupedListEntriesApi } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTerm, List, ListElement, ListEntry, OrderTerm } from '../../shared/records';
import { type FilterTreeBuilder, makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { followComingOccurrences } from './comingOccurrences';
import { byListAndManualOrder, type EntryGroup, getListGroup } from './listGroups';
import type { DateRange } from './taskViews';
import type { ListWithElements, UserViewFrame } from './userViewFrame';

type Observable<Value> = ReadOnlyObservableValue<Value>;

/** Configures the entries of a list-like user view. */
export interface EntryListConfig {
  frame: UserViewFrame;
  /** Replaces the lists of the source filter, whose row is then missing in the settings. */
  lists$?: Observable<List[]>;
  /** Returns the view's own terms for a list, which are added to the user's filter. Null leaves the list out. */
  getTerms(source: ListWithElements & { filterBuilder: FilterTreeBuilder }): FilterTerm[] | null;
  /** Adds the terms of the edition. */
  hasEditionTerms?: boolean;
  /** By default, entries are ordered by list, and then as the user has sorted each list. */
  getOrderBy?(source: ListWithElements): OrderTerm[];
  /** The observables that `getTerms` and `getOrderBy` read. */
  dependencies?: Observable<unknown>[];
  /** By default, entries are grouped by list. */
  getGroup?(source: ListWithElements & { listEntry: ListEntry }): EntryGroup;
  groupDependency$?: Observable<unknown>;
  /** True if the ids of the groups are list ids. By default, this is so unless `getGroup` is set. */
  isGroupedByList$?: Observable<boolean>;
  splitElementsFilter?(field: { listElement: ListElement; listEntry: ListEntry }): boolean;
  /** Whether the day of a date is clear from its place. */
  showOnlyTime?(field: { listElement: ListElement; listElements: ListElement[]; listEntry: ListEntry }): boolean;
  addItemControlConfig$?: Observable<AddItemControlConfig>;
  /** Two translation ids: what is missing, and what the user can do about it. */
  placeholder?: [string, string?];
  /** Also shows the coming occurrences of recurring entries in this range. */
  comingIn$?: Observable<DateRange>;
  /** Nothing is loaded before this is true. */
  isReady$?: Observable<boolean>;
}

/** Shows the entries of a list-like user view, and its rows in the view settings. */
lazyModule('tavrin.viewModi.userViewShared').component('tavrinUserViewEntryList', {
  templateUrl: '/lazy-modules/tavrin.viewModi.userViewShared/entry-list',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$state', 'appConfig', 'tavgularComponentBindings'],
    ($attrs, $injector, $scope, $state, appConfig, tavgularComponentBindings) => {
      const { config } = tavgularComponentBindings<{ config: EntryListConfig }>($scope, $attrs, { config: '*' });
      const { frame, getGroup = getListGroup, getOrderBy = () => byListAndManualOrder } = config;
      const { view, elementcategories } = frame;
      const lists$ = config.lists$ ?? frame.lists$;
      const isGroupedByList$ = config.isGroupedByList$ ?? ObservableValue(!config.getGroup);
      const api$ = ObservableValue<GroupedListEntriesApi | null>(null);

      const withBuilder = (source: ListWithElements) => ({
        ...source,
        filterBuilder: makeFilterTreeBuilder({ listElements: source.listElements, elementcategories }),
      });
      function getFilterTree(given: ListWithElements) {
        const source = withBuilder(given);
        const terms = config.getTerms(source);
        if (!terms) return undefined;
        const editionTerms =
          config.hasEditionTerms && appConfig.getInContext('additionalFilterTerms', { ...source, elementcategories, view });
        return source.filterBuilder.filterTree({ terms: [...terms, ...(editionTerms || [])], baseTree: frame.concretizeFilter(given) });
      }

      const filterDependencies$ = computed(
        $scope,
        [frame.filterLogic.debouncedVirtualFilterTree$, frame.virtualElements$, ...(config.dependencies ?? [])],
        (...values) => values,
      );

      expose($scope, {
        view,
        view$: frame.view$,
        virtualElements$: frame.virtualElements$,
        lists$,
        api$,
        hasSourceFilter: !config.lists$,
        isReady$: computed($scope, [frame.virtualElementsLoaded$, config.isReady$ ?? ObservableValue(true)], (...states) =>
          states.every(Boolean),
        ),
        getFilterTree,
        sourceFilter: (source: ListWithElements) => config.getTerms(withBuilder(source)) !== null,
        filterDependencies$,
        comingOccurrences$: config.comingIn$
          ? followComingOccurrences({ $injector, $scope }, { frame, lists$, range$: config.comingIn$, getFilterTree, filterDependencies$ })
          : null,
        getOrderBy,
        getGroup,
        groupDependency$: config.groupDependency$ ?? ObservableValue(null),
        isGroupedByList$,
        getListUrl(listId: number) {
          const list = lists$.getValue().find(({ id }) => id === listId);
          return list && $state.href('list', { listShortId: list.shortId }, { inherit: false });
        },
        badgeConfig: config.showOnlyTime && { showOnlyTime: config.showOnlyTime },
        splitElementsFilter: config.splitElementsFilter ?? (() => true),
        addItemControlConfig$: config.addItemControlConfig$ ?? ObservableValue(null),
        placeholder$: computed($scope, [frame.filterLogic.filterIsEmpty$], (isEmpty) =>
          isEmpty ? (config.placeholder ?? []) : ['LIST_VIEW.NOTHING_MATCHES'],
        ),
        getGroupedListEntriesApi: api$.getValue,
      });
    },
  ),
});
