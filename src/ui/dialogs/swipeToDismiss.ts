import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { DialogContainerController } from '../contracts';

/** Distances in pixels: down until the dialog follows the finger, up until the gesture is ignored, and down until the dialog closes. */
const [activation, refusal, dismissal] = [5, 50, 100];

/** Moving up is slower than the finger. */
const dampen = (distance: number) => (distance < -1 ? -2 * Math.log2(-distance) : distance);

/** Closes a dialog when the user swipes down on a touch screen. */
module('tavrin.ui').directive(
  'tavrinUiDialogSwipeToDismiss',
  inject(
    ['TavrinGlobalEventService', 'TavrinMobileService', 'tavrinIsInsideAnIframe', 'tavrinIsOnTouchScreen'],
    (TavrinGlobalEventService, TavrinMobileService, tavrinIsInsideAnIframe, tavrinIsOnTouchScreen) => ({
      restrict: 'A',
      require: '^^tavrinUiDialog',
      link(_scope: angular.IScope, element: JQLite, _attributes: angular.IAttributes, controller: unknown) {
        const { cancelDialog, reasonsToClose, rootDialog$, swipeToDismiss } = controller as DialogContainerController;
        if (!tavrinIsOnTouchScreen || tavrinIsInsideAnIframe || !swipeToDismiss) return;

        const box = element.children('.tavrin-ui-dialog');
        let startY: number | undefined;
        let state: 'waiting' | 'active' | 'refused' = 'waiting';
        let distance = 0;

        const release = () => {
          startY = undefined;
          state = 'waiting';
          distance = 0;
          box.css({ transition: '', transform: '' });
        };

        element
          // the dialog does not move while a row is dragged
          .on('tavrin-mobile-drag-and-drop:start', release)
          .on('touchstart', (event) => {
            if (event.isDefaultPrevented() || TavrinMobileService.isKeyboardOpen()) return;
            if (event.target.closest('.tavrin-ui-slider, .tavrin-ui-range')) return;
            const panes = panesAround(event.target, element[0]);
            if (panes.some(({ scrollTop }) => scrollTop > 0)) return;
            startY = TavrinGlobalEventService.getClientY(event);
          })
          .on('touchmove', (event) => {
            const y = TavrinGlobalEventService.getClientY(event);
            if (startY === undefined || y === undefined || state === 'refused') return;
            distance = y - startY;
            if (state === 'waiting') {
              if (distance < -refusal) state = 'refused';
              if (distance <= activation) return;
              state = 'active';
            }
            box.css({ transition: 'none', transform: `translateY(${dampen(distance)}px)` });
          })
          .on('touchend touchcancel', (event) => {
            const first = rootDialog$.getValue();
            const isDismissed = startY !== undefined && event.type === 'touchend' && distance > dismissal;
            release();
            if (isDismissed && first) void cancelDialog(first, reasonsToClose.swipeToDismiss);
          });
      },
    }),
  ),
);

/** Returns the scroll panes around an element, up to the window. */
function panesAround(element: Element, end: Element): Element[] {
  const pane = element.closest('[tavrin-ui-scrollpane]');
  return pane && end.contains(pane) ? [pane, ...panesAround(pane.parentElement!, end)] : [];
}
