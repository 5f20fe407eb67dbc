/*
 * Defines the directives that bring the value of an expression onto an element, as classes,
 * visibility, text, HTML, styles, attributes, a field's value or its disabled state. Most pass
 * `followingDirective` a function that receives the element and returns the writer for its values.
 * Writers that must undo earlier values keep the previous one in that function's closure.
 * `tavBindAsync` follows its own observable instead, because its values may be promises.
 */
import { memoize } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { isSafeLink } from '../../shared/urls';
import { findScheduler } from '../scheduler';
import { onScopeEnd } from '../scopeEnd';
import { toKebabCase } from '../utils/codeNames';
import { type Follow, followingDirective } from './follow';

/**
 * Only null and undefined become empty. 0 and false are shown as `0` and `false`.
 */
const textOf = (value: unknown) => (value == null ? '' : String(value));

/** Marks the element as having a binding, for the debugging tools of AngularJS. */
function asBinding(
  $compile: angular.ICompileService,
  name: string,
  { link, ...directive }: ReturnType<typeof followingDirective>,
): angular.IDirective {
  return {
    ...directive,
    // AngularJS ignores `link` on a directive that has `compile`, so the link function is taken
    // out and called from here. The class is added to the template once, and its clones inherit
    // it.
    compile(template) {
      $compile.$$addBindingClass(template);
      return (scope, element, attributes) => {
        $compile.$$addBindingInfo(element, attributes[name]);
        link(scope, element, attributes);
      };
    },
  };
}

/** Returns the class names. Accepts texts, arrays, and objects, of which the keys with truthy values are used. */
function classTextOf(value: unknown): string {
  // Works recursively, so arrays can contain objects: `['a', { b: true, c: 0 }]` gives `a b`. A
  // falsy entry leaves a second space, as in `a  b` for `['a', null, 'b']`, and `without` drops
  // the empty name that comes from it.
  if (!value) return '';
  if (Array.isArray(value)) return value.map(classTextOf).join(' ');
  if (typeof value !== 'object') return String(value);
  return Object.entries(value)
    .filter(([, isSet]) => isSet)
    .map(([name]) => name)
    .join(' ');
}

/**
 * Splitting an empty text gives one empty name, which is left out here.
 */
const without = (names: Set<string>, others: Set<string>) => [...names].filter((name) => name && !others.has(name)).join(' ');

/** `listId` becomes `list-id`. Names with digits are not converted. */
const attributeNameOf = memoize((key: string) => (/\d/.test(key) ? key : toKebabCase(key)));
const linkAttributes = new Set(['href', 'action', 'formaction']);

/** Keys that are missing in the new object are removed. */
type Values = Record<string, unknown> | null | undefined;
/**
 * A key with the value null counts as gone too: going from `{ width: 1, color: 'red' }` to `{
 * width: 2, color: null }` gives `color`.
 */
const keysGone = (previous: Values, next: Values) =>
  previous && previous !== next ? Object.keys(previous).filter((key) => next?.[key] == null) : [];

/** Adds or removes the class `ng-hide`. */
const visibilityDirective = (
  name: string,
  follow: Follow,
  $animate: angular.animate.IAnimateService,
  isShown: (value: unknown) => boolean,
) => ({
  ...followingDirective(name, follow, (element) => (value) => {
    // The temporary class is on the element only while the change is animated, so styles can tell
    // a running animation from the final state.
    $animate[isShown(value) ? 'removeClass' : 'addClass'](element, 'ng-hide', {
      tempClasses: 'ng-hide-animate',
    } as angular.animate.IAnimationOptions);
  }),
  multiElement: true,
});

