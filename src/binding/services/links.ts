import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { isSafeLink } from '../../shared/addresses';
import { inDigest } from '../digest';

/**
 * An element that navigates by script, and is a link all the same when the user wants the address: in a new tab, copied, or
 * dragged. The address is computed when the pointer comes.
 */
module('kelbro.utils').directive(
  'tavrinHref',
  inject(
    ['$location', 'TavrinGlobalEventService', 'TavrinUrlService', 'tavrinIsOnMobile'],
    ($location, TavrinGlobalEventService, TavrinUrlService, tavrinIsOnMobile) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQuery<any>, attributes: angular.IAttributes) {
        if (tavrinIsOnMobile && attributes.tavrinHrefOnMobile === 'false') return;

        /** The empty text while there is nothing to follow. Addresses come from users too. */
        function getUrl($event: JQueryEventObject): string {
          if (scope.$eval(attributes.tavrinHrefDisabled) === true) return '';
          const url = TavrinUrlService.normalizeUrl(scope.$eval(attributes.tavrinHref, { $event }));
          return url && isSafeLink(url) ? url : '';
        }

        function update(event: JQueryEventObject) {
          const url = getUrl(event);
          if (url) element.attr({ href: url, rel: 'noreferrer' });
          else element.removeAttr('href');
          return url;
        }

        element.on('mouseover', update);
        element.on('click contextmenu', (event) => {
          const url = update(event);
          if (!url || !TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event)) return;
          event.preventDefault();
          event.stopImmediatePropagation();
          TavrinUrlService.openInNewTab(url);
        });

        if (attributes.goToHrefOn) {
          element.on(attributes.goToHrefOn, (event) => {
            const url = getUrl(event);
            if (!url) return;
            const { origin, pathname, search, hash } = new URL(url, document.baseURI);
            if (origin === location.origin) inDigest(scope, () => void $location.url(pathname + search + hash));
            else TavrinUrlService.openInNewTab(url);
          });
        }
      },
    }),
  ),
);
