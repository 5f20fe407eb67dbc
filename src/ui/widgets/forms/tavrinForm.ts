/*
 * Keeps the current error messages of a form by key and derives the validity of the form from
 * them. Widgets inside the form register an observable message with the controller and get back a
 * function that ends the registration. Whether errors are displayed is a separate value, so hidden
 * errors still make the form invalid.
 */
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { TavrinFormController } from '../../contracts';

interface Bindings {
  isValid$?: Observable<boolean>;
  showErrors$?: Observable<boolean>;
}

/** Collects the errors of all fields inside of it. The screen determines when they are displayed. */
module('tavrin.ui').directive(
  'tavrinForm',
  inject(['tavgularBindings'], (tavgularBindings) => ({
    restrict: 'EA',
    controller: inject(['$scope', '$attrs'], function (this: angular.IController, $scope, $attrs) {
      const bindings = tavgularBindings<Bindings>($scope, $attrs, { isValid$: '?=', showErrors$: '?$' });
      const isValid$ = bindings.isValid$ ?? ObservableValue(true);
      const messages = new Map<string, string>();

      function setErrorMessage(key: string, message: string | null | undefined) {
        // An empty string removes the entry just as null does, and the errors of other keys stay
        // in place.
        if (message) messages.set(key, message);
        else messages.delete(key);
        isValid$.setValue(messages.size === 0);
      }

      Object.assign(this, {
        isValid$: isValid$.readOnly(),
        showErrors$: bindings.showErrors$ ?? ObservableValue(true).readOnly(),
        setErrorMessage,
        registerErrorMessage(key, message$) {
          const unsubscribe = message$.stream((message) => setErrorMessage(key, message));
          return () => {
            // Unsubscribing comes first, so that a late message cannot bring back the error of a
            // removed field.
            unsubscribe();
            setErrorMessage(key, null);
          };
        },
      } satisfies TavrinFormController);
    }),
  })),
);
