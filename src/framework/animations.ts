/// <reference types="angular-animate" />
import { angular } from './bareAngular';

/**
 * Stands for ngAnimate: elements come, go and change their classes at once, also between two digests. What
 * slides or fades does so by style sheet, on a class of its own.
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
