import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { setCoveredBottom } from '../../../binding/utils/coveredBottom';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { Toast } from '../../contracts';

/** The stack of toasts. There is only one on the page. */
module('tavrin.ui.toasts').directive(
  'tavrinUiToasts',
  inject(['ToastService'], (ToastService) => ({
    restrict: 'EA',
    replace: true,
    scope: true,
    templateUrl: '/templates/tavrinUi/tavrinUiToasts',
    controller: inject(['$element', '$injector', '$scope', '$state', '$timeout'], ($element, $injector, $scope, $state, $timeout) => {
      const isExpanded$ = ObservableValue(false);
      const observer = new ResizeObserver(([{ target }]) => setCoveredBottom((target as HTMLElement).offsetHeight));
      observer.observe($element[0]);
      // toasts are above open forms, and many of them open another page
      let offerTexts: typeof import('../../dialogs/browserBack/unsavedTexts').offerTextsOfClosedForms | undefined;
      ObservableValue.when(
        ToastService.toasts$,
        ({ length }) => length > 0,
        () =>
          import('../../dialogs/browserBack/unsavedTexts').then(({ offerTextsOfClosedForms }) => {
            offerTexts = offerTextsOfClosedForms;
          }, console.info),
      );
      $element[0].addEventListener('click', () => offerTexts?.($injector), { capture: true });
      onScopeEnd(
        $scope,
        () => observer.disconnect(),
        ToastService.toasts$.onChange(({ length }) => length < 2 && isExpanded$.setValue(false)),
      );
      expose($scope, {
        toasts$: ToastService.toasts$,
        /** Small windows only show the newest toast until the user expands the others. */
        isCollapsed$: computed($scope, [ToastService.toasts$, isExpanded$], ({ length }, isExpanded) => length > 1 && !isExpanded),
        expand() {
          isExpanded$.setValue(true);
          // the toast that was shown before stays in its place
          void $timeout(() => $element.scrollTop($element[0].scrollHeight), 0, false);
        },
        dismissAll() {
          for (const toast of ToastService.toasts$.getValue()) toast.dismiss();
        },
        /** Opens the toast's link, and then notifies the code that created the toast. */
        followLink(event: Event, toast: Toast) {
          const [, state, params] = /^\s*([^\s(]+)\s*(?:\((.*)\))?\s*$/s.exec(toast.linkUiSref ?? '') ?? [];
          if (state) $state.go(state, params && $scope.$eval(params));
          toast.onLinkButtonClicked?.(event, toast);
        },
      });
    }),
  })),
);
