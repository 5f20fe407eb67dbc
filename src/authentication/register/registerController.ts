/*
 * Runs the screen for signing up, both for new users and for people who follow an invitation link.
 * The controller puts its state on itself for the template. Submitting goes from the close handler
 * to `submit`, which lets `check` look at the fields and `register` call the server, and closes
 * the screen only after success. Invited people are recognized by the `verify` parameter; their
 * address is neither checked nor sent. The others are shown a dialog about verification
 * afterwards.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { path } from '../../shared/urls';
import { describeError, errorOf } from '../../shared/utils/errorOf';
import { isValidEmail } from '../../shared/utils/names';

/** Pages that link here can store an email address for the form under this key. */
const prefillKey = 'tavrin.register.email.prefill';

/**
 * The server's answer about an invitation link. It only helps to fill in the form and to choose
 * the way to the sign-in.
 */
interface Invitation {
  email: string;
  /** The name as the inviting colleague has typed it. */
  fullname: string;
  invitedBy: string;
  /** Whether the person has signed up already, so that the link only leads to the sign-in. */
  isAccepted: boolean;
  /** Whether somebody has signed up with the address and not confirmed it. Such an account can accept the invitation. */
  hasAccount: boolean;
}

/**
 * AngularJS puts each named input on its form controller. The names here must match those of the
 * inputs in the template.
 */
type RegistrationForm = angular.IFormController & Record<'fullname' | 'email' | 'password', angular.INgModelController>;

