/*
 * Maps names of services and dialogs to a sentence about what users have meanwhile. The two
 * services also get a `make` function, whose methods do nothing or report that chat is
 * unsupported, except that `openSupportPage` opens the marketing home page in a new tab.
 */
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
        // Looked up on the call, so creating this object does not need the URL service yet.
        const { getAbsoluteMarketingPath, marketingPageIds, openInNewTab } = $injector.get('TavrinUrlService');
        openInNewTab(getAbsoluteMarketingPath(marketingPageIds.home!));
      },
    }),
  },
  TavrinUserTrackingService: {
    meanwhile: 'Nothing is reported to advertising networks.',
    make: () => ({ startStatCounter() {}, trackRegisterConversion() {}, trackEmailVerificationConversion() {} }),
  },
  FendraWelcomeDialog: { meanwhile: 'New users are not shown around.' },
  FendraHelpDialog: { meanwhile: 'There is no help.' },
  FendraMatchListDialog: { meanwhile: 'Lists of other editions open as they are.' },
  FendraPreAppSetupService: { meanwhile: 'New users begin without a list.' },
  FendraOnboardingFlow: { meanwhile: 'New users are not shown around.' },
} satisfies Pending;
