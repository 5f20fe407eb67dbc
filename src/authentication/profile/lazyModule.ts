/*
 * Names the lazy module to which the profile controllers and components are added.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.user.profile' } satisfies LazyModule;
