/*
 * Opens tables of URLs in the client, one table for each kind of visitor, and compares the state
 * and parameters in which each URL settles. The expected state is the final one after redirects,
 * so an old URL is listed with the state that replaces it. A second test matches the same URLs
 * against the router's rules without opening them, and fails when a declared state is reached by
 * none of them. Both tests share the tables, so a case that looks redundant for the first may be
 * the one that covers a state in the second.
 */
import { expect, test } from 'vitest';
import { ada, openUrl } from './testing/openUrl';

/**
 * The operator differs from `ada` in this flag alone, so a different outcome can only come from
 * the flag.
 */
const operator = { ...ada, isSuperAdmin: true };

/** The URL, the expected state, and the expected parameters. */
type Case = [address: string, state: string, params?: Record<string, unknown>];

/**
 * The third element names just the parameters to compare; others that the state may have are
 * ignored. Values are written as the router holds them: '42' stays a string, while
 * focusedListEntryUuids becomes an array even for a single value. View URLs such as /calendar
 * expect 'vw', the default shortId of the views that openUrl serves, and lists use 'abc', the one
 * list id that its getList accepts. /msteams and /msteams/tab belong to abstract states, which
 * cannot be opened, so they end at index like an unknown URL.
 */
const forUsers: Case[] = [
  ['/', 'index'],
  ['/nowhere/at/all', 'index'],

  ['/c/abc/winter-lectures?v=xyz', 'list', { listShortId: 'abc', listName: 'winter-lectures', v: 'xyz' }],
  ['/c/abc?v=xyz&hide=filters&dockLeft=views', 'list', { v: 'xyz', hide: 'filters', dockLeft: 'views' }],
  ['/i/abc/42/lamps?v=xyz', 'list.entry', { entryAllId: '42', entryName: 'lamps', v: 'xyz' }],
  ['/i/abc/42?iframesource=msteams', 'list.entry', { entryAllId: '42', iframesource: 'msteams' }],
  ['/f/abc/lectures?v=form&entry={}', 'formView', { v: 'form', entry: '{}' }],
  ['/f/abc?v=form', 'formView', { v: 'form' }],
  ['/graph/abc?focusedListEntryUuids=one', 'outlineGraph', { focusedListEntryUuids: ['one'] }],
  ['/w/wsp?v=xyz', 'workspace', { workspaceShortId: 'wsp', v: 'xyz' }],
  ['/w/wsp/i/abc/42', 'workspace.entry', { entryAllId: '42' }],
  ['/view/vw?filterByTagId=3', 'userView', { viewAllId: 'vw', filterByTagId: '3' }],
  ['/view/vw/i/abc/42', 'userView.entry', { entryAllId: '42' }],

  ['/calendar', 'userView', { viewAllId: 'vw' }],
  ['/my-favorites', 'userView', { viewAllId: 'vw' }],
  ['/my-team', 'userView', { viewAllId: 'vw' }],
  ['/today', 'userView', { viewAllId: 'vw' }],
  ['/agenda', 'userView', { viewAllId: 'vw' }],
  ['/all', 'userView', { viewAllId: 'vw' }],
  ['/done', 'userView', { viewAllId: 'vw' }],
  ['/dashboard', 'userView', { viewAllId: 'vw' }],
  ['/board', 'userView', { viewAllId: 'vw' }],
  ['/bar-chart', 'userView', { viewAllId: 'vw' }],
  ['/pie-chart', 'userView', { viewAllId: 'vw' }],
  ['/resource-planning', 'userView', { viewAllId: 'vw' }],
  ['/files', 'userView', { viewAllId: 'vw' }],
  ['/templates', 'templates.categories', { categoryId: '8' }],
  ['/templates/4', 'templates.details', { templateId: '4' }],
  ['/templates/categories/9', 'templates.categories', { categoryId: '9' }],
  ['/templates/categories/9/4', 'templates.categories.template', { categoryId: '9', templateId: '4' }],
  ['/desktop-app-landing-page', 'index'],
  ['/desktop-app-features', 'index'],

  ['/debug', 'debug'],
  ['/debug/tavrin-ui-list', 'debug.tavrinUiList'],
  ['/debug/tavrin-ui-dialog', 'debug.tavrinUiDialog'],
  ['/debug/icons', 'debug.tavrinIcons'],
  ['/debug/connection', 'debug.connection'],
  ['/debug/routes', 'debug.routes'],

  ['/docs/api', 'apiDocumentation.overview', { page: 'introduction' }],
  ['/docs/api/overview/start', 'apiDocumentation.overview', { page: 'start' }],
  ['/docs/api/type/List', 'apiDocumentation.type', { typeId: 'List' }],
  ['/docs/api/lists/create', 'apiDocumentation.route', { group: 'lists', route: 'create' }],

  ['/browser-not-supported', 'browserNotSupported'],
  ['/account-deleted', 'index'],
  ['/add-item', 'globalAddEntry'],
  ['/mobile-app-landing-page', 'index'],
  ['/login', 'index'],
  ['/login?nextState=oauthClients', 'oauthClients'],
  ['/login/sso', 'ssoLogin'],
  ['/register', 'index'],
  ['/register?verify=me', 'register'],
  ['/pw/open', 'index'],
  ['/profile?tab=integrations', 'index'],
  ['/organization', 'index'],
  ['/emails/verify/mail/1700000000/hash', 'verifyEmail', { emailShortId: 'mail', timestamp: '1700000000', hash: 'hash' }],
  ['/passwordreset', 'passwordresetInit'],
  ['/passwordreset/finish/ada/hash', 'passwordresetFinish', { userShortId: 'ada', hash: 'hash' }],
  ['/organization-invite/ada/hash', 'organizationInvite', { userShortId: 'ada' }],
  ['/organization-acquisition/3/hash', 'organizationAcquisition', { organizationId: '3' }],
  ['/logout', 'logout'],
  ['/developer', 'oauthClients'],
  ['/authorize?requestKey=key', 'oauthAuthorization', { requestKey: 'key' }],

  ['/collections-redirect/abc?hide=views', 'list', { listShortId: 'abc', hide: 'views' }],
  ['/collections/abc/views/xyz?dockLeft=filters', 'list', { v: 'xyz', dockLeft: 'filters' }],
  ['/collections/abc/entries/42', 'list.entry', { entryAllId: '42' }],
  ['/collections/abc/views/xyz/entries/42', 'list.entry', { entryAllId: '42', v: 'xyz' }],
  ['/my-team/entries/abc/42', 'list.entry', { entryAllId: '42' }],
  ['/calendar/entries/abc/42', 'list.entry', { entryAllId: '42' }],
  ['/my-favorites/entries/abc/42', 'list.entry', { entryAllId: '42' }],
  ['/documentation#/lists/abc/sections/1/entries/42?x', 'list.entry', { listShortId: 'abc', entryAllId: '42' }],

  ['/msteams', 'index'],
  ['/msteams/tab', 'index'],
];

