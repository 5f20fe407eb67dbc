/*
 * Provides the function that opens the navigation as a dialog, or the edition's replacement if
 * `appConfig` has one. The controller shares `scrollTop$` with the template, and each change of
 * that value switches a class on the dialog's header. The link to the index state is left out
 * inside a frame.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

const headerClass = 'tavrin-navigation-dialog__header--scroller-is-active';

/** Opens the navigation, which the page has already rendered. An edition may replace it by its own dialog. */
module('kelbro').factory(
  'NavigationDialog',
  inject(
    ['appConfig', 'SelectedOrganizationService', 'TavrinUiDialogService', 'TavrinUrlService', 'tavrinIsInsideAnIframe'],
    (appConfig, SelectedOrganizationService, TavrinUiDialogService, TavrinUrlService, isInsideAFrame) =>
      appConfig.getInContext('NavigationDialog') ??
      (() =>
        TavrinUiDialogService.createDialog({
          containerKey: 'tavrin-navigation-dialog',
          isForFirstScreen: true,
          templateUrl: '/templates/layout/tavrin-navigation-dialog',
          // entries can be dropped on the lists in this dialog
          dialogClassNames: ['tavrin-navigation-dialog', 'tavrin-move-entry-to-list-target-container'],
          controller: inject(['$scope', '$element', '$state'], ($scope, $element, $state) => {
            const scrollTop$ = ObservableValue<number>(0);
            let header: JQLite | undefined;
            // Returns the function that ends the subscription, which is handed to the scope below.
            const unsubscribe = scrollTop$.onChange((scrollTop) => {
              // Searched at the first change instead of in the controller, and from the enclosing
              // dialog downwards. The result is kept, even if it is empty.
              header ??= $element.closest('.tavrin-ui-dialog').find('.tavrin-ui-dialog__header').first() as JQLite;
              // The second argument sets the class by state: going from 5 to 80 leaves it on, and
              // 0 removes it.
              header.toggleClass(headerClass, scrollTop > 0);
            });
            onScopeEnd($scope, unsubscribe);

            expose($scope, {
              indexStateHref: isInsideAFrame ? null : $state.href('index'),
              appIconSrc: TavrinUrlService.getCurrentAppIconWithBackgroundPath(),
              organization$: SelectedOrganizationService.selectedOrganization$,
              scrollTop$,
            });
          }),
        })),
  ),
);
