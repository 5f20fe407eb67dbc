import type { LazyModule } from '../../framework/lazyModules';

/** The controls for values in the entry details, one per element category. Loaded before the details are shown. */
export default {
  name: 'tavrin.controls.values',
  dependencies: ['tavrin.controls.grid'],
} satisfies LazyModule;
