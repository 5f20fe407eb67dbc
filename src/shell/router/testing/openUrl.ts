/*
 * Runs the client's real router in a test, against a simulated window and services with fixed
 * answers. Loading this module configures the client once; each call of openUrl then builds its
 * own window, records and injector, and runs digests until the router is idle. Dialogs, errors and
 * attempts to leave the page are recorded in arrays instead of taking effect, and the returned
 * object exposes them with the current state. After a further action, a test must call `rest`
 * again before it reads the outcome.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { applyBlocks } from '../../../framework/runBlocks';
import { testInjector } from '../../../framework/testing';
import { TavrinControlsShared } from '../../../shared/constants';
import { followStateErrors } from '../stateErrors';

// import all areas, because states inject services of all of them
import.meta.glob(['/src/*/index.ts', '/src/**/later.ts'], { eager: true });
// Blocks such as those for the router's states are registered when their modules are evaluated, so
// this has to follow the imports. Run blocks are not requested, which is why openUrl invokes the
// ones it needs itself.
applyBlocks(['config']);
// load the texts in advance, because users also see them when the page has loaded
const texts = await (await fetch('/localization/locale-en.json')).json();
(module('kelbro') as unknown as angular.IModule).config(
  inject(['$translateProvider'], ($translateProvider) => void $translateProvider.translations('en', texts)),
);
(module('kelbro') as unknown as angular.IModule).config(
  inject(['$locationProvider'], ($locationProvider) => {
    // States use plain paths instead of a hash, and the test page need not have a base element.
    $locationProvider.html5Mode({ enabled: true, requireBase: false });
  }),
);

const host = 'https://fendra.tavrin.example';

/** Creates a window with its own address bar for the test. */
function makeWindow(href: string) {
  // Shared by `location` and the caller: a reload adds 'reload', and an assignment to href adds
  // the assigned URL.
  const visited: string[] = [];
  let current = new URL(href, host);
  let state: unknown = null;
  const go = (url: string) => {
    // Relative URLs are resolved against the current one, as in a browser.
    current = new URL(url, current);
  };
  const history = {
    get state() {
      return state;
    },
    // There is no stack of entries, so pushing and replacing do the same and going back is not
    // possible.
    pushState(next: unknown, _title: string, url: string) {
      state = next;
      go(url);
    },
    replaceState(next: unknown, _title: string, url: string) {
      state = next;
      go(url);
    },
  };
  const location = new Proxy({} as Location, {
    // `replace` changes the simulated address without being recorded. Other properties, such as
    // host or pathname, are read from the current URL.
    get: (_, key) => (key === 'reload' ? () => visited.push('reload') : key === 'replace' ? go : Reflect.get(current, key)),
    set(_, key, value) {
      // record the URL instead of leaving the test page
      if (key === 'href') visited.push(value);
      // A falsy result would make the assignment throw in strict mode. Assignments do not change
      // the current URL, and those to properties other than href are ignored.
      return true;
    },
  });
  const page = new Proxy(window, {
    get(target, key) {
      if (key === 'location') return location;
      if (key === 'history') return history;
      const value = Reflect.get(target, key);
      // Browser functions such as setTimeout fail when called on the proxy, so they are bound to
      // the real window. Constructors have their own `prototype` and are returned as they are,
      // because a bound copy would lose it along with static members.
      return typeof value === 'function' && !Object.hasOwn(value, 'prototype') ? value.bind(target) : value;
    },
    has: (target, key) => key in target,
  });
  // A function is needed because `current` is replaced on each navigation. The hash is left out.
  return { page, visited, getUrl: () => current.pathname + current.search };
}

/**
 * `open` never settles, so code that waits for the dialog to close stays waiting.
 */
const neverClosed = { open: () => new Promise(() => {}), cancel() {}, submit() {} };

export const ada = { id: 7, fullname: 'Ada', isSuperAdmin: false, appInstances: [{ appType: 'fendra' }], emails: [], settings: {} };
const list = { id: 1, shortId: 'abc', name: 'Winter lectures', workspaceId: 2 };
const workspace = { id: 2, shortId: 'wsp', name: 'School', organizationId: 3, lists: [list] };
const notFound = { code: 'C2' };

interface Options {
  user?: object | null;
  provide?: Record<string, any>;
  online?: boolean;
  /** Changes that were not sent yet. */
  queue?: object[];
}

