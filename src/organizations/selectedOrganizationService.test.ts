/*
 * Tests the organization selection with a real injector, fixed workspaces and a fake permission
 * store. Each test calls setUp, which returns the service together with the levers a test needs:
 * the observable of known organizations and the list of opened permission streams. The choice is
 * persisted in localStorage, which is why it is cleared before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../binding/observableValue';
import '../binding/scopeObservables';
import { makeStorage } from '../binding/storage';
import { testInjector } from '../framework/testing';
import type { List, Organization, WorkspaceWithLists } from '../shared/records';
import './selectedOrganizationService';

const workspace = (id: number, organizationId: number) =>
  ({ id, organizationId, lists: [{ id: id * 10, workspaceId: id }] }) as WorkspaceWithLists;
/**
 * Workspace 1 belongs to organization 8, 2 to 3 and 3 to 5, and the list of a workspace has ten
 * times its id.
 */
const allWorkspaces = [workspace(1, 8), workspace(2, 3), workspace(3, 5)];
/**
 * The shared list 70 lies in workspace 3, so it should survive only where that workspace does.
 */
const shared = { id: -1, isSharedListsWorkspace: true, lists: [{ id: 70, workspaceId: 3 }] };

/**
 * The ids are the organizations known to the service. By default 9 is known but has no workspace,
 * and 8 is the user's own.
 */
function setUp({ isEnabled = true, ids = [3, 5, 8, 9] } = {}) {
  const organizationsById$ = ObservableValue(Object.fromEntries(ids.map((id) => [id, { id } as Organization])));
  const streams: { query: any; answer: (value: boolean) => void; ended: boolean }[] = [];
  const injector = testInjector({
    modules: ['tavgular', 'tavrin.organizations'],
    provide: {
      LocalStorageService: makeStorage(() => localStorage, 'probe'),
      $translate: { instant: (id: string, { users }: any) => `${id} ${users}` },
      appConfig: { get: () => isEnabled },
      TavrinOrganizationService: { organizationsById$, primaryOrganizationId$: ObservableValue(8), isLoading$: ObservableValue(false) },
      TavrinRecentListsService: { recentLists$: ObservableValue([{ workspaceId: 3 }, { workspaceId: 1 }] as List[]) },
      WorkspacesAndListsLiveCache: {
        workspaces$: ObservableValue(allWorkspaces),
        workspacesWithSharedLists$: ObservableValue([allWorkspaces[0], shared, allWorkspaces[1]]),
        isLoading$: ObservableValue(false),
        getWorkspacesWithLists: async () => allWorkspaces,
      },
      TavrinStore: {
        currentUser: () => ({
          hasPermissionsStream: (query: object) => ({
            subscribe(answer: (value: boolean) => void) {
              const stream = { query, answer, ended: false };
              streams.push(stream);
              return () => {
                stream.ended = true;
              };
            },
          }),
        }),
      },
      tavrinLazyLoad: {},
    },
  });
  const service = injector.get('SelectedOrganizationService');
  return { service, streams, organizationsById$, $rootScope: injector.get('$rootScope') };
}

beforeEach(() => localStorage.clear());
const idsOf = (items: { id: number }[]) => items.map(({ id }) => id);

