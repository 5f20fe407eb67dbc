import type { LazyModule } from '../../framework/lazyModules';

/** The settings of a field, with one editor per element category. */
export default { name: 'tavrin.controls.settings' } satisfies LazyModule;
