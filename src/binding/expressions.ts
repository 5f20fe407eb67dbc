import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

/** A name or path that ends in `$`. */
const observableName = /[\w$]+(?:\.\w+)*\$/g;

/** Templates read `isHidden$`; the framework evaluates `isHidden$.getValue()`. */
export function parseExpression(expression = '') {
  return {
    observableVariableNames: [...new Set(expression.match(observableName))],
    expression: expression.replace(observableName, '$&.getValue()'),
  };
}

module('tavgular')
  .factory(
    'tavgularParseExpression',
    inject([], () => parseExpression),
  )
  .factory(
    'ObservableValueFromTavgularExpression',
    inject(['$parse', 'ObservableValue'], ($parse, ObservableValue) => {
      type Compiled = { names: [name: string, read: angular.ICompiledExpression][]; evaluate: angular.ICompiledExpression };
      // rows of a repeat share their few expressions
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

      return ({ scope, expression, transform }) => {
        const { names, evaluate } = compile(expression);
        const currentValue = () => (transform ? transform(evaluate(scope)) : evaluate(scope));
        const value$ = ObservableValue<any>(currentValue());
        const update = () => value$.setValue(currentValue());

        for (const [name, read] of names) {
          const candidate = read(scope);
          if (candidate == null) console.error(`Observable not found: ${name}`);
          else if (!ObservableValue.isObservable(candidate)) {
            console.error(`Variable ended with a dollar sign but was not an observable: ${name}`);
          } else scope.$on('$destroy', candidate.onChange(update));
        }

        // controllers may put values on their scope after the template has been linked
        if (value$.getValue() == null) scope.$evalAsync(update);
        return value$;
      };
    }),
  );
