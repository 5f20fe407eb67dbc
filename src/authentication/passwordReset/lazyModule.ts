import type { LazyModule } from '../../framework/lazyModules';

/** A forgotten password. */
export default { name: 'tavrin.auth.passwordReset', isForFirstScreen: true } satisfies LazyModule;
