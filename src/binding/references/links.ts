import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { isSafeLink } from '../../shared/urls';
import { inDigest } from '../digest';

/**
 * Adds a real URL to an element that navigates by script, so that users can open it in a new tab, copy it or drag it. The URL is
 * computed when the pointer enters the element.
 */
module('kelbro.utils').directive(
  'tavrinHref',
  inject(
    ['$location', 'TavrinGlobalEventService', 'TavrinUrlService', 'tavrinIsOnMobile'],
    ($location, TavrinGlobalEventService, TavrinUrlService, tavrinIsOnMobile) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQuery, attributes: angular.IAttributes) {
        if (tavrinIsOnMobile && attributes.tavrinHrefOnMobile === 'false') return;

        /** Returns an empty text if there is no URL to open. URLs may be entered by users, so they are checked. */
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
