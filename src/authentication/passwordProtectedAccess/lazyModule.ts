import type { LazyModule } from '../../framework/lazyModules';

/** Opening a list by a link and a password. */
export default { name: 'tavrin.auth.password-protected-access' } satisfies LazyModule;
