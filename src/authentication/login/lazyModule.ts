import type { LazyModule } from '../../framework/lazyModules';

/** Signing in with a password. */
export default { name: 'tavrin.auth.login', isForFirstScreen: true } satisfies LazyModule;
