/*
 * Registers the finished tasks view for lazy loading under its view type.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userDone',
  viewTypes: ['USER_DONE'],
  dependencies: ['tavrin.viewModi.userViewShared'],
} satisfies LazyModule;
