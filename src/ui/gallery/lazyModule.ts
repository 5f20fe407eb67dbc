import type { LazyModule } from '../../framework/lazyModules';

/** Pages for developers of the client. */
export default { name: 'tavrin.debug' } satisfies LazyModule;
