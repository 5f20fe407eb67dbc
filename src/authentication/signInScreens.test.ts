/*
 * Tests the controllers of the login and register screens without compiling their templates.
 * `makeScreen` builds an injector with stubbed services, creates one controller and captures the
 * close handler that it registers through `$dialog`. The tests fill in the screen's user and call
 * that handler, as the dialog would for a submit or a cancel. They then check what the stubs
 * recorded: opened dialogs, state changes, stored values and the calls of `resolve` and `reject`.
 */
import { expect, test, vi } from 'vitest';
import { angular } from '../framework/angular';
import { testInjector } from '../framework/testing';
import '../binding/testing/all';
import 'virtual:tavrin:folder:/src/authentication/login';
import 'virtual:tavrin:folder:/src/authentication/register';

interface Options {
  name: 'LoginController' | 'RegisterController';
  passedUrlParams?: object;
  /**
   * Replaces stubs of the same name. An `AuthenticationService` is merged with the default one
   * instead, so `sanitizeNextState` stays available unless a test overrides it too.
   */
  provide?: Record<string, any>;
}

/** Creates the controller of a sign-in screen with mocked dependencies. */
function makeScreen({ name, passedUrlParams = {}, provide = {} }: Options) {
  const opened: { dialog: string; parameters: unknown; options?: unknown }[] = [];
  const went: unknown[] = [];
  const stored: Record<string, string> = {};
  // Both storage services get this one object, so `stored` shows that a value was written, but not
  // to which of the two.
  const storage = {
    getItem: (key: string) => stored[key] ?? null,
    setItem: (key: string, value: string) => (stored[key] = value),
    removeItem: (key: string) => delete stored[key],
  };
  const injector = testInjector({
    modules: ['tavgular'],
    provide: {
      $state: { href: (state: string) => `/${state}`, go: (...target: unknown[]) => went.push(target) },
      // A callback passed to `$timeout` is dropped; code continues only through the returned
      // promise.
      $timeout: () => Promise.resolve(),
      $translate: { instant: (id: string) => id },
      appConfig: { get: () => true },
      AuthenticationControllerPasswordResetInitDialog: { STATES: {} },
      globals: { isMobileApp: false, appType: 'fendra' },
      LocalStorageService: storage,
      SessionStorageService: storage,
      TavrinConfirmService: { confirmAsBoolean: () => Promise.resolve(true), alert: vi.fn(() => Promise.resolve()) },
      TavrinGlobalEventService: { isRightClick: () => false, didUserIntentToOpenContentInANewTab: (event: any) => event.ctrlKey },
      tavrinIsInsideElectron: false,
      TavrinLanguageService: { getSelectedLanguage: () => ({ key: 'en' }) },
      tavrinLazyLoad: {
        // Records the parameters given to the dialog's factory together with the options given to
        // `open`. The promise resolves to the new length of `opened`, which is truthy.
        makeDialog: (_module: string, dialog: string) => (parameters: unknown) =>
          Promise.resolve({ open: (options: unknown) => Promise.resolve(opened.push({ dialog, parameters, options })) }),
      },
      TavrinOrganizationService: {},
      TavrinRest: { get: () => Promise.resolve({ email: 'ada@x.example', fullname: 'Ada L.', invitedBy: 'Bob' }) },
      TavrinUrlService: { marketingPageIds: {}, getAbsoluteMarketingPath: () => '', getAppIconWithBackgroundPath: () => '' },
      ...provide,
      AuthenticationService: { sanitizeNextState: (state: string) => state ?? null, ...provide.AuthenticationService },
    },
  });
  // The lazy modules have to be in the injector before `$controller` can find a controller by its
  // name.
  injector.loadNewModules(['tavrin.auth.login', 'tavrin.auth.register']);
  // Does nothing until the controller sets its handler. The function returned below reads this
  // variable on each call, so it uses the handler that was set last.
  let close: (request: object) => void = () => {};
  const locals = {
    $dialog: { containerKey: 'sign-in', reasonsToClose: { stateChange: 'state' }, setCloseHandler: (handler: any) => (close = handler) },
    $element: angular.element('<div></div>'),
    passedUrlParams,
  };
  const screen: any = injector.get('$controller')(name, locals);
  const outcome = { resolve: vi.fn(), reject: vi.fn() };
  return { screen, opened, went, stored, outcome, injector, close: (request: object) => close({ ...outcome, ...request }) };
}

