/*
 * Configures the general edition and provides its installation. The configuration sets flags,
 * replaces components and registers dialogs, which are requested from a lazy module. The
 * installation is registered there too, and its calls share one module-level promise while it is
 * running.
 */
import { inject } from '../../../framework/injectables';
import { TavrinControlsShared } from '../../../shared/constants';
import type { AppConfigProvider, DialogName } from '../../contracts';

const { listViewModi, userAddons } = TavrinControlsShared;

const dialog = <Name extends DialogName>(name: Name) =>
  inject(['tavrinLazyLoad'], (tavrinLazyLoad) => tavrinLazyLoad.makeDialog('tavrin.fendra.dialogs', name));

/** Every state change requests the installation until it is complete. This promise prevents a second setup dialog. */
let installing: Promise<null> | undefined;

/** Lets new users choose their content, creates their first list, and then starts a tour of it. */
export const installFendra = inject(['$q', 'tavrinLazyLoad'], ($q, tavrinLazyLoad) => () => {
  // Loads the onboarding code on demand. The setup is awaited, but the tour is only started, so
  // callers do not wait for its end. Without a list there is no tour.
  async function install() {
    const { FendraPreAppSetupService, FendraOnboardingFlow } = await tavrinLazyLoad.load('tavrin.fendra.onboarding', [
      'FendraPreAppSetupService',
      'FendraOnboardingFlow',
    ]);
    const list = await FendraPreAppSetupService.startPreAppSetup();
    if (list) void FendraOnboardingFlow({ list });
    return null;
  }
  // Calls during a running installation get the same promise. It is cleared after success and
  // after failure, so a later call starts anew. The callback of finally runs asynchronously, hence
  // after this assignment.
  installing ??= install().finally(() => {
    installing = undefined;
  });
  return $q.when(installing);
});

/** Configures the general edition, which has additional features. */
export function configureFendra(provider: AppConfigProvider) {
  provider.assign({
    supportsNewsletter: true,
    supportsMSTeamsIntegration: true,
    supportsListJSONExport: true,
    supportsWorkspaceJSONExport: true,
    supportsListImporter: () => true,
    'supportsListAddon.colorfulEntries': true,
    trackEventsAPIUrlPath: 'users/me/fendra/onboarding/events',
    'SelectedOrganizationService.isEnabled': true,
    // Excludes a single type, so a view type that is added later is supported here unless it is
    // excluded as well.
    isListViewTypeSupported: (viewType) => viewType !== listViewModi.OUTLINE,
  });

  // Yields null, that is no component, while the user's tags add-on is disabled.
  provider.transformComponent(
    'tavrin-user-tags-control',
    inject(['TavrinAddonService'], ({ getUserAddon }) =>
      getUserAddon(userAddons.USER_TAGS.id).enabled ? 'tavrin-user-tags-control' : null,
    ),
  );
  provider.transformComponent(
    'tavrin-navigation-sidebar',
    inject([], () => 'tavrin-fendra-navigation-sidebar'),
  );

  provider.setInContext('HelpDialog', dialog('FendraHelpDialog'));
  provider.setInContext('IntegrateListIntoAppDialog', dialog('FendraMatchListDialog'));
  provider.setInContext('WelcomeDialog', dialog('FendraWelcomeDialog'));
  provider.setInContext('installApp', installFendra);
}
