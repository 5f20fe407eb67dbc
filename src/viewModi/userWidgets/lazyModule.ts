/*
 * Describes the lazy module for USER_WIDGETS views and its one dependency.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userWidgets',
  viewTypes: ['USER_WIDGETS'],
  dependencies: ['tavrin.viewModi.userChartShared'],
} satisfies LazyModule;
