/*
 * Builds the settings dialog of a user add-on and saves the settings when it closes. The state and
 * the close handler come from editSettings, which two controllers share; the add-on id decides
 * which of them is used, along with its template. Edits stay in addonSettings$ until the close
 * handler sends them in one update. Disabling goes through logic.remove and must keep the close
 * handler from saving.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { userAddons } from '../../shared/constants/addons';
import type { RecentListsSettings } from '../../shared/records';
import type { DialogPage } from '../../ui/contracts';
import { isDiscarded } from '../settings/isDiscarded';

/** Shows the settings of the recent lists, and of add-ons that can only be enabled or disabled. */
lazyModule('tavrin.dialogs').factory(
  'TavrinDefaultUserAddonDialog',
  inject(
    [
      '$translate',
      'AddonSettingsLogic',
      'AuthenticationService',
      'TavrinRecentListsService',
      'TavrinUiDialogService',
      'WorkspacesAndListsLiveCache',
    ],
    ($translate, logic, AuthenticationService, TavrinRecentListsService, TavrinUiDialogService, liveCache) =>
      ({ addon }) => {
        function editSettings($scope: angular.IScope, $dialog: DialogPage) {
          // Read once, when the dialog opens. If nothing is stored this is {}, and closing without
          // an edit still writes that object under the key.
          const addonSettings$ = ObservableValue<RecentListsSettings>(AuthenticationService.getUserSettings()[addon.key] ?? {});
          const savingInProgress$ = ObservableValue<boolean>(false);
          let disableInProgress = false;

          $dialog.setCloseHandler((request) => {
            const { resolve, reject } = request;
            // After a confirmed disabling, saving would write the settings under the key again, so
            // the close request is rejected instead.
            if (disableInProgress || isDiscarded(request)) return reject();
            savingInProgress$.setValue(true);
            // The dialog settles only with the answer, and the progress flag is reset on success
            // and failure alike.
            return AuthenticationService.updateUserSettings({ [addon.key]: addonSettings$.getValue() })
              .then(resolve, reject)
              .finally(() => savingInProgress$.setValue(false));
          });
          const onConfirmed = () => {
            disableInProgress = true;
          };
          return { addonSettings$, savingInProgress$, disable: () => logic.remove({ $scope, $dialog, addon, onConfirmed }) };
        }

        const TavrinDefaultUserAddonSettingsController = inject(['$dialog', '$scope'], ($dialog, $scope) => {
          // addonSettings$ is left out, as this screen has nothing to edit; the close handler
          // saves what was read.
          const { savingInProgress$, disable } = editSettings($scope, $dialog);
          expose($scope, { addon, savingInProgress$, disable });
        });

        const RecentListsAddonSettingsController = inject(['$dialog', '$scope'], ($dialog, $scope) => {
          const { addonSettings$, savingInProgress$, disable } = editSettings($scope, $dialog);
          const listCount$ = ObservableValue<number>(0);
          // The count stays 0 until the lists arrive, and also if loading them fails.
          liveCache.getLists().then(({ length }) => listCount$.setValue(length), console.warn);
          expose($scope, {
            addon,
            addonSettings$,
            savingInProgress$,
            disable,
            listCount$,
            minNumberOfLists: TavrinRecentListsService.getMinNumberOfLists(),
            // Sets a copy, since the first object comes straight from getUserSettings and must not
            // change before saving. A missing flag counts as off, so the first toggle of {} sets
            // it to true.
            toggle: (flag: keyof RecentListsSettings) =>
              addonSettings$.setValue({ ...addonSettings$.getValue(), [flag]: !addonSettings$.getValue()[flag] }),
          });
        });

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(addon.name),
          isForm: true,
          ...(addon.id === userAddons.RECENT_LISTS.id
            ? { templateUrl: '/templates/addons/tavrin-recent-lists-addon-settings', controller: RecentListsAddonSettingsController }
            : {
                templateUrl: '/templates/addons/tavrin-default-user-addon-settings',
                controller: TavrinDefaultUserAddonSettingsController,
              }),
        });
      },
  ),
);
