/*
 * Registers the module for views of type USER_TODAY, together with the shared module it depends
 * on.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userToday',
  viewTypes: ['USER_TODAY'],
  dependencies: ['tavrin.viewModi.userViewShared'],
} satisfies LazyModule;
