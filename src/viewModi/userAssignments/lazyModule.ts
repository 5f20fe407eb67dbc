/*
 * Registers the assignments module for its view type, with its shared dependency.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userAssignments',
  viewTypes: ['USER_ASSIGNMENTS'],
  dependencies: ['tavrin.viewModi.userViewShared'],
} satisfies LazyModule;
