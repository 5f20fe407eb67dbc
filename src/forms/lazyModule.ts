import type { LazyModule } from '../framework/lazyModules';

/** The parts needed to fill in a form. Parts that only its author needs are in separate modules. */
export default { name: 'tavrin.forms' } satisfies LazyModule;
