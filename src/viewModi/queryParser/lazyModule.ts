import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.queryParser' } satisfies LazyModule;
