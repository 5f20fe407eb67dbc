import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import { claimPress, isPressClaimed } from '../../binding/directives/press';
import { onScopeEnd } from '../../binding/scopeEnd';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

const longPressMilliseconds = 500;
/** Allowed movement in pixels, because a finger is never completely still. */
const tolerance = 2;

/** Triggers "tavrin-long-click" for a long press without movement. The value "mobile" or "desktop" restricts it to such devices. */
module('kelbro.utils').directive(
  'tavrinLongClick',
  inject(['TavrinGlobalEventService', 'tavrinIsOnMobile'], (TavrinGlobalEventService, tavrinIsOnMobile) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQuery, attributes: angular.IAttributes) {
      if (attributes.tavrinLongClick === (tavrinIsOnMobile ? 'desktop' : 'mobile')) return;
      let end: Unsubscribe = () => {};

      const isOnOtherLink = ({ target }: { target: Element }) => {
        const link = target.closest?.('a');
        return Boolean(link) && link !== element[0] && element[0].contains(link);
      };

      element.on(tavrinIsOnMobile ? 'touchstart' : 'mousedown', (press) => {
        end();
        if (isOnOtherLink(press) || TavrinGlobalEventService.isMultiTouchGesture(press)) return;
        // the context menu has already opened
        if (TavrinGlobalEventService.isRightClick(press)) return;

        const followMove = (client$: Pick<ReadOnlyObservableValue<number | undefined>, 'onChange'>, start = 0) =>
          client$.onChange((position) => {
            if (position === undefined || Math.abs(position - start) > tolerance) end();
          });
        const ends = [
          followMove(TavrinGlobalEventService.clientX$, TavrinGlobalEventService.getClientX(press)),
          followMove(TavrinGlobalEventService.clientY$, TavrinGlobalEventService.getClientY(press)),
        ];
        const timer = setTimeout(() => {
          end();
          if (isPressClaimed(element[0])) return;
          claimPress(element[0]);
          element.trigger('tavrin-long-click');
        }, longPressMilliseconds);

        end = () => {
          clearTimeout(timer);
          for (const endFollowing of ends) endFollowing();
        };
      });
      element.on(tavrinIsOnMobile ? 'touchend touchcancel' : 'mouseup', () => end());

      if (tavrinIsOnMobile) {
        // The browser may still interpret the touch as a tap, whose click would close the menu that has just opened.
        element.on('touchend', (event) => {
          if (isPressClaimed(element[0]) && event.cancelable) event.preventDefault();
        });
        element.on('contextmenu', (event) => {
          if (!isOnOtherLink(event)) event.preventDefault();
        });
      }
      onScopeEnd(scope, () => end());
    },
  })),
);
