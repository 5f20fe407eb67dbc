/*
 * Declares the module that serves the USER_GROUPED_PIE_CHART view type, and its dependency.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userGroupedPieChart',
  viewTypes: ['USER_GROUPED_PIE_CHART'],
  dependencies: ['tavrin.viewModi.userChartShared'],
} satisfies LazyModule;
