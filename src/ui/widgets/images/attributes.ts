/*
 * Two attribute directives for images: one sets the source from a bundled path when the element is
 * linked, the other evaluates an expression whenever the element has loaded.
 */
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

/** Shows an image that is bundled with the client. */
module('tavrin.ui').directive(
  'tavrinStaticSrc',
  inject(['TavrinUrlService'], (TavrinUrlService) => ({
    restrict: 'A',
    link(_scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      if (attributes.tavrinStaticSrc) element.attr('src', TavrinUrlService.getStaticPath(attributes.tavrinStaticSrc));
    },
  })),
);

module('tavrin.ui').directive(
  'tavrinOnImageLoaded',
  inject([], () => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      // The browser fires this event outside of a digest, so $apply is needed for bindings to
      // notice the changes.
      element.on('load', () => scope.$apply(attributes.tavrinOnImageLoaded));
    },
  })),
);
