import type { Chart, ChartConfiguration } from 'chart.js';
import type { ObservableValue } from '../binding/contracts';
import { onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { ChartConfig } from '../shared/records';
import type { AdminChartService } from './contracts';

export const chartOptions = { responsive: true, maintainAspectRatio: false, animation: false } as const;

/** Makes a chart whose configuration comes from the server. The returned function waits for the chart. */
export function makeServerChart(scope: angular.IScope, service: AdminChartService, canvas$: ObservableValue<HTMLCanvasElement | null>) {
  const ready = service.initializeAdminChart(canvas$);
  onScopeEnd(scope, () => void ready.then((chart) => chart.destroy(), logChartFailure));
  return async ({ data, options }: ChartConfig) => {
    const chart = await ready;
    Object.assign(chart, { data, options: { ...chartOptions, ...(options as object) } });
    chart.update();
  };
}

/** The loader has reported the failure. A page that was closed meanwhile has no canvas. */
const logChartFailure = (error: unknown) => console.warn('The chart was not created.', error);

/** Recreates the chart in `chart$` whenever the canvas changes. */
export function followCanvas(
  scope: angular.IScope,
  service: AdminChartService,
  { canvas$, chart$ }: { canvas$: ObservableValue<HTMLCanvasElement | null>; chart$: ObservableValue<Chart | null> },
  getConfiguration: () => ChartConfiguration,
) {
  function release() {
    chart$.getValue()?.destroy();
    chart$.setValue(null);
  }
  const unsubscribe = canvas$.onChange(() => {
    release();
    const canvas = canvas$.getValue();
    if (!canvas) return;
    service.loadChartLibrary().then((Library) => {
      if (canvas === canvas$.getValue()) chart$.setValue(new Library(canvas, getConfiguration()));
    }, logChartFailure);
  });
  onScopeEnd(scope, unsubscribe, release);
}

lazyModule('tavrin.admin').factory(
  'AdminChartService',
  inject(['tavrinLazyLoad'], (tavrinLazyLoad) => {
    const service: AdminChartService = {
      loadChartLibrary: () => tavrinLazyLoad.load('tavrin.charts', ['TavrinChart']).then(({ TavrinChart }) => TavrinChart),
      async initializeAdminChart(canvas$) {
        const Library = await service.loadChartLibrary();
        return new Library(canvas$.getValue()!.getContext('2d')!, {
          type: 'bar',
          data: { labels: ['Loading'], datasets: [{ label: 'Loading', data: [100], borderWidth: 1 }] },
          options: chartOptions,
        });
      },
    };
    return service;
  }),
);
