/*
 * Scrolls a pane so that an element becomes visible, or down to its end. The first works along
 * either axis and moves no further than needed, including a margin; both can jump or animate.
 */
import { inject } from '../../framework/injectables';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { Utils } from '../contracts';

/** The margin in pixels around an element that is scrolled into view. */
const margin = 50;

/**
 * The names of the jQuery methods and offset properties for each axis, so that one calculation
 * serves both.
 */
const axes = {
  x: { size: 'width', offset: 'scrollLeft', position: 'left' },
  y: { size: 'height', offset: 'scrollTop', position: 'top' },
} as const;

const scrollParameters = {
  element: { type: 'object' },
  container: { type: ['object', 'undefined'] },
  animationDuration: { type: 'number', default: 0 },
  axis: { type: 'string', default: 'y', customCheck: (axis: string) => axis in axes },
} as const;

export default inject(
  [],
  () =>
    ({
      scrollIntoView(parameters) {
        const { element, animationDuration, axis } = validateParameters(parameters, scrollParameters);
        // a scroll pane can have the focus itself
        const container = parameters.container ?? element.parent().closest('[tavrin-ui-scrollpane]');
        if (element.length === 0 || container.length === 0) return;

        const { size, offset, position } = axes[axis];
        const available = container[size]()!;
        // Relative to the visible edge of the pane, so it is negative for an element scrolled out
        // before it.
        const place = element.offset()![position] - container.offset()![position];
        const start = place - margin;
        // In a pane of 300, an element of 40 at 280 ends at 370 with the margin, so the pane
        // scrolls by 70. At 20 it starts at -30, and the pane scrolls back by 30.
        const end = place + element[size]()! + margin;
        // if the element is larger than the pane, show its end
        const distance = end > available ? end - available : Math.min(start, 0);
        if (distance === 0) return;
        const target = container[offset]()! + distance;
        if (animationDuration > 0) container.animate({ [offset]: target }, animationDuration);
        else container[offset](target);
      },

      scrollDown({ element, animationDuration }) {
        const { scrollHeight, clientHeight } = element[0];
        const scrollTop = scrollHeight - clientHeight;
        // Without a duration the pane jumps.
        if (Number.isFinite(animationDuration)) element.animate({ scrollTop }, animationDuration!);
        else element.scrollTop(scrollTop);
      },
    }) satisfies Partial<Utils>,
);
