/*
 * Turns touches on a container into scrolling by whole pages, and shows the current page as dots.
 * A touch runs through start(), move() and end(), which share one gesture object; decide() settles
 * once per touch whether the container or the browser handles it, and end() passes the target page
 * to snapTo(). If the container carries a grid API, pages come from the grid, otherwise from
 * measured sizes. The two directives are linked only by an event that snapTo() emits up the
 * scopes, so the dots must be on the same scope or one above.
 */
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { module } from '../../../framework/modules';
import { pointOf } from './pointOf';

/** A shorter swipe goes back to where it began. */
const shortestSwipe = 50;
/**
 * Sideways movement is taken after 15 pixels, up or down only after 30.
 */
const horizontalStart = 15;
const verticalStart = 30;
/** On a card, this far up or down means the column's own scrolling. */
const verticalOnCard = 25;

/**
 * Lives from touchstart to touchend. Page and scroll are those at the start, and delta is the way
 * the content has to move: a finger that goes 100 pixels to the left gives x = 100.
 */
interface Gesture {
  column: JQLite;
  beginsOnCard: boolean;
  begin: { x: number; y: number };
  scroll: { left: number; top: number };
  page: { row: number; column: number };
  delta: { x: number; y: number };
  state: 'undecided' | 'taken' | 'left to the browser';
  end: () => void;
}

/** The page on which a swipe ends: at least the next one, further by the whole pages that it has passed. */
export function pageAfterSwipe({ page, scroll, delta, size }: { page: number; scroll: number; delta: number; size: number }): number {
  if (Math.abs(delta) <= shortestSwipe) return page;
  const passesPages = Math.abs(delta) > size;
  // With pages of 300 pixels from scroll 0, a delta of 60 gives 0.2, rounded up to 1, and 450
  // gives 1.5, rounded down to 1. Backwards the rounding is reversed: from 900, -60 gives 2.8 and
  // page 2, -750 gives 0.5 and page 1. The result can be negative at the first page; snapTo()
  // raises it to 0.
  return delta > 0 === passesPages ? Math.floor((scroll + delta) / size) : Math.ceil((scroll + delta) / size);
}

