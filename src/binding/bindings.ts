/*
 * Turns the attributes of an element into the bindings of a component or directive, following a
 * table of short instructions. Each instruction is split into an optional mark, a kind and an
 * attribute name, and the kind decides whether the result is a function, a plain value or an
 * observable. tavgularBindings evaluates expressions on the scope that it is given.
 * tavgularComponentBindings passes on the parent of the component's isolated scope, because that
 * is where the attributes were written.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { InstructionsFor } from './contracts';
import { ObservableValue } from './observableValue';
import { isAttributeTruthy } from './utils/attributes';

/** Matches the optional mark, the kind and the name of the attribute. */
const instructionPattern = /^(\??)([&@=<$!*]+)(.*)$/;

function parseInstruction(binding: string, instruction: string) {
  const [, optional, kind, name] = instructionPattern.exec(instruction) ?? [];
  if (!kind) throw new Error(`Invalid binding. No kind in "${instruction}" of ${binding}`);
  return { isOptional: optional === '?', kind, attribute: name || binding.replace(/\$+$/, '') };
}

module('tavgular')
  .factory(
    'tavgularBindings',
    inject(['$parse', 'ObservableValueFromTavgularExpression'], ($parse, ObservableValueFromTavgularExpression) => {
      /** Reads the value that the scope gets under the binding's name. Undefined means that the scope gets no such member. */
      function read(scope: angular.IScope, attributes: angular.IAttributes, binding: string, instruction: string): unknown {
        const { isOptional, kind, attribute } = parseInstruction(binding, instruction);
        const text = attributes[attribute];
        const isMissing = text === undefined;
        const evaluate = () => $parse(text)(scope);

        if (isOptional && isMissing) return undefined;
        if (kind === '&') {
          // Parsed once, but evaluated at each call. The locals take precedence over members of
          // the scope with the same name.
          const expression = $parse(text);
          return (locals?: object) => expression(scope, locals);
        }
        if (kind === '@') return text;
        if (kind === '!') return isAttributeTruthy(attributes, attribute);
        if (kind === '*') return evaluate();
        // A missing attribute is false, one without a value is true, and otherwise the value of
        // the expression counts.
        if (kind === '!*') return isMissing ? false : text === '' || evaluate();

        // The kinds from here on yield observables, which the dollar sign marks.
        if (!binding.endsWith('$')) {
          console.error('Invalid binding. Expected name to end with $. Got', binding);
          return undefined;
        }
        switch (kind) {
          case '=': {
            const value = evaluate();
            if (!ObservableValue.isObservable(value)) {
              console.warn('tavgularBindings: Expected value to be observable.', { key: binding });
            }
            // An observable comes back as itself, so both sides share it. Another value is wrapped
            // after the warning.
            return ObservableValue(value);
          }
          case '<':
            return ObservableValue<unknown>(evaluate()).readOnly();
          case '!$':
            // Without an expression there is nothing to follow: a bare attribute is true, a
            // missing one false.
            if (isMissing || text === '') return ObservableValue(!isMissing);
            return ObservableValueFromTavgularExpression({ scope, expression: text, transform: Boolean });
          case '$':
            return ObservableValueFromTavgularExpression({ scope, expression: text });
          default:
            console.error('Invalid binding. Unknown type ', kind);
            return undefined;
        }
      }

      return <Bindings>(scope: angular.IScope, attributes: angular.IAttributes, config: InstructionsFor<Bindings>) => {
        const bindings: Record<string, unknown> = {};
        for (const [binding, instruction] of Object.entries<string>(config)) {
          const value = read(scope, attributes, binding, instruction);
          if (value !== undefined) bindings[binding] = value;
        }
        return bindings as Bindings;
      };
    }),
  )
  .factory(
    'tavgularComponentBindings',
    inject(
      ['tavgularBindings'],
      (tavgularBindings) =>
        <Bindings>(scope: angular.IScope, attributes: angular.IAttributes, config: InstructionsFor<Bindings>) => {
          // An isolated scope has its own $root, while an ordinary child inherits it. The root
          // scope has one too, but that is itself.
          const isIsolated = Object.hasOwn(scope, '$root') && scope.$root !== scope;
          if (!isIsolated) console.warn('tavgularComponentBindings expects the passed scope to be isolated.');
          return tavgularBindings<Bindings>(scope.$parent, attributes, config);
        },
    ),
  );
