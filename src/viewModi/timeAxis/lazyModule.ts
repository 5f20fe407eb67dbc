import type { LazyModule } from '../../framework/lazyModules';

/** The endless time axis and the workload cells of the timeline and of resource planning. */
export default { name: 'tavrin.viewModi.timeAxis' } satisfies LazyModule;
