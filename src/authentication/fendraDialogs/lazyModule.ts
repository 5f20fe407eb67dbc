import type { LazyModule } from '../../framework/lazyModules';

/** Help, settings and first steps of the general edition. */
export default { name: 'tavrin.fendra.dialogs', appTypes: ['fendra'] } satisfies LazyModule;