/**
 * The mapping adds the common prefixes: 'organizations/3?appType=fendra' with
 * 'organizationDetails' becomes '/admin/organizations/3?appType=fendra' with
 * 'admin.organizationDetails'. Rows without parameters get undefined as their third element, which
 * the defaults in the test turn into an empty object.
 */
const forOperators: Case[] = [
  ['summary', 'summary'],
  ['statistics', 'statistics'],
  ['retention', 'retention'],
  ['organizations', 'organizations'],
  ['registrations', 'registrations'],
  ['user-search', 'userSearch'],
  ['active-users', 'activeUsers'],
  ['cold-storage', 'coldStorage'],
  ['backgrounds', 'backgrounds'],
  ['oauth', 'oauth'],
  ['automations?startDate=1', 'automations', { startDate: '1' }],
  ['organizations/3?appType=fendra', 'organizationDetails', { organizationId: '3', appType: 'fendra' }],
].map(([address, state, params]) => [`/admin/${address}`, `admin.${state}`, params]) as Case[];

/**
 * Some URLs are repeated from the table for users because they end elsewhere without a session:
 * '/' opens register here, but index there. A case that expects login also checks that no error
 * dialog was requested, since a recorded error would take the place of the state name.
 */
const forVisitors: Case[] = [
  ['/', 'register'],
  ['/nowhere/at/all', 'register'],
  ['/c/abc', 'list'],
  ['/f/abc?v=form', 'formView'],
  ['/login?errorCode=A1', 'login', { errorCode: 'A1' }],
  ['/register?verify=me', 'register', { verify: 'me' }],
  ['/account-deleted', 'accountHasBeenDeleted'],
  ['/mobile-app-landing-page', 'mobileAppLandingPage'],
  ['/pw/closed', 'authenticate-password-protected-access'],
  ['/organization-invite/ada/hash', 'organizationInvite'],
  // only for signed-in users
  ['/add-item', 'login'],
  ['/view/vw', 'login'],
  ['/developer', 'login'],
  ['/organization-acquisition/3/hash', 'login'],
  ['/authorize?requestKey=key', 'login'],
  ['/profile', 'login'],
  ['/organization', 'login'],
];

/**
 * For keys other than this one, `false || undefined` gives undefined, as if they were not
 * configured. Without the true value for this key, the resolve of the msteams state would go to
 * msteams-unsupported instead of opening the requested page.
 */
const teams = { appConfig: { get: (key: string) => key === 'supportsMSTeamsIntegration' || undefined, getInContext: () => null } };
/**
 * The cases for msteams.authenticate hold only when the client considers itself inside a frame.
 * Otherwise that state redirects to the sign-in, which sends a signed-in user on to
 * msteams.authenticated. The URLs for tab lists expect 'list', because msteams.tab.list merely
 * redirects there and adds the `hide` parameter.
 */
