/*
 * Asks for the password of a protected access and resolves once the store has accepted it. Success
 * submits the dialog with a reason of its own, and the close handler resolves for no other.
 * Failures become a message in the dialog, after which the user can try again, log out or go to
 * another page.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { describeError, errorOf } from '../../shared/utils/errorOf';

/**
 * Tells a successful authentication apart from an ordinary submit, which must not close the
 * dialog.
 */
const authenticated = 'password-protected-access-authenticated';

/** Replaces the server's messages for these codes, which mention accounts and timestamps. */
const textsByCode: Record<string, string> = {
  [TavrinErrorCodes.PASSWORD_MISMATCH.code]: 'PASSWORD_ACCESS.WRONG_PASSWORD',
  [TavrinErrorCodes.TIMESTAMP_INVALID.code]: 'PASSWORD_ACCESS.EXPIRED',
  [TavrinErrorCodes.NOT_FOUND.code]: 'PASSWORD_ACCESS.REMOVED',
};

lazyModule('tavrin.auth.password-protected-access').factory(
  'AuthenticatePasswordProtectedAccessDialog',
  inject(
    ['$translate', '$window', 'AuthenticationService', 'TavrinStore', 'TavrinUiDialogService'],
    ($translate, $window, AuthenticationService, TavrinStore, TavrinUiDialogService) =>
      ({ accessAllId }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('PASSWORD_PROTECTED_ACCESSES'),
          dialogClassNames: ['tavrin-ui-dialog--small'],
          templateUrl: '/lazy-modules/tavrin.auth.password-protected-access/authenticate-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const password$ = ObservableValue('');
            const errorMessage$ = ObservableValue<string | null>(null);
            const authenticating$ = ObservableValue(false);

            function showError(failure: unknown) {
              // A listed code gets its own text. Other failures are described by their error, with
              // a general text as the last resort.
              const textId = textsByCode[errorOf(failure)?.code ?? ''];
              errorMessage$.setValue(
                textId ? $translate.instant(textId) : (describeError(failure) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION')),
              );
            }

            function authenticate() {
              // Ignores further attempts while one is running.
              if (authenticating$.getValue()) return;
              const password = password$.getValue();
              // Also clears the message of the previous attempt if a password was entered.
              errorMessage$.setValue(password ? null : $translate.instant('LOGIN.ERROR_MESSAGES.PASSWORD_REQUIRED'));
              if (!password) return;
              authenticating$.setValue(true);
              // showError handles a rejected request, so the flag is reset after success and
              // failure alike and another attempt is possible.
              TavrinStore.authenticatePasswordProtectedAccess({ accessAllId, password })
                .then(() => $dialog.submit(authenticated), showError)
                .finally(() => authenticating$.setValue(false));
            }

            expose($scope, {
              currentUser$: AuthenticationService.currentUser$,
              password$,
              errorMessage$,
              authenticate,
              // The page reloads only after a successful logout. A failure appears in the same
              // place as a wrong password.
              logout: () => AuthenticationService.logout().then(() => $window.location.reload(), showError),
            });

            // There is no page behind the dialog, so it stays open until the password is correct.
            $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
              if (reasonToClose === authenticated) resolve();
              else if (reasonToClose === $dialog.reasonsToClose.stateChange) reject();
            });
          }),
        }),
  ),
);
