import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.charts' } satisfies LazyModule;