const inTeams: Case[] = [
  ['/msteams/unsupported', 'msteams-unsupported'],
  ['/msteams/authenticate', 'msteams.authenticate'],
  ['/msteams/tab/config', 'msteams.tab.config', { iframesource: 'msteams' }],
  ['/msteams/tab/c/abc', 'list', { listShortId: 'abc', iframesource: 'msteams', hide: 'workspaceLists' }],
  ['/msteams/connector/config', 'msteams.connector-config'],
  ['/msteams/bot/logout', 'msteams.bot-logout'],
  ['/msteams/authenticated', 'msteams.authenticated'],
  ['/msteams/tab-logged-out?iframesource=msteams', 'msteams.authenticate'],
  ['/msteams/tab-landing', 'msteams.tab.config'],
  ['/msteams/tab-redirect/abc', 'list', { listShortId: 'abc', hide: 'workspaceLists' }],
  ['/msteams/tab-login-start', 'msteams.authenticated'],
  ['/msteams/tab-login-end', 'msteams.authenticated'],
  ['/msteams/connector-landing', 'msteams.connector-config'],
  ['/msteams/bot-logout?immediateLogout=true', 'msteams.bot-logout', { immediateLogout: 'true' }],
];

/**
 * Answers for further services that states ask for while they open. The promises that never settle
 * act like a dialog that stays open: code waiting for its result does not continue and cannot
 * change the state before it is compared.
 */
const services = {
  AuthenticationControllerPasswordResetInitDialog: { STATES: {}, PasswordResetDialog: () => ({ open: () => new Promise(() => {}) }) },
  GlobalAddEntryService: { openDialog: () => new Promise(() => {}) },
  AdminOrganizationService: { getOrganization: () => Promise.resolve({ id: 3 }) },
  MSTeamsService: { loadMSTeamsSDK: () => Promise.resolve(), notifyAuthentication() {}, logoutBotUser: () => Promise.resolve() },
  FormService: { getPagesForView: () => [], buildSuccessPage: () => ({}) },
  FormDialog: () => ({ open: () => new Promise(() => {}), cancel() {} }),
  FormSuccessPageDialog() {},
  CollectionServiceSelectedEntries: { replaceSelectionGlobally() {} },
  TavrinRecentListEntriesService: { setMostRecentListEntry() {} },
};

// Each row is a test of its own: the first element fills %s in the title, and the others are the
// table and the options for openUrl.
test.each<[string, Case[], { user: object | null; provide?: object }]>([
  ['a user', forUsers, { user: ada }],
  ['an operator', forOperators, { user: operator }],
  ['a visitor', forVisitors, { user: null }],
  ['a user in the team chat', inTeams, { user: ada, provide: teams }],
])('every URL opens its state for %s', async (_who, cases, options) => {
  // Results are collected and compared once at the end, so a wrong state for one URL does not hide
  // the results of the URLs after it.
  const opened = [];
  for (const [address, , params = {}] of cases) {
    // The `provide` of the row comes last and wins over a shared service of the same name. Each
    // URL gets a new injector and window, so no state is carried over from the previous case.
    const page = await openUrl(address, { ...options, provide: { ...services, ...options.provide } });
    // Picks the parameters that the case names. For { v: 'form' } it reads only `v`, and a
    // parameter missing from the page becomes undefined and fails the comparison.
    const found = Object.fromEntries(Object.keys(params).map((name) => [name, page.params[name]]));
    // Errors replace the state name, so a failed load shows its cause in the difference instead of
    // just the state that remained.
    opened.push([address, page.errors.length > 0 ? page.errors : page.state, found]);
  }
  expect(opened).toEqual(cases.map(([address, state, params = {}]) => [address, state, params]));
});

test('the cases above include all states', async () => {
  // The URL is of no interest here; the call supplies an injector in which the states are
  // declared.
  const { injector } = await openUrl('/', { user: ada });
  const { urlService, stateService } = injector.get('$uiRouter');
  const asked = [...forUsers, ...forOperators, ...forVisitors, ...inTeams].map(([address]) => {
    // The host only makes the relative address parsable. `hash` includes the leading '#', which is
    // cut off before matching.
    const { pathname, searchParams, hash } = new URL(address, 'https://fendra.tavrin.example');
    // Matching does not run a transition, so it yields the state that owns the URL before any
    // redirect. '/msteams/tab-landing' counts for msteams-legacy-tabLandingPage here, although the
    // first test expects msteams.tab.config for it.
    const found = urlService.match({ path: pathname, search: Object.fromEntries(searchParams), hash: hash.slice(1) });
    // A URL without a match, or one matched by a rule that belongs to no state, gives null and
    // covers nothing.
    return found?.rule.type === 'STATE' ? (found.rule as any).state.name : null;
  });
  // The router's root state has an empty name, and abstract states cannot be opened, so neither
  // needs a case.
  const declared = stateService.get().filter(({ name, abstract }) => name && !abstract);
  // Comparing with an empty array makes a failure list the names of the uncovered states. A new
  // state therefore needs a case whose URL matches it.
  expect(declared.map(({ name }) => name).filter((name) => !asked.includes(name))).toEqual([]);
});
