/*
 * Declares the lazy module that belongs to the app type corvano.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.corvano.virtualTags', appTypes: ['corvano'] } satisfies LazyModule;
