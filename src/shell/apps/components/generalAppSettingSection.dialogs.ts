/*
 * Prepares the data of the settings section and runs the steps for uninstalling. Names, versions
 * and links are read once when the controller starts, while the permission to uninstall follows
 * the current user. Uninstalling first goes through the edition's dialog for transferring
 * ownership, if it has one, and opens the final dialog only if that did not fail.
 */
import { ignoreCancel } from '../../../binding/ignoreCancel';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';

/** The user's settings for the current edition: version, terms, and uninstalling it. */
lazyModule('tavrin.dialogs').component('tavrinGeneralAppSettingSection', {
  templateUrl: '/templates/apps/tavrin-general-app-setting-section',
  controller: inject(
    [
      '$scope',
      'AuthenticationService',
      'SharedAppLogic',
      'TavrinDesktopService',
      'TavrinMobileService',
      'TavrinUrlService',
      'appConfig',
      'globals',
      'tavrinLazyLoad',
    ],
    (
      $scope,
      AuthenticationService,
      SharedAppLogic,
      TavrinDesktopService,
      TavrinMobileService,
      TavrinUrlService,
      appConfig,
      globals,
      tavrinLazyLoad,
    ) => {
      // The desktop client is asked first, then the mobile one. Null means that neither reports a
      // version.
      const getNativeVersion = () => {
        if (TavrinDesktopService.isDesktopApp()) return TavrinDesktopService.getAppVersion();
        return TavrinMobileService.hasAppVersion() ? TavrinMobileService.getAppVersion() : null;
      };
      // The method is taken off its service and called without it, so it must not rely on `this`.
      const { marketingPageIds, getAbsoluteMarketingPath } = TavrinUrlService;

      async function uninstall() {
        const askForHeirs = appConfig.getInContext('OwnershipTransferBeforeUninstallingAppDialog');
        try {
          // The edition may have no such dialog, and the factory may also resolve to nothing. Both
          // cases skip the transfer and go on.
          if (askForHeirs) await (await askForHeirs())?.open();
        } catch {
          return; // the user has cancelled
        }
        const dialog = await tavrinLazyLoad.makeDialog('tavrin.dialogs', 'UninstallAppDialog')();
        // `uninstall` does not wait for this dialog to be closed.
        void ignoreCancel(dialog.open());
      }

      // `canUninstall$` needs more than one instance: one gives false, two give true, and a
      // missing user or list of instances counts as zero.
      expose($scope, {
        name: SharedAppLogic.getCurrentAppName(),
        version: globals.version,
        nativeVersion: getNativeVersion(),
        privacyHref: getAbsoluteMarketingPath(marketingPageIds.privacyPolicy!),
        termsHref: getAbsoluteMarketingPath(marketingPageIds.termsOfService!),
        canUninstall$: computed($scope, [AuthenticationService.currentUser$], (user) => (user?.appInstances?.length ?? 0) > 1),
        uninstall,
      });
    },
  ),
});
