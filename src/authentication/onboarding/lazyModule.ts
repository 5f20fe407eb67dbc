import type { LazyModule } from '../../framework/lazyModules';

/** What tours are made of: coach marks, event tracking and confetti. */
export default { name: 'tavrin.onboarding' } satisfies LazyModule;
