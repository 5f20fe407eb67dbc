import type { LazyModule } from '../../framework/lazyModules';

/** A legacy view type. Stored views still open, but users cannot create new ones. */
export default { name: 'tavrin.viewModi.graph', viewTypes: ['GRAPH'], dependencies: ['tavrin.charts'] } satisfies LazyModule;
