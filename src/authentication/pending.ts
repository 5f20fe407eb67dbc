import { ObservableValue } from '../binding/observableValue';
import type { Pending } from '../framework/standIns';

export default {
  UserFeedbackService: {
    meanwhile: 'There is no support chat; questions go to the public pages.',
    make: ($injector) => ({
      init() {},
      isChatSupported: () => false,
      isChatVisible$: ObservableValue(false).readOnly(),
      toggleChat() {},
      openSupportPage() {
        const { getAbsoluteMarketingPath, marketingPageIds, openInNewTab } = $injector.get('TavrinUrlService');
        openInNewTab(getAbsoluteMarketingPath(marketingPageIds.home!));
      },
    }),
  },
  TavrinUserTrackingService: {
    meanwhile: 'Nothing is reported to advertising networks.',
    make: () => ({ startStatCounter() {}, trackRegisterConversion() {}, trackEmailVerificationConversion() {} }),
  },
  OAuthClientDetailsDialog: { meanwhile: 'There are no clients of developers.' },
  OAuthCreateClientDialog: { meanwhile: 'There are no clients of developers.' },
  OAuthClientsDialog: { meanwhile: 'There are no clients of developers.' },
  OAuthAuthorizationDialog: { meanwhile: 'No other program gets access.' },
  GuestProfileDialog: { meanwhile: 'Visitors have no settings.' },
  UserArchiveDialog: { meanwhile: 'What was archived is found in its list or workspace.' },
  FendraWelcomeDialog: { meanwhile: 'New users are not shown around.' },
  FendraHelpDialog: { meanwhile: 'There is no help.' },
  FendraMatchListDialog: { meanwhile: 'Lists of other editions open as they are.' },
  FendraGeneralAppSettingsDialog: { meanwhile: 'The edition has no settings.' },
  FendraAppSettingsOfflineDialog: { meanwhile: 'The edition has no settings.' },
  FendraPreAppSetupService: { meanwhile: 'New users begin without a list.' },
  FendraOnboardingFlow: { meanwhile: 'New users are not shown around.' },
} satisfies Pending;

/** Named by its dialog, and not written yet. */
export const templates = ['/templates/authentication/tavrin-user-profile-dialog'];
