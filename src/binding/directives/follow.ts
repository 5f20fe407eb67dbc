import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { isSimple } from '../observableValue';
import { findScheduler } from '../scheduler';

interface FollowOptions {
  scope: angular.IScope;
  /** The nearest `tav-scheduler` of this element decides when updates are applied. */
  element: JQuery;
  expression?: string;
  update(value: unknown): void;
}

export type Follow = (options: FollowOptions) => void;

declare module '../../framework/injectables' {
  interface Injectables {
    /** Applies the expression's value, at once and after every change. Ends with the scope. */
    tavgularFollow: Follow;
  }
}

module('tavgular').factory(
  'tavgularFollow',
  inject(['tavgularObserveExpression', 'tavgularUtils'], (observe, { apply }) => {
    return ({ scope, element, expression, update }) => {
      const scheduler = findScheduler(element[0]);
      const evaluate = observe(scope, expression, evaluateAgain);
      let isWaiting = false;
      let isOutdated = false;
      let value = evaluate();
      applyValue();
      // controllers may put values on their scope after the template has been linked
      if (value == null) scope.$evalAsync(evaluateAgain);

      // what ObservableValue does, without an observable for each binding of a long list
      function evaluateAgain() {
        if (isWaiting) {
          isOutdated = true;
          return;
        }
        const next = evaluate();
        if (next === value && isSimple(next)) return;
        value = next;
        applyValue();
      }

      /** Runs once for all observables that change together. */
      function applyValue() {
        isWaiting = true;
        apply(
          scope,
          () => {
            isWaiting = false;
            if (isOutdated) value = evaluate();
            isOutdated = false;
            update(value);
          },
          scheduler,
        );
      }
    };
  }),
);

/** A directive that keeps something of its element in line with its attribute's expression. */
export function followingDirective<Value = unknown>(
  name: string,
  follow: Follow,
  /** Called once for each element; returns what every value does. */
  start: (element: JQuery<HTMLElement>, attributes: angular.IAttributes) => (value: Value) => void,
) {
  return {
    restrict: 'A',
    link(scope: angular.IScope, element: JQuery, attributes: angular.IAttributes) {
      follow({ scope, element, expression: attributes[name], update: start(element, attributes) });
    },
  };
}
