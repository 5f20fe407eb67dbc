/*
 * Registers the factory of a dialog with two ways to create a list. Submitting the first step with
 * a name creates a plain list through the store. Connecting a provider instead stores an
 * authorization, which fills the choice of calendars and makes the same submit create a connected
 * list. The close handler joins both ways: it reads the observables through `createList`, and
 * reports the list to the caller before it resolves the dialog.
 */
import { v4 as createUuid } from 'uuid';
import type { CalendarChoice, CalendarSyncProvider } from '../../addons/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type CalendarAuthorization, CODES, type List } from '../../shared/records';
import { describeError } from '../../shared/utils/errorOf';
import { validateParameters } from '../../shared/utils/validateParameters';

/** Creates a list that opens as a calendar. It is either a plain list, or connected to an external calendar. */
lazyModule('tavrin.dialogs').factory(
  'CreateListFromCalendarSyncDialog',
  inject(
    ['$translate', 'ImportLogic', 'makeCalendarSyncStart', 'TavrinCalendarSyncAddonService', 'TavrinStore'],
    ($translate, logic, makeCalendarSyncStart, calendarSync, TavrinStore) => (parameters) =>
      logic.createDialog<List>('CALENDAR_SYNC', () => {
        // Runs only if the importer is available; otherwise `createDialog` returns null without
        // calling this function.
        validateParameters(
          { ...parameters },
          { workspace: { type: 'object' }, onCreationComplete: { type: 'function' }, onCancel: { type: 'function' } },
        );
        const { workspace, onCreationComplete, onCancel } = parameters;

        return {
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-create-list-from-calendar-sync',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const newListName$ = ObservableValue<string>('');
            /** Set in the second step, where the user selects the calendar. */
            const authorization$ = ObservableValue<CalendarAuthorization | null>(null);
            const calendarToSync$ = ObservableValue<CalendarChoice | null>(null);
            const start = makeCalendarSyncStart();

            async function connect({ id, disabled }: CalendarSyncProvider) {
              if (disabled) return;
              logic.clearError();
              try {
                authorization$.setValue(await calendarSync.oAuthCalendars({ provider: id, accessScope: ['read', 'write'] }));
              } catch (error) {
                // Shows nothing if the user closed the pop-up. `authorization$` keeps its value,
                // so the dialog stays in its step.
                logic.showConnectionError(
                  error,
                  describeError(error) ?? $translate.instant('LIST_ADD_ONS.CALENDAR_SYNC.AUTHORIZATION_FAILED'),
                );
              }
            }

            /** Returns null if something is missing. When the promise rejects, the failure has already been shown. */
            function createList(): PromiseLike<List> | null {
              // Built anew for each attempt, so a retry gets a new uuid. A name of only spaces
              // becomes empty and is refused below.
              const listPrototype = {
                name: newListName$.getValue().trim(),
                uuid: createUuid(),
                defaultViewModus: CODES.viewTypes.CALENDAR,
              };
              logic.clearError();
              const [authorization, calendar] = [authorization$.getValue(), calendarToSync$.getValue()];
              if (!listPrototype.name) return null;
              // Without an authorization the list is plain, and neither a calendar nor the start
              // date matters.
              if (!authorization) {
                const action = TavrinStore.workspace({ id: workspace.id }).createList(listPrototype);
                return calendarSync.followCreation(() => TavrinStore.dispatch<List>(action, { failSilently: true }));
              }
              // A calendar that already has a list is refused here too, although `selectCalendar`
              // ignores it.
              if (!calendar || calendar.connectedListUUID) return null;
              return calendarSync.createListFromCalendar({
                workspaceAllId: workspace.id,
                provider: authorization.provider,
                refreshToken: authorization.refreshToken,
                ...(calendar.id ? { calendarId: calendar.id } : { calendarName: listPrototype.name }),
                listPrototype,
                fromDate: start.getFromDate(),
              });
            }

            // With two authorized calendars, `calendars$` has the keys 0, 1 and 2. Choosing key 0,
            // which has no id, makes `createList` send `calendarName` instead of `calendarId`.
            expose($scope, {
              newListName$,
              authorization$,
              calendarToSync$,
              // the first option has no id, and creates a calendar with the name of the list
              calendars$: computed($scope, [authorization$], (authorization) =>
                [{}, ...(authorization?.calendars ?? [])].map((calendar, key) => ({ ...calendar, key })),
              ),
              start,
              providers: calendarSync.providers,
              connect,
              // The `||` stops at a calendar that is already connected, so the earlier choice
              // remains.
              selectCalendar: (calendar: CalendarChoice) => calendar.connectedListUUID || calendarToSync$.setValue(calendar),
              // Clears both values, so that a choice from one provider can't be submitted with the
              // authorization of another. The typed name stays.
              goBack() {
                authorization$.setValue(null);
                calendarToSync$.setValue(null);
              },
            });

            $dialog.setCloseHandler(({ isCancel, resolve, reject }) => {
              if (isCancel) {
                onCancel();
                return reject();
              }
              // When `createList` returns null, the dialog is neither resolved nor rejected. A
              // failed creation is only logged here. `onCreationComplete` runs first, so if it
              // throws, `resolve` isn't reached.
              return createList()?.then((list) => {
                onCreationComplete({ list });
                resolve(list);
              }, console.warn);
            });
          }),
        };
      }),
  ),
);
