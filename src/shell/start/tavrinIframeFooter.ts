import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** Shown below a published list in a frame of another site, with its origin and a link to open it in full size. */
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
          // the tab in Teams has its own frame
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
