import type { LazyModule } from '../../framework/lazyModules';

/** The conditions of a filter: which field, how it is compared, and with what. */
export default { name: 'tavrin.controls.filter' } satisfies LazyModule;
