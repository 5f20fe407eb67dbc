import type { LazyModule } from '../../../framework/lazyModules';

export default { name: 'tavrin.documentConverter', load: () => import('./main') } satisfies LazyModule;
