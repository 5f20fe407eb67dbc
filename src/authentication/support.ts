import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { runBlock } from '../framework/runBlocks';

module('kelbro.authentication')
  /** In the phone app: a rating in the store, or a word to us. */
  .component('tavrinMobileUserFeedback', {
    templateUrl: '/templates/apps/tavrin-mobile-user-feedback',
    controller: inject(
      ['$scope', 'TavrinMobileRatingService', 'UserFeedbackService', 'globals'],
      ($scope, TavrinMobileRatingService, { openSupportPage }, { isMobileApp }) => {
        expose($scope, {
          isShown: isMobileApp && TavrinMobileRatingService.isSupported(),
          rate: () => TavrinMobileRatingService.openRatings().catch((error) => console.error(error)),
          openSupportPage,
        });
      },
    ),
  })

  /** The support chat where there is one, else the way to the support page. */
  .component('tavrinSupportChatToggleRow', {
    templateUrl: '/templates/apps/tavrin-support-chat-toggle-row',
    controller: inject(['$scope', 'UserFeedbackService'], ($scope, { isChatSupported, isChatVisible$, toggleChat, openSupportPage }) => {
      expose($scope, {
        isChatSupported: isChatSupported(),
        isChatVisible$,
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
