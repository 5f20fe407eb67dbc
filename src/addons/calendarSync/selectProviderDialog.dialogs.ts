/*
 * Shows the first wizard page, on which the user picks a calendar provider and, for a list import,
 * names the new list. The next button authorizes the account in a popup and then opens the
 * calendar page with the result. The observables for provider, name and running authorization
 * decide together whether the button can be used. The authorization is kept in the controller, so
 * it survives a return from the calendar page.
 */
import { isEmpty } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listAddons } from '../../shared/constants/addons';
import type { CalendarAuthorization } from '../../shared/records';
import { isPopupClosed } from '../../shared/utils/errorOf';
import type { CalendarSyncProvider } from '../contracts';

lazyModule('tavrin.dialogs').factory(
  'CalendarSyncSelectProviderDialog',
  inject(
    [
      '$translate',
      'CalendarSyncSelectCalendarDialog',
      'TavrinCalendarSyncAddonService',
      'tavrinIsOnMobile',
      'TavrinUiDialogService',
      'TavrinUiSelectDialog',
    ],
    ($translate, CalendarSyncSelectCalendarDialog, calendarSync, isOnMobile, TavrinUiDialogService, TavrinUiSelectDialog) =>
      ({ list, workspace }) => {
        // A list that is null, undefined or an empty object means that a new list is to be
        // created, which requires a workspace.
        const isListImport = isEmpty(list);
        if (isListImport && !workspace) console.warn('A workspace is needed for the list import');

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(listAddons.CALENDAR_SYNC.name),
          isWizard: true,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-calendar-sync-select-provider-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const listName$ = ObservableValue<string>('');
            // Preselects the first enabled provider, at present Google. The assertion holds only
            // as long as the service keeps at least one provider enabled.
            const selectedProvider$ = ObservableValue<CalendarSyncProvider>(calendarSync.providers.find(({ disabled }) => !disabled)!);
            const isAuthorizing$ = ObservableValue<boolean>(false);
            const hasAuthorizationFailed$ = ObservableValue<boolean>(false);
            // The name matters only for an import, and one made of spaces does not count. On
            // mobile the page can't be continued at all.
            const canContinue$ = computed(
              $scope,
              [selectedProvider$, listName$, isAuthorizing$],
              (provider, name, isAuthorizing) =>
                !isOnMobile && !provider.disabled && !isAuthorizing && (!isListImport || name.trim() !== ''),
            );
            let authorization: CalendarAuthorization | undefined;
            // The scope can end while next waits for the popup. This flag then stops the calendar
            // page from opening after its wizard has gone.
            let isClosed = false;
            onScopeEnd($scope, () => {
              isClosed = true;
            });

            async function next() {
              // Repeats the button's condition, so that a second call during a running
              // authorization opens no second popup.
              if (!canContinue$.getValue()) return;
              const provider = selectedProvider$.getValue();
              isAuthorizing$.setValue(true);
              hasAuthorizationFailed$.setValue(false);
              try {
                // Authorizes only if there is no result for this provider yet. Coming back and
                // pressing next again reuses it, while another provider opens the popup anew. If
                // that fails, the assignment is skipped and the earlier result remains.
                if (authorization?.provider !== provider.id) {
                  authorization = await calendarSync.oAuthCalendars({ provider: provider.id, accessScope: ['read', 'write'] });
                }
              } catch (error) {
                // Don't log the error, because its URL contains the token.
                hasAuthorizationFailed$.setValue(!isPopupClosed(error));
                return;
              } finally {
                // Also runs after the return in the catch block, so the button becomes usable
                // again after a failure.
                isAuthorizing$.setValue(false);
              }
              if (isClosed) return;
              const listPrototype = isListImport ? { name: listName$.getValue().trim() } : null;
              // The provider must come after the spread, because authorization.provider is just an
              // id and the next page needs the whole record.
              const page = CalendarSyncSelectCalendarDialog({ ...authorization, provider, isListImport, listPrototype, workspace, list });
              await ignoreCancel(page.open({ containerKey: $dialog.containerKey }));
            }

            expose($scope, {
              isOnMobile,
              isListImport,
              listName$,
              selectedProvider$,
              canContinue$,
              hasAuthorizationFailed$,
              next,
              ProviderDialog: () =>
                TavrinUiSelectDialog({
                  titleTranslateId: 'LIST_ADD_ONS.CALENDAR_SYNC.PROVIDER',
                  options: calendarSync.providers,
                  key: 'id',
                  displayKey: 'name',
                  initialOption: selectedProvider$.getValue(),
                  getIconClassNamesForOption: ({ icon }) => icon,
                  isOptionDisabled: ({ disabled }) => disabled,
                }),
            });
          }),
        });
      },
  ),
);
