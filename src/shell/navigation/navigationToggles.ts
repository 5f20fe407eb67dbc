/*
 * Registers the navigation buttons for help, notifications and switching between apps. Each
 * controller decides whether its whole element is hidden and gives the template the dialog to
 * open. Help is decided once, from the edition's configuration, while the others follow the user
 * or the organization through `hideWhile`. The two app selection buttons share one controller and
 * differ only in their template.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** Removes the whole component while it is hidden, so that it leaves no gap. */
function hideWhile(isHidden$: ReadOnlyObservableValue<boolean>, scope: angular.IScope, element: JQLite) {
  // `stream` has to pass on the current value as well as later ones, because a constant such as
  // `ObservableValue(true)` never changes. What it returns ends the subscription together with the
  // scope.
  onScopeEnd(
    scope,
    isHidden$.stream((isHidden) => void element.toggleClass('ng-hide', isHidden)),
  );
}

/** Navigation buttons that open a dialog of the current edition. */
module('tavrin.apps')
  .component('tavrinNavigationSidebarHelpDialogToggle', {
    templateUrl: '/templates/apps/tavrin-navigation-sidebar-help-dialog-toggle',
    controller: inject(['$element', '$scope', 'appConfig'], ($element, $scope, appConfig) => {
      const HelpDialog = appConfig.getInContext('HelpDialog');
      // An edition without a help dialog hides the button. The configuration is read once, so
      // nothing is subscribed here.
      $element.toggleClass('ng-hide', !HelpDialog);
      expose($scope, { HelpDialog });
    }),
  })

  .component('tavrinNavigationSidebarNotificationsDialogToggle', {
    templateUrl: '/templates/apps/tavrin-navigation-sidebar-notifications-dialog-toggle',
    controller: inject(
      ['$element', '$scope', 'AuthenticationService', 'tavrinLazyLoad'],
      ($element, $scope, AuthenticationService, tavrinLazyLoad) => {
        // Hidden without a user, and shown again as soon as somebody signs in.
        const isHidden$ = computed($scope, [AuthenticationService.currentUser$], (user) => !user);
        hideWhile(isHidden$, $scope, $element);
        expose($scope, { isHidden$, NotificationDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'NotificationDialog') });
      },
    ),
  })

  .controller(
    'AppSelectDialogToggleController',
    inject(
      ['$element', '$scope', 'TavrinOrganizationService', 'TavrinUrlService', 'appConfig', 'tavrinIsOnMobile', 'tavrinLazyLoad'],
      ($element, $scope, TavrinOrganizationService, TavrinUrlService, appConfig, tavrinIsOnMobile, tavrinLazyLoad) => {
        // Editions that do not offer switching get a constant `true`. Elsewhere the button stays
        // hidden on mobile devices and until the organization is known. Only an explicit
        // `hideAppSelector: true` hides it after that: an organization with empty settings, or
        // with none, shows the button.
        const isHidden$ = appConfig.get('offerSwitchingApps')
          ? computed(
              $scope,
              [TavrinOrganizationService.organizationOfCurrentUser$],
              (organization) => tavrinIsOnMobile || !organization || organization.settings?.hideAppSelector === true,
            )
          : ObservableValue(true);
        hideWhile(isHidden$, $scope, $element);
        expose($scope, {
          isHidden$,
          imagePath: TavrinUrlService.getStaticPath('/images/tavrin-app-selection-icon.svg'),
          TavrinAppSelectDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinAppSelectDialog'),
        });
      },
    ),
  )
  .component('tavrinNavigationSidebarAppSelectDialogToggle', {
    templateUrl: '/templates/apps/tavrin-navigation-sidebar-app-select-dialog-toggle',
    controller: 'AppSelectDialogToggleController',
  })
  .component('tavrinNavigationDialogFooterAppSelectDialogToggle', {
    templateUrl: '/templates/apps/tavrin-navigation-dialog-footer-app-select-dialog-toggle',
    controller: 'AppSelectDialogToggleController',
  });
