import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { SourceFilter, VirtualElement } from '../../collection/contracts';
import type { FilterTree } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { ChartElement } from '../userChartShared/grouping';
import type { Place } from './layout';

export interface WidgetSettings {
  /** Only replaces the source filter of the dashboard if `overrideDefaultSourceFilter` is set. */
  sourceFilter?: SourceFilter;
  overrideDefaultSourceFilter?: boolean;
  virtualFilterTree?: FilterTree;
  chartTypeKey?: 'bar' | 'doughnut';
  groupByLevel1ElementKey?: string;
  groupByLevel2ElementKey?: string | null;
  aggregateByKey?: string;
  showLegend?: boolean;
}

export interface DashboardWidget extends Place {
  /** "chart", "monthOverview" or "chat". */
  type: string;
  title: string;
  settings?: WidgetSettings;
}

export interface WidgetsGridApi {
  compact(): void;
}

export interface ShowEntriesRequest {
  /** Uses virtual elements. */
  filter: FilterTree | null;
  listIds?: number[] | null;
}

interface WidgetDialogData {
  virtualElements$: ReadOnlyObservableValue<VirtualElement[] | undefined>;
  widgets$: ReadOnlyObservableValue<DashboardWidget[]>;
  /** Somebody else may delete the dashboard, or end the user's right to change it, while the dialog is open. */
  areWidgetsEditable$: ReadOnlyObservableValue<boolean>;
  getDashboardName(): string;
  organizationId$: ReadOnlyObservableValue<number | undefined>;
  defaultSourceFilter$: ReadOnlyObservableValue<SourceFilter>;
  groupByOptions: ChartElement[];
  aggregateOptions: ChartElement[];
  /** The widget to edit. Without it, a new one is created. */
  widget?: DashboardWidget;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinCreateWidgetDialog: (data: WidgetDialogData) => DialogHandle<DashboardWidget>;
  }
}
