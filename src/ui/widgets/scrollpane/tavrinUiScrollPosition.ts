/*
 * Connects the scroll offsets of an element to the observables passed for its top and left side.
 * The offset is restored once, while the element is linked, and from then on data flows from the
 * element to the observables.
 */
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

/** Writes the scroll position of an element to observables, and restores it when the element is rendered. */
module('tavrin.ui').directive(
  'tavrinUiScrollPosition',
  inject([], () => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      const given = (['scrollTop', 'scrollLeft'] as const).map((side) => [side, scope.$eval(attributes[side])] as const);
      if (given.every(([, offset$]) => !offset$)) {
        console.error('tavrinUiScrollPosition: Either scrollTop or scrollLeft should be passed');
        return;
      }

      for (const [side, offset$] of given) {
        // One side is enough, so a side without an observable is skipped.
        if (!offset$) continue;
        if (!ObservableValue.isObservable(offset$)) {
          console.error(`tavrinUiScrollPosition: ${side} should be an observable`);
          continue;
        }
        const observable: Observable<number> = offset$;
        // Zero needs no restoring. Later changes to the observable do not scroll the element.
        if (observable.getValue()) element[0][side] = observable.getValue();
        element.on('scroll', () => observable.setValue(element[0][side]));
      }
    },
  })),
);
