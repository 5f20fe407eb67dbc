/*
 * Registers a factory for a dialog with an inline date picker that reports a newly picked day, or
 * month in the month view, through `onDateChange`. The controller compares each pick with the date
 * reported last, starting from the given `date`, and stays silent while both fall in the same day
 * or month.
 */
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type Moment, moment } from '../../shared/dateTime';

lazyModule('tavrin.viewModi.calendarShared').factory(
  'CalendarDateSelectionDialog',
  inject(
    ['$translate', 'TavrinUiDialogService', 'tavrinLazyLoad'],
    ($translate, TavrinUiDialogService, tavrinLazyLoad) =>
      ({ viewMode, date, calendarViewModi, onDateChange }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('VIEW_MODI.CALENDAR'),
          templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/date-selection-dialog',
          dialogClassNames: ['tavrin-calendar-view-date-picker-dialog'],
          resolve: { picker: tavrinLazyLoad.load('tavrin.controls.dateTimePicker') },
          controller: inject(['$scope'], ($scope) => {
            const unit = viewMode.id === calendarViewModi.MONTH.id ? 'month' : 'day';
            const picker: { date: Moment | null } = { date: date.clone().startOf(unit) };
            let reportedDate = date;

            expose($scope, {
              picker,
              pickerOptions: {
                inline: true,
                keepOpen: true,
                keyBinds: false,
                ...(unit === 'month' ? { viewMode: 'months', format: 'YYYY-MM' } : { viewMode: 'days', format: 'YYYY-MM-DD' }),
              },
              onPicked() {
                const picked = moment(picker.date);
                // `moment(null)` is invalid, so an emptied picker reports nothing. In the month
                // view, 2026-03-01 after a reported 2026-03-17 is the same month and is skipped.
                if (!picked.isValid() || picked.isSame(reportedDate, unit)) return;
                reportedDate = picked;
                // Moments are mutable, so the receiver gets a clone and cannot alter
                // `reportedDate`.
                onDateChange({ date: picked.clone() });
              },
            });
          }),
        }),
  ),
);
