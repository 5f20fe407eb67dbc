/*
 * Declares which view type the resource plan module serves and which modules it needs.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userResourcePlanning',
  viewTypes: ['USER_RESOURCE_PLANNING'],
  dependencies: ['tavrin.viewModi.userChartShared', 'tavrin.viewModi.timeAxis'],
} satisfies LazyModule;
