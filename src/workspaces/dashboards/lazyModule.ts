import type { LazyModule } from '../../framework/lazyModules';

/** Dialogs that only the project edition has. */
export default { name: 'tavrin.corvano.dialogs', appTypes: ['corvano'] } satisfies LazyModule;
