/*
 * Lets a finger push a row aside to uncover buttons, as a small state machine for each row. Every
 * state is a function that sets up its listeners and returns a clean-up; go() queues the changes,
 * so that one state is completely cleared before the next begins. A swipe normally runs from
 * inactive through sliding and locked to deactiving and back to inactive. While a row slides or is
 * open, it sits with its menu in a temporary wrapper, and restore() puts it back. All rows share
 * two flags: whether one is open and whether something is being dragged.
 */
import { rememberTemplatePlace } from '../../../binding/directives/dragged';
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { module } from '../../../framework/modules';
import { wait } from '../../../shared/utils/wait';
import type { SwipeMenuHandle } from '../../contracts';
import { pointOf } from './pointOf';

type Side = 'left' | 'right';
/**
 * An inactive row waits for a gesture, a sliding one follows the finger, a locked one rests open,
 * and a deactiving one moves back to its place.
 */
type State = 'inactive' | 'sliding' | 'locked' | 'deactiving';
/** Ends the state; the next one waits for what it returns. */
type CleanUp = () => unknown;
type Widths = Record<Side, number>;

interface Placing {
  /** Null removes a style. A missing value leaves it unchanged. */
  transition?: string | null;
  offset?: number | null;
  zIndex?: number | null;
}

/**
 * In pixels. More than 10 up or down means scrolling, and this is checked before the 5 pixels
 * sideways that begin a slide.
 */
const vertical = 10;
const horizontal = 5;
/** Share of the side menu's width. A row that is released further out stays open. */
const openShare = 0.66;

const openClass = 'tavrin-ui-swipeable--open';
const activeClass = 'tavrin-ui-swipeable--active';
const hiddenClass = 'tavrin-ui-swipe-menu--hidden';
const delayAttribute = 'swipe-menu-delay-deactivation';

/** Listens to touches that may be kept from the browser. */
function listen(target: Element, listeners: Record<string, (event: TouchEvent) => void>): () => void {
  const all = Object.entries(listeners) as [string, EventListener][];
  for (const [name, listener] of all) target.addEventListener(name, listener, { passive: false });
  return () => {
    for (const [name, listener] of all) target.removeEventListener(name, listener);
  };
}

/**
 * The question mark makes a slot optional, so a row can have buttons on one side only.
 */
const slots = { left: '?tavrinUiSwipeMenuLeft', right: '?tavrinUiSwipeMenuRight' };

