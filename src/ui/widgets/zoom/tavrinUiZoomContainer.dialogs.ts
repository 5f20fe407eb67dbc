/*
 * Turns wheel, mouse and touch input into calls on a zoom logic object and draws the resulting
 * transformation as a CSS matrix on the transcluded content. Two flags, for zooming and panning,
 * decide whether moves count and whether the style animates. Touch is handled on every device,
 * mouse and wheel only off mobile. When a zoom ends below the original size, the content springs
 * back.
 */
import { debounce } from 'lodash-es';
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { lazyModule } from '../../../framework/modules';

const doubleTapMilliseconds = 300;
const wheelMilliseconds = 150;

const distanceOf = ([first, second]: Touch[]) => Math.hypot(first.pageX - second.pageX, first.pageY - second.pageY);

/** Zooms its content with Ctrl and the mouse wheel or by pinching, and lets the user pan it. */
lazyModule('tavrin.dialogs').component('tavrinUiZoomContainer', {
  transclude: true,
  template: '<div class="tavrin-ui-zoom-container__content" ng-transclude></div>',
  controller: inject(
    ['$element', '$scope', 'TavrinZoomLogic', 'tavrinIsOnMobile', 'utils'],
    function (this: angular.IController, $element, $scope, TavrinZoomLogic, tavrinIsOnMobile, utils) {
      const getContent = () => $element.children()[0];
      const logic = TavrinZoomLogic({ getPosition: () => getContent().getBoundingClientRect() });
      const isZooming$ = ObservableValue(false);
      const isPanning$ = ObservableValue(false);
      // The scope's id keeps the window listeners of several containers apart, so that removing
      // one container's listeners leaves the others in place.
      const names = utils.getNamespaceEventsFn(`tavrinUiZoomContainer${$scope.$id}`);
      const page = jQuery(window);

      function endZooming() {
        isZooming$.setValue(false);
        // zoomed out it springs back
        if (logic.isZoomedOut()) logic.reset();
      }
      // A wheel sends no end event, so a pause of 150 ms after the last step counts as the end.
      const endZoomingSoon = debounce(endZooming, wheelMilliseconds);

      function followMouse() {
        $element
          .on('wheel', (event) => {
            const { ctrlKey, deltaY, pageX, pageY } = event.originalEvent as WheelEvent;
            if (!ctrlKey) return;
            event.preventDefault();
            // Set before the zoom, so that the transition is already off. With it running, the
            // next step would measure a box that is still moving and miss the point under the
            // pointer.
            isZooming$.setValue(true);
            logic.zoom({ deltaScale: deltaY > 0 ? -1 : 1, x: pageX, y: pageY });
            endZoomingSoon();
          })
          .on('mousedown', (event) => {
            // At the original size there is nothing to pan, and the mouse keeps its normal
            // behaviour.
            if (!logic.isZoomedIn()) return;
            event.preventDefault();
            isPanning$.setValue(true);
            // listen on the whole page, because the button may be released anywhere
            page.on(names('mousemove'), ({ originalEvent }: JQuery.TriggeredEvent) => {
              const { movementX, movementY } = originalEvent as MouseEvent;
              logic.panBy({ originX: movementX, originY: movementY });
            });
            page.one(names('mouseup'), () => {
              page.off(names());
              isPanning$.setValue(false);
            });
          });
      }

      // The time of the last single-finger touch. Zero means none, which keeps a third quick tap
      // from counting as another double tap.
      let lastTap = 0;
      let last: Touch[] = [];

      function endTouches() {
        isPanning$.setValue(false);
        if (isZooming$.getValue()) endZooming();
      }

      // Returns true just for a double tap. A second finger starts zooming; a lone finger starts
      // panning if the content is enlarged.
      const startTouch = (touches: Touch[]) => {
        if (touches.length === 2) isZooming$.setValue(true);
        if (touches.length !== 1) return false;
        const now = Date.now();
        if (now - lastTap < doubleTapMilliseconds) {
          endTouches();
          logic.reset();
          lastTap = 0;
          return true;
        }
        lastTap = now;
        if (logic.isZoomedIn()) isPanning$.setValue(true);
        return false;
      };

      function moveTouch(touches: Touch[]) {
        // Both the previous and the current event must have the same number of fingers. Otherwise
        // a finger that was just added or lifted would make the content jump.
        if (touches.length === 1 && last.length === 1 && isPanning$.getValue()) {
          logic.panBy({ originX: touches[0].pageX - last[0].pageX, originY: touches[0].pageY - last[0].pageY });
        }
        if (touches.length === 2 && last.length === 2 && isZooming$.getValue()) {
          // Spreading the fingers by 40 pixels gives a deltaScale of 6, applied around the
          // midpoint between them.
          logic.zoom({
            deltaScale: 0.15 * (distanceOf(touches) - distanceOf(last)),
            x: (touches[0].pageX + touches[1].pageX) / 2,
            y: (touches[0].pageY + touches[1].pageY) / 2,
          });
        }
      }

      $element.on('touchstart touchmove touchend touchcancel', (event) => {
        event.stopPropagation();
        if (event.cancelable !== false) event.preventDefault();
        const touches = [...(event.originalEvent as TouchEvent).touches];
        const isDoubleTap = event.type === 'touchstart' && startTouch(touches);
        if (event.type === 'touchmove') moveTouch(touches);
        // Lifting one of two fingers ends the gesture; the remaining one moves nothing until a new
        // touch starts.
        if (event.type === 'touchend' || event.type === 'touchcancel') endTouches();
        // Stored after moveTouch, which needs the previous positions for its differences.
        last = isDoubleTap ? [] : touches;
      });
      if (!tavrinIsOnMobile) followMouse();
      this.$postLink = () => {
        // apply this synchronously, because the next step measures the content's position
        const unsubscribe = ObservableValue.stream(
          [logic.transformation$, isZooming$, isPanning$],
          ({ originX, originY, translateX, translateY, scale }, isZooming, isPanning) =>
            void Object.assign(getContent().style, {
              transform: `matrix(${scale}, 0, 0, ${scale}, ${translateX}, ${translateY})`,
              transformOrigin: `${originX}px ${originY}px`,
              willChange: 'transform',
              transition: isZooming || isPanning ? 'none' : 'transform 0.2s ease',
            }),
        );
        // The container may go away during a drag or before the wheel pause is over, so the window
        // listeners and the pending call are dropped too.
        onScopeEnd($scope, () => {
          unsubscribe();
          endZoomingSoon.cancel();
          page.off(names());
        });
      };
    },
  ),
});