test('responses that require a code or single sign-on open the next step; other failures are shown', async () => {
  // What the next login is rejected with. The mock reads the variable when it is called, so each
  // step below can assign a new value.
  let refusal: object | null = null;
  const login = vi.fn(() => Promise.reject(refusal));
  const authenticateWithSAMLUrl = vi.fn();
  const { screen, close, opened, outcome, stored } = makeScreen({
    name: 'LoginController',
    passedUrlParams: { email: ' ', nextState: 'today' },
    provide: {
      AuthenticationService: { login },
      TavrinOrganizationService: {
        getSAMLUrlsForUser: () => Promise.resolve([{ samlUrl: 'a' }, { samlUrl: 'b' }]),
        authenticateWithSAMLUrl,
      },
    },
  });
  // The spinner must be on right after `close`. Without that check, the wait could succeed at once
  // on the value from before the attempt. Returns the message, or false if none is shown.
  const submit = async () => {
    close({ isSubmit: true });
    expect(screen.showSpinner).toBe(true);
    await vi.waitFor(() => expect(screen.showSpinner).toBe(false));
    return screen.loginErrorMessage;
  };

  expect(await submit()).toBe('LOGIN.ERROR_MESSAGES.PASSWORD_REQUIRED');
  expect(login).not.toHaveBeenCalled();

  screen.user.password = 'secret';
  refusal = { code: '2FA3' };
  expect(await submit()).toBe(false);
  // The email is passed on as the single space from the URL parameters, so the controller doesn't
  // trim it here.
  expect(opened).toEqual([
    { dialog: 'Login2FADialog', parameters: { email: ' ', password: 'secret', nextState: 'today' }, options: { containerKey: 'sign-in' } },
  ]);
  refusal = { code: 'A10' };
  expect(await submit()).toBe(false);
  // Two URLs are on offer, and the first is used without asking the user.
  expect(authenticateWithSAMLUrl).toHaveBeenCalledExactlyOnceWith({ samlUrl: 'a' });
  // Applies to one call only. `refusal` is still `A10`, so single sign-on starts again, and its
  // failure is shown as the general text instead of the error's own message.
  authenticateWithSAMLUrl.mockRejectedValueOnce(new Error('The browser did not open.'));
  expect(await submit()).toBe('ERRORS.UNKNOWN_ERROR.DESCRIPTION');
  refusal = { code: 'A9', description: 'Wrong.' };
  expect(await submit()).toBe('Wrong.');
  // Login now rejects with null, so there is neither a code nor a description to read, and the
  // general text must appear.
  refusal = null;
  expect(await submit()).toBe('ERRORS.UNKNOWN_ERROR.DESCRIPTION');

  // browsers remember the name themselves, and the user can only leave the screen by going to another one
  expect(stored).toEqual({});
  close({ isCancel: true, reasonToClose: 'esc' });
  expect(outcome.reject).not.toHaveBeenCalled();
  // `state` is the `stateChange` reason that `makeScreen` passes in `$dialog`. The reason `esc`
  // above doesn't match it, so that request was left unanswered.
  close({ isCancel: true, reasonToClose: 'state' });
  expect(outcome.reject).toHaveBeenCalled();
});

