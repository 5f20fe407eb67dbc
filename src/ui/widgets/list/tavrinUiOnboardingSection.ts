/*
 * Ties a hint to one boolean among the settings of the user, whose key comes in as a binding. The
 * visibility is computed from that setting, and dismissing the hint saves true under the same key.
 */
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { UserSettings } from '../../../shared/records';

interface Bindings {
  settingsKey: keyof UserSettings;
  learnMoreLink: string | undefined;
}

/** A hint that is shown until the user dismisses it. The setting is false while it is visible. */
module('tavrin.ui').component('tavrinUiOnboardingSection', {
  transclude: true,
  templateUrl: '/templates/tavrinUi/tavrin-ui-onboarding-section',
  controller: inject(
    ['$scope', '$attrs', 'tavgularComponentBindings', 'AuthenticationService'],
    ($scope, $attrs, tavgularComponentBindings, AuthenticationService) => {
      const { settingsKey, learnMoreLink } = tavgularComponentBindings<Bindings>($scope, $attrs, { settingsKey: '*', learnMoreLink: '*' });

      // Only exactly false shows the hint. Without settings, or if the key is not set, the
      // comparison is made with undefined and the hint stays hidden.
      expose($scope, {
        learnMoreLink,
        isVisible$: computed(
          $scope,
          [AuthenticationService.currentUser$],
          () => AuthenticationService.getUserSettings()?.[settingsKey] === false,
        ),
        dismiss: () => AuthenticationService.updateUserSettings({ [settingsKey]: true }),
      });
    },
  ),
});
