/*
 * Moves its own element to the end of the body while the pointer is over the parent, and takes it
 * out of the page otherwise. `follow` is the one switch between both states and owns the
 * subscription to the pointer's coordinates, kept in `endFollowing`.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { module } from '../../../framework/modules';

/** Shows its content at the pointer while it hovers over the parent element. */
module('tavrin.ui').component('tavrinUiCustomCursor', {
  transclude: true,
  template: '<ng-transclude></ng-transclude>',
  controller: inject(
    ['$element', '$scope', 'TavrinGlobalEventService', 'tavrinIsOnMobile', 'utils'],
    function (this: angular.IController, $element, $scope, { clientX$, clientY$ }, tavrinIsOnMobile, utils) {
      this.$postLink = () => {
        // Has to be read before the element is moved, as its parent is the body or nothing
        // afterwards.
        const parent = $element.parent();
        if (tavrinIsOnMobile) {
          $element.remove();
          return;
        }
        $element.addClass('tavrin-ui-custom-cursor');
        const names = utils.getNamespaceEventsFn(`tavrinUiCustomCursor${$scope.$id}`);
        let endFollowing = () => {};

        function follow(isOver: boolean) {
          // Ends the previous subscription first, so that two calls in a row do not leave two of
          // them running.
          endFollowing();
          endFollowing = () => {};
          if (!isOver) {
            // `detach` keeps the content for the next time
            $element.detach();
            return;
          }
          jQuery(document.body).append($element);
          endFollowing = ObservableValue.stream([clientX$, clientY$], (left = 0, top = 0) => void $element.css({ left, top }));
        }

        parent.on(names('mouseenter'), () => follow(true)).on(names('mouseleave'), () => follow(false));
        // No `mouseenter` comes if the pointer already rests on the parent, so the first state is
        // asked for.
        follow(parent.is(':hover'));
        onScopeEnd($scope, () => {
          endFollowing();
          // The element may be in the body, where removing the parent would not take it along.
          $element.remove();
          parent.off(names());
        });
      };
    },
  ),
});
