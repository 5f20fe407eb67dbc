/*
 * Declares the calendar view's module, which builds on the shared calendar module.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.calendar',
  viewTypes: ['CALENDAR'],
  dependencies: ['tavrin.viewModi.calendarShared'],
} satisfies LazyModule;
