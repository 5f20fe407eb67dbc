import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** A dialog tells its scopes when its submit shortcut was pressed. */
const submitShortcut = 'tavrin-modal-submit-shortcut';

module('kelbro.utils')
  .directive(
    'onModalSubmitShortcut',
    inject([], () => ({
      restrict: 'A',
      link: (scope, _element, attributes) => void scope.$on(submitShortcut, () => scope.$eval(attributes.onModalSubmitShortcut)),
    })),
  )

  /** A button that the shortcut presses too. */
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
