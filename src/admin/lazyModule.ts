import type { LazyModule } from '../framework/lazyModules';

/** The operators' console. */
export default { name: 'tavrin.admin' } satisfies LazyModule;
