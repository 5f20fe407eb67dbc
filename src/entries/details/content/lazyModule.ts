import type { LazyModule } from '../../../framework/lazyModules';

/** Header, title and fields of the entry details. */
export default { name: 'tavrin.collection.entry', dependencies: ['tavrin.controls.values'] } satisfies LazyModule;
