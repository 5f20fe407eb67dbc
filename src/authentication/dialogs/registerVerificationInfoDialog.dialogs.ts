/*
 * Shows the email address of a new account after signing up and stays until the app moves to
 * another state. The controller hands its parameters to the template unchanged and adds a flag
 * that is true in any environment but production.
 */
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildConstants } from '../../shared/buildConstants';

lazyModule('tavrin.dialogs').factory(
  'RegisterVerificationInfoDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ emailAddress, nextState }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('REGISTER.VERIFICATION_INFO.HEADING'),
          swipeToDismiss: false,
          // it replaces the sign-up screen
          windowClassNames: ['tavrin-ui-dialog-window--centered-dialog-without-backdrop'],
          dialogClassNames: ['tavrin-ui-dialog--medium', 'tavrin-verification-dialog'],
          templateUrl: '/lazy-modules/tavrin.dialogs/register-verification-info-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            expose($scope, { emailAddress, nextState, keepsMailsLocally: buildConstants.environment !== 'production' });
            // there is no screen behind it to return to
            $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
              // Other reasons, such as a click outside or a cancel, are ignored, since neither
              // `resolve` nor `reject` is called for them.
              if (reasonToClose === $dialog.reasonsToClose.stateChange) resolve();
            });
          }),
        }),
  ),
);
