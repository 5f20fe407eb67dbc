/*
 * Asks for the code of the second sign-in step and repeats the login with it. The caller passes in
 * the email address and password from the first step, and the close handler sends them together
 * with the code. The dialog resolves with the result of the login, rejects if the user cancels,
 * and otherwise stays open with a message.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { describeError } from '../../shared/utils/errorOf';

lazyModule('tavrin.dialogs').factory(
  'Login2FADialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ email, password, nextState }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('2FA.TITLE'),
          // signing in also closes the screen below
          isWizard: true,
          templateUrl: '/lazy-modules/tavrin.dialogs/login-2fa-dialog',
          controller: inject(['$dialog', '$scope', 'AuthenticationService'], ($dialog, $scope, AuthenticationService) => {
            const code$ = ObservableValue('');
            const errorMessage$ = ObservableValue<string | null>(null);
            // Typing removes the message about the previous code. The subscription ends together
            // with the scope.
            onScopeEnd(
              $scope,
              code$.onChange(() => errorMessage$.setValue(null)),
            );
            expose($scope, { code$, errorMessage$ });

            $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
              if (isCancel) return reject();
              const code = code$.getValue();
              // Returning without `resolve` or `reject` keeps the dialog open, as does a failed
              // login below.
              if (!code) return errorMessage$.setValue($translate.instant('VALUE_IS_REQUIRED'));
              errorMessage$.setValue(null);
              try {
                resolve(await AuthenticationService.login(email, password, code, nextState));
              } catch (error) {
                errorMessage$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
              }
            });
          }),
        }),
  ),
);