test('all workspaces are shown until the user chooses an organization, and again when one of another organization is opened', async () => {
  const { service } = setUp();
  const shownWorkspaces = () => idsOf(service.workspaces$.getValue());
  expect([service.selectedOrganizationId$.getValue(), shownWorkspaces()]).toEqual([null, [1, 2, 3]]);
  // Nothing has been chosen yet, so opening something of organization 5 does not start a
  // selection.
  service.setSelectedOrganizationIdIfNeeded(5);
  expect(shownWorkspaces()).toEqual([1, 2, 3]);

  service.setSelectedOrganizationId(5);
  expect(shownWorkspaces()).toEqual([3]);
  expect(idsOf(service.lists$.getValue())).toEqual([30]);
  // Workspaces 1 and 2 are dropped, and the shared entry -1 stays because its list 70 belongs to
  // workspace 3.
  expect(idsOf(service.workspacesWithSharedLists$.getValue())).toEqual([-1]);
  expect(service.recentLists$.getValue()).toEqual([{ workspaceId: 3 }]);
  expect(idsOf(await service.getWorkspacesWithLists())).toEqual([3]);
  expect(localStorage.getItem('tavrin-selected-organization')).toBe('{"value":5}');

  service.setSelectedOrganizationIdIfNeeded(5);
  expect(shownWorkspaces()).toEqual([3]);
  // Opening something of another organization clears the choice instead of switching to 8, so all
  // three workspaces return.
  service.setSelectedOrganizationIdIfNeeded(8);
  expect(shownWorkspaces()).toEqual([1, 2, 3]);
});

test("the user's own organization comes first, and is selected if it is the only one", () => {
  expect(idsOf(setUp().service.selectableOrganizations$.getValue())).toEqual([8, 3, 5]);
  const { service } = setUp({ ids: [8] });
  // Organization 8 is selected as the only candidate, not by choice, and so does not filter the
  // workspaces.
  expect(service.selectedOrganizationId$.getValue()).toBe(8);
  // organizations that are not known yet hide nothing
  expect(service.workspaces$.getValue()).toEqual(allWorkspaces);
});

test('a stored selection that is not available is kept but ignored', () => {
  const { service, organizationsById$ } = setUp();
  // Organization 9 is known, so it is stored, but without a workspace it is not selectable and
  // does not apply. The unknown 77 below is not even stored, which leaves 9 in the storage.
  service.setSelectedOrganizationId(9);
  expect(service.selectedOrganizationId$.getValue()).toBeNull();
  service.setSelectedOrganizationId(77);
  expect(localStorage.getItem('tavrin-selected-organization')).toBe('{"value":9}');
  service.setSelectedOrganizationId(3);
  // The stored choice 3 is no longer known. Organization 5 is the only one left to select, so it
  // takes over without being stored.
  organizationsById$.setValue({ 5: { id: 5 } as Organization });
  expect(service.selectedOrganizationId$.getValue()).toBe(5);
});

test('an edition without this selection shows everything and grants no permissions', () => {
  const { service, streams, $rootScope } = setUp({ isEnabled: false });
  service.setSelectedOrganizationId(5);
  expect([service.selectedOrganizationId$.getValue(), service.workspaces$.getValue().length]).toEqual([null, 3]);
  const isPermitted$ = $rootScope
    .$new()
    .setupObservableValue(service.setupOrganizationPermissions({ permissions: ['updateOrganization'] }));
  expect([isPermitted$.getValue(), streams.length]).toEqual([false, 0]);
  // The injected tavrinLazyLoad is an empty object, so the null has to be returned before a dialog
  // is made.
  expect(service.getOrganizationSettingsDialog()).toBeNull();
});

test('permissions are queried again for each selected organization', () => {
  const { service, streams, $rootScope } = setUp();
  service.setSelectedOrganizationId(8);
  const scope = $rootScope.$new();
  const isPermitted$ = scope.setupObservableValue(service.setupOrganizationPermissions({ permissions: ['updateOrganization'] }));
  const seen = vi.fn();
  isPermitted$.onChange((value) => seen(value));
  streams[0].answer(true);
  service.setSelectedOrganizationId(5);
  // The false comes from the switch to organization 5, whose stream has not answered yet. The
  // initial false is missing because the listener was added after it.
  expect(seen.mock.calls).toEqual([[true], [false]]);
  expect(streams.map(({ query, ended }) => [query.organizationId, ended])).toEqual([
    [8, true],
    [5, false],
  ]);
  // Destroying the scope must also end the stream that is still open, the one for organization 5.
  scope.$destroy();
  expect(streams[1].ended).toBe(true);
});
