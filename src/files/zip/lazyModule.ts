import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.zip', load: () => import('./main') } satisfies LazyModule;
