import type { LazyModule } from '../../framework/lazyModules';

/** The default view of a list, which also draws the views that have no screen of their own. */
export default { name: 'tavrin.viewModi.list', viewTypes: ['LIST', 'BADGE', 'GRAPH'] } satisfies LazyModule;
