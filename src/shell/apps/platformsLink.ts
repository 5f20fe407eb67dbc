/*
 * Registers a component that detects the operating system once, when its controller is created,
 * and gives the template an icon, a translated text and a handler that opens the marketing page
 * for apps in a new tab.
 */
import { detectBrowser } from '../../binding/browser';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

const icons: Record<string, string> = {
  Android: 'fa fa-android',
  iOS: 'fa fa-apple',
  macOS: 'fa fa-apple',
  Windows: 'fa fa-windows',
  Linux: 'fa fa-linux',
};

/** A link to the app for the user's operating system. Only shown in a browser. */
module('tavrin.apps').component('tavrinPlatformsLink', {
  templateUrl: '/templates/apps/tavrin-platforms-link',
  controller: inject(
    ['$scope', '$translate', 'TavrinUrlService', 'globals', 'tavrinIsInsideElectron'],
    ($scope, $translate, TavrinUrlService, globals, tavrinIsInsideElectron) => {
      const { system: platform = '' } = detectBrowser();
      // A system without an entry in icons has no icon, and that also hides the link. A new
      // platform therefore needs an entry above to appear.
      const icon = icons[platform];
      expose($scope, {
        visible: Boolean(icon) && !globals.isMobileApp && !tavrinIsInsideElectron,
        icon,
        text: $translate.instant('INSTALL_APP_ON_PLATFORM', { platform }),
        openLink: () => TavrinUrlService.openInNewTab(TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.apps)),
      });
    },
  ),
});
