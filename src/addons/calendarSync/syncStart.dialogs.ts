/*
 * Holds the choice of how far back a calendar is synchronized and provides the component that
 * edits it. The calendar dialog creates the state with makeCalendarSyncStart and exposes it as
 * start. The component changes the observables of that same object, so the dialog's later call of
 * getFromDate sees the edits without any event.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { DateEditResult } from '../../controls/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import { getDateFormat } from '../../shared/utils/dates/dates';
import type { CalendarSyncMode, CalendarSyncStart } from '../contracts';

lazyModule('tavrin.dialogs')
  .factory(
    'makeCalendarSyncStart',
    inject(['TavrinCalendarSyncAddonService'], (calendarSync) => (): CalendarSyncStart => {
      const selectedSyncMode$ = ObservableValue<CalendarSyncMode>(calendarSync.synchronizationModes[0]);
      const selectedCustomDate$ = ObservableValue<Date>(moment().startOf('day').toDate());
      return {
        selectedSyncMode$,
        selectedCustomDate$,
        // The date is worked out at the time of the call. The service returns undefined for the
        // mode "all", which becomes null here, the value that the request parameters use for no
        // start date.
        getFromDate: () => calendarSync.getFormattedFromDate(selectedSyncMode$.getValue().id, selectedCustomDate$.getValue()) ?? null,
      };
    }),
  )
  .component('tavrinCalendarSyncStart', {
    templateUrl: '/templates/addons/tavrin-calendar-sync-start',
    controller: inject(
      [
        '$attrs',
        '$scope',
        '$translate',
        'AuthenticationService',
        'tavgularComponentBindings',
        'TavrinCalendarSyncAddonService',
        'tavrinLazyLoad',
        'TavrinUiSelectDialog',
      ],
      ($attrs, $scope, $translate, { userSettings$ }, tavgularComponentBindings, calendarSync, { makeDialog }, TavrinUiSelectDialog) => {
        const { start } = tavgularComponentBindings<{ start: CalendarSyncStart }>($scope, $attrs, { start: '*' });
        // Read once when the component is created, so a start object bound later would not be
        // picked up.
        const { selectedSyncMode$, selectedCustomDate$ } = start;
        expose($scope, {
          selectedSyncMode$,
          customDateText$: computed($scope, [selectedCustomDate$, userSettings$], (date, settings) =>
            moment(date).format(getDateFormat('date', settings)),
          ),
          SyncModeDialog: () =>
            TavrinUiSelectDialog({
              titleTranslateId: 'LIST_ADD_ONS.CALENDAR_SYNC.SYNC_MODE',
              options: calendarSync.synchronizationModes,
              key: 'id',
              displayKey: 'translateId',
              translateOptions: true,
              initialOption: selectedSyncMode$.getValue(),
            }),
          // Opens through makeDialog with the module's name, starting from the date that is
          // currently selected.
          CustomDateDialog: () =>
            makeDialog(
              'tavrin.dialogs',
              'SelectDayDialog',
            )({
              title: $translate.instant('LIST_ADD_ONS.CALENDAR_SYNC.MODI.CUSTOM'),
              date: selectedCustomDate$.getValue(),
            }),
          setCustomDate(result?: DateEditResult) {
            // The null matters: moment(undefined) would be the current time, whereas moment(null)
            // is invalid. A result without a date therefore leaves the selected date unchanged.
            const date = moment(result?.date ?? null);
            if (date.isValid()) selectedCustomDate$.setValue(date.toDate());
          },
        });
      },
    ),
  });
