import Bowser from 'bowser';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** The platforms by the lower-case name of the operating system that browser detection returns. */
const platforms: Record<string, { name: string; icon: string }> = {
  android: { name: 'Android', icon: 'fa fa-android' },
  ios: { name: 'iOS', icon: 'fa fa-apple' },
  macos: { name: 'macOS', icon: 'fa fa-apple' },
  windows: { name: 'Windows', icon: 'fa fa-windows' },
  linux: { name: 'Linux', icon: 'fa fa-linux' },
};

/** A link to the app for the user's operating system. Only shown in a browser. */
module('tavrin.apps').component('tavrinPlatformsLink', {
  templateUrl: '/templates/apps/tavrin-platforms-link',
  controller: inject(
    ['$scope', '$translate', 'TavrinUrlService', 'globals', 'tavrinIsInsideElectron'],
    ($scope, $translate, TavrinUrlService, globals, tavrinIsInsideElectron) => {
      const platform = platforms[Bowser.getParser(navigator.userAgent).getOSName(true)];
      expose($scope, {
        visible: Boolean(platform) && !globals.isMobileApp && !tavrinIsInsideElectron,
        icon: platform?.icon,
        text: platform && $translate.instant('INSTALL_APP_ON_PLATFORM', { platform: platform.name }),
        openLink: () => TavrinUrlService.openInNewTab(TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.apps)),
      });
    },
  ),
});
