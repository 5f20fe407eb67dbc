/*
 * Registers the profile dialogs for users and for guests. The one for users acts as a master whose
 * sections can open beside it, and it loads the lazy module "tavrin.user.profile" through
 * `resolve`. The one for guests is a small dialog without a controller.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.dialogs')
  /** Shows the user's data and settings. If there is enough space, its sections open beside it. */
  .factory(
    'UserProfileDialog',
    inject(
      ['$translate', 'TavrinUiDialogService', 'tavrinLazyLoad'],
      ($translate, TavrinUiDialogService, tavrinLazyLoad) =>
        ({ initialTab = null, ignoreInitialTabIfThereIsNotEnoughSpace = false } = {}) => {
          // Space is only measured if the caller asked for it, and once, at the time of the call.
          // With the flag set and too little space, `{ id: 'x' }` becomes null, so no tab is
          // preselected; without the flag, the tab is kept.
          const isIgnored = ignoreInitialTabIfThereIsNotEnoughSpace && !TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails();
          return TavrinUiDialogService.createDialog({
            title: $translate.instant('BUTTONS.SETTINGS'),
            isForm: false,
            useAsMaster: true,
            dialogClassNames: ['tavrin-ui-dialog--large'],
            templateUrl: '/templates/authentication/tavrin-user-profile-dialog',
            controller: 'UserProfileDialogController',
            resolve: { initialTab: isIgnored ? null : initialTab, profile: () => tavrinLazyLoad.load('tavrin.user.profile') },
          });
        },
    ),
  )
  .factory(
    'GuestProfileDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, { createDialog }) =>
        () =>
          createDialog({
            title: $translate.instant('PROFILE.TABS.PROFILE'),
            isForm: false,
            dialogClassNames: ['tavrin-ui-dialog--small'],
            templateUrl: '/templates/authentication/profile/guest-profile-dialog',
          }),
    ),
  );
