import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.csv' } satisfies LazyModule;
