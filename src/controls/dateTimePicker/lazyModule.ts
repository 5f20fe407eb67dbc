import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.controls.dateTimePicker', load: () => import('./main') } satisfies LazyModule;
