/*
 * Requests the email for a password reset and then shows a success page in the same dialog. A user
 * with a known primary address is not asked for one, while others fill in a form. Submitting
 * therefore has two meanings: it sends the request at first and closes the dialog once the success
 * page is visible. Mistakes in the form appear as a message, and failed requests in a toast.
 */
import { makeFailureToast } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

const STATES = { INIT: 'init', INIT_DONE: 'init-done' } as const;

/** Lets the user request an email with a link for setting a new password. */
lazyModule('tavrin.auth.passwordReset').factory(
  'AuthenticationControllerPasswordResetInitDialog',
  inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => ({
    STATES,
    // With the state "init-done", the dialog opens directly on its success page. The email only
    // prefills the form.
    PasswordResetDialog: ({ state, email = '' }) =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('PASSWORD'),
        isForm: true,
        templateUrl: '/lazy-modules/tavrin.auth.passwordReset/password-reset-init-dialog',
        controllerAs: 'resetController',
        controller: inject(
          ['$dialog', '$injector', '$state', 'AuthenticationService', 'TavrinRest'],
          function (this: object, $dialog, $injector, $state, AuthenticationService, TavrinRest) {
            const failure = makeFailureToast($injector, undefined, 'forgotten password');
            const errorMessage$ = ObservableValue<string | null>('');
            // Undefined for guests and for users without a primary address, who then have to enter
            // one.
            const primaryAddress = AuthenticationService.currentUser?.emails.find(({ isPrimary }) => isPrimary)?.email;
            // The template reads this object as resetController, so the functions below change the
            // screen by writing to it.
            const screen = Object.assign(this, {
              asksForAddress: !primaryAddress,
              /** The template adds the form here. */
              forms: { email } as {
                email?: string;
                formPasswordResetInit?: angular.IFormController & { email: angular.INgModelController };
              },
              showSuccessPage: state === STATES.INIT_DONE,
              resetInProgress: false,
              errorMessage$,
              resetSubmition() {
                errorMessage$.setValue(null);
                // on phones, it covers the button that sends the form while somebody types
                failure.clear();
              },
            });

            // Null means that the form is valid. An empty string means that it is invalid without
            // a text for the reason, so callers must compare with null.
            function findMistake(): string | null {
              const { $invalid, email } = screen.forms.formPasswordResetInit!;
              if (!$invalid) return null;
              if (email.$error.email) return $translate.instant('PASSWORD_RESET_INIT.FORM.VALID_EMAIL');
              return email.$error.required ? $translate.instant('PASSWORD_RESET_INIT.FORM.REQUIRED') : '';
            }

            async function sendResetEmail() {
              errorMessage$.setValue(null);
              failure.clear();
              if (screen.asksForAddress) {
                const mistake = findMistake();
                if (mistake !== null) return errorMessage$.setValue(mistake);
              }
              // Prevents a second email while the first request is running.
              if (screen.resetInProgress) return;
              screen.resetInProgress = true;
              try {
                // The primary address takes precedence over a prefilled one.
                await TavrinRest.post('auth/passwordreset/init', { email: primaryAddress ?? screen.forms.email });
                screen.showSuccessPage = true;
              } catch (error) {
                failure.show(error, $translate.instant('ERRORS.UNKNOWN_ERROR.NAME'));
              } finally {
                screen.resetInProgress = false;
              }
            }

            const { cancelButtonClicked, backButtonClicked } = $dialog.reasonsToClose;
            $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
              if (!isSubmit) {
                // Inside the profile, it must close for other pages and for signing out.
                const isButton = reasonToClose === cancelButtonClicked || reasonToClose === backButtonClicked;
                // Guests can leave only by the two buttons, and other reasons are ignored for
                // them.
                if (isButton || !AuthenticationService.isGuest()) reject();
              } else if (screen.showSuccessPage) {
                // Only guests are sent to the login page. Signed-in users stay where they opened
                // the dialog.
                if (AuthenticationService.isGuest()) $state.go('login');
                resolve();
              } else await sendResetEmail();
            });
          },
        ),
      }),
  })),
);
