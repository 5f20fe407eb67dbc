import { getColorBetween } from '../../shared/utils/colors';
import { type GroupCollapseState, getPathKey, isPathCollapsed } from '../userChartShared/collapseState';
import type { ChartGroup } from '../userChartShared/grouping';

export type GroupColors = ReadonlyMap<ChartGroup['key'], string>;

/** Assigns colours by the order of the groups and not by their size, so that a group has the same colour in every bar. */
export const getGroupColors = (groups: readonly ChartGroup[]): GroupColors =>
  new Map(
    groups.map(({ key }, index) => [
      key,
      getColorBetween({ from: 'rgb(90, 120, 240)', to: 'rgb(252, 171, 182)', percentage: index / Math.max(1, groups.length - 1) }),
    ]),
  );

export const getPercentage = ({ aggregation }: Pick<ChartGroup, 'aggregation'>, totalAggregation: number) =>
  totalAggregation > 0 ? (aggregation / totalAggregation) * 100 : 0;

export interface ChartRow {
  key: string;
  group: ChartGroup;
  /** The group and its ancestors, nearest first. */
  groups: ChartGroup[];
  path: ChartGroup['key'][];
  isCollapsed: boolean;
}

/** Returns the rows that are not inside a collapsed one, from top to bottom. */
export function getVisibleRows(groups: readonly ChartGroup[], collapseState: GroupCollapseState, parent?: ChartRow): ChartRow[] {
  return groups.flatMap((group) => {
    const path = [...(parent?.path ?? []), group.key];
    const isCollapsed = isPathCollapsed(collapseState, path);
    const row = { key: getPathKey(path), group, groups: [group, ...(parent?.groups ?? [])], path, isCollapsed };
    return [row, ...(isCollapsed ? [] : getVisibleRows(group.subgroups, collapseState, row))];
  });
}
