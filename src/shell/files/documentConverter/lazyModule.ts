import type { LazyModule } from '../../../framework/lazyModules';

export default { name: 'tavrin.documentConverter' } satisfies LazyModule;
