import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import { inDigest } from '../digest';
import { onScopeEnd } from '../screen';
import { uniqueId } from '../utils/uniqueId';

/**
 * Evaluates its expression when the user clicks outside of the element. Both mousedown and mouseup must be outside, without a drag in
 * between.
 */
module('kelbro.utils').directive(
  'tavrinOnClickOutside',
  inject(['TavrinGlobalEventService'], (TavrinGlobalEventService) => ({
    restrict: 'EA',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      const { assumeInside, clickOutsideContainer } = attributes;
      const container = jQuery(clickOutsideContainer || document);
      const namespace = `.${uniqueId('tavrin-on-click-outside-')}`;
      let isPressed = false;
      let isReleased = false;

      container
        .on(`mousedown${namespace}`, () => {
          isPressed = true;
          isReleased = false;
        })
        .on(`mouseup${namespace}`, () => {
          isReleased = true;
        })
        .on(`click${namespace}`, ($event) => {
          const isWhole = isPressed && isReleased;
          isPressed = false;
          isReleased = false;
          const { target } = $event;
          if (!isWhole || TavrinGlobalEventService.didCursorMoveDuringLastClick() || !document.contains(target)) return;
          if (element[0].contains(target) || (assumeInside && target.closest(assumeInside))) return;
          // there may already be a digest, because a button can click another one
          inDigest(scope, () => scope.$eval(attributes.tavrinOnClickOutside, { $event }));
        });
      onScopeEnd(scope, () => container.off(namespace));
    },
  })),
);
