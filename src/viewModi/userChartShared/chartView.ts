/** Shared by the bar chart and the pie chart: their levels and measure, the selection, and the entries of the selection. */
import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import type { FilterTree, List } from '../../shared/records';
import { combineFilterTrees } from '../../shared/utils/filters/filterTrees';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';
import { distinct, followListElements, type ListWithElements, type Screen, setUpUserView } from '../userViewShared/userViewFrame';
import { followAllEntries, followViewSources } from './allEntries';
import { chartFields, distinctElements, followChartData, getAggregateOptions, getGroupByOptions } from './chartData';
import { getVirtualFilterForGroup, isCountedIn, isGroupWithoutValue } from './groupFilter';
import { type ChartElement, type ChartGroup, NO_VALUE_KEY } from './grouping';
import type { EntriesPanel } from './tavrinChartEntriesPanel';

/**
 * Only keys are stored. They are looked up among the current options, so the key of a field that
 * no longer exists is ignored.
 */
interface ChartViewSettings extends ViewSettings {
  /** The top level comes first. */
  groupByElementKeys?: string[];
  aggregateByElementKey?: string;
  /** For the bar chart. */
  colorByElementKey?: string;
}

interface Options extends Screen {
  view: ViewModel;
  defaultLevels: readonly ('persons' | 'stage' | 'tags')[];
}

/**
 * Connects the steps from the view to the chart: the frame gives the fields, `followChartData` the
 * roles, and these determine which values of the entries are needed. The settings then choose
 * levels and measure for `chart$`. A selection takes the opposite way: `selectedGroups$` becomes
 * filters, from which the panel finds its entries.
 */
