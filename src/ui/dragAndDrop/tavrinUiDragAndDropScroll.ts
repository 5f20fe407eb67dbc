/*
 * Areas scroll while something is dragged near or beyond their edges. A start event bubbles from
 * the dragged-over container to the nearest area, which stops it and starts the areas around
 * itself in turn. Each area then runs an interval that compares the pointer with its bounds and
 * scrolls by half the resulting push, until the end event or the end of its scope. The factory at
 * the bottom sends the same events for a drake created elsewhere.
 */
import type { ObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { VirtualScrollerApi } from '../contracts';

type Direction = 'x' | 'y' | 'both';

interface Bounds {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

interface CustomScrolling {
  scrollTop$: ObservableValue<number>;
  scrollLeft$: ObservableValue<number>;
}

/** An area that scrolls during a drag, with its parents. */
interface ScrollArea {
  start(parameters?: { direction?: Direction }): void;
  end(): void;
}

const tickMilliseconds = 100;
/**
 * This is also the push right at a side edge, whatever the width of an area's own zone.
 */
const defaultSideZone = 100;
const windowZone = 50;

/**
 * Weak keys let removed elements be collected without any cleanup here.
 */
const areas = new WeakMap<Element, ScrollArea>();

function findAround(element: Element): ScrollArea | undefined {
  // The search begins at the parent. Beginning at the element itself would find its own area, and
  // start would call itself without end.
  for (let around = element.parentElement; around; around = around.parentElement) {
    const area = areas.get(around);
    if (area) return area;
  }
  return undefined;
}

/**
 * Returns how far to scroll to the right, or to the left if negative. Scrolling starts in the zones before the edges. It is equally fast
 * at the edges and beyond them, however wide the zones are.
 */
function pushAcross(x: number, { left, right }: Bounds, sideZone: number): number {
  // A negative distance lies before the edge and is stretched to the default width: with a zone of
  // 20, 10 pixels before the edge gives 100 - 10 * 5 = 50.
  const pushFor = (beyond: number) => defaultSideZone + (beyond < 0 ? beyond * (defaultSideZone / sideZone) : beyond);
  const [toRight, toLeft] = [pushFor(x - right), pushFor(left - x)];
  // In an area narrower than its two zones both pushes can be positive, and then the right one
  // wins.
  return toRight > 0 ? toRight : toLeft > 0 ? -toLeft : 0;
}

/**
 * Returns how far to scroll down, or up if negative. Scrolling starts at the edges, and earlier near the window's edges, which the
 * pointer cannot pass.
 */
function pushDown(y: number, { top, bottom }: Bounds, windowHeight: number): number {
  let down = y - bottom;
  let up = top - y;
  // In a window 800 high, with the area's bottom at 800, y = 780 gives 1.5 * 30 = 45 instead of
  // -20. A pointer more than 50 below the area keeps its real distance.
  if (y >= windowHeight - windowZone && down <= windowZone) down = 1.5 * (y - (windowHeight - windowZone));
  else if (y <= windowZone && up <= windowZone) up = 1.5 * (windowZone - y);
  return down > 0 ? down : up > 0 ? -up : 0;
}

module('tavrin.ui').directive(
  'tavrinUiDragAndDropScroll',
  inject(
    ['$injector', 'DimensionsService', 'TavrinGlobalEventService', 'TavrinUiDragAndDropInterface', 'TavrinUiDragAndDropScrollInterface'],
    ($injector, DimensionsService, { clientX$, clientY$ }, { classes }, { events }) => ({
      restrict: 'A',
      require: '?tavrinCustomScrolling',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes, customScrolling: CustomScrolling | null) {
        let timer: ReturnType<typeof setInterval> | undefined;
        let grid: VirtualScrollerApi | undefined;
        /** Returns undefined until the second part of the client has loaded. There are no grids before that. */
        const getVirtualScroller = () => ($injector.has('VirtualScroller') ? $injector.get('VirtualScroller') : undefined);
        // The element is looked up on each call, since it may be rendered after linking.
        const findArea = (): JQLite => (attributes.containerSelector ? element.find(attributes.containerSelector) : element);

        function scrollBy(area: JQLite, side: 'scrollTop' | 'scrollLeft', distance: number) {
          if (distance === 0) return;
          // Custom scrolling keeps its position in observables, so these are changed instead of
          // the element.
          if (customScrolling) {
            const offset$ = customScrolling[`${side}$`];
            offset$.setValue(offset$.getValue() + distance);
          } else {
            const VirtualScroller = getVirtualScroller();
            if (VirtualScroller) VirtualScroller[side](area, VirtualScroller[side](area) + distance);
            else area[0][side] += distance;
          }
        }

        // This can run at any time, even before the first start, as clearing an undefined timer
        // does nothing. The grid may have been destroyed during the drag, hence the check.
        function rest() {
          clearInterval(timer);
          if (grid && !grid.isDestroyed()) grid.enableManualScrolling();
          grid = undefined;
        }

        const area: ScrollArea = {
          start(parameters) {
            // A second start without an end would otherwise leave the first interval running with
            // no way to stop it.
            rest();
            // The areas around this one start first, so they scroll even if no element is found
            // here.
            findAround(element[0])?.start(parameters);
            const scrolled = findArea();
            if (!scrolled[0]) return;
            const direction: Direction = parameters?.direction ?? (attributes.tavrinUiDragAndDropScroll || 'both');
            scrolled.addClass(classes.dragInProgress);
            // The box is measured once per start, and the ticks compare the pointer with that
            // measurement.
            const bounds: Bounds = scope.$eval(attributes.tavrinUiDragAndDropScrollBounds) ?? scrolled[0].getBoundingClientRect();
            // A missing, invalid or zero width falls back to the default, which also keeps
            // pushAcross from dividing by zero.
            const sideZone = Number(attributes.tavrinUiDragAndDropScrollSideZone) || defaultSideZone;
            const windowHeight = DimensionsService.app$.getValue().height;
            const VirtualScroller = getVirtualScroller();
            grid = VirtualScroller && scrolled.data(VirtualScroller.DATA.API);
            grid?.disableManualScrolling();

            timer = setInterval(() => {
              const [x, y] = [clientX$.getValue(), clientY$.getValue()];
              // Ticks pass without scrolling as long as no pointer position is known.
              if (x === undefined || y === undefined) return;
              // A push of 40 moves the area 20 pixels per tick, or about 200 pixels per second.
              if (direction !== 'y') scrollBy(scrolled, 'scrollLeft', pushAcross(x, bounds, sideZone) / 2);
              if (direction !== 'x') scrollBy(scrolled, 'scrollTop', pushDown(y, bounds, windowHeight) / 2);
            }, tickMilliseconds);
          },
          end() {
            findAround(element[0])?.end();
            // The event goes out first, so its listeners still find the class on the element.
            findArea().trigger('tavrin-ui-drag-and-drop:on-before-in-progress-class-removed').removeClass(classes.dragInProgress);
            rest();
          },
        };

        areas.set(element[0], area);
        element.on(events.start, (event, parameters) => {
          // Surrounding areas are started by the area itself, so a bubbling event would start them
          // a second time.
          event.stopPropagation();
          area.start(parameters);
        });
        element.on(events.end, (event) => {
          event.stopPropagation();
          area.end();
        });
        // The scope can end in the middle of a drag, and the interval would otherwise go on.
        onScopeEnd(scope, rest);
      },
    }),
  ),
);

/** For screens that create their own drag-and-drop instances. */
module('tavrin.ui').factory(
  'attachDragAndDropScrollingToDrake',
  inject(['TavrinUiDragAndDropScrollInterface'], ({ events }) => (drake) => {
    let current: Element | undefined;
    const end = () => {
      if (current) jQuery(current as HTMLElement).trigger(events.end);
      current = undefined;
    };
    const follow = (container: Element) => {
      // Repeated shadow events in the same container must not restart its scrolling.
      if (container === current) return;
      end();
      current = container;
      jQuery(container as HTMLElement).trigger(events.start);
    };
    // The source is followed from the start, so it can scroll before the first shadow event.
    drake.on('drag', (_item, source) => follow(source));
    drake.on('shadow', (_item, container) => follow(container));
    drake.on('dragend', end);
  }),
);
