/*
 * Checks the link from the email, takes a new password twice and saves it. While the dialog is
 * open, `errorMessage$` holds mistakes that the user can correct, `errorState$` holds a refusal of
 * the link itself, and `done$` tells that the password was saved. Each submit runs through the
 * close handler, which reads these values to decide whether to save, to leave for a new link or to
 * go on into the app.
 */
import { makeFailureToast } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { TextId } from '../../shared/textIds';
import { path } from '../../shared/urls';
import { describeError, errorOf } from '../../shared/utils/errorOf';
import { validateParameters } from '../../shared/utils/validateParameters';

/**
 * Compared with `<`, so a password of exactly 8 characters is long enough.
 */
const shortestPassword = 8;

/** Lets the user set a new password. Opened by the link in the email. */
lazyModule('tavrin.dialogs').factory(
  'AuthenticationControllerPasswordResetFinishDialog',
  inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => (parameters) => {
    const { userShortId, hash } = validateParameters(parameters, {
      userShortId: { type: 'string' },
      hash: { type: 'string' },
    });
    const text = (id: TextId) => $translate.instant(id);

    return TavrinUiDialogService.createDialog({
      title: text('PASSWORD_RESET_INIT.FORM.HEADING'),
      submitOnEnter: true,
      templateUrl: '/lazy-modules/tavrin.dialogs/password-reset-finish-dialog',
      controller: inject(
        ['$dialog', '$injector', '$scope', '$state', '$window', 'AuthenticationService', 'TavrinRest', 'TavrinStore'],
        ($dialog, $injector, $scope, $state, $window, AuthenticationService, TavrinRest, TavrinStore) => {
          const failureToast = makeFailureToast($injector, 'PASSWORD_RESET_FINISH.FORM.ERRORS.UNKNOWN_ERROR');
          // Read once when the dialog opens, so `goOn` follows the state from before the reset.
          const isGuest = AuthenticationService.isGuest();
          const errors = {
            expiredHash: {
              title: text('PASSWORD_RESET_FINISH.FORM.ERRORS.TIMESTAMP_INVALID_NAME'),
              message: text('PASSWORD_RESET_FINISH.FORM.ERRORS.TIMESTAMP_INVALID_MESSAGE'),
            },
            invalidHash: {
              title: text('PASSWORD_RESET_FINISH.FORM.ERRORS.HASH_INVALID_NAME'),
              message: text('PASSWORD_RESET_FINISH.FORM.ERRORS.HASH_INVALID_MESSAGE'),
            },
          };
          const newPassword$ = ObservableValue<string>('');
          const newPasswordConfirmation$ = ObservableValue<string>('');
          const errorMessage$ = ObservableValue<string | null>(null);
          const errorState$ = ObservableValue<(typeof errors)['expiredHash'] | null>(null);
          const done$ = ObservableValue<boolean>(false);
          const showPassword$ = ObservableValue<boolean>(false);
          const showConfirmationPassword$ = ObservableValue<boolean>(false);

          // Returns the text of the first mistake, or null if the passwords can be sent. The order
          // decides which text appears: "abc" is too short whatever the confirmation is, an empty
          // password with a filled confirmation counts as a mismatch, and only two empty fields
          // lead to the text that a password is required.
          function findMistake(): string | null {
            const [password, confirmation] = [newPassword$.getValue(), newPasswordConfirmation$.getValue()];
            if (password && password.length < shortestPassword) return text('PASSWORD_REQUIREMENTS');
            if (password !== confirmation) return text('ERROR_MESSAGES.ENTERED_PASSWORDS_DO_NOT_MATCH');
            return password ? null : text('PASSWORD_RESET_FINISH.FORM.PASSWORD_REQUIRED');
          }

          // Sorts a failure by its code. An expired or invalid hash goes to `errorState$`, which
          // nothing in this controller resets, so the next submit leads to a new link instead of
          // another attempt. A rejected password goes to `errorMessage$`, and the user can try
          // again. Anything else is logged and shown as a toast.
          function showFailure(failure: unknown) {
            const error = errorOf(failure);
            if (error?.code === TavrinErrorCodes.TIMESTAMP_INVALID.code) errorState$.setValue(errors.expiredHash);
            else if (error?.code === TavrinErrorCodes.HASH_INVALID.code) {
              // Keeps the translated title, but prefers the description that came with the failure
              // to the general message.
              errorState$.setValue({ ...errors.invalidHash, message: describeError(failure) ?? errors.invalidHash.message });
            } else if (error?.code === TavrinErrorCodes.PASSWORD_BLACKLISTED.code) {
              errorMessage$.setValue(text('COMMON_ERROR_MESSAGES.PASSWORD_BLACKLISTED'));
            } else if (error?.code === TavrinErrorCodes.PASSWORD_CHECK_FAILED.code) errorMessage$.setValue(text('PASSWORD_REQUIREMENTS'));
            else {
              console.error(failure);
              failureToast.show(failure);
            }
          }

          /** Several accounts can have the same e-mail address until one of them has confirmed it. */
          const account$ = ObservableValue<string | null>(null);
          // Asks for the account as soon as the dialog opens, so a refused link shows up before
          // the user has typed a password.
          TavrinRest.get<{ username: string }>(path`auth/passwordreset/${userShortId}/${hash}`).then(
            (account) => account$.setValue($translate.instant('PASSWORD_RESET_FINISH.FORM.ACCOUNT', account)),
            (failure) => {
              // after any other failure, the page only shows less
              const isRefused = [TavrinErrorCodes.TIMESTAMP_INVALID.code, TavrinErrorCodes.HASH_INVALID.code].includes(
                errorOf(failure)?.code as string,
              );
              if (isRefused) showFailure(failure);
            },
          );

          async function finishPasswordReset() {
            // The message also serves as the guard: null removes an old message and lets the
            // request go out, while a text stops here.
            errorMessage$.setValue(findMistake());
            failureToast.clear();
            if (errorMessage$.getValue()) return;
            try {
              await TavrinStore.completePasswordReset({
                userShortId,
                hash,
                newPassword: newPassword$.getValue(),
                newPasswordConfirmation: newPasswordConfirmation$.getValue(),
              });
              done$.setValue(true);
            } catch (failure) {
              showFailure(failure);
            }
          }

          // A guest gets a full page load of the start page; a signed-in user stays in the running
          // app and only changes the state.
          function goOn() {
            if (isGuest) $window.location.href = '/';
            else $state.go('index');
          }

          const toggle = (value$: typeof showPassword$) => () => value$.setValue(!value$.getValue());
          // `isInvalid$` only looks at the lengths. With "abcdefgh" and "abcdefgi" it is false,
          // and the mismatch is found by `findMistake` on submit.
          expose($scope, {
            newPassword$,
            newPasswordConfirmation$,
            errorMessage$,
            errorState$,
            account$,
            done$,
            showPassword$,
            showConfirmationPassword$,
            togglePassword: toggle(showPassword$),
            toggleConfirmationPassword: toggle(showConfirmationPassword$),
            isInvalid$: computed($scope, [newPassword$, newPasswordConfirmation$], (...passwords) =>
              passwords.some(({ length }) => length < shortestPassword),
            ),
            clearError() {
              errorMessage$.setValue(null);
              // on phones, it covers the button that saves while somebody types
              failureToast.clear();
            },
            goToLogin: () => $dialog.submit(),
          });

          $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
            // a click outside must not discard the typed password
            if (reasonToClose === $dialog.reasonsToClose.clickOutside) return;
            if (!isSubmit) return reject();
            // Success is checked before a refused link. In the last branch the dialog neither
            // resolves nor rejects, so it stays open and shows the outcome of the attempt.
            if (done$.getValue()) {
              resolve();
              goOn();
            } else if (errorState$.getValue()) {
              resolve();
              $state.go('passwordresetInit');
            } else await finishPasswordReset();
          });
        },
      ),
    });
  }),
);