lazyModule('tavrin.auth.register').controller(
  'RegisterController',
  inject(
    [
      '$dialog',
      '$state',
      '$translate',
      'appConfig',
      'AuthenticationService',
      'globals',
      'passedUrlParams',
      'SessionStorageService',
      'TavrinGlobalEventService',
      'TavrinLanguageService',
      'tavrinLazyLoad',
      'TavrinRest',
      'TavrinUrlService',
    ],
    function (
      this: { form?: RegistrationForm },
      $dialog,
      $state,
      $translate,
      appConfig,
      AuthenticationService,
      globals,
      passedUrlParams,
      SessionStorageService,
      TavrinGlobalEventService,
      TavrinLanguageService,
      tavrinLazyLoad,
      TavrinRest,
      TavrinUrlService,
    ) {
      const { verify, hash, timestamp } = passedUrlParams;
      // The parameter comes from the address of the page, so use this value, not the raw one, for
      // each link and state change.
      const nextState = AuthenticationService.sanitizeNextState(passedUrlParams.nextState);
      const { marketingPageIds, getAbsoluteMarketingPath } = TavrinUrlService;
      // Makes an independent switch that starts as off, with a function that flips it.
      const toggled = () => {
        const value$ = ObservableValue(false);
        return [value$, () => value$.setValue(!value$.getValue())] as const;
      };
      const [marketingConsent$, toggleMarketingConsent] = toggled();
      const [acceptedTerms$, toggleAcceptedTerms] = toggled();
      const [showPassword$, togglePassword] = toggled();

      const prefill = SessionStorageService.getItem(prefillKey);
      // Used once. Otherwise the address would reappear on a later visit in the same session, even
      // after the user has chosen another.
      if (prefill) SessionStorageService.removeItem(prefillKey);

      // `screen` is the controller itself, not a copy. That is why changes from callbacks reach
      // the template, and why a `form` that is put on the controller can be read as `screen.form`.
      // For the email address, a stored one comes before the one in the URL, and an empty one is
      // passed over.
      const screen = Object.assign(this, {
        user: { fullname: '', email: prefill || passedUrlParams.email || '', password: '' },
        userWasInvited: typeof verify === 'string' && verify !== '',
        nextState,
        loginHref: $state.href('login', { nextState }),
        privacyPolicyLink: getAbsoluteMarketingPath(marketingPageIds.privacyPolicy),
        termsOfServiceLink: getAbsoluteMarketingPath(marketingPageIds.termsOfService),
        appIconPath: TavrinUrlService.getAppIconWithBackgroundPath(globals.appType),
        marketingConsent$,
        toggleMarketingConsent,
        acceptedTerms$,
        toggleAcceptedTerms,
        showPassword$,
        togglePassword,
        invitation: null as Invitation | null,
        showSpinner: false,
        submitted: false,
        invalidEmailError: false,
        emailIsInUse: false,
        loginErrorMessage: undefined as string | undefined,
        showThirdPartyOptions: appConfig.get('LoginAndRegisterDialog.showThirdPartyOptions'),
        errorMessages: {
          emailInvalid: $translate.instant('REGISTER.ERROR_MESSAGES.EMAIL_INVALID'),
          emailRequired: $translate.instant('REGISTER.ERROR_MESSAGES.EMAIL_REQUIRED'),
          emailInUse: $translate.instant('REGISTER.ERROR_MESSAGES.EMAIL_IN_USE'),
          nameMaxLength: $translate.instant('REGISTER.ERROR_MESSAGES.NAME_MAX_LENGTH'),
          nameRequired: $translate.instant('REGISTER.ERROR_MESSAGES.NAME_REQUIRED'),
          passwordRequired: $translate.instant('REGISTER.ERROR_MESSAGES.PASSWORD_REQUIRED'),
          passwordInvalid: $translate.instant('PASSWORD_REQUIREMENTS'),
        },

        // Takes back the outcome of the last attempt, including what the server has reported, and
        // leaves the typed values alone.
        resetSubmition() {
          Object.assign(screen, { submitted: false, invalidEmailError: false, emailIsInUse: false, loginErrorMessage: undefined });
        },
        /** Returns the error message of a field. There are none before the first attempt. */
        getFieldError(name: 'fullname' | 'email' | 'password'): string | null {
          const { errorMessages, form } = screen;
          // Has to come before the check of `submitted`: the server reports this after the form
          // has passed `check`, which leaves `submitted` false in that case.
          if (name === 'email' && screen.emailIsInUse) return errorMessages.emailInUse;
          if (!screen.submitted || !form) return null;
          // A control can be absent from the form, and then counts as having no errors.
          const { $error } = form[name] ?? { $error: {} };
          if (name === 'fullname') {
            return $error.required ? errorMessages.nameRequired : $error.maxlength ? errorMessages.nameMaxLength : null;
          }
          if (name === 'password') {
            // An empty password has its own message. Whatever else makes the field invalid leads
            // to the text with the requirements.
            return $error.required ? errorMessages.passwordRequired : form.password.$invalid ? errorMessages.passwordInvalid : null;
          }
          // `invalidEmailError` covers addresses that pass the validation of AngularJS but not
          // `isValidEmail`.
          return $error.required
            ? errorMessages.emailRequired
            : $error.email || screen.invalidEmailError
              ? errorMessages.emailInvalid
              : null;
        },

        ChoosePasswordHelpDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ChoosePasswordHelpDialog'),

        /** Passes on the typed email address, unless the link opens in a new tab. */
        onLoginLinkClick(event: JQuery.TriggeredEvent) {
          // The handler can also receive clicks beside the link, for example in the text around
          // it, and these are ignored.
          const isOnLink = Boolean((event.target as Element).closest('a'));
          if (!isOnLink || TavrinGlobalEventService.isRightClick(event)) return;
          // The browser then follows the link by itself, and `loginHref` carries the next state
          // but not the email address.
          if (TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event)) return;
          event.preventDefault();
          if (screen.invitation?.hasAccount) AuthenticationService.returnAfterLogin();
          // The address of the invitation takes precedence over the one in the form.
          $state.go('login', { nextState, email: screen.invitation?.email ?? screen.user.email });
        },
      });

      // The form works without waiting for this answer. If the request fails, `userWasInvited`
      // still holds and the link's parameters are sent with the registration.
      if (screen.userWasInvited) {
        // an expired link is reported when the form is submitted
        TavrinRest.get<Invitation>(path`auth/invitations/${verify!}`, { timestamp, hash }).then(
          (invitation) => {
            if (invitation.isAccepted) return $state.go('login', { nextState, email: invitation.email });
            screen.invitation = invitation;
            // Keeps a name that the user has typed while the invitation was loading.
            screen.user.fullname ||= invitation.fullname;
          },
          () => {},
        );
      }

      /** Returns true if the form can be submitted. Otherwise the fields show what is missing. */
      function check(): boolean {
        const { form, user, userWasInvited } = screen;
        if (!form) return false;
        // The name and the password are needed from everybody, so they are checked before invited
        // people are let through.
        if (form.fullname.$invalid || form.password.$invalid) {
          screen.submitted = true;
          return false;
        }
        // The invitation stands for the address, and `register` leaves the email out for the same
        // reason.
        if (userWasInvited) return true;
        const isUnlikely = !isValidEmail(user.email);
        if (!form.email.$invalid && !isUnlikely) return true;
        // Remembers the result of `isValidEmail`, because the form control itself may be valid and
        // `getFieldError` would then find nothing to report.
        Object.assign(screen, { submitted: true, invalidEmailError: isUnlikely });
        return false;
      }

      async function register() {
        const { fullname, email, password } = screen.user;
        // Leaves out absent and empty parameters. With only `verify` set to "abc" the result is {
        // verify: "abc" }, and without an invitation link nothing but the language is passed on.
        const link = Object.fromEntries(Object.entries({ verify, hash, timestamp }).filter(([, value]) => value));
        const { emails } = await AuthenticationService.register({
          fullname,
          ...(screen.userWasInvited ? {} : { email }),
          password,
          passedUrlParams: { language: TavrinLanguageService.getSelectedLanguage()?.key, ...link },
          marketingConsent: marketingConsent$.getValue(),
        });
        const verified = emails?.find(({ isVerified }: { isVerified: boolean }) => isVerified);
        // Signs in right away if the answer contains a verified address, and uses that one, since
        // invited people may not have typed any. A failed sign-in rejects like a failed
        // registration and is reported by `submit`.
        if (verified) await AuthenticationService.login(verified.email, password);
      }

      async function submit(close: () => void) {
        // `check` comes last because it makes the fields show their errors. That should not happen
        // before the terms are accepted or while a request is running.
        if (!acceptedTerms$.getValue() || screen.showSpinner || !check()) return;
        Object.assign(screen, { showSpinner: true, loginErrorMessage: undefined });
        try {
          await register();
        } catch (failure) {
          screen.emailIsInUse = errorOf(failure)?.code === TavrinErrorCodes.RESOURCE_ALREADY_EXISTS.code;
          screen.loginErrorMessage = describeError(failure) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION');
          // Returns without calling `close`, so the form stays with its values. The `finally`
          // block still runs and ends the spinner.
          return;
        } finally {
          screen.showSpinner = false;
        }
        // Invited people are not shown this. The dialog is not awaited, so neither its loading nor
        // the user's answer delays the closing of the screen.
        if (!screen.userWasInvited) {
          void ignoreCancel(
            tavrinLazyLoad
              .makeDialog(
                'tavrin.dialogs',
                'RegisterVerificationInfoDialog',
              )({ emailAddress: screen.user.email, nextState })
              .then((dialog) => dialog.open()),
          );
        }
        close();
      }

      // signing up must not keep the screen open, because a state change may close it
      $dialog.setCloseHandler(({ reasonToClose, isSubmit, resolve, reject }) => {
        // A close request that is neither a state change nor a submission is neither resolved nor
        // rejected here. A submission resolves only once `submit` has succeeded.
        if (reasonToClose === $dialog.reasonsToClose.stateChange) reject();
        else if (isSubmit) void submit(resolve);
      });
    },
  ),
);
