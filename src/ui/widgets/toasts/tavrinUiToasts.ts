import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { Toast } from '../../contracts';

/** The stack of toasts, drawn once for the whole page. */
module('tavrin.ui.toasts').directive(
  'tavrinUiToasts',
  inject(['ToastService'], (ToastService) => ({
    restrict: 'EA',
    replace: true,
    scope: true,
    templateUrl: '/templates/tavrinUi/tavrinUiToasts',
    controller: inject(['$scope', '$state'], ($scope, $state) => {
      expose($scope, {
        toasts$: ToastService.toasts$,
        dismissAll() {
          for (const toast of ToastService.toasts$.getValue()) toast.dismiss();
        },
        /** Follows the toast's link, and then notifies the code that created the toast. */
        followLink(event: Event, toast: Toast) {
          const [, state, params] = /^\s*([^\s(]+)\s*(?:\((.*)\))?\s*$/s.exec(toast.linkUiSref ?? '') ?? [];
          if (state) $state.go(state, params && $scope.$eval(params));
          toast.onLinkButtonClicked?.(event, toast);
        },
      });
    }),
  })),
);
