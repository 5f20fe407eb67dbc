import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { TavrinMobileIntentService, TavrinMobileRatingService } from '../contracts';
import type { AndroidIntent } from '../contracts/phoneShell';
import { getPhoneShell } from '../contracts/phoneShell';

module('tavrin.mobile')
  .factory(
    'TavrinMobileRatingService',
    inject(
      ['$q'],
      ($q): TavrinMobileRatingService => ({
        isSupported: () => Boolean(getPhoneShell().ratings),
        openRatings() {
          const { ratings } = getPhoneShell();
          if (!ratings) return $q.reject(new Error('Review plugin is not installed.'));
          return $q
            .when(ratings.isInAppRatingSupported())
            .then((isSupported) => (isSupported ? ratings.rateInApp() : ratings.openStorePage()));
        },
      }),
    ),
  )

  .factory(
    'TavrinMobileIntentService',
    inject(['$q', 'TavrinMobileService'], ($q, TavrinMobileService): TavrinMobileIntentService => {
      const listeners: Parameters<TavrinMobileIntentService['registerListener']>[0][] = [];
      const notify = (listener: (typeof listeners)[number], intent: AndroidIntent | undefined) => {
        try {
          listener(intent);
        } catch (error) {
          // an error of one listener must not affect the others
          console.error(error);
        }
      };

      const service: TavrinMobileIntentService = {
        isSupported: () => TavrinMobileService.isAndroid() && Boolean(getPhoneShell().intents),
        getIntent() {
          const { intents } = getPhoneShell();
          return intents ? $q.when(intents.getIntent()) : $q.reject(new Error("Intent plugin isn't installed."));
        },
        registerListener(listener) {
          const { intents } = getPhoneShell();
          if (typeof listener !== 'function') return console.error('Invalid argument, listener must be a function.');
          if (!intents) return console.error("Intent plugin isn't installed.");
          if (listeners.length === 0) intents.onNewIntent((intent) => listeners.forEach((known) => void notify(known, intent)));
          service.getIntent().then(
            (intent) => notify(listener, intent),
            (error) => console.error(error),
          );
          listeners.push(listener);
        },
      };
      return service;
    }),
  );
