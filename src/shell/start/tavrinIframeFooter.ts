import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** Below a published list in another site's frame: whose it is, and the way to see it full-size. */
module('kelbro').component('tavrinIframeFooter', {
  templateUrl: '/templates/layout/tavrin-iframe-footer',
  controller: inject(
    ['$scope', '$window', 'SharedAppLogic', 'TavrinLanguageService', 'TavrinUrlService', 'tavrinIsInsideAnIframe'],
    ($scope, $window, SharedAppLogic, TavrinLanguageService, TavrinUrlService, isInsideAFrame) => {
      if (!isInsideAFrame) {
        expose($scope, { isVisible$: ObservableValue(false), translationsAreReady$: ObservableValue(false) });
        return;
      }
      expose($scope, {
        isVisible$: computed(
          $scope,
          [TavrinUrlService.state$],
          // the tab of the team chat has a frame of its own
          ({ params }) => params.iframesource !== 'msteams',
        ),
        translationsAreReady$: TavrinLanguageService.isReady$,
        getCurrentAppHref: () => TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.home),
        getCurrentAppIconSrc: TavrinUrlService.getCurrentAppIconWithBackgroundPath,
        getCurrentAppName: SharedAppLogic.getCurrentAppName,
        openInNewTab: () => TavrinUrlService.openInNewTab($window.location.href),
      });
    },
  ),
});
