/*
 * Asks for the user's password, has it verified and resolves the dialog with it. The first submit
 * finds no verified password, so the close handler starts the check and the dialog stays open;
 * after success the check submits again, and this time the handler resolves. For a user with a
 * generated password, an explanation is shown instead and the result is a rejection.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { reasonsToCloseDialog as reasons } from '../../shared/constants/dialogs';
import { describeError } from '../../shared/utils/errorOf';

const controller = inject(['$dialog', '$scope', '$translate', 'UserModelService'], ($dialog, $scope, $translate, UserModelService) => {
  const password$ = ObservableValue('');
  const showSpinner$ = ObservableValue(false);
  const error$ = ObservableValue<string | null>(null);
  let verified: string | undefined;

  async function verifyPassword() {
    const password = password$.getValue();
    // A second submit during a running check does nothing, so only one request is under way at a
    // time.
    if (!password || showSpinner$.getValue()) return;
    error$.setValue(null);
    showSpinner$.setValue(true);
    try {
      await UserModelService.verifyPasswordForMe(password);
      // Must be set before submit, because the close handler reads it to tell a finished check
      // from a first attempt.
      verified = password;
      $dialog.submit(reasons.submitButtonClicked);
    } catch (error) {
      error$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
    }
    showSpinner$.setValue(false);
  }

  expose($scope, { password$, showSpinner$, error$, verifyPassword });
  onScopeEnd(
    $scope,
    password$.onChange(() => error$.setValue(null)),
  );
  $dialog.setCloseHandler(({ reasonToClose, isCancel, resolve, reject }) => {
    // For these two reasons the handler neither resolves nor rejects.
    if (reasonToClose === reasons.clickOutside || reasonToClose === reasons.stateChange) return;
    if (isCancel) reject();
    else if (verified === undefined) void verifyPassword();
    else resolve(verified);
  });
});

lazyModule('tavrin.dialogs').factory(
  'PasswordVerificationDialog',
  inject(
    ['$q', '$translate', 'AuthenticationService', 'TavrinConfirmService', 'TavrinUiDialogService'],
    ($q, $translate, AuthenticationService, TavrinConfirmService, { createDialog }) =>
      () => {
        if (AuthenticationService.currentUser?.isPasswordGenerated) {
          const alert = TavrinConfirmService.getAlertDialog({
            title: $translate.instant('PASSWORD'),
            text: $translate.instant('PASSWORD_GENERATED_EXPLANATION'),
          });
          // Rejects after the alert is closed, with the reason of a clicked cancel button, so
          // callers waiting for a password go no further.
          return { ...alert, open: () => $q.when(ignoreCancel(alert.open())).then(() => $q.reject(reasons.cancelButtonClicked)) };
        }
        return createDialog<string>({
          title: $translate.instant('PROFILE.SETTINGS.PASSWORD.VERIFY'),
          dialogClassNames: ['tavrin-ui-dialog--small'],
          templateUrl: '/templates/authentication/profile/password-verification-dialog',
          controller,
        });
      },
  ),
);
