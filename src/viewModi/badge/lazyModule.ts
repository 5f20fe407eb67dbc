import type { LazyModule } from '../../framework/lazyModules';

/** A legacy view type. Stored views still open, but users cannot create new ones. */
export default { name: 'tavrin.viewModi.badge', viewTypes: ['BADGE'] } satisfies LazyModule;
