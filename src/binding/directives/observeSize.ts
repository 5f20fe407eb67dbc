/*
 * Passes the size of an element on to observables and to a scope expression. An entry of the
 * ResizeObserver becomes a set of six numbers, which is remembered in `last` and then written. The
 * printing event takes a second route to the same `write`: it corrects the remembered sizes by the
 * change of the element's offsets. Both sources are disconnected when the scope ends.
 */
import { mapValues } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { inDigest } from '../digest';
import { onScopeEnd } from '../scopeEnd';

type Sizes = Record<'width' | 'height' | 'innerWidth' | 'innerHeight' | 'outerWidth' | 'outerHeight', number>;

const names = ['width', 'height', 'innerWidth', 'innerHeight', 'outerWidth', 'outerHeight'] as const;

/** Sent to the window when sizes change for printing, and afterwards. Browsers do not call size observers meanwhile. */
export const printingEvent = 'tavrin-printing';

/**
 * `inlineSize` is a width only while text runs horizontally; `contentRect` does not depend on the
 * writing mode.
 */
function read({ contentBoxSize: [content], borderBoxSize: [border], contentRect }: ResizeObserverEntry): Sizes {
  return {
    width: content.inlineSize,
    height: content.blockSize,
    innerWidth: contentRect.width,
    innerHeight: contentRect.height,
    outerWidth: border.inlineSize,
    outerHeight: border.blockSize,
  };
}

/** Writes the element's size to the given observables, such as `{ outerWidth$: width$ }`, and calls `on-size-changed`. */
module('kelbro.utils').directive(
  'tavrinObserveSize',
  inject([], () => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQuery, { tavrinObserveSize, onSizeChanged }: angular.IAttributes) {
      const observables = scope.$eval(tavrinObserveSize) ?? {};
      // The observables are looked up once, so one that is added after linking gets no values.
      const followed = names.filter((name) => observables[`${name}$`]);
      if (followed.length === 0 && !onSizeChanged) {
        console.error(
          'tavrinObserveSize expects either width$, height$, innerWidth$, innerHeight$, outerWidth$, outerHeight$ or onSizeChanged to be defined.',
        );
        return;
      }

      let last: Sizes | undefined;
      const write = (sizes: Sizes) => {
        for (const name of followed) {
          if (Number.isFinite(sizes[name])) observables[`${name}$`].setValue(sizes[name]);
        }
        // Runs after the observables are set, so that the expression can already read them.
        if (onSizeChanged) inDigest(scope, () => scope.$eval(onSizeChanged, sizes));
      };
      const observer = new ResizeObserver(([entry]) => {
        last = read(entry);
        write(last);
      });
      observer.observe(element[0]);
      const onPrinting = () => {
        if (!last) return;
        const [{ offsetWidth, offsetHeight }, { outerWidth, outerHeight }] = [element[0], last];
        // offsets are rounded, and an element that is a fraction too wide for its container makes it scroll
        const compare = (now: number, before: number) => (Math.abs(now - before) < 1 ? 0 : now - before);
        const [wider, higher] = [compare(offsetWidth, outerWidth), compare(offsetHeight, outerHeight)];
        // If the outer width was 200 and the offset is 150 now, all three widths shrink by 50.
        // `last` keeps the observed sizes, so an event after printing restores them.
        write(mapValues(last, (size, name) => size + (/width/i.test(name) ? wider : higher)));
      };
      addEventListener(printingEvent, onPrinting);
      onScopeEnd(
        scope,
        () => observer.disconnect(),
        () => removeEventListener(printingEvent, onPrinting),
      );
    },
  })),
);
