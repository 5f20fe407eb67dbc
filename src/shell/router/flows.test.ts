import { expect, test, vi } from 'vitest';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { beginningOfToken, issuedTokenCookie } from '../../shared/signInCookies';
import { withQueryItem } from '../../shared/urls';
import { getOwnPath } from './ownPath';
import { getDockSettingsFromUrl } from './publicPage';
import { isBrowserSupported } from './resolves';
import { guardSignInOnPublicHost } from './signInStates';
import { ada, openUrl } from './testing/openUrl';

const pending = () => new Promise<any>(() => {});

test('only accepts its own host from a URL', () => {
  const page = 'https://fendra.tavrin.example/pw/1';
  const cases = [
    ['/c/abc?v=1#top', '/c/abc?v=1#top'],
    ['https://fendra.tavrin.example/w/wsp', '/w/wsp'],
    ['https://fendra.tavrin.example//evil.example', '/evil.example'],
    ['https://evil.example/c/abc', null],
    ['//evil.example', null],
    ['/\\evil.example', null],
    ['\\\\evil.example', null],
    ['\t//evil.example', null],
    ['http://fendra.tavrin.example/', null],
    ['javascript:alert(1)', null],
    ['data:text/html,x', null],
    ['', null],
    [undefined, null],
  ];
  expect(cases.map(([address]) => [address, getOwnPath(address, page)])).toEqual(cases);
});

test('malicious URLs stay on the host', async () => {
  const cases = [
    ['/pw/open?redirect=/c/abc/', '/c/abc/'],
    ['/pw/open?redirect=//evil.example', '/'],
    ['/pw/open', '/'],
    ['/i/abc/..%2F..%2Fapi/', '/i/abc/..%2F..%2Fapi/'],
  ];
  const opened = [];
  for (const [address] of cases) {
    const page = await openUrl(address, { user: ada });
    opened.push([address, page.getUrl()]);
    expect(page.visited).toEqual([]);
  }
  expect(opened).toEqual(cases);
});

test('a sign-in link: the token is removed from the URL and signs in; an invalid one opens the sign-in dialog', async () => {
  const signedIn: string[] = [];
  let user: object | null = null;
  const authentication = (loginWithToken: (token: string) => Promise<unknown>) => ({
    AuthenticationService: {
      isGuest: () => !user,
      isRegistered: () => Boolean(user),
      isAuthenticated: () => Boolean(user),
      checkAuthenticated: async () => Boolean(user),
      requestCurrentUser: async () => user,
      isCurrentAppInstalled: () => true,
      onAfterLogin: vi.fn(),
      onChange: () => () => {},
      loginWithToken,
    },
  });

  const good = authentication(async (token) => {
    signedIn.push(token);
    user = ada;
    return ada;
  });
  // somebody else's link
  const foreign = await openUrl('/login?token=secret', { provide: good });
  expect([foreign.state, foreign.dialogs.length, signedIn]).toEqual(['login', 1, []]);

  const openIssued = (token: string, query: string, options: Parameters<typeof openUrl>[1]) => {
    // biome-ignore lint/suspicious/noDocumentCookie: the other interface is missing in the test's page
    document.cookie = `${issuedTokenCookie}=${beginningOfToken(token)}`;
    return openUrl(`/login?token=${token}${query}`, options);
  };
  const page = await openIssued('secret', '&nextState=oauthClients', { provide: good });
  expect(signedIn).toEqual(['secret']);
  expect(page.getUrl()).toBe('/login?nextState=oauthClients');
  expect(good.AuthenticationService.onAfterLogin).toHaveBeenCalledWith({ nextState: 'oauthClients' });

  user = null;
  const refused = await openIssued('old', '', { provide: authentication(() => Promise.reject({ code: 'A1', statusCode: 401 })) });
  expect([refused.state, refused.getUrl(), refused.dialogs.length, refused.errors]).toEqual(['login', '/login', 1, []]);

  // a missing connection does not mean that the token was refused
  const offline = await openIssued('good', '', {
    provide: authentication(() => Promise.reject({ code: 'S6', statusCode: 503 })),
  });
  expect(offline.errors).toMatchObject([{ code: 'S6' }]);
  expect(JSON.stringify(offline.injector.get('TavrinHistoryService').getLastStateParams())).not.toContain('good');
});

