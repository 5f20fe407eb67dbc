import type { List } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy modules "tavrin.fendra.dialogs" and "tavrin.fendra.onboarding"
    FendraWelcomeDialog: () => DialogHandle;
    FendraHelpDialog: () => DialogHandle;
    FendraMatchListDialog: (parameters: { list: List }) => DialogHandle;
    FendraGeneralAppSettingsDialog: () => DialogHandle;
    FendraAppSettingsOfflineDialog: () => DialogHandle;
    FendraPreAppSetupService: { startPreAppSetup(): angular.IPromise<List | undefined> };
    FendraOnboardingFlow: (parameters: { list: List }) => unknown;
  }
}
