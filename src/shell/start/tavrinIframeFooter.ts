import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** Below a published list in another site's frame: whose it is, and the way to see it full-size. */
module('kelbro').component('tavrinIframeFooter', {
  templateUrl: '/templates/layout/tavrin-iframe-footer',
  controller: inject(
    ['$scope', '$window', 'ObservableValue', 'SharedAppLogic', 'TavrinLanguageService', 'TavrinUrlService', 'tavrinIsInsideAnIframe'],
    ($scope, $window, ObservableValue, SharedAppLogic, TavrinLanguageService, TavrinUrlService, isInsideAFrame) => {
      if (!isInsideAFrame) {
        Object.assign($scope, { isShown$: ObservableValue(false) });
        return;
      }
      Object.assign($scope, {
        isShown$: ($scope as angular.IRootScopeService).ComputedObservableValue(
          [TavrinUrlService.state$, TavrinLanguageService.isReady$],
          // the tab of the team chat has a frame of its own
          ({ params }, isReady) => isReady && params.iframesource !== 'msteams',
        ),
        homePage: TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.home),
        icon: TavrinUrlService.getCurrentAppIconWithBackgroundPath(),
        name: SharedAppLogic.getCurrentAppName(),
        openFullSize: () => TavrinUrlService.openInNewTab($window.location.href),
      });
    },
  ),
});
