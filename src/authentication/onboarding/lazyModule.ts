import type { LazyModule } from '../../framework/lazyModules';

/** The parts of guided tours: coach marks, event tracking and confetti. */
export default { name: 'tavrin.onboarding' } satisfies LazyModule;
