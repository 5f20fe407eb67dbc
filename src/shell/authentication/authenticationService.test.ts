/*
 * Checks how the authentication service behaves in one or more tabs of a simulated browser.
 * `makeBrowser` holds the state that its tabs share: the token and user of the data SDK, the local
 * storage and the change callbacks. `openTab` builds a new injector, and so a separate service,
 * whose dialogs, reloads and navigation are recorded instead of carried out. A test typically
 * opens tabs, lets the first load finish with `settle`, changes the session through one tab or
 * directly in `sdk`, settles again and compares what the tabs have recorded. Dialogs stay open
 * until `answer` is called.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import '../../binding/scopeObservables';
import { settle, testInjector } from '../../framework/testing';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CurrentUser } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { getUserSettingsForAppWithDefaults } from '../../shared/utils/settings';
import '../localization/translations';
import { windowAt } from '../testing/windowAt';
import './authenticationService';

/**
 * The null timezone makes the service call `changeTimezone` after a sign-in, while the stored
 * language keeps it from saving device settings. The app type equals the one in `globals`, so the
 * app counts as installed.
 */
const ada = {
  id: 1,
  fullname: 'Ada',
  initials: 'A',
  timezone: null,
  settings: { language: 'en' },
  appInstances: [{ appType: 'fendra' }],
  tokens: {},
};
const bob = { ...ada, id: 2, fullname: 'Bob' };
/**
 * The tokens that the simulated server accepts. `login` builds its token as `token of
 * ${emailOrUsername}`, so the keys must keep this form. Other tokens, such as 'old' or 'ended',
 * are refused.
 */
const people: Record<string, typeof ada> = { 'token of ada': ada, 'token of bob': bob };

