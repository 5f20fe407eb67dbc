import { ObservableValue } from '../binding/observableValue';
import type { EarlyServices } from '../framework/earlyServices';
import { secondPart } from '../framework/secondPart';

export default {
  UserFeedbackService: () => ({ isChatSupported: () => false, isChatVisible$: ObservableValue(false) }),
  TavrinUserTrackingService: ($injector) => ({
    // Wait, so that this does not compete with the sign-up screen for bandwidth.
    async startStatCounter() {
      await $injector.get('TavrinUrlService').awaitCurrentStateTransition();
      await secondPart($injector);
      $injector.get('TavrinUserTrackingService').startStatCounter();
    },
  }),
} satisfies EarlyServices;
