import type { LazyModule } from '../../framework/lazyModules';

/** The endless time axis and the workload cells, which the timeline and resource planning share. */
export default { name: 'tavrin.viewModi.timeAxis' } satisfies LazyModule;
