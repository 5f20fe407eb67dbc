/*
 * Registers one shared constant with the CSS classes, event names and durations in milliseconds
 * for scrolling, so that the directives that inject it agree on the same strings and timings.
 */
import { module } from '../../framework/modules';

module('kelbro.utils').constant('TavrinPerfectScrollbarInterface', {
  classes: { xContainer: 'ps-active-x', yContainer: 'ps-active-y', scrolling: 'tavrin-ps-scroll-in-progress' },
  events: {
    namespace: 'tavrinPerfectScrollbar',
    scrollXStart: 'tavrin-scroll-x-start',
    scrollYStart: 'tavrin-scroll-y-start',
    scrollX: 'tavrin-scroll-x',
    scrollY: 'tavrin-scroll-y',
    scrollXEnd: 'tavrin-scroll-x-end',
    scrollYEnd: 'tavrin-scroll-y-end',
  },
  durations: { scrollEnd: 400, scrollRate: 16 },
});
