import type { LazyModule } from '../../framework/lazyModules';

/** Values in the cells of a grid: their display, editors, clipboard and navigation. A view with a grid depends on it. */
export default { name: 'tavrin.controls.grid', dependencies: ['tavrin.markdown.plugins'] } satisfies LazyModule;
