import type { LazyModule } from '../../framework/lazyModules';

/** The introduction that new users see when they first open the form designer. */
export default { name: 'tavrin.forms.onboarding' } satisfies LazyModule;
