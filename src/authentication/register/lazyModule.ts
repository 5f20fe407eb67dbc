import type { LazyModule } from '../../framework/lazyModules';

/** The screen for signing up. */
export default { name: 'tavrin.auth.register', isForFirstScreen: true } satisfies LazyModule;
