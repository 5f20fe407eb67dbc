/*
 * Puts a component into the page whose name is decided by the configuration. On each rendering,
 * the name and the current values go to `appConfig.getComponent`, and `draw` replaces what is
 * displayed with the resulting component or with a comment. `current` and `currentScope` always
 * describe what is displayed now, and `replaceBy` is the only place that changes them. An answer
 * may come later as a promise, so requests are numbered.
 */
import { mapValues } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { toCamelCase, toKebabCase } from '../../binding/utils/codeNames';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';

/**
 * Renders a component that an edition may replace or hide: `<tavrin-dynamic-component component="'tavrin-footer'" attributes="{
 * list$: list$ }">`.
 */
module('tavrin.apps').directive(
  'tavrinDynamicComponent',
  inject(
    ['$compile', '$injector', '$q', 'ObservableValueFromTavgularExpression', 'appConfig'],
    ($compile, $injector, $q, ObservableValueFromTavgularExpression, appConfig) => ({
      restrict: 'E',
      // runs before all other directives, because the attributes of this element belong to the component
      priority: 1201,
      terminal: true,

      link(scope, host, attributes) {
        // The name and the values are evaluated once, when the element is linked. Later changes
        // reach the component only through observables among the values.
        const component: string = scope.$eval(attributes.component);
        const values: Record<string, unknown> = scope.$eval(attributes.attributes) ?? {};
        let current: JQLite = host;
        let currentScope: angular.IScope | undefined;

        // The first call replaces the host element itself, for which there is no scope to destroy.
        // Each later call destroys the scope of the previous component; otherwise its watchers
        // would go on running.
        function replaceBy(next: JQLite, nextScope?: angular.IScope) {
          current.replaceWith(next);
          currentScope?.$destroy();
          current = next;
          currentScope = nextScope;
        }

        // A comment displays nothing but keeps the place, which `replaceBy` needs for the next
        // rendering. Setting `textContent` avoids parsing the text as markup.
        function comment(text: string) {
          const node = jQuery('<!---->');
          node[0].textContent = text;
          return node;
        }

        function draw(name: string | null | undefined) {
          if (!name) return replaceBy(comment(`${component} has been overriden with nil`));
          // Directives are registered in the injector with the suffix `Directive`, so
          // `test-footer` is looked up as `testFooterDirective`. Without this check an unknown
          // name would become an empty element.
          if (!$injector.has(`${toCamelCase(name)}Directive`)) return replaceBy(comment(`${name} doesn't exist.`));

          const element = document.createElement(name);
          // `$attr` maps the normalized names to the names as written in the markup. The two
          // skipped attributes are addressed to this directive and not to the component.
          for (const [key, attribute] of Object.entries(attributes.$attr as Record<string, string>)) {
            if (key !== 'component' && key !== 'attributes') element.setAttribute(attribute, attributes[key]);
          }
          // Each attribute contains the name of its value as an expression: `place` becomes
          // `place="place"` and is found on the new scope. In this way objects and observables are
          // passed by reference and not as text.
          for (const key of Object.keys(values)) element.setAttribute(toKebabCase(key), key);

          // The values are put on a child scope, so they don't overwrite properties of the
          // surrounding one and disappear with the component.
          const nextScope = Object.assign(scope.$new(), values);
          replaceBy($compile(element)(nextScope), nextScope);
        }

        // only the latest request counts, even if an earlier one finishes after it
        let lastQuestion = 0;
        // Runs at the start and on each change of the observed expression. A result that is
        // already available is drawn at once, without waiting for a promise.
        function render() {
          const question = ++lastQuestion;
          // The transform decides on the basis of plain values, so observables are replaced by
          // their current content. The component itself still receives the observables.
          const context = mapValues(values, (value) => (ObservableValue.isObservable(value) ? value.getValue() : value));
          const result = appConfig.getComponent(component, context);
          if (typeof (result as PromiseLike<string> | null)?.then !== 'function') {
            draw(result as string | null);
            return;
          }
          // On a rejection the error is logged and the page stays as it was, which on the first
          // rendering means the host element.
          $q.when(result as PromiseLike<string | null>).then(
            (name) => {
              // If request 1 is answered after request 2 was made, `question` is 1 and
              // `lastQuestion` is 2, so the older answer is dropped. Nothing is drawn into a
              // destroyed scope either.
              if (question === lastQuestion && !(scope as { $$destroyed?: boolean }).$$destroyed) draw(name);
            },
            (error) => console.error(error),
          );
        }

        render();
        // Without this attribute the component is rendered only once. The subscription is handed
        // to `onScopeEnd` so that it ends with the surrounding scope.
        if (attributes.rerenderOnChange) {
          const changes$ = ObservableValueFromTavgularExpression({ scope, expression: attributes.rerenderOnChange });
          onScopeEnd(scope, changes$.onChange(render));
        }
      },
    }),
  ),
);
