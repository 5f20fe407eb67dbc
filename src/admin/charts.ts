/*
 * Draws data on a canvas that can appear and disappear while the library is still loading. The
 * first draw creates the chart and later ones reuse it, until a changed canvas or the end of the
 * scope releases it.
 */
import type { Chart } from 'chart.js';
import type { ObservableValue } from '../binding/contracts';
import { onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { AdminChartService } from './contracts';

export const chartOptions = { responsive: true, maintainAspectRatio: false, animation: false } as const;

/** Returns a function that draws on the current canvas, and resolves when it has. */
export function makeServerChart(
  scope: angular.IScope,
  service: AdminChartService,
  canvas$: ObservableValue<HTMLCanvasElement | null>,
  type: 'bar' | 'line' = 'bar',
) {
  // Holds the promise and not the chart, so draws that overlap share one chart instead of creating
  // two on the same canvas.
  let creation: PromiseLike<Chart> | null = null;
  function release() {
    creation?.then(
      (chart) => chart.destroy(),
      () => {}, // the drawing function has passed on the failure
    );
    creation = null;
  }
  onScopeEnd(scope, canvas$.onChange(release), release);
  return async ({ data, options }: { data: object; options?: unknown }) => {
    // the user has left the page, or hidden the chart
    if (!canvas$.getValue()) return;
    creation ??= service.initializeAdminChart(canvas$);
    const own = creation;
    try {
      const chart = await own;
      // The chart was released during the wait, so it must not be drawn on.
      if (own !== creation) return;
      Object.assign(chart.config, { type });
      // The caller's options come last and replace defaults of the same name.
      Object.assign(chart, { data, options: { ...chartOptions, ...(options as object) } });
      chart.update();
    } catch (error) {
      // the next attempt loads the library again
      if (own === creation) release();
      throw error;
    }
  };
}

lazyModule('tavrin.admin').factory(
  'AdminChartService',
  inject(['tavrinLazyLoad'], (tavrinLazyLoad) => {
    const service: AdminChartService = {
      loadChartLibrary: () => tavrinLazyLoad.load('tavrin.charts', ['TavrinChart']).then(({ TavrinChart }) => TavrinChart),
      async initializeAdminChart(canvas$) {
        // Read before the wait, because the observable may hold null once the library has loaded.
        const canvas = canvas$.getValue()!;
        const Library = await service.loadChartLibrary();
        return new Library(canvas.getContext('2d')!, {
          type: 'bar',
          data: { datasets: [] },
          options: chartOptions,
        });
      },
    };
    return service;
  }),
);
