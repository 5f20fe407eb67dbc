import type { LazyModule } from '../../framework/lazyModules';

/** The default view of a list. */
export default { name: 'tavrin.viewModi.list', viewTypes: ['LIST'] } satisfies LazyModule;
