/*
 * Shows a message while the surrounding form displays errors, and reports it to that form whether
 * or not it is visible. The controller of the form supplies both the visibility and the
 * registration, which ends with the scope.
 */
import type { ObservableValue } from '../../../binding/contracts';
import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { TavrinFormController } from '../../contracts';

interface Bindings {
  message$: ObservableValue<string | null | undefined>;
}

/** Displays an error that affects several fields, and registers it with the form. */
module('tavrin.ui').component('tavrinFormErrorMessage', {
  require: { form: '^^tavrinForm' },
  transclude: true,
  template: `<div class="tavrin-form-error-message" role="alert" tav-if="show$ && message$" ng-transclude>
      <span tav-bind="message$"></span>
    </div>`,
  controller: inject(
    ['$scope', '$attrs', 'tavgularComponentBindings'],
    function (this: angular.IController, $scope, $attrs, tavgularComponentBindings) {
      const { message$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { message$: '$' });
      // AngularJS guarantees the required controller from $onInit on, so the form is not used
      // before.
      this.$onInit = () => {
        const form: TavrinFormController = this.form;
        expose($scope, { message$, show$: form.showErrors$ });
        // The id of the scope is the key, so several messages in one form do not overwrite each
        // other.
        onScopeEnd($scope, form.registerErrorMessage(String($scope.$id), message$));
      };
    },
  ),
});
