/*
 * Tests parts of the page frame with real modules and replaced services: the synchronization
 * status, the button for waiting changes, edition names, offers to open a list elsewhere, the
 * navigation toggles and the creation of lists. `make` builds the injector and `draw` renders
 * markup with it. Tests that draw a page put its clean-up function into `release`, which runs
 * after each test, before the real timers return.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import '../../binding/testing/all';
import '../apps/components/later';
import '../index';
import { ObservableValue } from '../../binding/observableValue';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';

/**
 * `provide` is spread last, so a test can replace a default as well as add services. The lazy
 * loader returns the mere name of a dialog, which is enough where none is opened.
 */
function make(provide: object = {}) {
  const injector = testInjector({
    modules: ['tavgular', 'kelbro.utils', 'tavrin.sdk', 'tavrin.apps', 'tavrin.synchronization', 'kelbro.authentication'],
    provide: {
      globals: { appType: 'fendra', isMobileApp: false },
      tavrinLazyLoad: { makeDialog: (_module: string, name: string) => name },
      tavrinIsOnMobile: false,
      ...provide,
    },
  });
  return injector;
}

/**
 * Does nothing until a page has been drawn. It is not reset afterwards, so the function of a page
 * must bear a second call when the next test draws nothing.
 */
let release = () => {};
afterEach(() => {
  release();
  vi.useRealTimers();
});

test('a synchronization is shown after a second', async () => {
  vi.useFakeTimers();
  const statuses = ChangeCallbackMixin<any>();
  const service = make({
    TavrinStore: { getSyncStatus: async () => ({ inProgress: false }), onSyncStatusChanged: statuses.onChange },
  }).get('SynchronizationService');
  // Lets the promise of `getSyncStatus` settle, so that the first status is in place before
  // changes are reported.
  await vi.advanceTimersByTimeAsync(0);
  const shown: boolean[] = [];
  // Moves the clock, records what is shown, and only then reports the new status. Each recorded
  // value therefore shows the effect of the earlier calls, not of its own.
  const after = (milliseconds: number, inProgress: boolean) => {
    vi.advanceTimersByTime(milliseconds);
    shown.push(service.showSyncStatus$.getValue());
    statuses.triggerChange({ inProgress });
  };
  after(0, true);
  // The first synchronization ends after 900 ms, which is too short to be shown.
  after(900, false);
  after(500, true);
  // The second one started 600 ms ago. Reporting it again must not restart the second of waiting.
  after(600, true);
  // Now 600 + 500 = 1100 ms have passed since the start, so `true` is recorded. Had the repeated
  // report restarted the wait, only 500 ms would count.
  after(500, false);
  // Recorded without any delay: the end of a synchronization hides the status at once.
  after(0, false);
  expect(shown).toEqual([false, false, false, false, true, false]);
});

test('a synchronization that ends while the page is starting is not shown', async () => {
  vi.useFakeTimers();
  const statuses = ChangeCallbackMixin<any>();
  const service = make({
    TavrinStore: { getSyncStatus: async () => ({ inProgress: true }), onSyncStatusChanged: statuses.onChange },
  }).get('SynchronizationService');
  // Reported before the promise of `getSyncStatus` can settle. The older answer, `inProgress:
  // true`, arrives later and must not replace this newer status.
  statuses.triggerChange({ inProgress: false });
  // Twice the delay, so a wrongly started wait would have ended by now.
  await vi.advanceTimersByTimeAsync(2000);
  expect(service.showSyncStatus$.getValue()).toBe(false);
});

test('changes that have waited for half a minute are shown, and stay visible while their dialog is open', () => {
  // The clock starts 29 seconds after the timestamp of the waiting change, just below the limit.
  vi.useFakeTimers({ now: new Date('2024-05-15T10:00:29Z') });
  const queues = ChangeCallbackMixin<any>();
  const waiting = { timestamp: '2024-05-15T10:00:00Z' };
  const page = draw(
    make({ TavrinStore: { getQueue: () => [waiting], onQueueChange: queues.onChange } }),
    '<div><tavrin-navigation-sidebar-queue-dialog-toggle></tavrin-navigation-sidebar-queue-dialog-toggle></div>',
  );
  release = page.release;
  // Returns the text of the button and the number of its warning marks. Without a button, jQuery
  // gives an empty text and a count of 0.
  const look = () => {
    page.digest();
    const button = page.element.find('button');
    return [button.text().trim(), button.find('.tavrin-color-dangerzone').length];
  };
  const seen = [look()];
  // The change is now 31 seconds old. No queue event is fired, so the button has to appear through
  // the passing of time alone.
  vi.advanceTimersByTime(2000);
  seen.push(look());
  // The second change carries an error, which raises the count to 2 and adds the warning mark.
  queues.triggerChange([waiting, { ...waiting, error: {} }]);
  seen.push(look());
  // The component has an isolate scope, so its state is read from there. Setting the value stands
  // for opening the dialog.
  const { dialogIsOpen$ } = (page.element.children() as any).isolateScope();
  dialogIsOpen$.setValue(true);
  // The queue is empty, but the button stays with a count of 0 until the dialog is closed.
  queues.triggerChange([]);
  seen.push(look());
  dialogIsOpen$.setValue(false);
  seen.push(look());
  expect(seen).toEqual([
    ['', 0],
    ['1', 0],
    ['2', 1],
    ['0', 0],
    ['', 0],
  ]);
});

