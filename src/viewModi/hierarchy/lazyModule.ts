import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.viewModi.hierarchy', viewTypes: ['HIERARCHY'] } satisfies LazyModule;
