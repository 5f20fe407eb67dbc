/// <reference types="angular-animate" />
import { angular } from './bareAngular';

/**
 * Replaces ngAnimate: elements and classes are added and removed immediately, even between two digests. Screens animate with CSS
 * instead.
 */
export const changesAtOnce = {
  $get: [
    '$$AnimateRunner',
    ($$AnimateRunner: new () => { complete(): void }) => ({
      enabled: angular.noop,
      on: angular.noop,
      off: angular.noop,
      pin: angular.noop,
      push(element: JQLite, _event: string, options: angular.animate.IAnimationOptions = {}, change?: () => void) {
        if (options.addClass) element.addClass(options.addClass);
        if (options.removeClass) element.removeClass(options.removeClass);
        element.css({ ...options.from, ...options.to } as Record<string, string>);
        change?.();
        const runner = new $$AnimateRunner();
        runner.complete();
        return runner;
      },
    }),
  ],
};