test('a failure is shown and keeps the requested URL; a visitor returns to the requested screen after signing in', async () => {
  const page = await openUrl('/', { user: ada });
  page.injector.get('$state').go('list', { listShortId: 'gone' });
  await page.rest();
  expect(page.errors).toMatchObject([{ code: 'C2' }]);
  expect([page.state, page.getUrl()]).toEqual(['index', '/c/gone/']);
  // further navigation works normally
  page.injector.get('$state').go('workspace', { workspaceShortId: 'wsp' });
  await page.rest();
  expect(page.getUrl()).toBe('/w/wsp');
  expect(page.injector.get('TavrinHistoryService').getLastState()).toMatchObject({ name: 'index' });

  const visitor = await openUrl('/c/abc');
  visitor.injector.get('$state').go('userView', { viewAllId: 'vw' });
  await visitor.rest();
  expect([visitor.state, visitor.errors]).toEqual(['login', []]);
  const history = visitor.injector.get('TavrinHistoryService');
  expect([history.getLastState(), history.getLastStateParams()]).toMatchObject([{ name: 'userView' }, { viewAllId: 'vw' }]);
  // switch to another sign-in screen in between
  visitor.injector.get('$state').go('register');
  await visitor.rest();
  expect(history.getLastState()).toMatchObject({ name: 'userView' });

  // the server does not reveal to visitors whether a private list exists
  const invited = await openUrl('/c/private/', { provide: { tavrinIsInsideAnIframe: false } });
  expect([invited.state, invited.errors]).toEqual(['login', []]);
  expect(invited.injector.get('TavrinHistoryService').getLastStateParams()).toMatchObject({ listShortId: 'private' });
});

test('a request without a response says that the screen needs a connection', async () => {
  // the client has not noticed yet that it is offline
  const descriptionId = TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.descriptionTranslateId;
  const TavrinRest = { get: () => Promise.reject({ status: -1, data: { error: { description: 'Offline', descriptionId } } }) };
  const page = await openUrl('/templates', { user: ada, provide: { TavrinRest } });
  expect(page.errors).toMatchObject([{ descriptionId }]);
});

test('a list stays open until another screen has loaded', async () => {
  const page = await openUrl('/c/abc/', { user: ada });
  const $state = page.injector.get('$state');
  const CollectionService = page.injector.get('CollectionService');
  const list: any = { id: 1, name: 'Winter lectures' };
  CollectionService.setList(list);
  $state.go('list', { listShortId: 'gone' });
  await page.rest();
  expect([page.errors.length, CollectionService.getList()]).toEqual([1, list]);
  $state.go('index');
  await page.rest();
  expect(CollectionService.getList()).toBeNull();
});

test.each([
  ['a visitor', null, 'login'],
  ['a user', ada, 'index'],
])('closing the dialog for a forgotten password does not leave %s on an empty page', async (_, user, next) => {
  let cancel: () => void = () => {};
  const open = () => new Promise((_resolve, reject) => (cancel = reject as () => void));
  const provide = { AuthenticationControllerPasswordResetInitDialog: { STATES: {}, PasswordResetDialog: () => ({ open }) } };
  const page = await openUrl('/passwordreset', { user, provide });
  expect(page.state).toBe('passwordresetInit');
  cancel();
  await page.rest();
  expect(page.state).toBe(next);
});

test('a session that the server rejects does not cause a redirect loop', async () => {
  const page = await openUrl('/', { user: ada });
  const refuse = () => Promise.reject({ code: 'UNAUTHENTICATED', statusCode: 401 });
  const store: any = page.injector.get('TavrinStore');
  store.userViews = () => ({ loadUsingAllId: refuse });
  store.syncCurrentUser = vi.fn(refuse);
  const open = async () => {
    page.injector.get('$state').go('userView', { viewAllId: 'vw' });
    await page.rest();
  };
  // dialogs that keep the session notify the user
  await open();
  expect([page.state, page.errors, store.syncCurrentUser.mock.calls.length]).toEqual(['index', [], 1]);
  store.syncCurrentUser = async () => ada;
  await open();
  expect([page.state, page.errors]).toMatchObject(['index', [{ code: 'UNAUTHENTICATED' }]]);
});

