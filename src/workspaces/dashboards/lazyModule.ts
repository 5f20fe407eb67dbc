import type { LazyModule } from '../../framework/lazyModules';

/** Dialogs that only exist in the project edition. */
export default { name: 'tavrin.corvano.dialogs', appTypes: ['corvano'] } satisfies LazyModule;
