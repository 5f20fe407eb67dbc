/*
 * Gives guided tours their confetti and a way to post tracking events to a configured path.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TavrinOnboardingService } from '../contracts';
import { runConfettiAnimation } from './confetti';

lazyModule('tavrin.onboarding').factory(
  'TavrinOnboardingService',
  inject(
    ['$q', 'TavrinRest', 'appConfig'],
    ($q, TavrinRest, appConfig): TavrinOnboardingService => ({
      runConfettiAnimation,
      trackEvent(event) {
        const path = appConfig.get('trackEventsAPIUrlPath');
        const sent = path ? TavrinRest.post(path, { event }) : $q.reject(new Error('url path for event tacking is not defined'));
        // Ignore a failure, since tracking does not affect the user.
        sent.catch(() => {});
        // Callers get the original promise and can still see a failure. The catch above only keeps
        // it from being reported as unhandled.
        return sent;
      },
    }),
  ),
);
