/*
 * Writes a zoom factor into the observable that the attribute's expression yields. Without a
 * mobile device, wheel events with Ctrl add or subtract a fixed step; on mobile, gesture events
 * multiply the factor held when the gesture began. No limits are applied here, so the observable's
 * owner has to bound the value.
 */
import type { ObservableValue } from '../../../binding/contracts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';

const namespace = 'tavrinUiPinchToZoom';
const wheelStep = 0.025;

/** Changes the zoom factor of a view by pinching, or with Ctrl and the wheel. */
lazyModule('tavrin.dialogs').directive(
  'tavrinUiPinchToZoom',
  inject(['tavrinIsOnMobile'], (tavrinIsOnMobile) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      const factor$: ObservableValue<number> = scope.$eval(attributes.tavrinUiPinchToZoom);
      const name = (event: string) => `${event}.${namespace}`;

      if (!tavrinIsOnMobile) {
        element.on(name('wheel'), (event) => {
          const { ctrlKey, deltaY } = event.originalEvent as WheelEvent;
          // Without Ctrl the wheel keeps scrolling as usual.
          if (!ctrlKey) return;
          event.preventDefault();
          factor$.setValue(factor$.getValue() + (deltaY > 0 ? -wheelStep : wheelStep));
        });
        return;
      }

      element.on(name('touchstart'), (event) => {
        // the browser would zoom the page
        if ((event.originalEvent as TouchEvent).touches?.length > 1) event.preventDefault();
      });
      element.on(name('gesturestart'), () => {
        // The reported scale is relative to the start of the gesture. Multiplying the current
        // factor instead would compound: from 2, a scale of 1.5 must give 3 however many events
        // report it.
        const begin = factor$.getValue();
        const follow = ({ originalEvent }: JQuery.TriggeredEvent) => {
          // only Safari has these events
          const { scale } = originalEvent as Event & { scale: number };
          if (Number.isFinite(scale)) factor$.setValue(begin * scale);
        };
        element.on(name('gesturechange'), follow);
        element.one(name('gestureend'), () => element.off(name('gesturechange'), follow));
      });
    },
  })),
);
