import { debounce, throttle } from 'lodash-es';
import { onScopeEnd } from '../../binding/scopeEnd';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';

type Axis = 'x' | 'y';

const measures = {
  x: { offset: 'scrollLeft', content: 'scrollWidth', room: 'clientWidth', overflow: 'overflowX' },
  y: { offset: 'scrollTop', content: 'scrollHeight', room: 'clientHeight', overflow: 'overflowY' },
} as const;

/** Whether the pane can be scrolled along the axis. */
function scrolls(pane: HTMLElement, axis: Axis) {
  const { content, room, overflow } = measures[axis];
  return pane[content] > pane[room] && ['auto', 'scroll'].includes(getComputedStyle(pane)[overflow]);
}

const restingClass = (axis: Axis) => `tavrin-scroll-rests-${axis}`;

module('kelbro.utils')
  /** Notifies the parent elements of a pane when scrolling starts, at every step, and when it ends, for each axis. */
  .directive(
    'tavrinBubbleScroll',
    inject(['TavrinPerfectScrollbarInterface'], ({ events }) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQuery) {
        const pane: HTMLElement = element[0];
        const names = {
          x: { start: events.scrollXStart, step: events.scrollX, end: events.scrollXEnd, delta: 'deltaX' },
          y: { start: events.scrollYStart, step: events.scrollY, end: events.scrollYEnd, delta: 'deltaY' },
        };
        const lastOffsets = { x: pane.scrollLeft, y: pane.scrollTop };
        // a gesture has a single start and end, regardless of the axis
        let isStart = true;
        const end = debounce((name: string) => {
          element.trigger(name);
          isStart = true;
        }, 500);

        element.on('scroll', (event) => {
          for (const axis of ['x', 'y'] as const) {
            if (!scrolls(pane, axis)) continue;
            const { start, step, end: endName, delta } = names[axis];
            if (isStart) element.trigger(start);
            isStart = false;
            const moved = pane[measures[axis].offset] - lastOffsets[axis];
            lastOffsets[axis] += moved;
            if (moved !== 0) element.trigger(jQuery.Event(step, { [delta]: moved }), [event.originalEvent]);
            end(endName);
          }
        });
        onScopeEnd(scope, end.cancel);
      },
    })),
  )

  /**
   * For parents of panes with `tavrin-bubble-scroll`: while panes scroll along one axis, those of the other axis are disabled. If
   * both start at the same time, the attribute's value determines the axis.
   */
  .directive(
    'tavrinPerfectScrollbarPrefer',
    inject(['TavrinPerfectScrollbarInterface'], ({ classes, durations, events }) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQuery, attributes: angular.IAttributes) {
        const preferred: Axis = attributes.tavrinPerfectScrollbarPrefer === 'y' ? 'y' : 'x';
        let scrolling: Axis | null = null;
        const getPanes = (axis: Axis) =>
          element.find('[tavrin-ui-scrollpane], [tavrin-bubble-scroll]').filter((_, pane) => scrolls(pane, axis));

        const follow = (axis: Axis, stepName: string) => {
          const other = axis === 'x' ? 'y' : 'x';
          let release = () => {};
          const end = debounce(() => {
            release();
            scrolling = null;
          }, durations.scrollEnd);

          const handle = throttle(
            () => {
              if (scrolling === other) return;
              if (!scrolling) {
                // without a listener, wheel events in Chromium continue to scroll a pane after its overflow was set to hidden
                const wheel = `wheel.${events.namespace}`;
                const resting = getPanes(other)
                  .addClass(restingClass(other))
                  .on(wheel, () => {});
                const moving = getPanes(axis).addClass(classes.scrolling);
                release = () => {
                  resting.removeClass(restingClass(other)).off(wheel);
                  moving.removeClass(classes.scrolling);
                };
                scrolling = axis;
              }
              end();
            },
            durations.scrollRate,
            { leading: axis === preferred, trailing: true },
          );
          element.on(`${stepName}.${events.namespace}`, handle);
          return () => {
            handle.cancel();
            end.cancel();
          };
        };

        const ends = [follow('x', events.scrollX), follow('y', events.scrollY)];
        onScopeEnd(scope, () => {
          element.off(`.${events.namespace}`);
          for (const end of ends) end();
        });
      },
    })),
  );