export function setUpChartView({ view, defaultLevels, ...screen }: Options) {
  const { $injector, $scope } = screen;
  const frame = setUpUserView<ChartViewSettings>({ ...screen, view, fields: [...chartFields] });
  const data = followChartData(screen, frame);
  const { roles$, translate } = data;
  const elementsByListId$ = followListElements(screen, frame.lists$);
  const { listEntries$, hasFailed$, reload } = followAllEntries(
    screen,
    followViewSources($scope, frame, elementsByListId$, data.getValueKeys),
    elementsByListId$,
  );
  const virtualEntries$ = data.followVirtualEntries(listEntries$, elementsByListId$);

  /* ------------------------------------------------------------------ settings */

  const groupByOptions$ = computed($scope, [roles$], (roles) => (roles ? getGroupByOptions(roles) : []));
  const aggregateOptions$ = computed($scope, [roles$], (roles) => (roles ? getAggregateOptions(roles) : []));
  // A stored key that is not offered falls back to the first option, the count. The result is
  // undefined only while the roles are missing.
  const aggregateBy$ = computed(
    $scope,
    [aggregateOptions$, frame.followSetting('aggregateByElementKey', '')],
    (options, storedKey) => options.find(({ key }) => key === storedKey) ?? options.at(0),
  );
  // Stored levels without a matching option are left out, and the default levels apply only if
  // none remain. If stage and tags are the same field, these two defaults shrink to one level.
  const selectedGroupByOptions$ = computed(
    $scope,
    [roles$, groupByOptions$, frame.followSetting('groupByElementKeys', [])],
    (roles, options, keys) => {
      // The stored setting is checked at runtime, because `map` would throw for anything but an
      // array.
      const stored = distinctElements((Array.isArray(keys) ? keys : []).map((stored) => options.find(({ key }) => key === stored)));
      return stored.length > 0 ? stored : distinctElements(defaultLevels.map((role) => roles?.[role]));
    },
  );
  // Repeated elements are removed before saving. If the levels are persons and tags, and the
  // second is changed to persons, a single level remains.
  const saveLevels = (levels: readonly ChartElement[]) =>
    frame.saveSettings({ groupByElementKeys: distinctElements(levels).map(({ key }) => key) });

  /** Undefined until everything is loaded. */
  const chart$ = computed(
    $scope,
    [data.lookups$, aggregateBy$, virtualEntries$, selectedGroupByOptions$],
    (lookups, aggregateBy, entries, levels) => {
      // An empty array of entries passes this check, so a view without entries still gets a chart
      // with totals.
      if (!lookups || !aggregateBy || !entries) return undefined;
      const grouping = data.getGrouping(lookups, aggregateBy);
      return { grouping, entries, levels, totals: grouping.getTotals(entries) };
    },
  );

  /* ----------------------------------------------------------------- selection */

  const selectedGroups$ = ObservableValue<ChartGroup[]>([]);
  const entriesPanelIsOpen$ = ObservableValue(false);
  // The filter of a category group lists the sets of categories that occur in the entries, so it
  // has to be rebuilt with the chart. `today$` is only read here; a new day arrives through
  // `chart$`, whose lookups contain it.
  const selectedFilters$ = computed(
    $scope,
    [selectedGroups$, chart$],
    (groups, chart) =>
      groups.map((group) => ({ group, filter: getVirtualFilterForGroup(group, chart?.entries ?? [], data.today$.getValue()) })),
    distinct,
  );

  // Filters ignore the order of categories and thus find entries that count in another group. With
  // group 1 selected, an entry with the categories [2, 1] lands in this set. The set also contains
  // entries that the filter does not find at all, so it only makes sense together with the
  // filtered entries.
  const countedElsewhere$ = computed($scope, [selectedGroups$, chart$], (groups, chart) => {
    const byCategory = groups.filter(({ element }) => element.kind === 'categories');
    const others = byCategory.length
      ? (chart?.entries ?? []).filter((entry) => !byCategory.every((group) => isCountedIn(group, entry)))
      : [];
    return new Set(others.map(({ uuid }) => uuid));
  });

  /** Throws for a list that cannot have such entries, because it lacks a field or a category. */
  function getFilterTreeForSidenpanel(source: ListWithElements) {
    // If a list lacks the field, all of its entries belong to the group without a value, so that
    // group must not restrict them. The other groups stay in the filter, and such a list is then
    // rejected with an error.
    const selected = selectedFilters$
      .getValue()
      .filter(({ group }) => !isGroupWithoutValue(group) || frame.findListElement(group.element.virtualElement, source))
      .reduce<FilterTree | null>((all, { filter }) => combineFilterTrees(all, filter), null);
    return combineFilterTrees(frame.concretizeFilter(source, selected ?? {}), frame.concretizeFilter(source));
  }

  // Lists and organizations have no filter terms, so their selection is applied here. A selected
  // list decides alone, even if an organization is selected too. A list whose organization is
  // unknown matches the organization group with `NO_VALUE_KEY`. Without either selection, every
  // list is a source.
  function sourceFilterForSidepanel({ id, workspaceId }: List) {
    const [selected, lookups] = [selectedGroups$.getValue(), data.lookups$.getValue()];
    const [ofList, ofOrganization] = [selected.find(({ list }) => list), selected.find(({ organization }) => organization)];
    if (ofList) return ofList.key === id;
    const organizationId = lookups?.workspacesById[workspaceId]?.organizationId;
    return (
      !ofOrganization ||
      ofOrganization.key === (organizationId && lookups?.organizationsById[organizationId] ? organizationId : NO_VALUE_KEY)
    );
  }

  // `getFilter` and `isSource` read current values without following them. `dependencies$` changes
  // when the selected filters or the debounced filter of the view do.
  const entriesPanel: EntriesPanel = {
    isOpen$: entriesPanelIsOpen$,
    title$: ObservableValue(translate('ENTRIES', { entryType: 'task' })),
    choices$: selectedGroups$,
    // Creates a new array, because the panel holds the same observable as its `choices$`.
    onRemove: (removed) => selectedGroups$.setValue(selectedGroups$.getValue().filter((_, index) => index !== removed)),
    lists$: frame.lists$,
    getFilter: getFilterTreeForSidenpanel,
    isSource: sourceFilterForSidepanel,
    countedElsewhere$,
    dependencies$: computed($scope, [selectedFilters$, frame.filterLogic.debouncedVirtualFilterTree$], (...values) => values),
  };

  return {
    frame,
    view$: frame.view$,
    filterLogic: frame.filterLogic,
    virtualElements$: frame.virtualElements$,
    formatNumber: data.formatNumber,
    roles$,
    chart$,
    hasFailed$,
    reload,
    groupByOptions$,
    aggregateOptions$,
    aggregateBy$,
    selectedGroupByOptions$,
    unusedGroupByOptions$: computed($scope, [groupByOptions$, selectedGroupByOptions$], (options, levels) =>
      options.filter((option) => !levels.some(({ key }) => key === option.key)),
    ),
    selectedGroups$,
    entriesPanelIsOpen$,
    entriesPanel,
    saveLevels,
    // Indexes start at 0 but the displayed levels at 1, so index 0 becomes level 1.
    getLevelForIndex: (index: number) => translate('CONTROLS.HIERARCHY.FILTER_LEVEL', { level: index + 1 }),
    // Only saves the setting; `aggregateBy$` follows it and updates the chart.
    onAggregateBySelected: ({ key }: ChartElement) => frame.saveSettings({ aggregateByElementKey: key }),
    /** An index after the last level adds a level. */
    onGroupByOptionSelected: (index: number, option: ChartElement) =>
      saveLevels(selectedGroupByOptions$.getValue().toSpliced(index, 1, option)),
    /** Selects the groups. If several have the same element, only the first one counts. */
    onGroupsSelected(groups: readonly ChartGroup[], { opensPanel = true } = {}) {
      // An empty array clears the selection but does not close a panel that is open.
      selectedGroups$.setValue(uniqBy(groups, ({ element }) => element.key));
      if (opensPanel && groups.length > 0) entriesPanelIsOpen$.setValue(true);
    },
    isOnMobilePhone: $injector.get('tavrinIsOnMobilePhone'),
  };
}
