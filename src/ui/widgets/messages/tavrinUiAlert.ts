import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Options {
  closable: boolean;
  /** The time in ms after which the alert disappears. With 0, it stays. */
  timeout: number;
  onClose: (event?: Event) => unknown;
}

interface AlertScope extends angular.IScope {
  message?: string | null;
  options?: Partial<Options>;
}

/** A message within a page. It is visible while `message` is set. */
module('tavrin.ui.alert').directive(
  'tavrinUiAlert',
  inject(['$timeout'], ($timeout) => ({
    restrict: 'EA',
    scope: { message: '=', options: '=?', type: '@' },
    templateUrl: '/templates/tavrinUi/tavrinUiAlert',
    link(scope: AlertScope) {
      const { closable, timeout, onClose }: Options = { closable: true, timeout: 0, onClose: () => {}, ...scope.options };
      const close = (event?: Event) => {
        scope.message = undefined;
        onClose(event);
      };
      expose(scope, { closable, close });
      if (timeout > 0) {
        const timer = $timeout(() => close(), timeout);
        onScopeEnd(scope, () => $timeout.cancel(timer));
      }
    },
  })),
);
