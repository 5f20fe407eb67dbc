import type { LazyModule } from '../../framework/lazyModules';

/** The help, settings and welcome dialogs of the general edition. */
export default { name: 'tavrin.fendra.dialogs', appTypes: ['fendra'] } satisfies LazyModule;
