import type { LazyModule } from '../../framework/lazyModules';

/** Signing up. */
export default { name: 'tavrin.auth.register', isForFirstScreen: true } satisfies LazyModule;
