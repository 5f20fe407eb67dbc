import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.templates' } satisfies LazyModule;