/** Scrolls content page by page on phones. It follows the finger and always stops at a whole page. */
module('tavrin.ui').directive(
  'tavrinUiScrollSnapping',
  inject(
    ['$injector', 'VirtualScroller', 'tavrinIsOnMobile', 'tavrinIsOnTablet'],
    ($injector, VirtualScroller, tavrinIsOnMobile, tavrinIsOnTablet) => ({
      restrict: 'A',
      link(scope: angular.IScope, container: JQLite, attributes: angular.IAttributes) {
        if (!tavrinIsOnMobile || (tavrinIsOnTablet && attributes.enableScrollSnappingOnTablet === 'false')) return;
        const duration = Number.parseInt(attributes.snapDuration, 10) || 125;
        const columns = '[tavrin-ui-scroll-snapping-column]';
        const rows = '[tavrin-ui-scroll-snapping-row]';
        let gesture: Gesture | undefined;
        let isDragging = false;
        // With hidden overflow the browser no longer pans the container by touch, while scripts
        // can still set its scroll position.
        container.css({ overflow: 'hidden', cursor: 'pointer' });

        const getGrid = () => container.data(VirtualScroller.DATA.API);
        const indexOf = (element: JQLite) => Number.parseInt(element.attr(VirtualScroller.ATTRIBUTES.index) ?? '0', 10);
        // Sizes are read anew for each use, since they change when the device is turned. The
        // fallback of 1 avoids a division by zero while nothing is laid out.
        const measure = () => ({
          width: container.find(columns)[0]?.offsetWidth || 1,
          height: (container.find(rows).first() as JQLite).outerHeight() || 1,
        });
        const readScroll = () => ({ left: VirtualScroller.scrollLeft(container), top: VirtualScroller.scrollTop(container) });
        // Rounds down, so a page counts until it has left completely: at 560 with columns of 300
        // this is still column 1.
        const pageAt = ({ left, top }: { left: number; top: number }) => {
          const { width, height } = measure();
          return { row: Math.floor(top / height), column: Math.floor(left / width) };
        };

        function snapTo(row: number, column: number) {
          // an entry is open on top of the view
          if ($injector.get('$state').current.name?.includes('entry')) return;
          const [rowIndex, columnIndex] = [Math.max(row, 0), Math.max(column, 0)];
          const grid = getGrid();
          if (grid) grid.scrollTo({ rowIndex, columnIndex, animationDuration: duration });
          else {
            const { width, height } = measure();
            container.animate({ scrollTop: rowIndex * height, scrollLeft: columnIndex * width }, duration);
          }
          // Sent when the animation starts, not when it ends, so the dots change at once. Touch
          // listeners run outside AngularJS, hence the request for a digest.
          scope.$emit('tavrin-ui-scroll-snap-start', { rowIndex, columnIndex });
          scope.$applyAsync();
        }

        function decide(current: Gesture) {
          const { x, y } = { x: Math.abs(current.delta.x), y: Math.abs(current.delta.y) };
          // Checked first, and its limit of 25 is below the 30 for taking a vertical swipe. A
          // touch on a card can therefore be taken only for its sideways part: 20 across and 10
          // down is taken, 20 across and 30 down is the column's.
          if (current.beginsOnCard && y > verticalOnCard) current.state = 'left to the browser';
          else if (x >= horizontalStart || y >= verticalStart) {
            current.state = 'taken';
            const { style } = current.column[0];
            // Freezes the column's own scrolling while the container moves. The inline value is
            // kept, so that release puts back exactly what was there, even if it was empty.
            const overflow = style.overflow;
            style.overflow = 'hidden';
            current.end = () => {
              style.overflow = overflow;
            };
            (document.activeElement as HTMLElement | null)?.blur();
          }
        }

        function move(event: TouchEvent) {
          // Once left to the browser, a touch stays there until the finger leaves. A dragged card
          // also stops the following, because the drag scrolls the container by itself.
          if (!gesture || isDragging || gesture.state === 'left to the browser') return;
          const { x, y } = pointOf(event);
          gesture.delta = { x: gesture.begin.x - x, y: gesture.begin.y - y };
          if (gesture.state === 'undecided') decide(gesture);
          // once a browser starts to scroll, it cancels the touch, so only columns of cards may scroll natively
          if (event.cancelable && (gesture.state === 'taken' || !gesture.beginsOnCard)) event.preventDefault();
          if (gesture.state !== 'taken') return;
          // Computed from the scroll at the start and the whole distance, so skipped or repeated
          // events add up to no error.
          VirtualScroller.scrollLeft(container, gesture.scroll.left + gesture.delta.x);
          VirtualScroller.scrollTop(container, gesture.scroll.top + gesture.delta.y);
        }

        // Serves as the listener for the end of a touch and also as clean-up before a new touch
        // and at the end of the scope, so it has to work without a gesture.
        function end() {
          container[0].removeEventListener('touchmove', move);
          for (const name of ['touchend', 'touchcancel']) document.body.removeEventListener(name, end);
          if (!gesture) return;
          const { state, delta, page, scroll, end: release } = gesture;
          // Cleared before anything else happens, so a second call finds nothing to finish.
          gesture = undefined;
          release();
          // After a drag, the listener for its end does the snapping.
          if (state !== 'taken' || isDragging || (delta.x === 0 && delta.y === 0)) return;
          const { width, height } = measure();
          snapTo(
            pageAfterSwipe({ page: page.row, scroll: scroll.top, delta: delta.y, size: height }),
            pageAfterSwipe({ page: page.column, scroll: scroll.left, delta: delta.x, size: width }),
          );
        }

        function start(event: TouchEvent) {
          const target = jQuery(event.target as Element) as JQLite;
          const column = target.closest(columns) as JQLite;
          // The focused element keeps its touches, and so does everything outside a column.
          if (!column[0] || event.target === document.activeElement) return;
          // A second finger or a missed end may have left a gesture open; its listeners must go
          // before new ones are added.
          end();
          // A snap may still be running. It is stopped before the scroll is read, otherwise the
          // animation would go on pulling against the finger from an outdated start.
          container.stop();
          const scroll = readScroll();
          gesture = {
            column,
            beginsOnCard: target.closest('.tavrin-badge').length > 0,
            begin: pointOf(event),
            scroll,
            page: getGrid() ? { row: indexOf(column.closest(rows) as JQLite), column: indexOf(column) } : pageAt(scroll),
            delta: { x: 0, y: 0 },
            state: 'undecided',
            end() {},
          };
          // Must not be passive, because move() cancels the event to keep the browser from
          // scrolling. The listener exists only during a gesture.
          container[0].addEventListener('touchmove', move, { passive: false });
          for (const name of ['touchend', 'touchcancel']) document.body.addEventListener(name, end);
        }

        // Waits 50 milliseconds before it measures the turned page. The timer is not cleared with
        // the scope, so it checks for itself whether the scope is still alive.
        const onTurn = () =>
          setTimeout(() => {
            if (scope.$$destroyed) return;
            const viewport = getGrid()?.getViewport();
            const { row, column } = viewport
              ? { row: viewport.rows.partiallyVisible.firstIndex, column: viewport.columns.partiallyVisible.firstIndex }
              : pageAt(readScroll());
            snapTo(row, column);
          }, 50);

        container[0].addEventListener('touchstart', start, { passive: true });
        container.on('tavrin-mobile-drag-and-drop:start tavrin-mobile-drag-and-drop:end', ({ type, target }) => {
          isDragging = type.endsWith('start');
          if (isDragging) return;
          // A card that is dragged to the edge scrolls the container. Come to rest at the page where it was dropped.
          const column = (angular.element(target) as JQLite).closest(columns) as JQLite;
          if (!column[0]) return;
          const row = column.closest(rows) as JQLite;
          // Grid cells tell their index in an attribute. Without a grid, the position counts: the
          // row among all rows, the column among those of its own row.
          if (getGrid()) snapTo(indexOf(row), indexOf(column));
          else snapTo((container.find(rows) as JQLite).index(row), (row.find(columns) as JQLite).index(column));
        });
        window.addEventListener('orientationchange', onTurn);
        onScopeEnd(scope, () => {
          window.removeEventListener('orientationchange', onTurn);
          // Without a gesture, end() just removes the listeners and does not snap on a scope that
          // is ending.
          gesture = undefined;
          end();
        });
      },
    }),
  ),
);

/** A dot for each page; the one where the last swipe went is marked. */
module('tavrin.ui').directive(
  'tavrinUiScrollSnappingPagination',
  inject([], () => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite) {
      const name = 'tavrin-ui-scroll-snapping-pagination';
      const active = `${name}__dot--active`;
      // Counted once while linking, so columns added later get no dot.
      const dots = element
        .find('[tavrin-ui-scroll-snapping-column]')
        .toArray()
        .map(() => `<div class="${name}__dot"></div>`);
      const container = jQuery(`<div class="${name}__dot-container">${dots.join('')}</div>`) as JQLite;
      element.addClass(name).append(container);

      const mark = (index: number) => {
        const dot = container.children().eq(index);
        // An index without a dot leaves the old mark in place: with five dots, index 5 changes
        // nothing.
        if (!dot[0]) return;
        container.children().removeClass(active);
        dot.addClass(active);
      };
      mark(0);
      scope.$on('tavrin-ui-scroll-snap-start', (_event, { columnIndex }: { columnIndex: number }) => mark(columnIndex));
    },
  })),
);