/** Simulates a browser, whose tabs share a data SDK, and the server. */
function makeBrowser({ token = null as string | null, stored = {} as Record<string, string>, user = null as any } = {}) {
  const storage = new Map(Object.entries(stored));
  // One set of callbacks serves the whole browser, so a change made by one tab reaches its own
  // service as well as those of the other tabs. This is why the service has to tell its own
  // changes from foreign ones.
  const tokenChanges = ChangeCallbackMixin<string | null>();
  const userChanges = ChangeCallbackMixin<CurrentUser | null>();
  // Token and user are independent here, so a test can store a user whose token the server no
  // longer accepts. While `failure` is set, user requests and `logout` reject with it. `calls`
  // collects the command names from the tabs in order.
  const sdk = { token, user, accesses: [] as object[], failure: null as any, calls: [] as string[] };
  // The field is written before the callbacks run, so a subscriber that reads `sdk.token` already
  // sees the new value.
  const setToken = (changed: string | null) => {
    sdk.token = changed;
    tokenChanges.triggerChange(changed);
  };
  const setUser = (changed: any) => {
    sdk.user = changed;
    userChanges.triggerChange(changed);
  };

  // Looks at the token at the time of the call. A set `failure` comes first, so it hides whether
  // the token would have been accepted.
  const requestUser = async () => {
    if (sdk.failure) throw sdk.failure;
    const found = people[sdk.token ?? ''];
    if (!found) throw { code: TavrinErrorCodes.UNAUTHENTICATED.code };
    return found;
  };
  const internalLogout = async () => {
    setToken(null);
    setUser(null);
    return null;
  };
  const commands = {
    // The password is checked before anything changes, so a wrong one triggers neither callback.
    // The token must be set before the user is requested, because `requestUser` looks the user up
    // by it.
    async login({ emailOrUsername, password }: any) {
      if (password !== 'right') throw { code: TavrinErrorCodes.PASSWORD_MISMATCH.code };
      setToken(`token of ${emailOrUsername}`);
      setUser(await requestUser());
    },
    // A refused token stays in `sdk.token`, and the user callbacks do not run, because
    // `requestUser` throws before `setUser`. Removing such a token is left to the service.
    async loginViaToken({ token }: { token: string }) {
      setToken(token);
      setUser(await requestUser());
      return sdk.user;
    },
    // With a `failure`, token and user stay as they were and no callback runs, as when the server
    // cannot be reached.
    logout: async () => (sdk.failure ? Promise.reject(sdk.failure) : internalLogout()),
    internalLogout,
    clearAccessToken: async () => setToken(null),
    clearOfflineStorage: async () => null,
    syncAllUserResources: requestUser,
    syncCurrentUser: requestUser,
    changeTimezone: async () => sdk.user,
    verifyEmail: async () => ({ user: ada, token: 'token of ada' }),
  };

  /** Opens a page in this browser. */
  function openTab({ cookie = false, hasFocus$ = ObservableValue(true) } = {}) {
    const reload = vi.fn();
    const host = cookie ? 'fendra.tavrin.test' : 'localhost';
    const questions: any[] = [];
    const changeTokensForMe = vi.fn();
    // One entry for each open dialog; calling it closes the dialog.
    const answers: (() => void)[] = [];
    const go = vi.fn(async () => {});
    const goBackToLastState = vi.fn();
    // The fakes need a `$q` before the injector that receives them exists, so it comes from a
    // small injector of its own.
    const $q = testInjector({ modules: ['kelbro.utils'] }).get('$q');
    const TavrinStore = {
      ...Object.fromEntries(
        Object.entries(commands).map(([name, command]) => [
          name,
          (params: any) => {
            // Recorded before the command runs, so `calls` also contains commands that fail.
            sdk.calls.push(name);
            return $q.when(command(params));
          },
        ]),
      ),
      accesses: () => ({ load: () => $q.resolve(sdk.accesses) }),
      accessToken: () => ({
        load: () => $q.resolve(sdk.token),
        get: () => sdk.token,
        hasEnded: () => false,
        subscribe: tokenChanges.onChange,
      }),
      currentUser: () => ({
        // A stored user is returned without asking the server, even if the token has ended.
        // Without one, the user is looked up by the token but not stored in `sdk.user`.
        load: () => $q.when(sdk.user ?? requestUser()),
        subscribe: userChanges.onChange,
        updateSettings: (settings: object) => settings,
      }),
      dispatch: vi.fn(() => $q.resolve()),
      getQueue: () => [],
    };
    const injector = testInjector({
      provide: {
        $window: windowAt({ host, hostname: host, reload }),
        $state: { params: {}, go, get: (name: string) => (['list', 'logout'].includes(name) ? { name } : null) },
        appConfig: { get: () => false },
        globals: { appType: 'fendra', environment: 'production', isMobileApp: false },
        LocalStorageService: {
          // A Map returns undefined for a missing key, whereas the browser's storage returns null.
          getItem: (key: string) => storage.get(key) ?? null,
          setItem: (key: string, value: string) => storage.set(key, value),
          removeItem: (key: string) => storage.delete(key),
        },
        SessionStorageService: { getItem: () => null, setItem: vi.fn(), getKeys: () => [] },
        TavrinConfirmService: {
          // The promise stays pending until `answer` is called, so a test can change the session
          // while the dialog is open.
          alert: (question: object) => {
            questions.push(question);
            return $q((resolve) => answers.push(() => resolve(true)));
          },
        },
        TavrinDesktopService: { isDesktopApp: () => false },
        TavrinGlobalEventService: { documentHasFocus$: hasFocus$ },
        TavrinHistoryService: { goBackToLastState },
        TextDrafts: { removeAll: vi.fn(), getKeys: () => [] },
        UserModelService: { changeTokensForMe },
        tavrinIsInsideAnIframe: false,
        tavrinIsInsideElectron: false,
        TavrinStore,
        TavrinUrlService: { isPublicSubdomain: () => false },
        TavrinUserTrackingService: { trackEmailVerificationConversion() {}, trackRegisterConversion() {} },
        utils: { getUserSettingsForAppWithDefaults: (params: any) => getUserSettingsForAppWithDefaults({ appType: 'fendra', ...params }) },
      },
    });
    // Dialog texts wait for `onReady`, so it has to resolve here. The spy is set before the
    // service is requested, because creating the service starts its first load.
    vi.spyOn(injector.get('$translate'), 'onReady').mockReturnValue($q.resolve());
    const authentication = injector.get('AuthenticationService');
    return {
      authentication,
      TavrinStore,
      changeTokensForMe,
      go,
      goBackToLastState,
      reload,
      questions,
      hasFocus$,
      $rootScope: injector.get('$rootScope'),
      async answer() {
        // `splice(0)` empties the list before the dialogs are closed. Each dialog is therefore
        // answered once, and one that opens in response waits for the next call.
        for (const press of answers.splice(0)) press();
        await settle();
      },
    };
  }
  return { sdk, storage, openTab, setUser, setToken };
}

