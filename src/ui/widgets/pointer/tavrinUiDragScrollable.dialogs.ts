/*
 * Turns a mouse press on the background of an area into scrolling, until the button is released or
 * the pointer leaves the body. The press handler decides whether a drag starts and changes the
 * styles for its duration. The handlers on the body exist only during a drag and share the last
 * position and `wasDrag` with it. Each move goes through `scrollBy`, which writes to the custom
 * scrolling if the element has one, else to the virtual scroller.
 */
import { uniqueId } from 'lodash-es';
import type { ObservableValue } from '../../../binding/contracts';
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { lazyModule } from '../../../framework/modules';

interface CustomScrolling {
  scrollTop$: ObservableValue<number>;
  scrollLeft$: ObservableValue<number>;
}

/** Scrolls a wide area by dragging its background with the mouse. */
lazyModule('tavrin.dialogs').directive(
  'tavrinUiDragScrollable',
  inject(
    ['TavrinGlobalEventService', 'VirtualScroller', 'tavrinIsOnMobile', 'utils'],
    (TavrinGlobalEventService, VirtualScroller, tavrinIsOnMobile, utils) => ({
      restrict: 'A',
      require: '?tavrinCustomScrolling',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes, customScrolling: CustomScrolling | null) {
        if (tavrinIsOnMobile) return;
        const selector: string | undefined = attributes.tavrinUiDragScrollable || undefined;
        // A press on or inside a match starts no drag. As this is a set, one include event undoes
        // any number of ignore events for the same selector.
        const ignoredSelectors = new Set(['.virtual-scroller-scrollbar-rail-x', '.virtual-scroller-scrollbar-rail-y']);
        scope.$on('tavrin-ui-drag-scrollable:ignore-selector', (_event, ignored: string) => void ignoredSelectors.add(ignored));
        scope.$on('tavrin-ui-drag-scrollable:include-selector', (_event, ignored: string) => void ignoredSelectors.delete(ignored));

        const body = jQuery(document.body);
        // The handlers sit on the shared body, so each instance needs its own namespace to remove
        // only its own.
        const names = utils.getNamespaceEventsFn(uniqueId('tavrinUiDragScrollable'));

        function scrollBy(x: number, y: number) {
          if (customScrolling) {
            customScrolling.scrollTop$.setValue(customScrolling.scrollTop$.getValue() + y);
            customScrolling.scrollLeft$.setValue(customScrolling.scrollLeft$.getValue() + x);
            return;
          }
          VirtualScroller.scrollTop(element, (VirtualScroller.scrollTop(element) ?? 0) + y);
          VirtualScroller.scrollLeft(element, (VirtualScroller.scrollLeft(element) ?? 0) + x);
        }

        element.on('mousedown', (press) => {
          const target = press.target as HTMLElement;
          if (
            TavrinGlobalEventService.isRightClick(press) ||
            [...ignoredSelectors].some((ignored) => target.closest(ignored)) ||
            // a focused element is treated as an input, unless the selector declares it as background
            (selector ? !target.matches(selector) : target === document.activeElement)
          ) {
            return;
          }

          const { style } = element[0];
          // These are inline values only. Putting them back lets the style sheets rule again where
          // nothing was set inline.
          const before = { snap: style.getPropertyValue('scroll-snap-type'), cursor: style.cursor };
          // With snapping on, the browser could pull the area back to a snap point between two
          // small steps.
          style.setProperty('scroll-snap-type', 'none');
          style.cursor = 'grabbing';
          let [x, y] = [press.pageX!, press.pageY!];
          let wasDrag = false;

          body.on(names('mousemove'), (move) => {
            // Measured from the previous move and not from the press, as the earlier distance has
            // already been scrolled.
            const [dx, dy] = [move.pageX! - x, move.pageY! - y];
            [x, y] = [move.pageX!, move.pageY!];
            // The limit applies to a single move: one of 6 px marks a drag, several of 3 px do
            // not, although they scroll.
            if (Math.abs(dx) > 5 || Math.abs(dy) > 5) wasDrag = true;
            // The content follows the pointer: 6 px to the left give a `dx` of -6 and raise the
            // left offset by 6.
            scrollBy(-dx, -dy);
          });
          body.on(names(['mouseup', 'mouseleave']), (release) => {
            body.off(names());
            style.setProperty('scroll-snap-type', before.snap);
            style.cursor = before.cursor;
            // mark the click at the end of a drag as handled, so that click handlers ignore it
            if (wasDrag) jQuery(release.target === target ? target : element[0]).one('click', (click) => click.preventDefault());
          });
        });
        // If the scope ends in the middle of a drag, no release handler has cleaned up the body
        // yet.
        onScopeEnd(scope, () => body.off(names()));
      },
    }),
  ),
);
