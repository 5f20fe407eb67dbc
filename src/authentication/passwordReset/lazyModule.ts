import type { LazyModule } from '../../framework/lazyModules';

/** A forgotten password. */
export default { name: 'tavrin.auth.passwordReset', load: () => import('./main') } satisfies LazyModule;
