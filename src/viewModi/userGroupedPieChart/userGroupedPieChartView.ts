/*
 * Builds the state of the view on top of the shared chart base: a coloured tree for the chart and
 * one legend entry for each level. Data flows from chart$ to tree$ and on to levels$, which also
 * depends on the selection and the collapse state. The selection is a single array in which the
 * index is the level. Changes to the levels go through saveLevels, and when the level keys change,
 * the selection is cut back to the part that still fits.
 */
import '/templates/viewModi/userGroupedPieChart/user-grouped-pie-chart-view.html';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DragAndDropConfiguration, ModelDrop } from '../../ui/contracts';
import { setUpChartView } from '../userChartShared/chartView';
import { allCollapsed, allExpanded, isPathCollapsed, togglePathCollapsed } from '../userChartShared/collapseState';
import { type ChartElement, type ChartGroup, isSameGroup, naturalOrder } from '../userChartShared/grouping';
import { distinct } from '../userViewShared/userViewFrame';
import { colorByLevel, getLevelColor, getOptionsForGroupBy } from './sunburst';

/** Shows the entries of many lists as a sunburst. Its levels serve as the legend, and let keyboard users drill down. */
lazyModule('tavrin.viewModi.userGroupedPieChart').controller(
  'UserGroupedPieChartViewController',
  inject(['$injector', '$scope', 'initialView'], ($injector, $scope, initialView) => {
    const base = setUpChartView({ $injector, $scope, view: initialView!, defaultLevels: ['persons', 'tags', 'stage'] });
    const { chart$, selectedGroups$, selectedGroupByOptions$, saveLevels } = base;

    // Empty until chart$ has a value. The groups are requested in naturalOrder, which the legend
    // keeps, while the sunburst sorts its arcs by size.
    const tree$ = computed($scope, [chart$], (chart) =>
      chart ? colorByLevel(chart.grouping.getGroupsWithSubgroups(chart.entries, chart.levels, naturalOrder), chart.levels) : [],
    );
    const highlightedGroups$ = ObservableValue<ChartGroup[]>([]);
    const collapseState$ = ObservableValue(allExpanded);

    // The selection is a path through the levels, so it ends at the first level that has changed.
    const levelKeys$ = computed($scope, [selectedGroupByOptions$], (levels) => levels.map(({ key }) => key), distinct);
    onScopeEnd(
      $scope,
      levelKeys$.onChange((keys) => {
        // With the levels a, b, c and a group selected in each, a change to a, c, b gives the
        // first mismatch at index 1, so only the group of level a stays selected. A removed level
        // compares with undefined and counts as changed too. A level added at the end gives -1 and
        // leaves the selection alone.
        const firstChanged = selectedGroups$.getValue().findIndex(({ element }, level) => element.key !== keys[level]);
        if (firstChanged >= 0) selectedGroups$.setValue(selectedGroups$.getValue().slice(0, firstChanged));
      }),
    );

    // A level has options only if a group is selected at each level above it and is still in the
    // tree. The collapse state is stored by element key, so it follows a level that moves to
    // another position.
    const levels$ = computed(
      $scope,
      [selectedGroupByOptions$, tree$, selectedGroups$, collapseState$],
      (levels, tree, selected, collapseState) =>
        levels.map((element, index) => ({
          element,
          index,
          label: base.getLevelForIndex(index),
          color: getLevelColor(index),
          isCollapsed: isPathCollapsed(collapseState, [element.key]),
          options: getOptionsForGroupBy(tree, selected, index).map((group) => ({
            group,
            size: base.formatNumber(group.aggregation),
            isSelected: isSameGroup(group, selected[index]),
          })),
        })),
    );

    // Lets the user reorder the levels. The last value passed to the drop handler holds the items
    // in their new order, and their elements are saved at once.
    const dndConfig: DragAndDropConfiguration = {
      name: 'tavrin-grouped-pie-char-view-group-by-dnd',
      options: {
        direction: 'vertical',
        mirrorContainer: document.body,
        // the last element of the container is the button that adds a level
        accepts: (_item, _target, _source, sibling) => sibling !== null,
      },
      on: {
        'drop-model': (_event, ...values) =>
          saveLevels((values.at(-1) as ModelDrop<{ element: ChartElement }>).target.map(({ element }) => element)),
      },
    };

    // The spread of base has to come first, because onGroupsSelected below replaces the one from
    // base.
    expose($scope, {
      ...base,
      tree$,
      levels$,
      highlightedGroups$,
      dndConfig,
      addGroupByOption: (option: ChartElement) => saveLevels([...selectedGroupByOptions$.getValue(), option]),
      removeGroupByOption: (removed: ChartElement) =>
        saveLevels(selectedGroupByOptions$.getValue().filter(({ key }) => key !== removed.key)),
      // on a phone, the panel would cover the chart after every tap
      onGroupsSelected: (groups: ChartGroup[]) => base.onGroupsSelected(groups, { opensPanel: !base.isOnMobilePhone }),
      // Replaces the group at this level and drops the deeper ones, which belonged to the former
      // group. With A, B, C selected, choosing X at level 1 gives A, X.
      onGroupSelected: (group: ChartGroup, level: number) =>
        selectedGroups$.setValue([...selectedGroups$.getValue().slice(0, level), group]),
      toggleLevel: ({ key }: ChartElement) => collapseState$.setValue(togglePathCollapsed(collapseState$.getValue(), [key])),
      collapseAll: () => collapseState$.setValue(allCollapsed),
      expandAll: () => collapseState$.setValue(allExpanded),
    });
  }),
);
