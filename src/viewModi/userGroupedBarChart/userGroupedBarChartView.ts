/*
 * Derives a tree of groups, its visible rows and their coloured segments from the chart's entries,
 * and exports the same data as CSV. The chart and its levels give the tree, the collapse state
 * selects the rows, and the colour element divides each row's entries into segments. Clicks in the
 * page are translated into a path of groups and handed to the shared chart base, which holds the
 * selection.
 */
import { startAttempt } from '../../binding/failureToast';
import { jQuery } from '../../framework/jquery';
import '/templates/viewModi/userGroupedBarChart/user-grouped-bar-chart-view.html';
import { inDigest } from '../../binding/digest';
import { isCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { setUpChartView } from '../userChartShared/chartView';
import { allCollapsed, allExpanded, togglePathCollapsed } from '../userChartShared/collapseState';
import { type ChartElement, type ChartGroup, isSameGroup, naturalOrder } from '../userChartShared/grouping';
import { type ChartRow, getGroupColors, getPercentage, getVisibleRows } from './rows';

/** Shows the entries of many lists as a tree of groups. Each group has a bar, divided by a second grouping. */
lazyModule('tavrin.viewModi.userGroupedBarChart').controller(
  'UserGroupedBarChartViewController',
  inject(['$element', '$injector', '$scope', 'initialView'], ($element, $injector, $scope, initialView) => {
    const base = setUpChartView({ $injector, $scope, view: initialView!, defaultLevels: ['persons', 'stage', 'tags'] });
    const { frame, chart$, groupByOptions$ } = base;

    // Falls back to the stage, then to the list, if the stored key is empty or no longer among the
    // options.
    const colorBy$ = computed(
      $scope,
      [base.roles$, groupByOptions$, frame.followSetting('colorByElementKey', '')],
      (roles, options, storedKey) => options.find(({ key }) => key === storedKey) ?? roles?.stage ?? roles?.list,
    );
    // Starts with only the top level visible.
    const collapseState$ = ObservableValue(allCollapsed);
    // The default order is largest first, and rows$ relies on this when it takes tree[0] as the
    // full width.
    const tree$ = computed($scope, [chart$], (chart) => chart?.grouping.getGroupsWithSubgroups(chart.entries, chart.levels) ?? []);
    // Natural order keeps the segments of all rows in the same sequence, whatever their sizes.
    // Both values are read without being tracked, so each computed that calls this must list
    // colorBy$ and depend on chart$, directly or through tree$.
    function getSegments({ entries }: { entries: ChartGroup['entries'] }) {
      const [chart, colorBy] = [chart$.getValue(), colorBy$.getValue()];
      return chart && colorBy ? chart.grouping.getGroups(entries, colorBy, naturalOrder) : [];
    }
    const groupsForAllEntries$ = computed($scope, [chart$, colorBy$], (chart) => (chart ? getSegments(chart) : []));

    /** The largest group fills the whole bar. */
    const rows$ = computed($scope, [tree$, collapseState$, colorBy$], (tree, collapseState) =>
      getVisibleRows(tree, collapseState).map((row) => ({
        ...row,
        segments: getSegments(row.group),
        width: `${Math.min(100, Math.max(0, getPercentage(row.group, tree[0].aggregation)))}%`,
      })),
    );

    $element.on('click', '[tavrin-grouped-set-selected-groups-on-click]', ({ currentTarget }) => {
      const clicked = jQuery(currentTarget as Element) as JQLite;
      // The clicked element comes last, after its ancestors. A click on a segment in a
      // second-level row thus gives the row's group, its parent and then the segment, which is the
      // order that getSelectedSegment expects.
      const holders = [...clicked.parents('[has-group-data]'), ...clicked.filter('[has-group-data]')];
      // rows are not nested in the page, so the label of each also contains its ancestors
      const groups = holders.flatMap((holder) => {
        // A holder has either a row's whole path in groups or just one group.
        const { group, groups = [group] } = (jQuery(holder) as JQLite).tavData() as { group: ChartGroup; groups?: ChartGroup[] };
        return groups;
      });
      // jQuery calls the handler outside a digest, so the selection has to be changed inside one.
      inDigest($scope, () => base.onGroupsSelected(groups));
    });

    async function exportAsCSV() {
      const [chart, colorBy] = [chart$.getValue(), colorBy$.getValue()];
      if (!chart || !colorBy) return;
      const tellFailure = startAttempt($injector, { textId: 'USER_VIEWS.EXPORT_FAILED' });
      try {
        // The whole tree is exported, including groups inside collapsed rows. Colour groups are
        // sorted by size here, unlike the segments on the page.
        const text = await $injector.get('exportGroupedBarChartAsCSV')({
          getGroups: ({ entries }) => chart.grouping.getGroups(entries, colorBy),
          groupsWithSubgroups: tree$.getValue(),
          virtualEntries: chart.entries,
          dataForAllEntries: chart.totals,
          selectedGroupByOptions: chart.levels,
        });
        await $injector
          .get('TavrinFileService')
          .downloadBlob({ blob: $injector.get('TavrinCSVService').makeCSVBlob(text), filename: 'Export.csv' });
      } catch (error) {
        // the phone app has told the user that it could not save the file
        if (isCancel(error)) return;
        console.error('The chart could not be exported.', error);
        tellFailure();
      }
    }

    // The selection is shown only while the entries panel is open, but closing the panel does not
    // clear it here.
    expose($scope, {
      ...base,
      colorBy$,
      // Only the key is saved, under the setting that colorBy$ follows.
      onColorBySelected: ({ key }: ChartElement) => frame.saveSettings({ colorByElementKey: key }),
      groupsForAllEntries$,
      groupKeyToColor$: computed($scope, [groupsForAllEntries$], getGroupColors),
      rows$,
      shownSelection$: computed($scope, [base.selectedGroups$, base.entriesPanelIsOpen$], (groups, isOpen) => (isOpen ? groups : [])),
      /** Returns the last selected group if the others are those of this row. */
      getSelectedSegment: (selected: ChartGroup[], rowGroups: ChartGroup[] = []) =>
        selected.length === rowGroups.length + 1 && rowGroups.every((group, index) => isSameGroup(group, selected[index]))
          ? selected.at(-1)
          : null,
      // Uses the path and not the group's key, because the same key can occur below several
      // parents.
      togglePathCollapsed: ({ path }: ChartRow) => collapseState$.setValue(togglePathCollapsed(collapseState$.getValue(), path)),
      collapseAll: () => collapseState$.setValue(allCollapsed),
      expandAll: () => collapseState$.setValue(allExpanded),
      exportAsCSV,
    });
  }),
);
