import type { LazyModule } from '../../framework/lazyModules';

/** A legacy type: stored views open, but new ones are not offered. */
export default { name: 'tavrin.viewModi.badge', viewTypes: ['BADGE'] } satisfies LazyModule;
