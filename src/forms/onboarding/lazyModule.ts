import type { LazyModule } from '../../framework/lazyModules';

/** What a new user is told when the form designer opens for the first time. */
export default { name: 'tavrin.forms.onboarding' } satisfies LazyModule;
