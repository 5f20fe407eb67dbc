import type { LazyModule } from '../../framework/lazyModules';

/** The screen for opening a list by a link and a password. */
export default { name: 'tavrin.auth.password-protected-access' } satisfies LazyModule;
