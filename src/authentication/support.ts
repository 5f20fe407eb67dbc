/*
 * Registers two components for feedback and support, and starts the support service with the app.
 * The controllers only expose values and functions of the injected services to their templates.
 */
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { runBlock } from '../framework/runBlocks';

module('kelbro.authentication')
  /** Lets users of the phone app rate it in the store or contact us. */
  .component('tavrinMobileUserFeedback', {
    templateUrl: '/templates/apps/tavrin-mobile-user-feedback',
    controller: inject(
      ['$scope', 'TavrinMobileRatingService', 'UserFeedbackService', 'globals'],
      ($scope, TavrinMobileRatingService, { openSupportPage }, { isMobileApp }) => {
        // Computed once when the component is created. Outside the phone app, `isSupported` isn't
        // even called.
        expose($scope, {
          isShown: isMobileApp && TavrinMobileRatingService.isSupported(),
          rate: () => TavrinMobileRatingService.openRatings().catch((error) => console.error(error)),
          openSupportPage,
        });
      },
    ),
  })

  /** Opens the support chat if there is one, or else the support page. */
  .component('tavrinSupportChatToggleRow', {
    templateUrl: '/templates/apps/tavrin-support-chat-toggle-row',
    controller: inject(['$scope', 'UserFeedbackService'], ($scope, { isChatSupported, isChatVisible$, toggleChat, openSupportPage }) => {
      expose($scope, {
        isChatSupported: isChatSupported(),
        isChatVisible$,
        // The service already tells the user about a failed load in a toast, so logging is enough
        // here and prevents an unhandled rejection.
        toggleChat: () => toggleChat().catch(console.warn),
        openSupportPage,
      });
    }),
  });

runBlock(
  'kelbro.authentication',
  'userFeedback',
  inject(['UserFeedbackService'], (UserFeedbackService) => UserFeedbackService.init()),
);
