/*
 * Shows the wizard page on which the user picks the calendar to synchronize and the date to start
 * from. It works in two modes: for a list import it submits itself and creates the list in its
 * close handler, and for an existing list it opens the page that selects the elements. Both paths
 * read the same selectedCalendar$ and start objects at the moment they go on, so the latest
 * choices count.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listAddons } from '../../shared/constants/addons';
import type { CalendarChoice } from '../contracts';
import type { CalendarPageParameters } from './wizardPages';

/**
 * Reason passed to submit and compared in the close handler, so that only the import button leads
 * to the creation of a list.
 */
const CREATE_LIST = 'tavrin-calendar-sync-create-list-from-calendar';

lazyModule('tavrin.dialogs').factory(
  'CalendarSyncSelectCalendarDialog',
  inject(
    [
      '$translate',
      'CalendarSyncSelectElementsDialog',
      'makeCalendarSyncStart',
      'TavrinCalendarSyncAddonService',
      'TavrinUiDialogService',
      'TavrinUiSelectDialog',
      'TavrinUrlService',
    ],
    (
      $translate,
      CalendarSyncSelectElementsDialog,
      makeCalendarSyncStart,
      calendarSync,
      TavrinUiDialogService,
      TavrinUiSelectDialog,
      TavrinUrlService,
    ) =>
      ({ provider, profile, calendars, refreshToken, isListImport, listPrototype, workspace, list }: CalendarPageParameters) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant(listAddons.CALENDAR_SYNC.name),
          isWizard: true,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-calendar-sync-select-calendar-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            // A new calendar is named after the list: the prototype's name for an import,
            // otherwise that of the existing list.
            const name = (isListImport ? listPrototype : list)?.name;
            // Stands in the options beside the real calendars, so its id must differ from theirs.
            // getCalendar replaces it before anything is sent, and the server never receives this
            // id.
            const newCalendar = {
              id: 'tavrin-calendar-sync-create-calendar',
              name: $translate.instant('LIST_ADD_ONS.CALENDAR_SYNC.CREATE_CALENDAR'),
            };
            const selectedCalendar$ = ObservableValue<CalendarChoice>(newCalendar);
            const start = makeCalendarSyncStart();

            // Returns either a name or an id, not both. The placeholder for a list called "Trips"
            // gives { name: 'Trips' }, and an existing calendar "abc" gives { id: 'abc' }, which
            // leaves calendarName undefined in the request.
            function getCalendar(): CalendarChoice {
              const { id } = selectedCalendar$.getValue();
              return id === newCalendar.id ? { name } : { id };
            }

            function getSubTitle({ id, connectedListUUID }: CalendarChoice) {
              if (id === newCalendar.id) return $translate.instant('LIST_ADD_ONS.CALENDAR_SYNC.CREATE_NEW_GOOGLE_CALENDAR', { name });
              return connectedListUUID ? $translate.instant('LIST_ADD_ONS.CALENDAR_SYNC.ALREADY_CONNECTED') : null;
            }

            expose($scope, {
              profile,
              start,
              selectedCalendar$,
              buttonTitle: isListImport ? 'LIST_ADD_ONS.CALENDAR_SYNC.CONNECT' : 'BUTTONS.NEXT',
              CalendarDialog: () =>
                TavrinUiSelectDialog<CalendarChoice>({
                  titleTranslateId: 'LIST_ADD_ONS.CALENDAR_SYNC.SYNCHRONIZED_CALENDAR',
                  options: [newCalendar, ...calendars],
                  key: 'id',
                  displayKey: 'name',
                  initialOption: selectedCalendar$.getValue(),
                  // A calendar that already belongs to a list can't be chosen. The placeholder has
                  // no connectedListUUID and therefore stays selectable.
                  isOptionDisabled: ({ connectedListUUID }) => Boolean(connectedListUUID),
                  getSubTitleForOption: getSubTitle,
                }),
              // Only the branch for an existing list reaches the next page, so list has to be set
              // whenever isListImport is false. The page opens in this dialog's container, which
              // keeps the wizard in one place.
              next() {
                if (isListImport) return $dialog.submit(CREATE_LIST);
                const page = CalendarSyncSelectElementsDialog({
                  list: list!,
                  provider,
                  refreshToken,
                  calendar: getCalendar(),
                  fromDate: start.getFromDate(),
                });
                return ignoreCancel(page.open({ containerKey: $dialog.containerKey }));
              },
            });

            // Cancelling rejects, and a reason other than CREATE_LIST settles nothing. An import
            // needs a workspace, whose id is read here.
            $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) => {
              if (isCancel) return reject();
              if (reasonToClose !== CREATE_LIST) return undefined;
              const calendar = getCalendar();
              // The service has already shown the toast when this fails. The failure is only
              // logged, and neither resolve nor reject is called, so the user's choices are not
              // thrown away by a settled dialog.
              return calendarSync
                .createListFromCalendar({
                  workspaceAllId: workspace!.id,
                  provider: provider.id,
                  refreshToken,
                  calendarId: calendar.id,
                  calendarName: calendar.name,
                  listPrototype: listPrototype ?? undefined,
                  fromDate: start.getFromDate(),
                })
                .then((created) => {
                  TavrinUrlService.goToListState({ listShortId: created.shortId });
                  resolve(created);
                }, console.warn);
            });
          }),
        }),
  ),
);
