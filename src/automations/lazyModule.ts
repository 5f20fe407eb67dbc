import type { LazyModule } from '../framework/lazyModules';

/** The automations of an organization: their lists, editors and runs. */
export default { name: 'tavrin.automations' } satisfies LazyModule;
