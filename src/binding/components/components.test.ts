/*
 * Tests components and services of the navigation, user profiles and lists against fake services.
 * Most tests build an injector with make, draw a template, and read the resulting elements after a
 * digest. Others skip the template and run a component's controller through controllerOf, then
 * call what it has put on its scope. Tests that draw a page store its release function, which runs
 * after each test together with the return to real timers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import '../testing/all';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { ObservableValue } from '../observableValue';

/**
 * Builds an injector with defaults for the fendra edition on a desktop. Entries of `provide`
 * replace defaults of the same name as a whole; they are not merged.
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
 * Replaced by tests that draw a page. Calling it again after a test that draws none runs the last
 * release once more.
 */
let release = () => {};
afterEach(() => {
  release();
  vi.useRealTimers();
});

test('a synchronization is shown once it has taken a second', async () => {
  vi.useFakeTimers();
  const statuses = ChangeCallbackMixin<any>();
  const service = make({
    TavrinStore: { getSyncStatus: async () => ({ inProgress: false }), onSyncStatusChanged: statuses.onChange },
  }).get('SynchronizationService');
  // Lets the promise of the initial status resolve before the first change arrives.
  await vi.advanceTimersByTimeAsync(0);
  const shown: boolean[] = [];
  // Records what is shown before it triggers the new status, so each entry reflects the calls
  // before it.
  const after = (milliseconds: number, inProgress: boolean) => {
    vi.advanceTimersByTime(milliseconds);
    shown.push(service.showSyncStatus$.getValue());
    statuses.triggerChange({ inProgress });
  };
  after(0, true);
  after(900, false);
  after(500, true);
  after(600, true);
  after(500, false);
  after(0, false);
  // The first run ends after 900 ms and never shows. The second starts at 1400 ms, is reported
  // again at 2000 ms and is shown at 2500 ms, after 1100 ms. The repeated report must not restart
  // the second of waiting, since only 500 ms have passed after it.
  expect(shown).toEqual([false, false, false, false, true, false]);
});

test('changes that wait for half a minute show, and stay while their dialog is open', () => {
  // The change was queued at 10:00:00, so it is 29 seconds old at first and 31 seconds old after
  // the timers advance by two seconds.
  vi.useFakeTimers({ now: new Date('2024-05-15T10:00:29Z') });
  const queues = ChangeCallbackMixin<any>();
  const waiting = { timestamp: '2024-05-15T10:00:00Z' };
  const page = draw(
    make({ TavrinStore: { getQueue: () => [waiting], onQueueChange: queues.onChange } }),
    '<div><tavrin-navigation-sidebar-queue-dialog-toggle></tavrin-navigation-sidebar-queue-dialog-toggle></div>',
  );
  release = page.release;
  // Returns the number on the button and whether it is marked as dangerous. Without a button both
  // lookups are empty, which gives ['', 0].
  const look = () => {
    page.digest();
    const button = page.element.find('button');
    return [button.text().trim(), button.find('.tavrin-color-dangerzone').length];
  };
  const seen = [look()];
  vi.advanceTimersByTime(2000);
  seen.push(look());
  queues.triggerChange([waiting, { ...waiting, error: {} }]);
  seen.push(look());
  const { dialogIsOpen$ } = (page.element.children() as any).isolateScope();
  dialogIsOpen$.setValue(true);
  // The queue is empty now, but the open dialog keeps the button, which shows 0. It disappears
  // once the dialog closes.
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
  // The first name uses the appType from the globals, the second the observable in its attribute.
  const page = draw(make(), `<div><tavrin-app-name></tavrin-app-name>/<tavrin-app-name app-type="type$"></tavrin-app-name></div>`, {
    type$: ObservableValue('pemmo'),
  });
  release = page.release;
  expect(page.element.text()).toBe('Tavrin Fendra/Tavrin Pemmo');
});

test('other editions are offered that the user has and the list belongs to', () => {
  const getOpenInAppOptions = make().get('getOpenInAppOptions');
  const tags = (...types: string[]) => types.map((appType) => ({ appType })) as any;
  const user = { appInstances: tags('fendra', 'pemmo', 'corvano') };
  const typesFor = (options: any) => getOpenInAppOptions(options).map(({ type }) => type);
  const list: any = { resourceTags: tags('fendra', 'pemmo', 'murmo') };
  // Of the three editions of the user, corvano is not among the tags of the list, and fendra is
  // the current one, so pemmo remains. The user does not have murmo.
  expect(typesFor({ list, user })).toEqual(['pemmo']);
  // Without a list, the tags of the workspace count instead.
  expect(typesFor({ list: null, workspace: list, user })).toEqual(['pemmo']);
  // Nothing is offered, and nothing throws, if the list, the user or the user's editions are
  // missing.
  expect([typesFor({ list }), typesFor({ user }), typesFor({ list, user: {} })]).toEqual([[], [], []]);
});

