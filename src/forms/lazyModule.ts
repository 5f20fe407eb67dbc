import type { LazyModule } from '../framework/lazyModules';

/** What it takes to fill in a form. Everything that only its author needs lies in other modules. */
export default { name: 'tavrin.forms' } satisfies LazyModule;
