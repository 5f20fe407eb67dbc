/*
 * Translates the points from the server and the selected series into a Chart.js configuration.
 * Each point becomes a label on the x-axis, and each series a dataset with its values in the same
 * order.
 */
import type { ChartConfiguration } from 'chart.js';
import type { GraphData } from '../../shared/records';
import type { GraphSelection, GraphSeries } from './graph';

/** The approximate number of labels on a date axis. */
const MAX_DATE_LABELS = 8;

export function toChartConfiguration(
  points: GraphData['graphData'],
  { type, isDateAxis }: GraphSelection,
  series: GraphSeries[],
  formatDate: (date: string) => string,
): ChartConfiguration<'bar' | 'line'> {
  // Chart.js has no type for areas, so they are lines with a fill. A missing value becomes 0,
  // which keeps one number per label. Categories show all their labels, while dates are thinned
  // out.
  return {
    type: type.name === 'ColumnChart' ? 'bar' : 'line',
    data: {
      labels: points.map(({ date, groupName }) => (date ? formatDate(date) : groupName || 'None')),
      datasets: series.map(({ name, aggregation, identifier, color }) => ({
        label: aggregation ? `${aggregation.displayName} ${name}` : name,
        data: points.map((point) => Number(point[identifier] ?? 0)),
        backgroundColor: color,
        borderColor: color,
        fill: type.name === 'AreaChart' && 'stack',
      })),
    },
    options: {
      maintainAspectRatio: false,
      plugins: { legend: { display: false } },
      scales: {
        x: {
          stacked: true,
          grid: { display: false },
          ticks: isDateAxis ? { maxTicksLimit: MAX_DATE_LABELS } : { autoSkip: false, maxRotation: 90 },
        },
        // Don't stack lines. Without a fill, they would look like absolute values.
        y: { stacked: type.name !== 'LineChart', beginAtZero: true },
      },
    },
  };
}