test('toggles of the navigation go with the user, the organization and the edition', () => {
  const currentUser$ = ObservableValue<any>({ id: 1 });
  const organizationOfCurrentUser$ = ObservableValue<any>(null);
  const flags = { offerSwitchingApps: true };
  const injector = make({
    AuthenticationService: { currentUser$ },
    TavrinOrganizationService: { organizationOfCurrentUser$ },
    TavrinUrlService: { getStaticPath: (path: string) => path },
    appConfig: { get: (name: keyof typeof flags) => flags[name], getInContext: () => null },
  });
  const names = ['help', 'notifications', 'app-select'].map((name) => `tavrin-navigation-sidebar-${name}-dialog-toggle`);
  const page = draw(injector, `<div>${names.map((name) => `<${name}></${name}>`).join('')}</div>`);
  release = page.release;
  // Returns a short name for each toggle that is not hidden. The fourth part of
  // "tavrin-navigation-sidebar-app-select-dialog-toggle" is "app". The toggle for help stays
  // hidden throughout this test.
  const shown = () => {
    page.digest();
    return names.filter((name) => !page.element.find(name).hasClass('ng-hide')).map((name) => name.split('-')[3]);
  };

  // There is a user but no organization yet, so the app selector has to wait although the flag
  // allows it.
  expect(shown()).toEqual(['notifications']);
  organizationOfCurrentUser$.setValue({ settings: {} });
  expect(shown()).toEqual(['notifications', 'app']);
  currentUser$.setValue(null);
  organizationOfCurrentUser$.setValue({ settings: { hideAppSelector: true } });
  // Notifications need a user, and the organization's setting hides the app selector. When a user
  // returns, only the notifications come back.
  expect(shown()).toEqual([]);
  currentUser$.setValue({ id: 2 });
  expect(shown()).toEqual(['notifications']);
});

// The font shrinks as the initials grow: 15px for one letter, 8px for two and 5px for three.
// Missing initials become "??" and get the size for two letters.
test.each<[initials: string, fontSize: string, lineHeight: string]>([
  ['AB', '8px', '8px'],
  ['A', '15px', '16px'],
  ['ABC', '5px', '6px'],
  ['', '8px', '8px'],
])('the initials %j fit into the picture', (initials, fontSize, lineHeight) => {
  const page = draw(make(), '<div><tavrin-user-profile user="user"></tavrin-user-profile></div>', { user: { id: 3, initials } });
  release = page.release;
  const { style, textContent } = page.element.find('.tavrin-user-profile')[0];
  expect([textContent!.trim(), style.width, style.fontSize, style.lineHeight]).toEqual([initials || '??', '20px', fontSize, lineHeight]);
});

// The picture is requested at twice its width: 20 by default gives w=40, and 28 gives w=56. A
// width of 0 means no picture. force-initials overrides the user's preference for a picture, and
// force-image overrides the opposite preference, but it cannot help if there is no link. A link to
// another site is used unchanged, without a conversion.
test.each<[user: object, attributes: string, source: string | undefined]>([
  [{ isImagePreferred: true }, '', '/a1/convert?w=40&h=40'],
  [{ isImagePreferred: true }, 'image-width="28"', '/a1/convert?w=56&h=56'],
  [{ isImagePreferred: true }, 'image-width="0"', undefined],
  [{ isImagePreferred: true }, 'force-initials', undefined],
  [{ isImagePreferred: false }, '', undefined],
  [{ isImagePreferred: false }, 'force-image', '/a1/convert?w=40&h=40'],
  [{ isImagePreferred: true, imageLink: null }, 'force-image', undefined],
  [{ isImagePreferred: true, imageLink: 'https://pictures.example/a.png' }, '', 'https://pictures.example/a.png'],
])('the picture of %j with %j', async (user, attributes, source) => {
  // Shows which id was taken from the link: "/api/v1/files/a1" leads to "/a1".
  const fileUrl = ({ fileId }: any) => `/${fileId}`;
  const page = draw(
    make({ TavrinUrlService: { fileUrl } }),
    `<div><tavrin-user-profile user="user" ${attributes}></tavrin-user-profile></div>`,
    {
      user: { id: 3, initials: 'AB', imageLink: '/api/v1/files/a1', ...user },
    },
  );
  release = page.release;
  // The source of the picture is not there right after drawing, so the test waits briefly with
  // real timers and then runs a digest.
  await new Promise((resolve) => setTimeout(resolve, 5));
  page.digest();
  expect(page.element.find('img').attr('src')).toBe(source);
  // a picture that does not load gives way to the initials
  page.element.find('img').trigger('error');
  page.digest();
  // In rows without a picture the error event reaches no element, and the initials are there
  // anyway.
  expect(page.element.text().trim()).toBe('AB');
});

