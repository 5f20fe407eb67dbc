import type { LazyModule } from '../../framework/lazyModules';

/** Pages for those who build the client. */
export default { name: 'tavrin.debug' } satisfies LazyModule;
