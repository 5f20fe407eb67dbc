/*
 * Declares the module that serves the USER_KANBAN view type, and its dependency.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userKanban',
  viewTypes: ['USER_KANBAN'],
  dependencies: ['tavrin.viewModi.userViewShared'],
} satisfies LazyModule;
