import type { LazyModule } from '../../framework/lazyModules';

/** The settings of every control type, and the rows that the designer's dialogs are made of. */
export default { name: 'tavrin.forms.settings', dependencies: ['tavrin.forms'] } satisfies LazyModule;
