/*
 * Provides the calendar header for phones, with the date and week texts, buttons to move through
 * time and a dialog to pick a date. It does not change the date itself: each choice goes to the
 * parent through `onDateChange`, and the texts are computed again when `date$` or `viewMode$`
 * changes.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type Moment, moment } from '../../shared/dateTime';
import type { CalendarViewMode, CalendarViewModes } from './contracts';
import { stepDate } from './dateSelection';

interface Bindings {
  date$: ReadOnlyObservableValue<Moment>;
  viewMode$: ReadOnlyObservableValue<CalendarViewMode>;
  calendarViewModi: CalendarViewModes;
  /**
   * The duration is set for the buttons of this header. Parameters from the dialog are passed on
   * as they come.
   */
  onDateChange(locals: { params: { date: Moment; animationDuration?: number } }): void;
}

lazyModule('tavrin.viewModi.calendarShared').component('tavrinCalendarViewMobilePhoneHeader', {
  templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/mobile-phone-header',
  controller: inject(
    ['$attrs', '$scope', 'CalendarDateSelectionDialog', 'CalendarViewUtils', 'tavgularComponentBindings'],
    ($attrs, $scope, CalendarDateSelectionDialog, CalendarViewUtils, tavgularComponentBindings) => {
      const { date$, viewMode$, calendarViewModi, onDateChange } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        date$: '<',
        viewMode$: '<',
        calendarViewModi: '*',
        onDateChange: '&',
      });

      function show(event: Event, date: Moment) {
        event.preventDefault();
        onDateChange({ params: { date, animationDuration: 300 } });
      }

      expose($scope, {
        viewMode$,
        title$: computed($scope, [date$, viewMode$], (selectedDate, viewMode) => CalendarViewUtils.getDateText({ selectedDate, viewMode })),
        weekText$: computed($scope, [date$, viewMode$], (date, viewMode) => CalendarViewUtils.getCalendarWeekText({ date, viewMode })),
        showToday: (event: Event) => show(event, moment().startOf('day')),
        // Date and mode are read at the time of the click, so repeated clicks continue from the
        // date that the parent has set by then.
        showPrevious: (event: Event) => show(event, stepDate(date$.getValue(), viewMode$.getValue(), -1)),
        showNext: (event: Event) => show(event, stepDate(date$.getValue(), viewMode$.getValue(), 1)),
        // A function, so that the dialog is created with the date and mode that are current when
        // it is requested.
        getDateSelectionDialog: () =>
          CalendarDateSelectionDialog({
            date: date$.getValue(),
            viewMode: viewMode$.getValue(),
            calendarViewModi,
            onDateChange: (params) => onDateChange({ params }),
          }),
      });
    },
  ),
});
