import type { LazyModule } from '../../framework/lazyModules';

/** The pages that are shown inside Microsoft Teams. */
export default { name: 'tavrin.integrations.msteams' } satisfies LazyModule;
