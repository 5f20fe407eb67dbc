import type { LazyModule } from '../../framework/lazyModules';

/** The screen for a forgotten password. */
export default { name: 'tavrin.auth.passwordReset', isForFirstScreen: true } satisfies LazyModule;
