import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.dialogs').factory(
  'RegisterVerificationInfoDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ emailAddress, nextState }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('REGISTER.VERIFICATION_INFO.HEADING'),
          swipeToDismiss: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/register-verification-info-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            Object.assign($scope, { emailAddress, nextState });
            // there is nothing behind it to go back to
            $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
              if (reasonToClose === $dialog.reasonsToClose.stateChange) resolve();
            });
          }),
        }),
  ),
);
