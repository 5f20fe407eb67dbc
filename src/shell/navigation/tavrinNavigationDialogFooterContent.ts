/*
 * Registers a component that is little more than its template: four child elements in one block,
 * whose presence depends on the sign-in state. The children get no inputs from here.
 */
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** The footer of the navigation for signed-in users, with links to the profile, other editions, notifications and help. */
module('kelbro').component('tavrinNavigationDialogFooterContent', {
  template: `<div class="tavrin-navigation-dialog-footer" tav-if="isAuthenticated$">
    <tavrin-navigation-sidebar-current-user></tavrin-navigation-sidebar-current-user>
    <tavrin-navigation-dialog-footer-app-select-dialog-toggle></tavrin-navigation-dialog-footer-app-select-dialog-toggle>
    <tavrin-navigation-sidebar-notifications-dialog-toggle></tavrin-navigation-sidebar-notifications-dialog-toggle>
    <tavrin-navigation-sidebar-help-dialog-toggle></tavrin-navigation-sidebar-help-dialog-toggle>
  </div>`,
  controller: inject(['$scope', 'AuthenticationService'], ($scope, { isAuthenticated$ }) => {
    // The tav-if in the template looks this up by name, so the two names must match.
    expose($scope, { isAuthenticated$ });
  }),
});
