import type { LazyModule } from '../../framework/lazyModules';

/** A legacy type: stored views open, but new ones are not offered. */
export default { name: 'tavrin.viewModi.graph', viewTypes: ['GRAPH'], dependencies: ['tavrin.charts'] } satisfies LazyModule;