module('tavgular')
  .directive(
    'tavClass',
    inject(['tavgularFollow'], (follow) =>
      followingDirective('tavClass', follow, (_element, attributes) => {
        let previousText = '';
        let previous = new Set<string>();
        return (value) => {
          const text = classTextOf(value);
          // Compares texts, not values, so a new object with the same classes does not touch the
          // element.
          if (text === previousText) return;
          previousText = text;
          const next = new Set(text.split(' '));
          // From `a b` to `b c`, this adds `c` and removes `a`, while `b` stays untouched. Names
          // that this binding never produced are not removed, so classes from elsewhere survive.
          const added = without(next, previous);
          const removed = without(previous, next);
          previous = next;
          if (added) attributes.$addClass(added);
          if (removed) attributes.$removeClass(removed);
        };
      }),
    ),
  )
  .directive(
    'tavShow',
    inject(['$animate', 'tavgularFollow'], ($animate, follow) => visibilityDirective('tavShow', follow, $animate, Boolean)),
  )
  .directive(
    'tavHide',
    inject(['$animate', 'tavgularFollow'], ($animate, follow) => visibilityDirective('tavHide', follow, $animate, (value) => !value)),
  )
  .directive(
    'tavBind',
    inject(['$compile', 'tavgularFollow'], ($compile, follow) =>
      asBinding(
        $compile,
        'tavBind',
        followingDirective('tavBind', follow, ([element]) => (value) => {
          // Markup in the value appears as plain text.
          element.textContent = textOf(value);
        }),
      ),
    ),
  )
  .directive(
    'tavBindHtml',
    inject(['$compile', '$sce', 'tavgularFollow'], ($compile, $sce, follow) =>
      asBinding(
        $compile,
        'tavBindHtml',
        followingDirective<string>('tavBindHtml', follow, (element) => (value) => {
          // Setting `innerHTML` alone would leave behind the jQuery data and event handlers of the
          // old children, so they are removed through jQuery first.
          element.empty();
          // Without the fallback, undefined would appear as the word `undefined`.
          element[0].innerHTML = $sce.getTrustedHtml(value) ?? '';
        }),
      ),
    ),
  )
  .directive(
    'tavBindAsync',
    inject(
      ['$compile', '$q', 'ObservableValueFromTavgularExpression', 'tavgularUtils'],
      ($compile, $q, ObservableValueFromTavgularExpression, { apply }) =>
        asBinding($compile, 'tavBindAsync', {
          restrict: 'A',
          link(scope, element, attributes) {
            const scheduler = findScheduler(element[0]);
            const value$ = ObservableValueFromTavgularExpression({ scope, expression: attributes.tavBindAsync });

            function follow(value: unknown, last: unknown) {
              // Keeps the content of the template until there is a first value. A null after a
              // real value goes on and clears the text.
              if (value == null && last == null) return;
              // Returns a function, so that the check below runs when the text is applied, not
              // when the promise settles. If promise A is replaced by B and A settles last, its
              // text is dropped.
              const show = (text: unknown) => () => {
                // ignore the result if the expression has changed in the meantime
                if (value$.getValue() === value) element[0].textContent = textOf(text);
              };
              // Plain values are wrapped too, so they take the same path as promises.
              $q.when(value).then(
                (result) => apply(scope, show(result), scheduler),
                () => {}, // the text does not change
              );
            }
            onScopeEnd(scope, value$.stream(follow));
          },
        }),
    ),
  )
  .directive(
    'tavStyle',
    inject(['tavgularFollow'], (follow) =>
      followingDirective<Record<string, string | number> | null | undefined>('tavStyle', follow, (element) => {
        let previous: Values = {};
        return (styles) => {
          // jQuery ignores null in `css`, so styles that became null have to be cleared here with
          // an empty text.
          for (const name of keysGone(previous, styles)) element.css(name, '');
          if (styles) element.css(styles);
          previous = styles;
        };
      }),
    ),
  )
  .directive(
    'tavAttr',
    inject(['tavgularFollow'], (follow) =>
      followingDirective<Values>('tavAttr', follow, ([element]) => {
        let previous: Values = {};
        return (values) => {
          for (const key of keysGone(previous, values)) element.removeAttribute(attributeNameOf(key));
          for (const [key, value] of Object.entries(values ?? {})) {
            const name = attributeNameOf(key);
            // users can enter URLs too, so only safe ones are allowed
            const isRefused = linkAttributes.has(name) && !isSafeLink(value);
            // Null always removes the attribute, even one from the template. Undefined leaves it
            // alone, unless the previous object had the key, in which case the loop above has
            // already removed it. An empty text or false is still written.
            if (value === null || isRefused) element.removeAttribute(name);
            else if (value !== undefined) element.setAttribute(name, String(value));
          }
          previous = values;
        };
      }),
    ),
  )
  .directive(
    'tavValue',
    inject(['tavgularFollow'], (follow) => ({
      ...followingDirective<string | number | null | undefined>('tavValue', follow, (element) => (value) => element.val(value ?? '')),
      priority: 100,
    })),
  )
  .directive(
    'tavDisabled',
    inject(['tavgularFollow'], (follow) =>
      followingDirective('tavDisabled', follow, ([element]) => (value) => {
        // The mere presence of the attribute disables an element, whatever its text, so a falsy
        // value has to remove it.
        if (value) element.setAttribute('disabled', 'disabled');
        else element.removeAttribute('disabled');
      }),
    ),
  );