test('going back from a sign-in screen opens the home screen', async () => {
  const page = await openUrl('/login');
  const history = page.injector.get('TavrinHistoryService');
  const go = vi.spyOn(page.injector.get('$state'), 'go').mockImplementation(pending as any);
  history.goBackToLastState();
  expect(go).toHaveBeenLastCalledWith('index', {}, {});
  history.setLastState('list', { listShortId: 'abc', token: 'secret' });
  history.goBackToLastState();
  expect(go).toHaveBeenLastCalledWith('list', { listShortId: 'abc' }, {});
  history.goBackToLastState({ forceReload: true });
  expect(page.visited).toEqual(['/c/abc/']);
  history.setLastState('verifyEmail');
  history.goBackToLastState();
  expect(go).toHaveBeenLastCalledWith('index', {}, {});
});

test('states wait until the edition is installed, except signing out', async () => {
  const logout = vi.fn(pending);
  const notInstalled = { SharedAppLogic: { installApp: pending, getCurrentAppName: () => 'Tavrin' } };
  const AuthenticationService = {
    getCurrentUserId: () => ada.id,
    isGuest: () => false,
    isRegistered: () => true,
    isCurrentAppInstalled: () => false,
    checkAuthenticated: async () => true,
    requestCurrentUser: async () => ada,
    onChange: () => () => {},
    logout,
  };
  const page = await openUrl('/', { user: ada, provide: { ...notInstalled, AuthenticationService } });
  expect(page.state).toBe('');
  page.injector.get('$state').go('logout');
  await page.rest();
  expect(logout).toHaveBeenCalledTimes(1);
});

test('signing out asks for confirmation if there are unsent changes', async () => {
  const confirmAsBoolean = vi.fn(async () => false);
  const logout = vi.fn(pending);
  const page = await openUrl('/', {
    user: ada,
    provide: { TavrinConfirmService: { confirmAsBoolean } },
    queue: [{ action: 'UPDATE_LIST_ENTRY', identifiers: {}, payload: { name: 'Clock' }, error: {} }],
  });
  vi.spyOn(page.injector.get('AuthenticationService'), 'logout').mockImplementation(logout);
  const signOut = async () => {
    page.injector.get('$state').go('logout');
    await page.rest();
    return [confirmAsBoolean.mock.calls.length, logout.mock.calls.length, page.state];
  };
  expect(await signOut()).toEqual([1, 0, 'index']);
  expect(confirmAsBoolean).toHaveBeenCalledWith(expect.objectContaining({ text: expect.stringContaining('Clock') }));
  confirmAsBoolean.mockResolvedValue(true);
  expect(await signOut()).toEqual([2, 1, 'index']);
});

test('closing an entry above a page with several lists shows the page, and leaving the page closes the entry', async () => {
  let options: any;
  const cancel = vi.fn((_reason: string) => options.onToggle({ isOpen: false }));
  const dialog = {
    open(opened: object) {
      options = opened;
      return pending();
    },
    cancel,
  };
  const replaceSelectionGlobally = vi.fn();
  const provide = {
    tavrinLazyLoad: { load: async () => ({}), makeDialog: () => async () => dialog },
    CollectionServiceSelectedEntries: { replaceSelectionGlobally },
    TavrinRecentListEntriesService: { setMostRecentListEntry() {} },
  };
  const page = await openUrl('/w/wsp/i/abc/42', { user: ada, provide });
  expect(replaceSelectionGlobally).toHaveBeenLastCalledWith([{ listId: 1, selectedUuids: ['e'], deprecatedEntries: false }]);

  options.onToggle({ isOpen: false });
  await page.rest();
  expect([page.state, page.params.workspaceShortId]).toEqual(['workspace', 'wsp']);

  page.injector.get('$state').go('workspace.entry', { listShortId: 'abc', entryAllId: '43' });
  await page.rest();
  page.injector.get('$state').go('index');
  await page.rest();
  expect(cancel).toHaveBeenLastCalledWith('globalView:onExit');
  expect(page.state).toBe('index');
  expect(replaceSelectionGlobally).toHaveBeenLastCalledWith();
});

