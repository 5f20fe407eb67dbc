import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

const profileModule = 'tavrin.user.profile';

/** The user's own data and settings, with its sections beside it where there is room. */
lazyModule('tavrin.dialogs').factory(
  'UserProfileDialog',
  inject(
    ['$injector', 'TavrinLazyModules', 'TavrinUiDialogService', 'tavrinLazyLoad'],
    ($injector, { modules }, TavrinUiDialogService, tavrinLazyLoad) =>
      ({ initialTab = null, ignoreInitialTabIfThereIsNotEnoughSpace = false } = {}) => {
        const isIgnored = ignoreInitialTabIfThereIsNotEnoughSpace && !TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails();
        if ($injector.has('screenToCome') && !modules.some(({ name }) => name === profileModule)) {
          return TavrinUiDialogService.createDialog({ isForm: false, template: $injector.get('screenToCome') });
        }
        return TavrinUiDialogService.createDialog({
          isForm: false,
          useAsMaster: true,
          templateUrl: '/templates/authentication/tavrin-user-profile-dialog',
          controller: 'UserProfileDialogController',
          resolve: { initialTab: isIgnored ? null : initialTab, profile: () => tavrinLazyLoad.load(profileModule) },
        });
      },
  ),
);