/** Opens the client at a URL and waits until it is idle. */
export async function openUrl(url: string, { user = null, provide = {}, online = true, queue = [] }: Options = {}) {
  const { page, visited, getUrl } = makeWindow(url);
  const dialogs: { name: string; parameters: any }[] = [];
  const errors: unknown[] = [];
  const resolve = <Value>(value: Value) => Promise.resolve(value);
  // Given fields override the defaults: { shortId: 'form' } yields a view called 'form' instead of
  // 'vw'.
  const view = (record: object) => ({ id: 5, uuid: 'u-5', shortId: 'vw', name: 'My view', settings: {}, ...record });

  // `provide` is spread last, so an entry from a test replaces the whole service of that name;
  // methods are not merged.
  const injector = testInjector({
    provide: {
      $window: page,
      AuthenticationService: {
        currentUser: user,
        currentUser$: ObservableValue(user),
        // The answers about the session all derive from `user`, so null makes a consistent guest.
        isGuest: () => !user,
        isRegistered: () => Boolean(user),
        isAuthenticated: () => Boolean(user),
        checkAuthenticated: () => resolve(Boolean(user)),
        requestCurrentUser: () => resolve(user),
        isCurrentAppInstalled: () => true,
        getUserSettings: () => ({}),
        getCurrentUserId: () => 7,
        openProfileDialog: (parameters: unknown) => dialogs.push({ name: 'profile', parameters }),
        // `injector` is read only when a login finishes, by which time it has been assigned.
        // Without a nextState, the user lands on index.
        onAfterLogin: ({ nextState }: any) => injector.get('$state').go(nextState || 'index'),
        logout: () => resolve(null),
        verifyEmail: () => new Promise(() => {}),
        onChange: () => () => {},
      },
      TavrinStore: {
        isOnline: () => online,
        getQueue: () => queue,
        accessToken: () => ({ load: () => resolve('token') }),
        checkConnection: () => resolve(null),
        getCurrentIP: () => resolve({ ip: '127.0.0.1', isBlocked: false }),
        isListAvailableOffline: () => resolve(false),
        elementcategories: () => ({ load: () => resolve([]) }),
        elements: () => ({ load: () => resolve([]) }),
        entries: () => ({
          // Any entry exists and takes the requested id as its shortId, so a URL with 42 finds an
          // entry '42' in list 1.
          loadEntryUsingAllId: ({ listEntryAllId }: any) => resolve({ id: 9, uuid: 'e', shortId: listEntryAllId, listId: 1 }),
        }),
        listViews: () => ({ loadPreferred: ({ viewType }: any) => resolve(view({ type: viewType, shortId: 'form' })) }),
        userViews: () => ({
          loadPreferred: ({ viewType }: any) => resolve(view({ type: viewType })),
          loadUsingAllId: () => resolve(view({ type: TavrinControlsShared.userViewModi.USER_TODAY })),
        }),
        // Only the id 'open' grants access, so /pw/closed takes the path for a rejected check.
        checkAccess: ({ accessAllId }: any) => (accessAllId === 'open' ? resolve(null) : Promise.reject(notFound)),
        getOAuthAuthorizationRequestData: () => resolve({ client: { name: 'Robot' }, redirectUri: 'https://robot.example/back?a=1#b' }),
        confirmOrganizationInvite: () => new Promise(() => {}),
        getOrganizationAcquisition: () => resolve({ organization: { id: 3, name: 'School' } }),
        requestSocketRoom() {},
        releaseSocketRoom() {},
      },
      TavrinLanguageService: { isReady: () => resolve(true) },
      TavrinRest: { get: () => resolve({ templates: [{ id: 4 }], categoryDetails: [{ id: 8 }, { id: 9 }] }) },
      WorkspacesAndListsLiveCache: {
        // Ids other than 'abc' are rejected, which lets a test cause a failing list state.
        getList: ({ shortId }: any) => (shortId === list.shortId ? resolve(list) : Promise.reject(notFound)),
        getWorkspace: () => resolve(workspace),
        getWorkspacesWithLists: () => resolve([workspace]),
        onChange: () => () => {},
      },
      SelectedOrganizationService: {
        isLoading$: ObservableValue(false),
        recentLists$: ObservableValue([]),
        selectableOrganizations$: ObservableValue([]),
        workspacesWithSharedLists$: ObservableValue([]),
        setSelectedOrganizationIdIfNeeded() {},
      },
      TavrinOrganizationService: { openPrimaryOrganizationSettingsDialog: () => dialogs.push({ name: 'organization', parameters: null }) },
      TavrinUiDialogService: {
        dockModes: {},
        setDockSettings() {},
        createDialog(options: object) {
          dialogs.push({ name: 'dialog', parameters: options });
          return neverClosed;
        },
      },
      TavrinConfirmService: {
        confirmAsBoolean: () => new Promise(() => {}),
        confirm: () => new Promise(() => {}),
        alert: () => new Promise(() => {}),
        getAlertDialog: () => ({ open: () => new Promise(() => {}), cancel() {} }),
      },
      tavrinLazyLoad: {
        load: () => resolve({}),
        makeDialog: (_module: string, name: string) => (parameters: unknown) => {
          dialogs.push({ name, parameters });
          return resolve(neverClosed);
        },
      },
      ViewModel: class {
        constructor(record: object) {
          Object.assign(this, record, { onChange: () => () => {} });
        }
      },
      // normally provided by a lazy module, which is not loaded here
      apiDocumentationOverviewPages: [{ id: 'introduction' }],
      TavrinUserTrackingService: { startStatCounter() {} },
      ErrorDialogService: { openErrorDialog: ({ error }: any) => errors.push(error) },
      ...provide,
    },
  });

  const { globals } = injector.get('$uiRouter');
  injector.get('TavrinHistoryService').init();
  // The handler must listen before the first digest in `rest`, or an error while opening the URL
  // would not reach `errors`.
  injector.invoke(followStateErrors as any);
  const rest = async () => {
    // Before the first state is entered, its name is empty. Leaving the page also counts, since no
    // state may follow then.
    const isSomewhere = () => injector.get('$state').current.name !== '' || visited.length > 0;
    // count turns instead of time, because a busy machine is slow; some states also wait for the user
    for (let turn = 0, quiet = 0; turn < 750 && (quiet < 3 || !(isSomewhere() || turn > 250)); turn++) {
      // AngularJS settles its own promises during a digest, while native ones need the pause
      // below. Chains that mix both advance only if the two alternate.
      injector.get('$rootScope').$digest();
      await new Promise((resolve) => setTimeout(resolve, 1));
      // entering a state may redirect to another one
      quiet = globals.transition ? 0 : quiet + 1;
    }
  };
  await rest();

  return {
    injector,
    rest,
    dialogs,
    errors,
    visited,
    getUrl,
    // Getters read the router at the time of access, so they also reflect navigation after the
    // page was opened.
    get state() {
      return injector.get('$state').current.name;
    },
    get params(): Record<string, any> {
      return injector.get('$state').params;
    },
  };
}
