/*
 * Adds two independent attribute directives for form fields. One turns a surrounding area into a
 * click target for the field, the other resets the field's validity as soon as the user types.
 */
import { onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

module('kelbro.authentication')
  /** Focuses the field when the user clicks anywhere in the parent element that the attribute specifies. */
  .directive(
    'focusInputField',
    inject([], () => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQLite, { focusInputField, elemToFocus }: angular.IAttributes) {
        const area = element.closest(focusInputField);
        // Waits until the click has been handled, and leaves a field alone that already has the
        // focus.
        const focus = () =>
          setTimeout(() => {
            const target = elemToFocus ? element.find(elemToFocus)[0] : element[0];
            if (target !== document.activeElement) target?.focus();
          });
        area.on('click', focus);
        // The area can outlive the field, so its handler must be removed explicitly.
        onScopeEnd(scope, () => area.off('click', focus));
      },
    })),
  )

  /** Clears the errors of the field when its text changes. */
  .directive(
    'hideErrorsOnInput',
    inject([], () => ({
      restrict: 'A',
      require: 'ngModel',
      link(scope: angular.IScope, element: JQLite, _attributes: angular.IAttributes, controller: unknown) {
        const model = controller as angular.INgModelController;
        element.on('keydown', ({ key }: JQuery.TriggeredEvent) => {
          if (key === 'Tab' || !model.$invalid) return;
          scope.$apply(() => {
            // Object.keys takes a copy of the names, since $setValidity removes entries from
            // $error during the loop.
            for (const name of Object.keys(model.$error)) model.$setValidity(name, true);
          });
        });
      },
    })),
  );
