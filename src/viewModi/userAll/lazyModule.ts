/*
 * Registers the module for all entries, with its shared dependency.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userAll',
  viewTypes: ['USER_ALL'],
  dependencies: ['tavrin.viewModi.userViewShared'],
} satisfies LazyModule;
