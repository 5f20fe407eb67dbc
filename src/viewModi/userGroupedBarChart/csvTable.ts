/*
 * Flattens the tree of groups into a table of formatted strings. The colour groups of all entries
 * fix the columns once, and the entries of each row are then grouped again and matched to those
 * columns by key. The header and the rows are built separately, so a change to the order of
 * columns must be made in both.
 */
import type { ChartElement, ChartGroup, ChartTotals, Translate, VirtualEntry } from '../userChartShared/grouping';

export interface BarChartExport {
  /** Returns the colour groups of these entries, largest first. */
  getGroups(parameters: { entries: readonly VirtualEntry[] }): ChartGroup[];
  groupsWithSubgroups: readonly ChartGroup[];
  virtualEntries: readonly VirtualEntry[];
  dataForAllEntries: ChartTotals;
  selectedGroupByOptions: readonly ChartElement[];
}

/** Returns a row for all entries, followed by the groups depth first. Each row has its count and workload, in total and by colour group. */
export function buildBarChartTable(chart: BarChartExport, translate: Translate, locale: string) {
  const { getGroups, groupsWithSubgroups, virtualEntries, dataForAllEntries, selectedGroupByOptions: levels } = chart;
  // Digit grouping is off, so 1234.5 has no thousands separator, only the decimal sign of the
  // locale.
  const formatter = new Intl.NumberFormat(locale, { maximumFractionDigits: 2, useGrouping: false });
  // The default covers a colour group that a row lacks, so its cells show 0 and are not empty.
  const format = (value = 0) => (Number.isFinite(value) ? formatter.format(value) : '0');
  const [entriesName, workloadName] = [translate('LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL'), translate('WORKLOAD')];
  const colorGroups = getGroups({ entries: virtualEntries });

  function getFigures(totals: ChartTotals, entries: readonly VirtualEntry[]) {
    const groups = getGroups({ entries });
    // The groups of a row are sorted by their own size, so their positions cannot be used for the
    // columns.
    const parts = colorGroups.map(({ key }) => groups.find((group) => group.key === key));
    return [
      totals.countAggregation,
      totals.workloadAggregation,
      ...parts.map((part) => part?.countAggregation),
      ...parts.map((part) => part?.workloadAggregation),
    ].map((value) => format(value));
  }
  // A group's name goes into the column of its own level. With three levels, a group of the second
  // fills only the middle one.
  const getRows = (group: ChartGroup): string[][] => [
    [...levels.map(({ key }) => (key === group.element.key ? group.name : '')), ...getFigures(group, group.entries)],
    ...group.subgroups.flatMap(getRows),
  ];

  return {
    fields: [
      ...levels.map(({ name }) => name),
      entriesName,
      workloadName,
      ...colorGroups.map(({ name }) => `${name} ${entriesName}`),
      ...colorGroups.map(({ name }) => `${name} ${workloadName}`),
    ],
    data: [
      [
        ...levels.map((_, index) => (index === 0 ? translate('USER_ASSIGNMENTS_VIEW.FILTER.ALL') : '')),
        ...getFigures(dataForAllEntries, virtualEntries),
      ],
      ...groupsWithSubgroups.flatMap(getRows),
    ],
  };
}