test('names of editions', () => {
  // Without an attribute the name comes from `globals.appType`, here fendra. The second element
  // takes its edition from an observable on the scope.
  const page = draw(make(), `<div><tavrin-app-name></tavrin-app-name>/<tavrin-app-name app-type="type$"></tavrin-app-name></div>`, {
    type$: ObservableValue('pemmo'),
  });
  release = page.release;
  expect(page.element.text()).toBe('Tavrin Fendra/Tavrin Pemmo');
});

test('offers other editions that the user has and to which the list belongs', () => {
  const getOpenInAppOptions = make().get('getOpenInAppOptions');
  const tags = (...types: string[]) => types.map((appType) => ({ appType })) as any;
  const user = { appInstances: tags('fendra', 'pemmo', 'corvano') };
  const typesFor = (options: any) => getOpenInAppOptions(options).map(({ type }) => type);
  const list: any = { resourceTags: tags('fendra', 'pemmo', 'murmo') };
  // Murmo is missing from the user and corvano from the list. Fendra is in both but is the current
  // edition, which leaves pemmo.
  expect(typesFor({ list, user })).toEqual(['pemmo']);
  // Without a list, the tags of the workspace decide.
  expect(typesFor({ list: null, workspace: list, user })).toEqual(['pemmo']);
  expect([typesFor({ list }), typesFor({ user }), typesFor({ list, user: {} })]).toEqual([[], [], []]);
});

test('the toggles of the navigation depend on the user, the organization and the edition', () => {
  const currentUser$ = ObservableValue<any>({ id: 1 });
  const organizationOfCurrentUser$ = ObservableValue<any>(null);
  const flags = { offerSwitchingApps: true };
  // `getInContext` returns null, so there is no help dialog and that button stays hidden
  // throughout the test.
  const injector = make({
    AuthenticationService: { currentUser$ },
    TavrinOrganizationService: { organizationOfCurrentUser$ },
    TavrinUrlService: { getStaticPath: (path: string) => path },
    appConfig: { get: (name: keyof typeof flags) => flags[name], getInContext: () => null },
  });
  const names = ['help', 'notifications', 'app-select'].map((name) => `tavrin-navigation-sidebar-${name}-dialog-toggle`);
  const page = draw(injector, `<div>${names.map((name) => `<${name}></${name}>`).join('')}</div>`);
  release = page.release;
  const shown = () => {
    page.digest();
    // The fourth part of the tag name identifies a toggle, which is why `app-select` appears as
    // `app`.
    return names.filter((name) => !page.element.find(name).hasClass('ng-hide')).map((name) => name.split('-')[3]);
  };

  expect(shown()).toEqual(['notifications']);
  organizationOfCurrentUser$.setValue({ settings: {} });
  expect(shown()).toEqual(['notifications', 'app']);
  currentUser$.setValue(null);
  // Set while nobody is signed in, so that the next sign-in shows that the two buttons are decided
  // independently.
  organizationOfCurrentUser$.setValue({ settings: { hideAppSelector: true } });
  expect(shown()).toEqual([]);
  currentUser$.setValue({ id: 2 });
  expect(shown()).toEqual(['notifications']);
});

/**
 * Dialogs named in `results` close with that value. The others reject as if the user had cancelled
 * them.
 */
const dialogs = (results: Record<string, unknown>) => ({
  makeDialog: (_module: string, name: string) => async () => ({
    open: () => (name in results ? Promise.resolve(results[name]) : Promise.reject(new Error('cancelled'))),
  }),
});
/**
 * Runs the controller of a component without its template. AngularJS registers a component as a
 * list of directives under its name plus `Directive`, and the first entry holds the controller.
 * The scope is isolated, so values in `outer` are reached only through `$parent`. The element is
 * an empty object, so this suits controllers that leave the DOM alone while they start.
 */
const controllerOf = (injector: ReturnType<typeof make>, component: string, attributes: object, outer: object = {}) => {
  const $scope = Object.assign(injector.get('$rootScope').$new(), outer).$new(true) as any;
  const [definition] = injector.get(`${component}Directive` as any) as any;
  injector.get('$controller')(definition.controller, { $scope, $attrs: attributes, $element: {} } as any);
  return $scope;
};

test.each<[name: string, results: Record<string, unknown>, opened: unknown[]]>([
  ['a new list opens', { CreateListDialog: { shortId: 'a' } }, [[{ listShortId: 'a' }]]],
  ['a list that is still being filled does not', { CreateListDialog: { shortId: 'a', isBuilding: true } }, []],
  ['nothing opens after a change of mind', {}, []],
])('%s', async (_name, results, opened) => {
  const goToListState = vi.fn();
  const injector = testInjector({
    provide: {
      $state: { get: () => null },
      TavrinOrganizationService: { organizationOfCurrentUser$: ObservableValue(null) },
      TavrinStore: { accesses: () => ({ subscribe: () => () => {} }) },
      TavrinUrlService: { goToListState },
      WorkspacesAndListsLiveCache: { lists$: ObservableValue([]), workspaces$: ObservableValue([{}]) },
      tavrinLazyLoad: dialogs(results),
    },
  });
  // Awaiting the call also checks the cancelled case: a rejection that `createList` passed on
  // would fail the test.
  await controllerOf(injector, 'tavrinGenericAddActions', {}).createList();
  expect(goToListState.mock.calls).toEqual(opened);
});
