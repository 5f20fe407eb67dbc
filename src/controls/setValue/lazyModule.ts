import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.controls.setValue' } satisfies LazyModule;
