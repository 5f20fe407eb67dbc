import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** The event that a dialog sends to its scopes when its submit shortcut was pressed. */
const submitShortcut = 'tavrin-modal-submit-shortcut';

module('kelbro.utils')
  .directive(
    'onModalSubmitShortcut',
    inject([], () => ({
      restrict: 'A',
      link: (scope, _element, attributes) => void scope.$on(submitShortcut, () => scope.$eval(attributes.onModalSubmitShortcut)),
    })),
  )

  /** A button that is also clicked by the shortcut. */
  .directive(
    'modalSubmitButton',
    inject([], () => ({
      restrict: 'A',
      link: (scope, element, attributes) =>
        void scope.$on(submitShortcut, ($event: angular.IAngularEvent) => {
          if (!element.is('[disabled]')) scope.$eval(attributes.ngClick, { $event });
        }),
    })),
  );
