/*
 * Tests the service that holds the parameters of the navigation bar, and the functions that decide
 * for which router states the bar and its sub-header appear. `setUp` connects the service to a
 * small cache. Tests replace the arrays in `cache` and call `change`, which reports the change and
 * waits for the service to reload its list and workspace.
 */
import { expect, test, vi } from 'vitest';
import '../../binding/observableValue';
import '../../binding/testing/all';
import { testInjector } from '../../framework/testing';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import '../start/uiVisibilityService';
import { isBarShown, isSubHeaderShown } from './parameters';

const list = { id: 1, name: 'Lectures', workspaceId: 2 };
const workspace = { id: 2, name: 'School' };

function setUp() {
  const { onChange, triggerChange } = ChangeCallbackMixin();
  const cache = { lists: [list], workspaces: [workspace, { id: 3, name: 'Home' }] };
  // The callers below pass `cache.lists` or `cache.workspaces` at the time of the call, so a
  // replaced array takes effect at the next reload.
  const find = async (records: { id: number }[], { id }: { id: number }) => records.find((record) => record.id === id);
  const renameScreen = vi.fn();
  const injector = testInjector({
    provide: {
      $state: { current: { name: '', abstract: true } },
      tavrinIsOnMobile: false,
      TavrinTitleService: { renameScreen },
      WorkspacesAndListsLiveCache: {
        onChange,
        getList: (key: { id: number }) => find(cache.lists, key),
        // A missing workspace rejects, while a missing list resolves to `undefined`. The service
        // reacts differently to the two.
        getWorkspace: async (key: { id: number }) => (await find(cache.workspaces, key)) ?? Promise.reject(new Error('gone')),
      },
    },
  });
  // The listener does not hand back the promise of its reload, so a short real timeout gives it
  // time to finish.
  const change = async () => {
    triggerChange();
    await new Promise((resolve) => setTimeout(resolve, 5));
  };
  return { cache, change, injector, renameScreen, parameters: injector.get('NavigationBarParameterService') };
}

test('a new screen starts with the default parameters, an update keeps the others', () => {
  const { parameters } = setUp();
  const told = vi.fn();
  parameters.onChange(told);
  parameters.setParams({ title: 'Lectures', selectedList: list as any, workspace: workspace as any });
  // `null` is written as a value and clears the list, while the title and workspace, which are not
  // mentioned, remain.
  parameters.updateParams({ selectedList: null });
  expect(parameters.getParams()).toEqual({ title: 'Lectures', selectedList: null, workspace });
  expect([parameters.list$.getValue(), parameters.workspace$.getValue()]).toEqual([null, workspace]);
  // `setParams` starts from the defaults again, which drops the workspace and restores the title.
  expect(parameters.setParams({})).toEqual({ title: 'Tavrin' });
  // One call for each write: two of `setParams` and one of `updateParams`.
  expect(told).toHaveBeenCalledTimes(3);

  const restoreFirst = parameters.pretendPrimaryScrollerIsActive();
  // Each restore function returns to the value found at its own call. The second call found
  // `true`, so undoing it changes nothing, and only the first one leads back to `false`. They have
  // to be undone in reverse order.
  const restoreSecond = parameters.pretendPrimaryScrollerIsActive();
  restoreSecond();
  expect(parameters.pretendPrimaryScrollerIsActive$.getValue()).toBe(true);
  restoreFirst();
  expect(parameters.pretendPrimaryScrollerIsActive$.getValue()).toBe(false);
});

test('the list and workspace are updated from the cache, but not on another screen', async () => {
  const { cache, change, parameters, renameScreen } = setUp();
  parameters.setParams({ title: 'Lectures', selectedList: list as any, workspace: workspace as any });
  // The list is renamed and moved at once, so the workspace has to be looked up by the new
  // `workspaceId`, 3, instead of the old one.
  cache.lists = [{ ...list, name: 'Talks', workspaceId: 3 }];
  await change();
  expect(parameters.getParams()).toMatchObject({ title: 'Lectures', selectedList: { name: 'Talks' }, workspace: { name: 'Home' } });
  expect(renameScreen.mock.calls).toEqual([['Lectures', 'Talks']]);

  // Not awaited yet: the reload has begun with the old parameters when `setParams` replaces them,
  // so its result must be dropped.
  const late = change();
  parameters.setParams({ title: 'Home' });
  await late;
  expect(parameters.getParams()).toEqual({ title: 'Home' });

  parameters.setParams({ title: 'Lectures', selectedList: list as any, workspace: workspace as any });
  // A deleted list clears the selection. Its workspace is then found by its own id and stays.
  cache.lists = [];
  await change();
  expect(parameters.getParams()).toMatchObject({ title: 'Lectures', selectedList: undefined, workspace });
  // The lookup rejects, so the reload stops before writing and the last known workspace remains.
  cache.workspaces = [];
  await change();
  expect(parameters.workspace$.getValue()).toEqual(workspace);
});

test('the screens on which the bar and its sub-header are shown', () => {
  const bar = ['index', 'msteams', 'msteams.tab', 'msteams-unsupported', 'msteamsfoo', 'oauthAuthorization', 'globalAddEntry'];
  // `msteams.tab` is a child state and is excluded with its parent, while `msteamsfoo` merely
  // begins with the same letters.
  expect(bar.filter((name) => isBarShown({ name }))).toEqual(['index', 'msteamsfoo']);
  expect(isBarShown({ name: 'admin', abstract: true })).toBe(false);

  const all = { filters: true, views: true, listUsers: true, listActivities: true, listName: true, workspaceLists: true, signIn: true };
  // The user list, activities and sign-in stay visible here, because they do not count as content
  // of the sub-header.
  const none = { ...all, filters: false, views: false, listName: false, workspaceLists: false };
  // Each row holds the state, the visibility, whether the device is mobile, and the expected
  // result. On mobile only `views` counts, and states other than lists need no visible content.
  const cases = [
    ['list', all, false, true],
    ['list.entry', none, false, false],
    ['list', { ...none, listName: true }, false, true],
    ['list', { ...all, views: false }, true, false],
    ['workspace', none, false, true],
    ['userView.entry', none, true, true],
    ['index', all, false, false],
  ] as const;
  // Puts the computed result in the last column, so that a failure shows the whole row it belongs
  // to.
  expect(
    cases.map(([name, visibility, isOnMobile]) => [name, visibility, isOnMobile, isSubHeaderShown({ name }, visibility, isOnMobile)]),
  ).toEqual(cases);
});