const title = (name: string) => `AUTHENTICATION_DIALOGS.${name}`;

// The cookie belongs to the document of the test environment, unlike the storage, which is new for
// each `makeBrowser`. Without this, a token would leak into the next test.
afterEach(() => {
  // biome-ignore lint/suspicious/noDocumentCookie: as the client writes it
  document.cookie = 'access_token=; Path=/; Max-Age=0';
});

test('a page that starts with a sign-in has its user, and shows no dialog', async () => {
  // Empty settings instead of Ada's own, so that the service finds no language and saves the one
  // of the device.
  const browser = makeBrowser({ token: 'token of ada', user: { ...ada, settings: {} } });
  const { authentication, questions, TavrinStore } = browser.openTab();
  // Read before any promise has settled: the token is still unknown, which counts as not
  // authenticated. `checkAuthenticated` waits for it.
  expect([authentication.isAuthenticated(), authentication.currentUser]).toEqual([false, null]);
  expect(await authentication.checkAuthenticated()).toBe(true);
  expect(await authentication.requestCurrentUser()).toMatchObject({ fullname: 'Ada' });
  await settle();
  expect([authentication.isRegistered(), authentication.isCurrentAppInstalled(), authentication.getCurrentUserId()]).toEqual([
    true,
    true,
    1,
  ]);
  // settings that are missing in the account are taken from the device
  expect(browser.sdk.calls).toEqual(['syncAllUserResources', 'changeTimezone']);
  expect(TavrinStore.dispatch).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ language: 'en' }), { addToUndoStack: false });

  // The id is still 1, so the new name is taken over without a dialog.
  browser.setUser({ ...ada, fullname: 'Ada L.' });
  expect([authentication.currentUser$.getValue()?.fullname, questions]).toEqual(['Ada L.', []]);
});

// The columns are the source, the local storage, the cookie, the expected name and the token
// expected afterwards. The storage is tried before the cookie: with Ada's token in the storage and
// Bob's in the cookie, Ada is signed in.
test.each([
  ['nothing', {}, '', null, null],
  ['the local storage', { jwt: 'token of ada' }, 'token of bob', 'Ada', 'token of ada'],
  ['the cookie', {}, 'token of bob', 'Bob', 'token of bob'],
  ['the cookie, the storage being out of date', { jwt: 'old' }, 'token of bob', 'Bob', 'token of bob'],
  ['two old tokens', { jwt: 'old' }, 'older', null, null],
])('a data SDK without a token: signed in by %s', async (_, stored, cookie, fullname, token) => {
  // biome-ignore lint/suspicious/noDocumentCookie: as the service writes it
  if (cookie) document.cookie = `access_token=${encodeURIComponent(cookie)}; Path=/`;
  const browser = makeBrowser({ stored: stored as Record<string, string> });
  const { authentication, questions } = browser.openTab();
  const user = await authentication.requestCurrentUser();
  await settle();
  // The same token is expected in the data SDK and in the storage. Signing in by cookie therefore
  // also fills the storage, and a refused 'old' disappears from both.
  expect([user?.fullname ?? null, browser.sdk.token, browser.storage.get('jwt') ?? null]).toEqual([fullname, token, token]);
  // The service signs in here before it starts to watch for changes of the user, so it does not
  // report its own sign-in as a foreign one.
  expect(questions).toEqual([]);
});

