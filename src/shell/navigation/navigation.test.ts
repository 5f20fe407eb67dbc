/*
 * Tests the parts of the navigation without a server: moving lists, remembering collapsed
 * workspaces, the class names of the bar and its controller. Services are replaced by small stubs
 * that record calls or keep state in a map, so the tests can check what was sent, stored or
 * subscribed. The controller test drives the bar as the application does, by changing the
 * parameters and then announcing the change.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import '../../binding/testing/all';
import './listMoves';
import './tavrinNavigationBar';
import { getBarClassNames } from './tavrinNavigationBar';
import './workspaceVisibility';

test('a dropped list is sorted in its workspace, or moved to another one after the user confirms', async () => {
  const dispatch = vi.fn(async () => {});
  const confirm = vi.fn(() => Promise.resolve(true));
  const moveDroppedList = testInjector({
    provide: {
      TavrinConfirmService: { confirm },
      TavrinStore: {
        dispatch,
        // Actions are plain arrays here, so the calls of dispatch show which action was made, for
        // which id and with what payload.
        list: ({ id }: { id: number }) => ({ moveToWorkspace: (payload: object) => ['move', id, payload] }),
        workspace: ({ id }: { id: number }) => ({ reorderLists: (payload: object) => ['reorder', id, payload] }),
      },
      WorkspacesAndListsLiveCache: {
        // The id 404 stands for a workspace that cannot be loaded.
        getWorkspace: ({ id }: { id: number }) => (id === 404 ? Promise.reject(new Error('gone')) : Promise.resolve({ name: 'Target' })),
      },
    },
  }).get('moveDroppedList');
  const moved = { id: 7, workspaceId: 1, name: 'List' };
  const other = { id: 42, workspaceId: 1, name: 'Other' };
  // The index is found by identity, so the target has to contain the object "moved" itself, not a
  // copy.
  const drop = (target: object[], targetWorkspaceId: number) =>
    moveDroppedList({ target, targetIndex: target.indexOf(moved), targetWorkspaceId } as any);

  expect(await drop([other, moved], 1)).toBe(true);
  // Checked before the second drop, because only a move to another workspace asks the user.
  expect(confirm).not.toHaveBeenCalled();
  expect(await drop([moved, other], 2)).toBe(true);
  // In the first drop, list 42 precedes list 7 and is the anchor. In the second, list 7 is at the
  // top, so the anchor is -1.
  expect(dispatch.mock.calls).toEqual([
    [['reorder', 1, { toSortId: 7, beforeAnchorId: 42 }]],
    [['move', 7, { workspaceId: 2, beforeAnchorId: -1 }]],
  ]);

  confirm.mockImplementation(() => Promise.reject(new Error('cancelled')));
  expect(await drop([moved], 2)).toBe(false);
  // Fails before the user is asked, because the name of the workspace is needed for the question.
  expect(await drop([moved], 404)).toBe(false);
  // Still the two calls from above: neither the cancelled nor the failed move has reached the
  // store.
  expect(dispatch).toHaveBeenCalledTimes(2);
});

test('collapsed workspaces are remembered until the user signs out; invalid stored data is ignored', () => {
  const key = 'tavrin-navigation-workspace-visibility';
  // Not valid JSON, so that reading it fails.
  const stored = new Map([[key, '{broken']]);
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const injector = testInjector({
    provide: {
      LocalStorageService: {
        getItem: (name: string) => stored.get(name) ?? null,
        setItem: (name: string, value: string) => stored.set(name, value),
        removeItem: (name: string) => stored.delete(name),
      },
    },
  });
  const visibility = injector.get('workspaceVisibility');
  // The stored value is read when the service is created, so the error has been logged by now.
  expect(errors).toHaveBeenCalledTimes(1);
  errors.mockRestore();
  // The broken entry is removed, and a workspace without a stored state counts as visible.
  expect([stored.has(key), visibility.get({ id: 5 })]).toEqual([false, true]);

  visibility.toggle({ id: 5 });
  // Only a cancelable event can be marked as handled; otherwise preventDefault would have no
  // effect.
  const handled = new Event('click', { cancelable: true });
  handled.preventDefault();
  visibility.toggle({ id: 5, event: handled });
  // One of the two toggles counted: the one with the handled event was ignored. Had both counted,
  // the workspace would be visible again.
  expect([visibility.get({ id: 5 }), stored.get(key)]).toEqual([false, '{"5":false}']);
  visibility.toggle({ id: 5 });
  expect(stored.get(key)).toBe('{"5":true}');
  // Collapses the workspace once more, so that signing out has something to reset.
  visibility.toggle({ id: 5 });
  injector.get('$rootScope').$emit('tavrin-user-logged-out');
  expect([visibility.get({ id: 5 }), stored.get(key)]).toEqual([true, '{}']);
});

// The limits are exclusive: at 800 there is no class for the width, at 500 only the one for 800,
// and at 390 both. The comparison also fixes the order of the classes.
test.each([
  [
    { width: 390, hasView: true, isScrolled: true },
    ['width-is-less-than-800', 'width-is-less-than-400', 'view-state', 'primary-scroller-is-active'],
  ],
  [{ width: 500, hasView: false, isScrolled: false }, ['width-is-less-than-800']],
  [{ width: 800, hasView: true, isScrolled: false }, ['view-state']],
])('the classes of the bar describe its state: %o', (look, expected) => {
  expect(getBarClassNames(look)).toEqual(expected.map((name) => `tavrin-navigation-bar-container--${name}`));
});

test('the bar subscribes to the open list, and unsubscribes from the previous one', () => {
  let params: any = {};
  const { onChange, triggerChange } = ChangeCallbackMixin();
  // Holds the callbacks of current subscriptions by id. Unsubscribing deletes the entry, so the
  // size shows whether one was left behind.
  const subscribers = new Map<number, (list: unknown) => void>();
  const model = ({ id }: { id: number }) => ({
    subscribe(callback: (list: unknown) => void) {
      subscribers.set(id, callback);
      return () => subscribers.delete(id);
    },
  });
  // For services whose changes play no part here: accepts a callback, never calls it, and returns
  // an empty function to unsubscribe.
  const still = { onChange: () => () => {} };
  const injector = testInjector({
    provide: {
      AuthenticationService: { currentUser$: ObservableValue(null), isAuthenticated$: ObservableValue(false) },
      appConfig: { getComponent: () => null },
      GlobalSearchService: {},
      NavigationBarParameterService: {
        // Reads the variable at each call, so the bar sees whatever was assigned last.
        getParams: () => params,
        onChange,
        primaryScrollTop$: ObservableValue(0),
        pretendPrimaryScrollerIsActive$: ObservableValue(false),
      },
      NavigationDialog: {},
      NotificationService: { getNewNotificationsCount: () => 3, ...still },
      TavrinControlsShared: {},
      TavrinOrganizationService: { organizationsById$: ObservableValue({}) },
      TavrinStore: { list: model, workspace: model },
      TavrinUrlService: {
        isPublicSubdomain: () => true,
        convertToNonPublicHref: (href: string) => href.replace('public.', 'fendra.'),
      },
      UiVisibilityService: { getUiVisibilityMap: () => ({}), ...still },
      WorkspaceService: {},
      WorkspacesAndListsLiveCache: { getList: () => Promise.reject(new Error('not cached')) },
      tavrinLazyLoad: { makeDialog: () => () => {} },
      globals: { isMobileApp: false },
      tavrinIsOnMobile: false,
      tavrinIsOnMobilePhone: false,
      $state: { current: {}, href: (name: string) => `https://public.example/${name}` },
    },
  });
  const scope = injector.get('$rootScope').$new();
  const bar = injector.get('$controller')('NavigationBarController', { $scope: scope }) as any;
  // The parameters have to be replaced before the change is announced, because the bar fetches
  // them in response.
  const show = (next: object) => {
    params = next;
    triggerChange();
  };

  show({ title: 'Plan', selectedList: { id: 1, name: 'Plan' } });
  // Acts as the store reporting a new version of the list, which has to replace the one from the
  // parameters.
  subscribers.get(1)!({ id: 1, name: 'Renamed' });
  expect(bar.list$.getValue().name).toBe('Renamed');
  show({ title: 'Home' });
  // Without a selected list, the bar clears its list and ends the subscription to list 1.
  expect([bar.title$.getValue(), bar.list$.getValue(), subscribers.size]).toEqual(['Home', null, 0]);
  expect(bar.newNotificationsCount$.getValue()).toBe(3);
  // On the public subdomain the logo leads to the other host in a new tab: to the login for null,
  // and to the index for an object with an id.
  expect(bar.getAttributesForLogoLink(null)).toEqual({ href: 'https://fendra.example/login', target: '_blank' });
  expect(bar.getAttributesForLogoLink({ id: 1 }).href).toBe('https://fendra.example/index');

  show({ selectedList: { id: 2 } });
  // Destroying the scope has to end the subscription to list 2, although no further change of
  // parameters follows.
  scope.$destroy();
  expect(subscribers.size).toBe(0);
});