test('the phone and desktop apps remember the last name; an error in the URL is explained', async () => {
  const { screen, close, stored, injector } = makeScreen({
    name: 'LoginController',
    passedUrlParams: { errorCode: 'A10' },
    provide: { tavrinIsInsideElectron: true, AuthenticationService: { login: () => Promise.reject({ description: 'No.' }) } },
  });
  // Nothing is awaited before this check, so the alert has to be raised while the controller is
  // being created.
  expect(injector.get('TavrinConfirmService').alert).toHaveBeenCalledWith({
    title: 'SSO Login',
    text: 'Login through SSO is required.',
  });
  Object.assign(screen.user, { email: 'ada', password: 'x' });
  close({ isSubmit: true });
  await vi.waitFor(() => expect(stored).toEqual({ tavrinLastSuccessfulLoginEmailOrUsername: 'ada' }));
});

test('invited users sign up without an email address and are signed in; others are asked to confirm theirs', async () => {
  // No template is compiled, so the test supplies the form fields itself, in the shape AngularJS
  // gives to valid ones.
  const valid = { $invalid: false, $error: {} };
  const login = vi.fn(() => Promise.resolve());
  const register = vi.fn(() => Promise.resolve({ emails: [{ email: 'ada@x.example', isVerified: true }] as object[] }));
  const provide = { AuthenticationService: { login, register } };
  // Submits twice: first without accepted terms, which must not register, and then with them.
  // `register` must have no recorded calls when this starts, or the first check fails.
  const signUp = async (passedUrlParams: object, email: string) => {
    const made = makeScreen({ name: 'RegisterController', passedUrlParams, provide });
    Object.assign(made.screen, {
      form: { fullname: valid, email: valid, password: valid },
      user: { fullname: 'Ada', email, password: 'x' },
    });
    made.close({ isSubmit: true });
    expect(register).not.toHaveBeenCalled();
    made.screen.toggleAcceptedTerms();
    made.close({ isSubmit: true });
    return made;
  };

  const invited = await signUp({ verify: 'v', hash: 'h', timestamp: '1' }, '');
  await vi.waitFor(() => expect(invited.outcome.resolve).toHaveBeenCalled());
  expect(register).toHaveBeenCalledExactlyOnceWith({
    fullname: 'Ada',
    password: 'x',
    passedUrlParams: { language: 'en', verify: 'v', hash: 'h', timestamp: '1' },
    marketingConsent: false,
  });
  // The form's email was empty, so the address must come from elsewhere; the invitation and the
  // response of `register` both contain it.
  expect(login).toHaveBeenCalledExactlyOnceWith('ada@x.example', 'x');
  expect(invited.opened).toEqual([]);

  // Clearing removes the recorded call that would fail the check in `signUp`. From here on,
  // registration returns an unverified address, which leads to the confirmation dialog instead of
  // a login.
  register.mockClear().mockResolvedValue({ emails: [{ email: 'a@b.c', isVerified: false }] });
  // The form calls this address valid, so the error has to come from a check of the controller
  // itself.
  const unlikely = await signUp({}, 'ada@localhost');
  expect(unlikely.screen).toMatchObject({ submitted: true, invalidEmailError: true });
  expect(unlikely.screen.getFieldError('email')).toBe('REGISTER.ERROR_MESSAGES.EMAIL_INVALID');
  expect(register).not.toHaveBeenCalled();

  const plain = await signUp({}, 'a@b.c');
  await vi.waitFor(() =>
    expect(plain.opened).toMatchObject([{ dialog: 'RegisterVerificationInfoDialog', parameters: { emailAddress: 'a@b.c' } }]),
  );
  expect(plain.outcome.resolve).toHaveBeenCalled();
});

test('an invitation that was accepted already leads to the sign-in', async () => {
  const provide = {
    TavrinRest: { get: () => Promise.resolve({ email: 'ada@x.example', fullname: '', invitedBy: 'Bob', isAccepted: true }) },
  };
  // No request to close is sent: the redirect follows from creating the controller. The email in
  // the target comes from the invitation, as the URL parameters contain none.
  const { went } = makeScreen({ name: 'RegisterController', passedUrlParams: { verify: 'v', nextState: 'today' }, provide });
  await vi.waitFor(() => expect(went).toEqual([['login', { nextState: 'today', email: 'ada@x.example' }]]));
});