test('an invalid token is removed, and the visitor can sign in', async () => {
  const browser = makeBrowser({ token: 'old', stored: { jwt: 'old' } });
  const { authentication, goBackToLastState } = browser.openTab();
  expect(await authentication.requestCurrentUser()).toBe(null);
  // The storage has to be emptied too, or the next start would find 'old' there and try it again.
  expect([browser.sdk.token, browser.storage.size, authentication.isAuthenticated()]).toEqual([null, 0, false]);

  await authentication.login('ada', 'right');
  expect(await authentication.requestCurrentUser()).toMatchObject({ fullname: 'Ada' });
  // No next state was passed to `login`, so the visitor returns to the screen from before.
  expect(goBackToLastState).toHaveBeenCalledOnce();
});

test('other errors keep the token', async () => {
  const browser = makeBrowser({ token: 'token of ada', stored: { jwt: 'token of ada' } });
  // Being offline says nothing about the token, so this error is passed on instead of being
  // treated as a refusal.
  browser.sdk.failure = { code: TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.code };
  const { authentication } = browser.openTab();
  // Opening the tab has already started a load, and this call joins it.
  await expect(authentication.requestCurrentUser()).rejects.toEqual(browser.sdk.failure);
  expect([browser.sdk.token, browser.storage.get('jwt')]).toEqual(['token of ada', 'token of ada']);
  browser.sdk.failure = null;
  // The failed load is not kept: once it has ended, the next request starts a new one.
  expect(await authentication.requestCurrentUser()).toMatchObject({ fullname: 'Ada' });
});

test('the token for a password-protected list belongs to no user and is kept', async () => {
  const browser = makeBrowser({ token: 'opens a list' });
  // The server refuses this token as a user's, but the password access shows that it still opens
  // something.
  browser.sdk.accesses = [{ provider: 'PASSWORD' }];
  const { authentication } = browser.openTab();
  expect(await authentication.requestCurrentUser()).toBe(null);
  await settle();
  // `isAuthenticated` goes by the token and not by the user, so it is true although nobody is
  // signed in. The `settle` before lets the background sync fail with a refusal, which must not
  // remove the token either.
  expect([browser.sdk.token, authentication.isAuthenticated()]).toEqual(['opens a list', true]);
});

test('other tabs are notified of signing out', async () => {
  const browser = makeBrowser({ token: 'token of ada' });
  const [first, second] = [browser.openTab(), browser.openTab()];
  await settle();
  await first.authentication.logout();
  await settle();
  expect([first.questions, second.questions.map((question) => question.title)]).toEqual([[], [title('LOGGED_OUT')]]);
  // The second tab stays on its screen while the dialog is open, so its user can still see the
  // work there.
  expect(second.go).not.toHaveBeenCalled();
  await second.answer();
  expect(second.go).toHaveBeenCalledExactlyOnceWith('logout');
});

test('a user who has signed in again before closing the dialog stays signed in', async () => {
  const browser = makeBrowser({ token: 'token of ada' });
  const [first, second] = [browser.openTab(), browser.openTab()];
  await settle();
  await first.authentication.logout();
  await settle();
  // The dialog about the sign-out is still open in the second tab while this happens.
  await first.authentication.login('ada', 'right');
  await settle();
  await second.answer();
  // Going to the logout screen now would end the new session. The second tab reloads instead, and
  // opens no second dialog for the sign-in.
  expect([second.go.mock.calls, second.reload.mock.calls.length, browser.sdk.token, second.questions.length]).toEqual([
    [],
    1,
    'token of ada',
    1,
  ]);
});

