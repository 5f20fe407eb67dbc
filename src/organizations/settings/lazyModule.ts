import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.organization.settings' } satisfies LazyModule;
