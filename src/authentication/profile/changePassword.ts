/*
 * Lets a user change the password in a dialog. Three observable inputs feed `mistake$`, which
 * holds the translation key of the first problem or null. The close handler refuses to send
 * anything while there is a mistake, and the dialog closes successfully only after the service has
 * accepted the change. A dialog for resetting a forgotten password is loaded on the side.
 */
import { makeFailureToast } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DialogHandle } from '../../ui/contracts';
import '/templates/authentication/profile/change-password-dialog.html';

const minimumLength = 8;

lazyModule('tavrin.user.profile').controller(
  'MyProfileChangePasswordController',
  inject(
    ['$dialog', '$injector', '$scope', '$translate', 'AuthenticationService', 'tavrinLazyLoad', 'ToastService'],
    ($dialog, $injector, $scope, $translate, AuthenticationService, tavrinLazyLoad, ToastService) => {
      const failure = makeFailureToast($injector, 'PROFILE.SETTINGS.PASSWORD.ERROR');
      const [oldPassword$, newPassword$, confirmation$] = [ObservableValue(''), ObservableValue(''), ObservableValue('')];
      const submitted$ = ObservableValue(false);
      // Stays null until the lazy module has arrived, so the template must expect that there is no
      // dialog yet.
      const PasswordResetDialog$ = ObservableValue<(() => DialogHandle) | null>(null);
      // Reports one mistake at a time, in the order of the fields. A new password of 7 characters
      // gives `PASSWORD_REQUIREMENTS` even if the confirmation is empty too. Each evaluation also
      // takes back `submitted$`, so a mistake counts as not yet submitted until the next attempt
      // to save.
      const mistake$ = computed($scope, [oldPassword$, newPassword$, confirmation$], (oldPassword, newPassword, confirmation) => {
        submitted$.setValue(false);
        // on phones, it covers the button that saves while somebody types
        failure.clear();
        if (!oldPassword) return 'PASSWORD_CHANGE_DIALOG.ERROR_MESSAGES.OLD_PASSWORD_REQIURED';
        if (!newPassword) return 'PASSWORD_CHANGE_DIALOG.ERROR_MESSAGES.NEW_PASSWORD_REQIURED';
        if (newPassword.length < minimumLength) return 'PASSWORD_REQUIREMENTS';
        if (!confirmation) return 'PASSWORD_CHANGE_DIALOG.ERROR_MESSAGES.CONFIRM_PASSWORD_REQUIRED';
        return newPassword === confirmation ? null : 'ERROR_MESSAGES.ENTERED_PASSWORDS_DO_NOT_MATCH';
      });
      expose($scope, { oldPassword$, newPassword$, confirmation$, submitted$, mistake$, PasswordResetDialog$ });

      tavrinLazyLoad.load('tavrin.auth.passwordReset', ['AuthenticationControllerPasswordResetInitDialog']).then(
        ({ AuthenticationControllerPasswordResetInitDialog: { PasswordResetDialog, STATES } }) =>
          PasswordResetDialog$.setValue(() => PasswordResetDialog({ state: STATES.INIT })),
        // don't offer it in this case
        console.warn,
      );

      // A cancelled dialog rejects and a changed password resolves. With a mistake or a failed
      // request neither is called, so the dialog is not told to close and the typed values remain.
      $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
        if (isCancel) return reject();
        // Set before the check, so that the screen can tell an attempt with a mistake from a form
        // that is still being filled in.
        submitted$.setValue(true);
        failure.clear();
        if (mistake$.getValue()) return;
        try {
          await AuthenticationService.changePassword({
            oldPassword: oldPassword$.getValue(),
            newPassword: newPassword$.getValue(),
            newPasswordConfirmation: confirmation$.getValue(),
          });
          const message = $translate.instant('PROFILE.SETTINGS.PASSWORD.SUCCESS');
          ToastService.create({ type: 'success', message, showOkayButton: true, timeout: 3000 });
          resolve();
        } catch (error) {
          failure.show(error);
        }
      });
    },
  ),
);
