import type { LazyModule } from '../../framework/lazyModules';

/** The pages that Microsoft Teams opens. */
export default { name: 'tavrin.integrations.msteams' } satisfies LazyModule;