test('an OAuth client receives the response at its redirect URI', async () => {
  const ask = async (request: object, authorizeOAuthRequest = async () => ({ redirectUri: 'robot://granted' })) => {
    const page = await openUrl('/', { user: ada });
    Object.assign(page.injector.get('TavrinStore'), {
      getOAuthAuthorizationRequestData: async () => ({ client: {}, redirectUri: 'https://robot.example/back?a=1#b', ...request }),
      authorizeOAuthRequest,
    });
    page.injector.get('$state').go('oauthAuthorization', { requestKey: 'key' });
    await page.rest();
    return page.visited;
  };
  expect(await ask({})).toEqual([]);
  expect(await ask({ prompt: 'none' })).toEqual(['https://robot.example/back?a=1&error=access_denied#b']);
  expect(await ask({ prompt: 'none', hasExistingToken: true })).toEqual(['robot://granted']);
  expect(await ask({ client: { isFirstParty: true } })).toEqual(['robot://granted']);
  expect(await ask({ client: { isFirstParty: true } }, () => Promise.reject(new Error('no')))).toEqual([
    'https://robot.example/back?a=1&error=server_error#b',
  ]);
  expect(await ask({ prompt: 'none', redirectUri: 'java\tscript:alert(1)' })).toEqual([]);
  expect(withQueryItem('https://robot.example/back', 'error=x')).toBe('https://robot.example/back?error=x');
});

test('a submitted form notifies the page that embeds it, and can be filled in again', async () => {
  const told = vi.spyOn(window.parent, 'postMessage').mockImplementation(() => {});
  const forms: any[] = [];
  const successPages: any[] = [];
  let submit: (entry: object) => void = () => {};
  const provide = {
    tavrinIsInsideAnIframe: true,
    FormService: { getPagesForView: () => ['page'], buildSuccessPage: () => ({}) },
    FormDialog(parameters: object) {
      forms.push(parameters);
      return { open: () => new Promise((resolve) => (submit = resolve)), cancel() {} };
    },
    FormSuccessPageDialog(parameters: object) {
      successPages.push(parameters);
      return { open: pending, cancel: vi.fn() };
    },
  };
  const page = await openUrl('/f/abc?v=form&entryDefaults={"a":1}&entry={broken', { provide });
  expect(forms).toMatchObject([{ entryDefaults: { a: 1 }, entryOverwrites: {}, cancelable: false, pages: ['page'] }]);
  expect(document.body.className).toContain('tavrin-show-form-in-fullscreen');

  submit({ id: 1 });
  await page.rest();
  successPages[0].restartForm();
  await page.rest();
  submit({ id: 2 });
  await page.rest();
  expect(told.mock.calls.map(([message]) => message)).toMatchObject([
    { type: 'tavrin-form-submit', entry: { id: 1 }, list: { id: 1 } },
    { type: 'tavrin-form-submit', entry: { id: 2 } },
  ]);
  told.mockRestore();

  page.injector.get('$state').go('formView', { listShortId: 'abc', v: 'other' });
  await page.rest();
  expect(page.errors).toMatchObject([{ code: 'C2' }]);
  page.injector.get('$state').go('list', { listShortId: 'abc' });
  await page.rest();
  expect(document.body.className).not.toContain('tavrin-show-form-in-fullscreen');
});

test('the URL of a public list docks and closes panels', () => {
  const keys = ['filters', 'listViews', 'wikiNavigation'];
  expect(getDockSettingsFromUrl({ dockLeft: 'listViews,,filters', dockRight: 'filters', keys })).toEqual({
    filters: { sortOrder: 1, isOpen: true, dockMode: 'innerLeft' },
    listViews: { sortOrder: 0, isOpen: true, dockMode: 'innerLeft' },
    wikiNavigation: { sortOrder: 0, isOpen: false, dockMode: 'none' },
  });
});

test('nobody can sign in on the public host, and old browsers show a message', () => {
  const declaration = { url: '/login', resolve: { own: () => 1 } };
  expect(guardSignInOnPublicHost(declaration, 'fendra.tavrin.example')).toBe(declaration);
  expect(guardSignInOnPublicHost(declaration, 'public.tavrin.example')).toEqual({ url: '/login', views: {}, onEnter: expect.anything() });

  const userAgent = (version: string) => `Mozilla/5.0 (compatible; MSIE ${version}; Windows NT 6.1; Trident/5.0)`;
  const page = { indexedDB: {} };
  expect(isBrowserSupported({ userAgent: navigator.userAgent, page })).toBe(true);
  expect(isBrowserSupported({ userAgent: navigator.userAgent, page: {} })).toBe(false);
  expect(isBrowserSupported({ userAgent: userAgent('9.0'), page })).toBe(false);
  expect(isBrowserSupported({ userAgent: userAgent('10.0'), page })).toBe(true);
});
