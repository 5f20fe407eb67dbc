/*
 * Describes the lazy module that serves the user calendar's view type.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userCalendar',
  viewTypes: ['USER_CALENDAR'],
  dependencies: ['tavrin.viewModi.calendarShared', 'tavrin.viewModi.userViewShared'],
} satisfies LazyModule;
