import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { isSimple } from '../observableValue';
import { findScheduler } from '../scheduler';

interface FollowOptions {
  scope: angular.IScope;
  /** The nearest `tav-scheduler` of this element determines when updates are applied. */
  element: JQuery;
  expression?: string;
  update(value: unknown): void;
}

export type Follow = (options: FollowOptions) => void;

declare module '../../framework/injectables' {
  interface Injectables {
    /** Applies the value of the expression immediately and after every change, until the scope is destroyed. */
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
      // controllers may add values to their scope after the template has been linked
      if (value == null) scope.$evalAsync(evaluateAgain);

      // does the same as ObservableValue, but without an observable for each binding of a long list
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

      /** Runs once if several observables change at the same time. */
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

/** Creates a directive that updates its element whenever the expression in its attribute changes. */
export function followingDirective<Value = unknown>(
  name: string,
  follow: Follow,
  /** Called once per element. Returns the function that applies each value. */
  start: (element: JQuery<HTMLElement>, attributes: angular.IAttributes) => (value: Value) => void,
) {
  return {
    restrict: 'A',
    link(scope: angular.IScope, element: JQuery, attributes: angular.IAttributes) {
      follow({ scope, element, expression: attributes[name], update: start(element, attributes) });
    },
  };
}
