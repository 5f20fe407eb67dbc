import type { Chart } from 'chart.js';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Provided by the lazy module "tavrin.charts". The constructor of chart.js, with the theme's font and colours. */
    TavrinChart: typeof Chart;
  }
}
