import type { LazyModule } from '../../framework/lazyModules';

/** The screen for signing in with a password. */
export default { name: 'tavrin.auth.login', isForFirstScreen: true } satisfies LazyModule;
