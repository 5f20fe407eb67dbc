import type { Chart } from 'chart.js';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Of the lazy module "tavrin.charts": the constructor of chart.js, with the theme's font and colours. */
    TavrinChart: typeof Chart;
  }
}
