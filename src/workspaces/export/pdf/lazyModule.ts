import type { LazyModule } from '../../../framework/lazyModules';

export default { name: 'tavrin.list.export', load: () => import('./main') } satisfies LazyModule;
