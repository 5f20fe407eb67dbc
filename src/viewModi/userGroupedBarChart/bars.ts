/*
 * Turns groups into the segments of a bar, and passes a single group on to the template that
 * labels a row. Segment widths are percentages of a total that the parent supplies, so bars given
 * the same total can be compared. Colours come from a map that the parent also supplies, which
 * keeps them independent of the groups in one bar.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type ChartGroup, isSameGroup } from '../userChartShared/grouping';
import { type GroupColors, getPercentage } from './rows';

interface BarBindings {
  /**
   * Undefined is treated like an empty list and gives a bar without segments.
   */
  groups$: ReadOnlyObservableValue<ChartGroup[] | undefined>;
  /**
   * Must contain the key of each group shown, or its segment gets no background from here.
   */
  groupKeyToColor$: ReadOnlyObservableValue<GroupColors>;
  /** The value that corresponds to a full bar. */
  totalAggregation$: ReadOnlyObservableValue<number>;
  /**
   * May be left out where nothing can be selected. A constant null then takes its place, because
   * computed needs an observable.
   */
  selectedGroup$?: ReadOnlyObservableValue<ChartGroup | null>;
  showNames: boolean;
  showAggregations: boolean;
}

lazyModule('tavrin.viewModi.userGroupedBarChart')
  /** Shows one bar, with a segment for each group. */
  .component('tavrinGroupedChartBars', {
    templateUrl: '/templates/viewModi/userGroupedBarChart/bars',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const given = tavgularComponentBindings<BarBindings>($scope, $attrs, {
        groups$: '$',
        groupKeyToColor$: '<',
        totalAggregation$: '$',
        selectedGroup$: '?$',
        showNames: '!*',
        showAggregations: '!*',
      });
      // An aggregation of 3 with a total of 12 gives a width of 25%. Groups without a positive
      // share are dropped, and a total of 0 leaves no segments at all.
      const segments$ = computed(
        $scope,
        [given.groups$, given.groupKeyToColor$, given.totalAggregation$, given.selectedGroup$ ?? ObservableValue(null)],
        (groups, colors, total, selected) =>
          (groups ?? [])
            .filter((group) => getPercentage(group, total) > 0)
            .map((group) => ({
              group,
              title: `${group.name}\n${group.aggregationDisplayString}`,
              style: { width: `${getPercentage(group, total)}%`, background: colors.get(group.key) },
              isSelected: isSameGroup(group, selected ?? undefined),
            })),
      );
      expose($scope, { segments$, showNames: given.showNames, showAggregations: given.showAggregations });
    }),
  })

  /** Shows the icon, name and size of a row. */
  .component('tavrinGroupedChartGroup', {
    templateUrl: '/templates/viewModi/userGroupedBarChart/group',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { group$ } = tavgularComponentBindings<{ group$: ReadOnlyObservableValue<ChartGroup> }>($scope, $attrs, { group$: '$' });
      expose($scope, { group$ });
    }),
  });
