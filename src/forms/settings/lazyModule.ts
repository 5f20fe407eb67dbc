import type { LazyModule } from '../../framework/lazyModules';

/** The settings of all control types, and the rows used in the designer's dialogs. */
export default { name: 'tavrin.forms.settings', dependencies: ['tavrin.forms'] } satisfies LazyModule;
