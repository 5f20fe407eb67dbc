import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { inDigest } from '../digest';
import { onScopeEnd } from '../scopeEnd';

type Sizes = Record<'width' | 'height' | 'innerWidth' | 'innerHeight' | 'outerWidth' | 'outerHeight', number>;

const names = ['width', 'height', 'innerWidth', 'innerHeight', 'outerWidth', 'outerHeight'] as const;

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
      const followed = names.filter((name) => observables[`${name}$`]);
      if (followed.length === 0 && !onSizeChanged) {
        console.error(
          'tavrinObserveSize expects either width$, height$, innerWidth$, innerHeight$, outerWidth$, outerHeight$ or onSizeChanged to be defined.',
        );
        return;
      }

      const observer = new ResizeObserver(([entry]) => {
        const sizes = read(entry);
        for (const name of followed) {
          if (Number.isFinite(sizes[name])) observables[`${name}$`].setValue(sizes[name]);
        }
        if (onSizeChanged) inDigest(scope, () => scope.$eval(onSizeChanged, sizes));
      });
      observer.observe(element[0]);
      onScopeEnd(scope, () => observer.disconnect());
    },
  })),
);
