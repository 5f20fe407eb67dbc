import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { TavSchedulerController } from '../contracts';

interface FollowOptions {
  scope: angular.IScope;
  expression?: string;
  /** The nearest `tav-scheduler`. */
  scheduler?: TavSchedulerController | null;
  update: (value: any) => void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Applies the expression's value, at once and after every change, when the scheduler says. Ends with the scope. */
    tavgularFollow: (options: FollowOptions) => void;
  }
}

module('tavgular').factory(
  'tavgularFollow',
  inject(['ObservableValueFromTavgularExpression', 'tavgularUtils'], (ObservableValueFromTavgularExpression, { apply }) => {
    return ({ scope, expression, scheduler, update }) => {
      const value$ = ObservableValueFromTavgularExpression({ scope, expression });
      scope.$on(
        '$destroy',
        value$.stream((value) => apply(scope, () => update(value), scheduler)),
      );
    };
  }),
);

/** A directive that keeps something of its element in line with its attribute's expression. */
export function followingDirective(
  name: string,
  follow: (options: FollowOptions) => void,
  /** Called once for each element; returns what every value does. */
  start: (element: JQuery<HTMLElement>, attributes: angular.IAttributes, scope: angular.IScope) => (value: any) => void,
): angular.IDirective {
  return {
    restrict: 'A',
    require: '?^tavScheduler',
    link(scope, element, attributes, scheduler) {
      follow({ scope, expression: attributes[name], scheduler: scheduler as any, update: start(element as any, attributes, scope) });
    },
  };
}
