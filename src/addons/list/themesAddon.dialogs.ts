/*
 * Registers the dialog for a list's theme settings. Since choices take effect at once, the close
 * handler has nothing to save and only has to carry out a requested disabling.
 */
import { computed, expose, followResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/**
 * Marks a submit that should disable the add-on; any other submit just closes.
 */
const DISABLE = 'tavrin-themes-addon-disable';

lazyModule('tavrin.dialogs').factory(
  'TavrinThemesAddonDialog',
  inject(
    ['$translate', 'TavrinAddonService', 'TavrinStore', 'TavrinUiDialogService'],
    ($translate, TavrinAddonService, TavrinStore, TavrinUiDialogService) =>
      ({ list, addon }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant(addon.name),
          templateUrl: '/templates/addons/tavrin-themes-addon-settings',
          // every choice is applied immediately
          isForm: false,
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            // Starts with the given list and then follows the store, so `isEnabled$` reflects
            // later changes.
            const list$ = followResource($scope, TavrinStore.list({ id: list.id }), list);
            $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
              if (isCancel) return reject();
              // Awaited so that the dialog resolves only after the add-on has been disabled.
              if (reasonToClose === DISABLE) await TavrinAddonService.disableListAddon(list, addon);
              resolve();
            });
            expose($scope, {
              list,
              isEnabled$: computed($scope, [list$], (current) => TavrinAddonService.getListAddon(current, addon.id).enabled),
              disableAddon: () => $dialog.submit(DISABLE),
            });
          }),
        }),
  ),
);
