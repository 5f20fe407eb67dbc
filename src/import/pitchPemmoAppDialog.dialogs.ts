/*
 * Registers a factory for a dialog that shows the icon and name of another app and leads to its
 * product page. All of these come from the one app entry read from the shared constants.
 */
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { TavrinControlsShared } from '../shared/constants';

const { pemmo } = TavrinControlsShared.apps;

/** Tells users who have imported tasks that there is an edition for tasks. */
lazyModule('tavrin.dialogs').factory(
  'PitchPemmoAppDialog',
  inject(
    ['SharedAppLogic', 'TavrinUiDialogService', 'TavrinUrlService'],
    (SharedAppLogic, TavrinUiDialogService, TavrinUrlService) => () =>
      TavrinUiDialogService.createDialog({
        title: '',
        templateUrl: '/lazy-modules/tavrin.dialogs/pitch-pemmo-app-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          expose($scope, {
            iconPath: TavrinUrlService.getAppIconWithBackgroundPath(pemmo.type),
            name: SharedAppLogic.getAppName(pemmo.type),
            // The tab opens directly within the click, since browsers may block one that is opened
            // later. The dialog then closes as cancelled, because nothing was submitted.
            openProductPage() {
              TavrinUrlService.openInNewTab(TavrinUrlService.getAbsoluteMarketingPath(pemmo.marketingPageIds.home));
              $dialog.cancel();
            },
          });
        }),
      }),
  ),
);