test('other tabs are notified of signing in, also as another user', async () => {
  const browser = makeBrowser();
  const [first, second] = [browser.openTab(), browser.openTab()];
  await settle();
  await first.authentication.login('ada', 'right', null, '/list');
  await settle();
  // The leading slash of '/list' is removed, and the sign-in screen is replaced in the history.
  expect(first.go).toHaveBeenCalledExactlyOnceWith('list', {}, { location: 'replace' });
  expect([first.authentication.currentUser?.fullname, first.questions]).toEqual(['Ada', []]);
  expect(second.questions.map((question) => question.title)).toEqual([title('LOGGED_IN')]);
  await second.answer();
  expect(second.reload).toHaveBeenCalledOnce();

  // The reload of the second tab is a mere spy, so its old service lives on. A new tab starts with
  // Ada as its user, as a reloaded one would.
  const third = browser.openTab();
  await settle();
  await first.authentication.loginWithToken('token of bob');
  await settle();
  expect(third.questions.map((question) => question.title)).toEqual([title('USER_CHANGED')]);
  // The tab goes on showing Ada until its user closes the dialog, although the data SDK already
  // holds Bob.
  expect(third.authentication.currentUser?.fullname).toBe('Ada');
  // Clears the earlier commands, so that the comparison below shows what closing the dialog
  // causes.
  browser.sdk.calls.length = 0;
  await third.answer();
  expect([browser.sdk.calls, third.reload.mock.calls.length]).toEqual([['clearOfflineStorage'], 1]);
});

test('a failed sign-in leaves no token; a screen that does not open does not fail the sign-in', async () => {
  const browser = makeBrowser();
  const { authentication, go, goBackToLastState } = browser.openTab();
  await settle();
  await expect(authentication.login('ada', 'wrong')).rejects.toEqual({ code: TavrinErrorCodes.PASSWORD_MISMATCH.code });
  // The service removes the token itself after a failed `login`, whatever the command left behind.
  expect(browser.sdk.calls.at(-1)).toBe('clearAccessToken');
  expect(goBackToLastState).not.toHaveBeenCalled();

  // The router can return a transition that is already invalid. The service then falls back to the
  // last state at once, so the test need not wait.
  go.mockReturnValueOnce(Object.assign(Promise.resolve(), { transition: { valid: () => false } }));
  authentication.onAfterLogin({ nextState: 'list' });
  expect(goBackToLastState).toHaveBeenCalledOnce();

  // From here on, each navigation rejects. The sign-in has succeeded by then, so `login` must
  // still resolve.
  go.mockRejectedValue(new Error('superseded'));
  await authentication.login('ada', 'right', null, 'list');
  expect(browser.sdk.token).toBe('token of ada');
});

test('after a failed sign-in, the tab is still notified of a later one in another tab', async () => {
  const browser = makeBrowser();
  const [first, second] = [browser.openTab(), browser.openTab()];
  await settle();
  // The failed attempt changes no user, so nothing takes the mark for an own change. If it stayed,
  // the sign-in of the second tab would be mistaken for one by this tab.
  await expect(first.authentication.login('ada', 'wrong')).rejects.toBeTruthy();
  await second.authentication.login('ada', 'right');
  await settle();
  expect(first.questions.map((question) => question.title)).toEqual([title('LOGGED_IN')]);
});

test('after a failed sign-out, the tab is still notified of a later one in another tab', async () => {
  const browser = makeBrowser({ token: 'token of ada' });
  const [first, second] = [browser.openTab(), browser.openTab()];
  await settle();
  browser.sdk.failure = { code: TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.code };
  // The same rule as for the failed sign-in: the mark has to go when the request rejects, or the
  // later sign-out would pass without a dialog.
  await expect(first.authentication.logout()).rejects.toEqual(browser.sdk.failure);
  browser.sdk.failure = null;
  await second.authentication.logout();
  await settle();
  expect(first.questions).toHaveLength(1);
});

