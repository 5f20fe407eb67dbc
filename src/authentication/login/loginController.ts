/*
 * Runs the sign-in form, from the typed name and password to a login, a single sign-on page, a
 * two-factor dialog or an error message. Submitting the dialog calls logIn through the close
 * handler. It checks the fields, calls AuthenticationService.login and gives a rejection to
 * handOver, which throws again what it cannot handle so that logIn can show it. The template and
 * these functions share one object, screen, whose showSpinner also blocks a second attempt while
 * one is running.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type ErrorCodeRecord, TavrinErrorCodes } from '../../shared/errorCodes';
import { describeError } from '../../shared/utils/errorOf';

const lastLoginKey = 'tavrinLastSuccessfulLoginEmailOrUsername';

/** Gives the browser's password manager time to fill in the fields. */
const millisecondsBeforeCheck = 150;

interface Failure {
  code?: string;
  description?: string;
}

lazyModule('tavrin.auth.login').controller(
  'LoginController',
  inject(
    [
      '$dialog',
      '$element',
      '$state',
      '$timeout',
      '$translate',
      'appConfig',
      'AuthenticationControllerPasswordResetInitDialog',
      'AuthenticationService',
      'globals',
      'LocalStorageService',
      'passedUrlParams',
      'TavrinConfirmService',
      'TavrinGlobalEventService',
      'tavrinIsInsideElectron',
      'tavrinLazyLoad',
      'TavrinOrganizationService',
      'TavrinUrlService',
    ],
    function (
      this: object,
      $dialog,
      $element,
      $state,
      $timeout,
      $translate,
      appConfig,
      { PasswordResetDialog, STATES },
      AuthenticationService,
      globals,
      LocalStorageService,
      passedUrlParams,
      TavrinConfirmService,
      TavrinGlobalEventService,
      tavrinIsInsideElectron,
      tavrinLazyLoad,
      TavrinOrganizationService,
      TavrinUrlService,
    ) {
      // not needed in browsers, which have their own password manager
      const remembersLogin = globals.isMobileApp || tavrinIsInsideElectron;
      // The value comes from the URL, so the code below uses this result and not the raw
      // parameter.
      const nextState = AuthenticationService.sanitizeNextState(passedUrlParams.nextState);
      const showPassword$ = ObservableValue(false);
      const makeTwoFactorDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'Login2FADialog');

      // Object.assign returns the controller itself, so screen and this are the same object. The
      // methods use screen and therefore also work when they are called without a receiver.
      const screen = Object.assign(this, {
        user: { email: passedUrlParams.email || (remembersLogin && LocalStorageService.getItem(lastLoginKey)) || '', password: '' },
        showSpinner: false,
        loginErrorMessage: false as string | false,
        showPassword$,
        nextState,
        registerHref: $state.href('register', { nextState }),
        showThirdPartyOptions: appConfig.get('LoginAndRegisterDialog.showThirdPartyOptions'),
        showRegisterPage: appConfig.get('LoginDialog.showRegisterButton'),
        appIconPath: TavrinUrlService.getAppIconWithBackgroundPath(globals.appType),

        clearError() {
          screen.loginErrorMessage = false;
        },
        togglePassword: () => showPassword$.setValue(!showPassword$.getValue()),
        /** Enter moves from the first field to the second one, where it submits. */
        onLoginNameKeyDown(event: JQuery.TriggeredEvent) {
          if (event.key !== 'Enter') return;
          // Otherwise Enter could submit the form while the password is still empty.
          event.preventDefault();
          $element.find('[name="password"]').trigger('focus');
        },

        getPasswordResetDialog() {
          const { email } = screen.user;
          // the user may have typed a user name instead
          return PasswordResetDialog({ state: STATES.INIT, email: email.includes('@') ? email.trim() : '' });
        },
        onPasswortResetInitDone: () => $state.reload('login'),

        /** Passes on the typed name, unless the link opens in a new tab. */
        onRegisterLinkClick(event: JQuery.TriggeredEvent) {
          const isOnLink = Boolean((event.target as Element).closest('a'));
          // Returning before preventDefault leaves the click to the browser, which follows
          // registerHref. That address contains nextState but not the typed name.
          if (!isOnLink || TavrinGlobalEventService.isRightClick(event)) return;
          if (TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event)) return;
          event.preventDefault();
          $state.go('register', { nextState, email: screen.user.email });
        },
      });

      // Returns false if both fields are filled, so the result can be assigned to
      // loginErrorMessage directly. With only a password, the message asks for the name; with
      // neither, it asks for both.
      function findMissing({ email, password }: typeof screen.user): string | false {
        if (email && password) return false;
        if (email) return $translate.instant('LOGIN.ERROR_MESSAGES.PASSWORD_REQUIRED');
        return $translate.instant(
          password ? 'LOGIN.ERROR_MESSAGES.EMAIL_OR_USERNAME_REQUIRED' : 'LOGIN.ERROR_MESSAGES.EMAIL_OR_USERNAME_AND_PASSWORD_REQUIRED',
        );
      }

      async function goOnWithSingleSignOn(emailOrUsername: string) {
        const isWanted = await TavrinConfirmService.confirmAsBoolean({
          title: $translate.instant('SSO.LOGIN_WITH_SSO'),
          text: $translate.instant('SSO.USER_NEEDS_TO_USE_SSO'),
          okButtonText: $translate.instant('SSO.LOGIN_WITH_SSO'),
          cancelButtonText: $translate.instant('BUTTONS.BACK'),
        });
        // Going back is not an error. The form simply stays open without a message.
        if (!isWanted) return;
        const [samlUrl] = await TavrinOrganizationService.getSAMLUrlsForUser({ emailOrUsername });
        if (samlUrl) await TavrinOrganizationService.authenticateWithSAMLUrl(samlUrl);
      }

      /** Handles two responses that are not failures, because the user continues on another screen. */
      async function handOver(failure: Failure | null | undefined, { email, password }: typeof screen.user) {
        // Returning normally from either of the first two branches tells logIn that there is
        // nothing to report.
        if (failure?.code === TavrinErrorCodes.SAML_LOGIN_REQUIRED.code) {
          await goOnWithSingleSignOn(email);
        } else if (failure?.code === TavrinErrorCodes.TWO_FA_NO_TOKEN.code) {
          const dialog = await makeTwoFactorDialog({ email, password, nextState });
          // don't wait for the dialog, which handles the code itself
          void ignoreCancel(dialog.open({ containerKey: $dialog.containerKey }));
        } else {
          // Ends up in the catch block of logIn, which turns it into a message.
          throw failure;
        }
      }

      async function logIn() {
        // The check and the assignment happen before the first await, so a second submit cannot
        // slip in between them.
        if (screen.showSpinner) return;
        screen.showSpinner = true;
        await $timeout(millisecondsBeforeCheck);
        // Copied after the delay, so that it includes what the password manager filled in. Later
        // typing then no longer affects the running attempt, the two-factor dialog or the
        // remembered name.
        const user = { ...screen.user };
        screen.loginErrorMessage = findMissing(user);
        if (!screen.loginErrorMessage) {
          try {
            // The inner catch sits within the try block, so errors thrown by handOver or by the
            // dialogs it opens for an answer are shown like a failed login.
            await AuthenticationService.login(user.email, user.password, undefined, nextState).catch((failure) => handOver(failure, user));
          } catch (failure) {
            // Falls back to a general text if the failure has no description of its own.
            screen.loginErrorMessage = describeError(failure) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION');
          }
          if (remembersLogin) LocalStorageService.setItem(lastLoginKey, user.email);
        }
        // Reached after a missing field, a failure and a success alike. Without it, the check at
        // the top would block further attempts.
        screen.showSpinner = false;
      }

      // signing in must not keep the screen open, because it ends with a state change that closes the screen
      $dialog.setCloseHandler(({ reasonToClose, isSubmit, reject }) => {
        // A submit does not settle the dialog, so the form stays open and can show an error. The
        // state change after a successful login arrives here as a separate reason and rejects.
        if (reasonToClose === $dialog.reasonsToClose.stateChange) reject();
        else if (isSubmit) void logIn();
      });

      if (passedUrlParams.errorCode) {
        // The code from the URL is only compared, not displayed. One that matches no known error
        // shows the texts of UNKNOWN_ERROR.
        const error: ErrorCodeRecord =
          Object.values(TavrinErrorCodes).find(({ code }) => code === passedUrlParams.errorCode) ?? TavrinErrorCodes.UNKNOWN_ERROR;
        void ignoreCancel(
          TavrinConfirmService.alert({
            title: error.nameTranslateId ? $translate.instant(error.nameTranslateId) : error.name,
            text: error.descriptionTranslateId ? $translate.instant(error.descriptionTranslateId) : error.description,
          }),
        );
      }
    },
  ),
);
