import type { LazyModule } from '../../framework/lazyModules';

/** The settings of a field, one editor for each category. */
export default { name: 'tavrin.controls.settings' } satisfies LazyModule;
