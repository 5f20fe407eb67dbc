/*
 * Shows which account, calendar and elements a connected list is synchronized with, and lets the
 * user disable the add-on. The list's elements are loaded first, so that the stored element ids
 * can be turned into names. Disabling is confirmed in disableAddon but carried out in the close
 * handler, which recognizes it by the DISABLE reason.
 */
import { expose } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

const DISABLE = 'tavrin-calendar-sync-addon-disable';

lazyModule('tavrin.dialogs').factory(
  'CalendarSyncAddonSettingsDialog',
  inject(
    ['$translate', 'AddonSettingsLogic', 'TavrinAddonService', 'TavrinCalendarSyncAddonService', 'TavrinStore', 'TavrinUiDialogService'],
    ($translate, logic, TavrinAddonService, calendarSync, TavrinStore, TavrinUiDialogService) =>
      ({ list, addon }) => {
        const resolve = { listElements: () => TavrinStore.elements({ listId: list.id }).load() };

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(addon.name),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-calendar-sync-addon-settings-dialog',
          resolve,
          controller: inject(['$dialog', '$scope', local(resolve, 'listElements')], ($dialog, $scope, listElements) => {
            // Show the account and calendar even if the list has lost its text or date field.
            const settings = list.settings?.calendarSync;
            const data = calendarSync.getCalendarSyncData({ list, listElements, elementcategories: Object.values(TavrinStore.getEcMap()) });
            // Elements that were not found or not chosen are dropped. With a title "Name", a date
            // "Due" and no description, the row shows "Name, Due".
            const fields = [data?.titleElement, data?.dateElement, data?.descriptionElement].flatMap((element) => element?.name ?? []);

            // Rows without a value are left out, including the elements row when fields is empty
            // and joins to an empty string.
            expose($scope, {
              addon,
              rows: [
                {
                  title: 'LIST_ADD_ONS.CALENDAR_SYNC.PROVIDER',
                  value: calendarSync.providers.find(({ id }) => id === settings?.provider)?.name,
                },
                { title: 'LIST_ADD_ONS.CALENDAR_SYNC.AUTHORIZED_BY', value: settings?.profileName },
                { title: 'LIST_ADD_ONS.CALENDAR_SYNC.SYNCHRONIZED_CALENDAR', value: settings?.calendarName },
                { title: 'LIST_ADD_ONS.CALENDAR_SYNC.SYNCHRONIZED_ELEMENTS', value: fields.join(', ') },
              ].filter(({ value }) => value),
              async disableAddon() {
                // Submits only after confirmation; otherwise the dialog stays as it is.
                if (await logic.confirmRemoval(addon)) $dialog.submit(DISABLE);
              },
            });

            $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) => {
              if (isCancel) return reject();
              // Any other way of closing just resolves, as there is nothing to save here.
              if (reasonToClose !== DISABLE) return resolve();
              // The attempt starts before the request, and the function it returns is called only
              // if the request fails. In that case the dialog is not resolved.
              const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.DISABLE_FAILED');
              return TavrinAddonService.disableListAddon(list, addon).then(resolve, () => tellFailure());
            });
          }),
        });
      },
  ),
);
