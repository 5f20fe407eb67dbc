import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ExpressionOptions } from './contracts';
import { onNewDay } from './dates/newDay';
import { ObservableValue } from './observableValue';
import { onScopeEnd } from './scopeEnd';

/** Matches a name or path that ends in `$`. */
const observableName = /[\w$]+(?:\.\w+)*\$/g;

/** Templates contain `isHidden$`, and AngularJS evaluates `isHidden$.getValue()`. */
export function parseExpression(expression = '') {
  return {
    observableVariableNames: [...new Set(expression.match(observableName))],
    expression: expression.replace(observableName, '$&.getValue()'),
  };
}

declare module '../framework/injectables' {
  interface Injectables {
    /** Returns a function that evaluates the expression, and calls back when its result may have changed, until the scope is destroyed. */
    tavgularObserveExpression: (scope: angular.IScope, expression: string | undefined, changed: () => void) => () => unknown;
  }
}

module('tavgular')
  .factory(
    'tavgularParseExpression',
    inject([], () => parseExpression),
  )
  .factory(
    'tavgularObserveExpression',
    inject(['$parse'], ($parse) => {
      type Compiled = { names: [name: string, read: angular.ICompiledExpression][]; evaluate: angular.ICompiledExpression };
      // cached, because the rows of a list share their expressions
      const compiledExpressions = new Map<string, Compiled>();

      function compile(text = ''): Compiled {
        const known = compiledExpressions.get(text);
        if (known) return known;
        const { observableVariableNames, expression } = parseExpression(text);
        const compiled: Compiled = {
          names: observableVariableNames.map((name) => [name, $parse(name)]),
          evaluate: $parse(expression),
        };
        compiledExpressions.set(text, compiled);
        return compiled;
      }

      return (scope, expression, changed) => {
        const { names, evaluate } = compile(expression);
        for (const [name, read] of names) {
          const candidate = read(scope);
          if (candidate == null) console.error(`Observable not found: ${name}`);
          else if (!ObservableValue.isObservable(candidate)) {
            console.error(`Variable ended with a dollar sign but was not an observable: ${name}`);
          } else onScopeEnd(scope, candidate.onChange(changed));
        }
        // filters such as `dateLocaleHumanized` write "Today" and "Yesterday"
        if (expression?.includes('Humanized')) onScopeEnd(scope, onNewDay(changed));
        return () => evaluate(scope);
      };
    }),
  )
  .factory(
    'ObservableValueFromTavgularExpression',
    inject(['tavgularObserveExpression'], (observe) => {
      return <Value>({ scope, expression, transform = (value) => value as Value }: ExpressionOptions<Value>) => {
        const update = () => value$.setValue(transform(evaluate()));
        const evaluate = observe(scope, expression, update);
        const value$ = ObservableValue<Value>(transform(evaluate()));
        // controllers may add values to their scope after the template has been linked
        if (value$.getValue() == null) scope.$evalAsync(update);
        return value$;
      };
    }),
  );
