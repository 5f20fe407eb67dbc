import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.viewModi.table', viewTypes: ['TABLE'], dependencies: ['tavrin.controls.grid'] } satisfies LazyModule;