test('a user says who it is, and can be dragged', () => {
  const user = { id: 3, username: 'ada', displayname: 'Ada', fullname: 'Ada L.', initials: 'AL', roleId: 'listAdmin' };
  // The translation returns its own id, so no texts have to be loaded.
  const page = draw(
    make({ $translate: { instant: (id: string) => id } }),
    `<div><tavrin-user-profile user="user" show-user-info show-username></tavrin-user-profile>
      <tavrin-user-profile user="user" hide-title drag-to-assign="false"></tavrin-user-profile></div>`,
    { user },
  );
  release = page.release;
  const pictures = page.element.find('.tavrin-user-profile').toArray();
  // The first profile carries the name in its title and the id of the user. The second has an
  // empty title because of hide-title and no user-id because of drag-to-assign="false".
  expect(pictures.map((picture) => [picture.title, picture.getAttribute('user-id')])).toEqual([
    ['Ada (ada)', '3'],
    ['', null],
  ]);
  expect(page.element.text().replace(/\s+/g, ' ').trim()).toBe('AL Ada (ada) AL');
});

/**
 * Fakes dialogs by name. One that is listed in `results` closes with that result, and opening
 * another one is rejected, as if the user had cancelled it.
 */
const dialogs = (results: Record<string, unknown>) => ({
  makeDialog: (_module: string, name: string) => async () => ({
    open: () => (name in results ? Promise.resolve(results[name]) : Promise.reject(new Error('cancelled'))),
  }),
});
/**
 * Runs the controller of a component without its template and returns its scope with the members
 * that it has exposed. The attributes are expressions that refer to members of `outer`.
 */
const controllerOf = (injector: ReturnType<typeof make>, component: string, attributes: object, outer: object = {}) => {
  // The inner scope must be isolated, because the bindings are evaluated on its parent, which
  // holds the values of `outer`.
  const $scope = Object.assign(injector.get('$rootScope').$new(), outer).$new(true) as any;
  // Tavgular registers a component as a directive under its name plus "Directive", and the
  // injector returns an array of definitions.
  const [definition] = injector.get(`${component}Directive` as any) as any;
  injector.get('$controller')(definition.controller, { $scope, $attrs: attributes, $element: {} } as any);
  return $scope;
};

// The second row is both the primary element and the one that holds the task, and the reason for
// the primary element wins. In the last row the element itself could go, but the edition does not
// allow it.
test.each<[reason: string | null, element: object, allowed?: boolean]>([
  [null, {}],
  ['DETAILS_VIEW.CANNOT_DELETE_PRIMARY_ELEMENT', { uuid: 'task', isPrimary: true }],
  ['DETAILS_VIEW.CANNOT_DELETE_STATIC_ELEMENT', { elementcategory: 9 }],
  ['DETAILS_VIEW.CANNOT_DELETE_TASK_CATEGORY_ELEMENT', { uuid: 'task' }],
  ['ELEMENT_CANNOT_BE_DEPRECATED_BECAUSE_OF_APP Fendra', {}, false],
])('a field stays with its list because of %s', async (reason, element, allowed = true) => {
  const dispatch = vi.fn(async () => {});
  const onDeprecate = vi.fn();
  const injector = make({
    $translate: { instant: (id: string, values?: any) => [id, values?.app].filter(Boolean).join(' ') },
    TavrinConfirmService: { confirmDeprecateElement: async () => true },
    TavrinStore: {
      getEcMap: () => ({ 1: { id: 1 }, 9: { id: 9, isStatic: true } }),
      // Returns the identifiers themselves as the action, so the calls of dispatch show which
      // element was meant.
      element: (identifiers: unknown) => ({ deprecate: () => identifiers }),
      dispatch,
    },
    SharedAppLogic: { getCurrentAppShortName: () => 'Fendra' },
    appConfig: { get: () => () => allowed },
    utils: { getTaskData: ({ listElements: [first] }: any) => (first.uuid === 'task' ? { listElement: first } : null) },
  });
  const listElement = { uuid: 'e1', listId: 5, elementcategory: 1, ...element };
  const scope = controllerOf(
    injector,
    'tavrinDeprecateListElementRow',
    { list: 'list', listElement: 'listElement', onDeprecate: 'onDeprecate()' },
    { list: { id: 5 }, listElement, onDeprecate },
  );
  expect(scope.reasonToKeep$.getValue()).toBe(reason);
  // Called even when there is a reason to keep the field. The function itself has to refuse then,
  // without an action and without calling onDeprecate.
  await scope.deprecateListElement(listElement);
  expect([dispatch.mock.calls, onDeprecate.mock.calls.length]).toEqual(reason ? [[], 0] : [[[{ listId: 5, uuid: 'e1' }]], 1]);
});

// The results stand for what the dialog returns. The last row has none, so the dialog is rejected.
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
      TavrinUrlService: { goToListState },
      WorkspacesAndListsLiveCache: { lists$: ObservableValue([]), workspaces$: ObservableValue([{}]) },
      tavrinLazyLoad: dialogs(results),
    },
  });
  // Has to resolve even when the dialog is cancelled, otherwise the await would make the test
  // fail.
  await controllerOf(injector, 'tavrinGenericAddActions', {}).createList();
  expect(goToListState.mock.calls).toEqual(opened);
});