test('a session that was ended on another device ends here, even if its user is stored', async () => {
  // The stored user loads without a request. The first sync is what meets the refusal, and it
  // leads to the dialog and to the removal of the token.
  const atStart = makeBrowser({ token: 'ended', user: ada });
  const tab = atStart.openTab();
  await settle();
  expect([tab.questions.length, atStart.sdk.token]).toEqual([1, null]);

  const later = makeBrowser({ token: 'token of ada', user: ada });
  const { $rootScope, questions } = later.openTab();
  await settle();
  const failScreen = () =>
    $rootScope.$emit('$stateChangeError', { name: 'list' }, {}, { name: 'index' }, {}, { detail: TavrinErrorCodes.UNAUTHENTICATED });
  // The token is still valid here. An unauthenticated screen alone is no proof, so the service
  // asks the server and keeps the session.
  failScreen();
  await settle();
  expect(questions).toEqual([]);
  // Written directly instead of with `setToken`, so the tab hears nothing of it, as when the
  // session ends on the server.
  later.sdk.token = 'ended';
  failScreen();
  // Two screens failing at the same time must lead to a single dialog.
  failScreen();
  await settle();
  expect([questions.length, later.sdk.token]).toEqual([1, null]);
});

test('a rejected request ends the session, unless the token has been replaced in the meantime', async () => {
  // The service waits before it checks a refused token. Faking just `setTimeout` skips that wait.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const browser = makeBrowser({ token: 'token of ada', user: ada });
  const { $rootScope, questions } = browser.openTab();
  await vi.advanceTimersByTimeAsync(100);
  // `meanwhile` runs after the refusal but before the check, since the timers are advanced last.
  // The 5000 ms are longer than the service waits.
  const refuse = async (meanwhile = () => {}) => {
    $rootScope.$emit('tavrin-access-token-refused');
    meanwhile();
    await vi.advanceTimersByTimeAsync(5000);
  };
  await refuse();
  expect(questions).toEqual([]);
  // A token is checked once, so the second refusal needs a new one. 'replaced' is unknown to the
  // server, but 'token of ada' takes its place before the check, which then succeeds.
  browser.setToken('replaced');
  await refuse(() => browser.setToken('token of ada'));
  expect(questions).toEqual([]);
  // This time nothing replaces the token, so the check is refused and the session ends.
  browser.setToken('ended');
  await refuse();
  expect([questions.length, browser.sdk.token]).toEqual([1, null]);
  vi.useRealTimers();
});

test('a page with its own data SDK uses the cookie when it receives the focus', async () => {
  const browser = makeBrowser({ token: 'token of ada' });
  // An empty value gets a maximum age of 0, which deletes the cookie.
  const setCookie = (value: string) => {
    // biome-ignore lint/suspicious/noDocumentCookie: as the service writes it
    document.cookie = `access_token=${encodeURIComponent(value)}; Path=/; Max-Age=${value ? 99 : 0}`;
  };
  setCookie('token of ada');
  const { hasFocus$, questions } = browser.openTab({ cookie: true });
  const focus = async () => {
    // The page already has the focus, so it has to lose it first for `true` to be a change.
    hasFocus$.setValue(false);
    hasFocus$.setValue(true);
    await settle();
  };
  await settle();
  browser.sdk.calls.length = 0;
  await focus();
  // Cookie and token are equal, so receiving the focus causes no command.
  expect(browser.sdk.calls).toEqual([]);
  setCookie('token of bob');
  await focus();
  expect([browser.sdk.calls, questions.map((question) => question.title)]).toEqual([['loginViaToken'], [title('USER_CHANGED')]]);

  browser.sdk.calls.length = 0;
  // A missing cookie means that the user has signed out elsewhere, so the tab drops its session
  // locally, without the `logout` command.
  setCookie('');
  await focus();
  expect(browser.sdk.calls).toEqual(['internalLogout']);
  setCookie('old');
  await focus();
  // The second focus adds no command: 'old' was refused the first time and is not tried again.
  await focus();
  expect(browser.sdk.calls).toEqual(['internalLogout', 'loginViaToken', 'clearAccessToken']);
});

