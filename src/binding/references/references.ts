/*
 * Connects DOM elements with observables in both directions. One directive evaluates an expression
 * and attaches the result to its element as a read-only observable, which two jQuery methods read
 * back. The other writes the element itself into an observable of the scope. Both undo this when
 * the scope ends.
 */
import { get } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { ObservableValue, ReadOnlyObservableValue } from '../contracts';
import { onScopeEnd } from '../screen';

const dataKey = 'tavData$';
const dataOf = (element: JQuery): ReadOnlyObservableValue<unknown> | undefined => element.data(dataKey);

// for code that only has the DOM element, such as drag and drop
Object.assign(jQuery.fn, {
  // Without a path it returns the whole value. For the value {user: {name: 'a'}}, the path
  // 'user.name' gives 'a'. An element without an observable, or an unknown path, gives undefined.
  tavData(this: JQuery, path?: string, ...rest: unknown[]) {
    if (rest.length > 0) throw new Error('Setting values via tavData() is not supported.');
    const value = dataOf(this)?.getValue();
    return typeof path === 'string' ? get(value, path) : value;
  },

  tavData$(this: JQuery, ...parameters: unknown[]) {
    // Counts the arguments, so even an explicit undefined is rejected here or below.
    if (parameters.length > 1) throw new Error('Setting values via tavData$() is not supported.');
    if (parameters.length > 0) {
      throw new Error('Getting a particular value from the tavData$ observable is not supported. You can use tavData() for that purpose.');
    }
    return dataOf(this);
  },
});

interface Bindings {
  element$: ObservableValue<JQLite | null>;
}

module('tavgular')
  .directive(
    'tavData',
    inject(['ObservableValueFromTavgularExpression'], (ObservableValueFromTavgularExpression) => ({
      restrict: 'A',
      link(scope, element, attributes) {
        // An element can carry one observable, so a second one is reported and the first stays in
        // place.
        if (dataOf(element)) {
          console.error('Expected tavData$ to be empty at initialization.');
          return;
        }
        element.data(dataKey, ObservableValueFromTavgularExpression({ scope, expression: attributes.tavData }).readOnly());
        onScopeEnd(scope, () => element.removeData(dataKey));
      },
    })),
  )
  .directive(
    'tavRef',
    inject(['tavgularBindings'], (tavgularBindings) => ({
      restrict: 'A',
      link(scope, element, attributes) {
        const { element$ } = tavgularBindings<Bindings>(scope, attributes, { element$: '=tavRef' });
        element$.setValue(element);
        // Code that follows the observable must expect null, and so does not hold on to a removed
        // element.
        onScopeEnd(scope, () => element$.setValue(null));
      },
    })),
  );
