import type { LazyModule } from '../../framework/lazyModules';

/** The onboarding of the general edition: the setup of a first list, and the tour. */
export default { name: 'tavrin.fendra.onboarding', appTypes: ['fendra'], dependencies: ['tavrin.onboarding'] } satisfies LazyModule;
