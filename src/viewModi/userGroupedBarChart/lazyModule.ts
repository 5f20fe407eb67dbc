/*
 * Registers the grouped bar chart view for lazy loading under its view type.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userGroupedBarChart',
  viewTypes: ['USER_GROUPED_BAR_CHART'],
  dependencies: ['tavrin.viewModi.userChartShared'],
} satisfies LazyModule;
