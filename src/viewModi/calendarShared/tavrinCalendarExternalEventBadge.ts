/*
 * Registers the card of an event from an external calendar, and the dialog that shows the details
 * of such an event. The card takes its colour from the calendar and hands its event to the dialog
 * factory when the details are opened. A new dialog is created for each opening, and its
 * controller gives the template the event together with helpers that format its dates and choose a
 * file icon.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { getDateDisplayString } from '../../shared/utils/dates/dates';
import type { ExternalCalendar, ExternalEvent } from './contracts';

interface Bindings {
  event: ExternalEvent;
  /**
   * Observed, unlike the event, so the border follows when the calendar arrives later or changes
   * its colour. While it is undefined, the card gets no border style.
   */
  calendar$: ReadOnlyObservableValue<ExternalCalendar | undefined>;
}

lazyModule('tavrin.viewModi.calendarShared')
  /** Shows transcluded content, such as the event's time, at the top of the card. */
  .component('tavrinCalendarExternalEventBadge', {
    transclude: true,
    templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/external-event-badge',
    controller: inject(
      ['$attrs', '$scope', 'ICalEventDetailsDialog', 'tavgularComponentBindings'],
      ($attrs, $scope, ICalEventDetailsDialog, tavgularComponentBindings) => {
        const { event, calendar$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { event: '*', calendar$: '$' });
        expose($scope, {
          event,
          style$: computed($scope, [calendar$], (calendar) => (calendar ? { borderLeft: `5px solid ${calendar.color}` } : {})),
          // not a dialog toggle, which would close the dialog when the card is redrawn for another range
          openDetails: () => void ignoreCancel(ICalEventDetailsDialog({ event }).open({ isForm: false })),
        });
      },
    ),
  })
  .factory(
    'ICalEventDetailsDialog',
    inject(
      ['AuthenticationService', 'TavrinFileService', 'TavrinUiDialogService'],
      (AuthenticationService, TavrinFileService, TavrinUiDialogService) =>
        ({ event }) =>
          TavrinUiDialogService.createDialog({
            title: event.title,
            templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/external-event-details-dialog',
            dialogClassNames: ['tavrin-ui-dialog--small'],
            controller: inject(['$scope'], ($scope) => {
              const userSettings = AuthenticationService.getUserSettings();
              expose($scope, {
                event,
                // An end equal to the start is passed as null, so that it is not treated as a
                // range. An event from 3 to 5 May keeps both dates.
                getDateDisplayString: ({ startDate, endDate, hasTime }: ExternalEvent) =>
                  getDateDisplayString({ startDate, endDate: endDate.isSame(startDate) ? null : endDate, hasTime, userSettings }),
                getIconForFile: ({ mimetype }: ExternalEvent) => TavrinFileService.getIconForFile({ mimetype }),
              });
            }),
          }),
    ),
  );
