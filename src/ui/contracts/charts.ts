import type { Chart } from 'chart.js';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Comes with the lazy module "tavrin.charts". This is the constructor of chart.js, with the theme's font and colours. */
    TavrinChart: typeof Chart;
  }
}