test('settings of a visitor are stored for the tab, and override those of the language', async () => {
  const { authentication, TavrinStore } = makeBrowser().openTab();
  await settle();
  expect(authentication.getUserSettings()).toMatchObject({ language: 'en', dateFormat: 'MM/DD/YYYY', soundEnabled: true });
  await authentication.updateUserSettings({ dateFormat: 'DD.MM.YYYY' });
  expect(authentication.getUserSettings()).toMatchObject({ language: 'en', dateFormat: 'DD.MM.YYYY' });
  // A visitor has no account to save to, so nothing is sent.
  expect(TavrinStore.dispatch).not.toHaveBeenCalled();
});

test('a changed setting is returned immediately, and reverted if it cannot be saved', async () => {
  const browser = makeBrowser({ token: 'token of ada', user: ada });
  const { authentication, TavrinStore } = browser.openTab();
  await settle();
  await authentication.requestCurrentUser();
  let refuse!: (error: Error) => void;
  // Leaves the request open, so that the test can look at the setting before and after the
  // refusal. The settings of `ada` have a language, so no background change uses up this single
  // return value.
  TavrinStore.dispatch.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)) as never);
  const refused = authentication.updateUserSettings({ dateFormat: 'DD.MM.YYYY' }).catch(() => {});
  expect(authentication.getUserSettings().dateFormat).toBe('DD.MM.YYYY');
  refuse(new Error('refused'));
  await refused;
  expect(authentication.getUserSettings().dateFormat).not.toBe('DD.MM.YYYY');
});

test('a failed change of one connector keeps what another change has saved meanwhile', async () => {
  const browser = makeBrowser({ token: 'token of ada', user: { ...ada, tokens: { trello_token: 'old' } } });
  const { authentication, changeTokensForMe } = browser.openTab();
  await authentication.requestCurrentUser();
  let refuse!: (error: Error) => void;
  changeTokensForMe.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)));
  const refused = authentication.changeConnectors({ trello_token: null });
  // The new value is visible before the server has answered.
  expect(authentication.currentUser!.tokens.trello_token).toBeNull();
  // The response still contains the old Trello token, but this change concerns `asana_token`, so
  // just that key is taken from it.
  changeTokensForMe.mockResolvedValueOnce({ trello_token: 'old', asana_token: 'new' });
  await authentication.changeConnectors({ asana_token: 'new' });
  refuse(new Error('refused'));
  await expect(refused).rejects.toThrow('refused');
  // The failed change restores its own key, from null to 'old'. Restoring the whole former object
  // would lose `asana_token`.
  expect(authentication.currentUser!.tokens).toEqual({ trello_token: 'old', asana_token: 'new' });
});

test('sanitizes the next state, and returns a name for guests', () => {
  // The method is passed without its object, so it must not depend on `this`. Of the names tried,
  // the router knows 'list' and 'logout'; 'nowhere', empty paths and values that are no strings
  // give null.
  const { authentication } = makeBrowser().openTab();
  // a link that signs in does not sign out again
  expect(['/list', '//list', 'logout', 'nowhere', '///', null, {}].map(authentication.sanitizeNextState)).toEqual([
    'list',
    'list',
    null,
    null,
    null,
    null,
    null,
  ]);
  expect([authentication.getFullname(null), authentication.getInitials(null)]).toEqual(['ORGANIZATION_GUEST', 'GU']);
});
