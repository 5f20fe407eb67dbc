/*
 * Supplies the settings that a new chart starts with, and builds the widgets of an unchanged
 * dashboard from a table of rows.
 */
import type { TextId } from '../../shared/textIds';
import type { DashboardWidget, WidgetSettings } from './contracts';

/**
 * Returns new objects on each call, so that widgets do not share a filter.
 */
const getCommonSettings = (): WidgetSettings => ({
  sourceFilter: { mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] },
  virtualFilterTree: {},
});

export const getChartSettings = (
  level1: string,
  level2: string | null,
  chartTypeKey: 'bar' | 'doughnut',
  more?: WidgetSettings,
): WidgetSettings => ({
  ...getCommonSettings(),
  groupByLevel1ElementKey: level1,
  groupByLevel2ElementKey: level2,
  aggregateByKey: 'count',
  chartTypeKey,
  ...more,
});

type Row = [
  type: string,
  titleId: TextId,
  columns: number,
  height: number,
  offsetColumns: number,
  offsetTop: number,
  settings: WidgetSettings,
];

/**
 * Returns the widgets that a dashboard shows until its widgets are first changed. All users get the same uuids. Otherwise, the first
 * changes of two users would duplicate each widget.
 */
export function makeDefaultWidgets(translate: (id: TextId) => string, viewUuid: string): DashboardWidget[] {
  const legend = { showLegend: true, overrideDefaultSourceFilter: false };
  // Beside the chat, the upper row fills 5 + 4 columns and the lower one 3 + 6. The chat takes the
  // last three and spans both rows, 450 + 390 = 840 pixels.
  const rows: Row[] = [
    ['chart', 'TASK_STATUS_BY_ASSIGNEE', 5, 450, 0, 0, getChartSettings('assignments', 'completionStatus', 'bar', { showLegend: false })],
    ['chart', 'ENTRIES_BY_STATUS', 4, 450, 5, 0, getChartSettings('completionStatus', null, 'doughnut', legend)],
    ['monthOverview', 'MONTH_OVERVIEW', 3, 390, 0, 450, getCommonSettings()],
    ['chart', 'TASK_STATUS_BY_LIST', 6, 390, 3, 450, getChartSettings('listId', 'completionStatus', 'bar')],
    ['chat', 'CHAT', 3, 840, 9, 0, {}],
  ];
  // The index replaces the last twelve characters of the view's uuid, so the third row ends in
  // 000000000002. Reordering the rows would give their uuids to other widgets.
  return rows.map(([type, titleId, columns, height, offsetColumns, offsetTop, settings], index) => ({
    uuid: viewUuid.slice(0, -12) + String(index).padStart(12, '0'),
    type,
    title: translate(titleId),
    columns,
    height,
    offsetColumns,
    offsetTop,
    settings,
  }));
}