/** Buttons behind a row, which a finger pushes aside. There is none of it on desktops. */
module('tavrin.ui').directive(
  'tavrinUiSwipeMenu',
  inject(
    ['$rootScope', 'TavrinGlobalEventService', 'TavrinUiSwipeMenuApi', 'tavrinIsOnMobile'],
    ($rootScope, TavrinGlobalEventService, { data }, tavrinIsOnMobile): angular.IDirective => {
      if (!tavrinIsOnMobile) {
        return {
          restrict: 'E',
          terminal: true,
          compile(template) {
            // Emptied while compiling, so the buttons are never created for any row; linking then
            // removes the bare element.
            template.empty();
            return (_scope, element) => void element.remove();
          },
        };
      }

      /** While one row of the page is open, touching another one only closes it. */
      let isOneLocked = false;
      let isDragging = false;
      const dragEvents = ['tavrin-list-entries-dnd:drag', 'tavrin-ui-drag-and-drop.drag'] as const;
      // One pair of listeners serves all menus and stays as long as the root scope. Both event
      // names get their end event by adding "end".
      for (const name of dragEvents) {
        $rootScope.$on(name, () => {
          isDragging = true;
        });
        $rootScope.$on(`${name}end`, () => {
          isDragging = false;
        });
      }

      return {
        restrict: 'E',
        scope: true,
        transclude: slots,
        templateUrl: '/templates/tavrinUi/tavrin-ui-swipe-menu',
        link(scope, element, _attributes, _controller, transclude) {
          const row = element.closest('[swipeable]') as JQLite;
          if (!row[0]) {
            console.error('No swipeable container found for swipe menu');
            element.remove();
            return;
          }
          // The row had to be found first, as a detached element has no ancestors. The menu stays
          // out of the page until a slide begins.
          element.detach();
          const sides = (['left', 'right'] as const).filter((side) => transclude!.isSlotFilled(side));
          if (sides.length === 0) return;

          const menu = element.children('.tavrin-ui-swipe-menu') as JQLite;
          // Found by position, so the template must keep the left block before the right one.
          const blocks = { left: menu.children().eq(0), right: menu.children().eq(1) };
          let wrapper: JQLite | undefined;
          let state: State = 'inactive';
          let cleanUp: CleanUp = () => {};
          let changing = Promise.resolve();
          let isGone = false;
          let sliding: { promise: Promise<void>; resolve: () => void } | undefined;

          // Changes just the styles that are passed in. A transition of 0.2s becomes "transform
          // 0.2s ease" for the row and the same timing for the clipping of the blocks, so both
          // move together.
          function place({ transition, offset, zIndex }: Placing) {
            if (transition !== undefined) {
              const timing = (...names: string[]) => (transition === null ? '' : names.map((name) => `${name} ${transition} ease`).join());
              row.css('transition', timing('transform'));
              for (const side of sides) blocks[side].css('transition', timing('clip-path', '-webkit-clip-path'));
            }
            if (offset !== undefined) {
              row.css('transform', offset === null ? '' : `translateX(${offset}px)`);
              // Each block shows just the strip that the row has uncovered. At an offset of 40,
              // the left block is cut from the right by its width less 40 pixels; at -40, the
              // right block is cut likewise from its left. For the opposite side the cut exceeds
              // the full width, so nothing shows.
              const clips = {
                left: `inset(0 calc(100% - ${offset}px) 0 0)`,
                right: `inset(0 0 0 calc(100% - ${-(offset ?? 0)}px))`,
              };
              for (const side of sides) {
                const clip = offset === null ? '' : clips[side];
                blocks[side].css({ 'clip-path': clip, '-webkit-clip-path': clip });
              }
            }
            if (zIndex !== undefined) row.css('z-index', zIndex ?? '');
          }

          const isOpenEnough = (side: Side, offset: number, widths: Widths) =>
            side === 'left' ? offset > openShare * widths.left : offset < -openShare * widths.right;
          // The row goes no further than the width of the buttons and never past its own place to
          // the other side.
          const limit = (side: Side, offset: number, widths: Widths) =>
            side === 'left' ? Math.min(Math.max(offset, 0), widths.left) : Math.max(Math.min(offset, 0), -widths.right);

          /** Restores the row as it was before the gesture. */
          function restore() {
            // Detached before the wrapper is removed, because jQuery's remove() would also drop
            // the data and listeners of the menu, which the next swipe needs.
            element.detach();
            // If other code has already taken the row out of the wrapper, the row stays where that
            // code has put it.
            if (wrapper?.[0].contains(row[0])) wrapper.before(row);
            wrapper?.remove();
            wrapper = undefined;
            row.removeClass([activeClass, `${activeClass}--left`, `${activeClass}--right`]);
            place({ offset: null, transition: null, zIndex: null });
          }

          // A touchstart only begins to follow the finger. A second finger ends that, and the
          // flags are checked at each new touch, so an open row elsewhere blocks this one.
          function waitForGesture(): CleanUp {
            let endFollowing = () => {};
            const endListening = listen(row[0], {
              touchstart(touch) {
                endFollowing();
                if (isOneLocked || isDragging || touch.touches.length > 1) return;
                const begin = pointOf(touch);
                endFollowing = listen(row[0], {
                  touchmove(move) {
                    const { x, y } = pointOf(move);
                    if (Math.abs(y - begin.y) > vertical) {
                      // Without a wrapper, deactiving leads straight back to inactive, which
                      // starts over with fresh listeners.
                      go('deactiving');
                      return;
                    }
                    // A finger moving right uncovers the left side.
                    const side = x > begin.x ? 'left' : 'right';
                    if (Math.abs(x - begin.x) < horizontal || !sides.includes(side) || isDragging) return;
                    // otherwise the browser would scroll and cancel the touch
                    if (move.cancelable) move.preventDefault();
                    // Passes on where the touch began, so the row includes the pixels already
                    // covered and does not lag behind the finger.
                    go('sliding', side, begin.x);
                  },
                  touchend: () => go('deactiving'),
                  touchcancel: () => go('deactiving'),
                });
              },
            });
            return () => {
              endFollowing();
              endListening();
            };
          }

          function slide(side: Side, beginX: number): CleanUp {
            let resolve = () => {};
            const promise = new Promise<void>((done) => {
              resolve = done;
            });
            sliding = { promise, resolve };

            // remember the row's place, in case other rows are added or removed meanwhile
            rememberTemplatePlace(row[0]);
            wrapper = jQuery('<div class="tavrin-ui-swipe-menu-container unselectable"></div>') as JQLite;
            // The wrapper takes the row's place first, and then the row moves into it. The menu
            // goes in before the row and gets the lower z-index, so the row covers it.
            row.before(wrapper);
            wrapper.append(element.css('z-index', 1), row);
            row.addClass([activeClass, `${activeClass}--${side}`]);
            place({ offset: 0, zIndex: 2 });
            // Measured only now, as the menu has no layout while it is detached. A side without
            // buttons counts as 0.
            const widthOf = (one: Side) => (sides.includes(one) ? blocks[one].outerWidth()! : 0);
            const widths = { left: widthOf('left'), right: widthOf('right') };
            const scroller = row.closest('[tavrin-ui-scrollpane]') as JQLite;
            // The pane must not scroll under a sliding row. Its inline value is kept for the
            // clean-up.
            const overflow = scroller[0]?.style.overflow;
            scroller.css('overflow', 'hidden');
            blocks[side === 'left' ? 'right' : 'left'].addClass(hiddenClass);

            let offset = 0;
            const end = (touch: TouchEvent) => {
              // Cancelling touchend also suppresses the click that would otherwise follow on the
              // row.
              if (touch.cancelable) touch.preventDefault();
              // A cancelled touch closes the row however far out it is. With buttons of 150 pixels
              // on the right, -120 is beyond -99 and locks.
              if (touch.type === 'touchend' && isOpenEnough(side, offset, widths)) go('locked', side, widths);
              else go('deactiving');
            };
            const endListening = listen(row[0], {
              touchmove(move) {
                if (move.cancelable) move.preventDefault();
                if (isDragging) {
                  go('deactiving');
                  return;
                }
                offset = pointOf(move).x - beginX;
                place({ offset: limit(side, offset, widths) });
              },
              touchend: end,
              touchcancel: end,
            });
            return () => {
              endListening();
              scroller.css('overflow', overflow ?? '');
            };
          }

          // Also entered from locked itself: a finger that moves an open row and lets go far
          // enough out runs the clean-up and locks again, which slides the row to its full offset.
          function lock(side: Side, widths: Widths): CleanUp {
            isOneLocked = true;
            const openOffset = side === 'left' ? widths.left : -widths.right;
            place({ offset: openOffset, transition: '0.2s' });
            // taps on the row reach the page instead
            row.addClass(openClass);

            let endFollowing = () => {};
            // Listens on the whole body, so a touch anywhere can close the row.
            const endListening = listen(document.body, {
              touchstart(touch) {
                endFollowing();
                const begin = pointOf(touch);
                // Starts at 0 and not at the open offset, so a touch without any movement counts
                // as closed and a simple tap closes the row.
                let offset = 0;
                endFollowing = listen(document.body, {
                  touchmove(move) {
                    const { x, y } = pointOf(move);
                    if (Math.abs(y - begin.y) > vertical) {
                      go('deactiving');
                      return;
                    }
                    // From -150, a finger that goes 30 to the right gives -120 and the row stays
                    // open; 60 gives -90, which closes it. The transition is off, so the row keeps
                    // up with the finger.
                    offset = limit(side, openOffset + x - begin.x, widths);
                    place({ offset, transition: null });
                  },
                  async touchend({ target }) {
                    endFollowing();
                    if (isOpenEnough(side, offset, widths)) {
                      go('locked', side, widths);
                      return;
                    }
                    // the button's own click still finds the menu open
                    const delay = (target as Element).closest(`[${delayAttribute}]`)?.getAttribute(delayAttribute);
                    if (delay) await wait(Number.parseInt(delay, 10) || 0);
                    // During the wait, a drag may already have closed the row.
                    if (state === 'locked') go('deactiving');
                  },
                });
              },
            });
            // go() awaits this, so the way back starts 25 milliseconds later and the row keeps the
            // open class until then. The shared flag is reset before the wait, so other rows
            // respond at once, even if this one is being destroyed.
            return async () => {
              endFollowing();
              endListening();
              isOneLocked = false;
              await wait(25);
              row.removeClass(openClass);
              for (const one of sides) blocks[one].removeClass(hiddenClass);
            };
          }

          function slideBack(): CleanUp {
            const finish = () => {
              // The row may have been destroyed during the transition; by then it has already been
              // restored.
              if (isGone) return;
              restore();
              go('inactive');
            };
            if (wrapper) {
              place({ offset: 0, transition: '0.2s' });
              void TavrinGlobalEventService.awaitTransitionEnd({
                element: row,
                // Transitions of elements within the row bubble up to it and must not end the wait
                // early.
                eventFilter: ({ target }) => target === row[0],
                maxTransitionTime: 300,
              }).then(finish);
            } else go('inactive');
            // Runs when the next state begins, so code that waits for the end of sliding finds the
            // row back in its place.
            return () => {
              sliding?.resolve();
              sliding = undefined;
            };
          }

          const states = { inactive: waitForGesture, sliding: slide, locked: lock, deactiving: slideBack };

          // Only queues the change. A state function may therefore call it while it is still
          // setting up, as slideBack() does: its own clean-up is stored before the next state
          // runs.
          function go<Next extends State>(next: Next, ...parameters: Parameters<(typeof states)[Next]>) {
            changing = changing.then(async () => {
              const last = cleanUp;
              // Replaced before the wait, so that the end of the scope does not run the same
              // clean-up a second time.
              cleanUp = () => {};
              await last();
              // Checked after the wait, because the scope may have ended meanwhile and a dead row
              // must get no new listeners.
              if (isGone) return;
              state = next;
              cleanUp = (states[next] as (...values: unknown[]) => CleanUp)(...parameters);
            });
          }

          // The first state needs no queue, since nothing has to be cleared before it.
          cleanUp = waitForGesture();
          // Resolves at once unless a slide has begun. A pending promise covers the whole time
          // from the first sideways movement until the row is back.
          const handle: SwipeMenuHandle = { onSlidingFinished: () => sliding?.promise ?? Promise.resolve() };
          row.data(data.api, handle);
          const endDragging = dragEvents.map((name) =>
            $rootScope.$on(name, () => {
              // Other states need nothing here: an inactive row checks the shared flag itself, and
              // a deactiving one is already on its way.
              if (state === 'sliding' || state === 'locked') go('deactiving');
            }),
          );
          onScopeEnd(scope, () => {
            // Set first, so that queued changes stop before they touch the row again.
            isGone = true;
            for (const end of endDragging) end();
            cleanUp();
            // Whoever still waits for the end of sliding must not wait forever once the row is
            // gone.
            sliding?.resolve();
            // restore the row first, so that code that removes it finds it in its place
            restore();
            element.remove();
          });
        },
      };
    },
  ),
);
