import type { LazyModule } from '../../framework/lazyModules';

/** Values in the cells of a grid: their display, editors, clipboard and navigation. Required by all views with a grid. */
export default { name: 'tavrin.controls.grid', dependencies: ['tavrin.markdown.plugins'] } satisfies LazyModule;
