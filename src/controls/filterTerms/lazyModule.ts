import type { LazyModule } from '../../framework/lazyModules';

/** Editors for the terms of a filter: the field, the comparison and the value. */
export default { name: 'tavrin.controls.filter' } satisfies LazyModule;
