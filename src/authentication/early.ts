import { ObservableValue } from '../binding/observableValue';
import type { EarlyServices } from '../framework/earlyServices';
import { secondPart } from '../framework/secondPart';

export default {
  UserFeedbackService: () => ({ isChatSupported: () => false, isChatVisible$: ObservableValue(false) }),
  TavrinUserTrackingService: ($injector) => ({
    // The sign-up screen must not share its bandwidth with the second part.
    async startStatCounter() {
      await $injector.get('TavrinUrlService').awaitCurrentStateTransition();
      await secondPart($injector);
      $injector.get('TavrinUserTrackingService').startStatCounter();
    },
  }),
} satisfies EarlyServices;
