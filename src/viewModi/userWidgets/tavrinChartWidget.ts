/*
 * Turns the entries of a widget into the numbers, colors and shapes of a bar chart or doughnut.
 * The settings choose the groupings and the amount to add up, widgetData delivers the filtered
 * entries, and chart$ recomputes the whole picture from them. The series give the doughnut its
 * slices and also set the colors, which bars and segments look up by group key. A clicked part
 * hands its groups back to widgetData, which makes a request for the matching entries.
 */
import { arc, pie } from 'd3-shape';
import { round, sumBy } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { getAggregateOptions } from '../userChartShared/chartData';
import { type ChartGroup, largestFirst, NO_VALUE_KEY, naturalOrder } from '../userChartShared/grouping';
import { distinct } from '../userViewShared/userViewFrame';
import { getScale } from './figures';
import { type WidgetBindings, widgetBindings } from './widgetData';

const palette = ['ink', 'sea', 'clay', 'plum', 'sky', 'ochre', 'rose', 'moss', 'iris', 'teal', 'brick', 'umber'];
const drawRing = arc<{ startAngle: number; endAngle: number }>().innerRadius(92).outerRadius(124).padAngle(0.02);

/**
 * The index counts the groups of the series, and the palette repeats after 12 colors: index 13
 * gives 13 % 12 = 1, which is sea. Groups without a value or date are slate; for others their own
 * color wins over the palette.
 */
function getColor({ key, category, dateGroup }: ChartGroup, index: number) {
  if (key === NO_VALUE_KEY || (dateGroup && key === 'UNSCHEDULED')) return 'var(--palette-slate)';
  return (category ?? dateGroup)?.colorHex || `var(--palette-${palette[index % palette.length]})`;
}

/** Shows stacked bars or a doughnut for one or two groupings. Clicking a part shows its entries. */
lazyModule('tavrin.viewModi.userWidgets').component('tavrinChartWidget', {
  templateUrl: '/templates/viewModi/userWidgets/chart-widget',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { widget$, widgetData, onShowEntries } = tavgularComponentBindings<WidgetBindings>($scope, $attrs, widgetBindings);
    const { chartData } = widgetData;
    const settings$ = computed($scope, [widget$], ({ settings }) => settings ?? {}, distinct);

    const chart$ = computed($scope, [widgetData.followEntries($scope, settings$), chartData.lookups$], (entries, lookups) => {
      if (!entries || !lookups) return undefined;
      // The settings are read without being a dependency, since followEntries already recomputes
      // when they change.
      const [settings, { roles }] = [settings$.getValue(), lookups];
      const isDoughnut = settings.chartTypeKey === 'doughnut';
      // An unknown or missing key falls back to grouping by list. A doughnut ignores the second
      // level.
      const level1 = widgetData.findGroupBy(roles, settings.groupByLevel1ElementKey) ?? roles.list;
      const level2 = isDoughnut ? undefined : widgetData.findGroupBy(roles, settings.groupByLevel2ElementKey);
      const aggregateBy = getAggregateOptions(roles).find(({ key }) => key === settings.aggregateByKey) ?? roles.count;
      const { getGroups, getTotals } = chartData.getGrouping(lookups, aggregateBy, { countsEveryCategory: true });
      // Groups of size 0 are dropped, so the sum is above 0 whenever there is a slice to divide by
      // it.
      const hasSize = ({ aggregation }: ChartGroup) => aggregation > 0;

      const seriesGroups = getGroups(entries, level2 ?? level1, naturalOrder).filter(hasSize);
      const colors = new Map(seriesGroups.map((group, index) => [group.key, getColor(group, index)]));
      // Takes the groups from the outer to the inner one. The last gives size and color, and the
      // whole path is kept because showEntries needs it for the filter.
      const describe = (...groups: ChartGroup[]) => {
        const group = groups[groups.length - 1];
        const title = labelled(groups.map(({ name }) => name).join(', '), group.titleForSunburst);
        return { group, groups, title, size: chartData.formatNumber(group.aggregation), style: { '--series': colors.get(group.key) } };
      };
      const sum = sumBy(seriesGroups, 'aggregation');
      // Without sorting by value, d3 keeps the order of seriesGroups. Percentages are rounded one
      // by one, so three equal slices show 33 each and add up to 99.
      const series = pie<ChartGroup>()
        .value(({ aggregation }) => aggregation)
        .sortValues(null)(seriesGroups)
        .map((slice) => ({ ...describe(slice.data), shape: drawRing(slice), percent: Math.round((slice.value / sum) * 100) }));

      const hasOwnOrder = level1.kind === 'categories' || level1.kind === 'date';
      const stacks = getGroups(entries, level1, hasOwnOrder ? naturalOrder : largestFirst).filter(hasSize);
      // The 0 keeps Math.max from returning -Infinity when there are no stacks. The last tick
      // counts as the full length, so an amount of 15 with a last tick of 20 gives 75%.
      const scale = getScale(Math.max(0, ...stacks.map(({ aggregation }) => aggregation)), aggregateBy === roles.count);
      const bars = stacks.map((group) => ({
        ...describe(group),
        length: `${(group.aggregation / scale[scale.length - 1]) * 100}%`,
        segments: level2
          ? getGroups(group.entries, level2, naturalOrder)
              .filter(hasSize)
              .map((part) => describe(group, part))
          : [describe(group)],
      }));

      // names of lists and organizations need the space beside a bar
      const barShape = level1.kind === 'list' || level1.kind === 'organization' ? 'rows' : 'columns';
      const shape = series.length === 0 ? 'empty' : isDoughnut ? 'doughnut' : barShape;
      const [total, unit] = [round(getTotals(entries).aggregation, 2), aggregateBy === roles.count ? 'tasks' : 'hours'];
      const lines = scale.map(chartData.formatNumber);
      return {
        shape,
        series,
        bars,
        scale: shape === 'columns' ? lines.toReversed() : lines,
        total,
        totalText: chartData.formatNumber(total),
        unit,
        showLegend: Boolean(settings.showLegend),
      };
    });

    expose($scope, {
      chart$,
      hasFailed$: widgetData.hasFailed$,
      reload: widgetData.reload,
      showEntries: ({ groups }: { groups: ChartGroup[] }) =>
        onShowEntries({ request: widgetData.getRequestForGroups(groups, settings$.getValue()) }),
    });
  }),
});
