import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Bindings {
  settingsKey: string;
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
      const settings = () => AuthenticationService.getUserSettings() as Record<string, unknown>;

      expose($scope, {
        learnMoreLink,
        isVisible$: computed($scope, [AuthenticationService.currentUser$], () => settings()?.[settingsKey] === false),
        dismiss: () => AuthenticationService.updateUserSettings({ [settingsKey]: true }),
      });
    },
  ),
});
