/*
 * Drives the controllers of three creation dialogs without rendering them. `openDialog` captures
 * the options that a dialog passes to the dialog service, then invokes the controller with a fake
 * `$dialog` and a fresh scope. The tests change the observables on that scope and call the close
 * handler or `copy` themselves. Store mocks echo their input as the action, so the expected values
 * show what was dispatched.
 */
import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import type { Injectables } from '../../framework/injectables';
import { testInjector } from '../../framework/testing';
import './cloneListDialog.dialogs';
import './createListDialog.dialogs';
import './createWorkspaceDialog.dialogs';

/**
 * A request without `isCancel` counts as a confirmation.
 */
type Close = (request: object) => Promise<unknown>;

/** Returns the scope and the close handler of a dialog, with mocks for everything else. */
function openDialog(name: keyof Injectables, parameters: object, provide: Record<string, any>, resolved: object = {}) {
  // Filled by the mocked `createDialog` as soon as the dialog's factory function is called below.
  let options: any;
  // The mocks of a test are spread last, so they replace the defaults of the same name.
  const injector = testInjector({
    modules: ['tavgular', 'tavrin.workspaces'],
    provide: {
      $state: { go: vi.fn() },
      $translate: { instant: (id: string) => id },
      appConfig: { get: () => true },
      SharedAppLogic: { getEntryInterpolateParamsForList: () => ({}) },
      tavrinIsOnMobile: false,
      tavrinLazyLoad: { makeDialog: () => () => null },
      TavrinUiDialogService: {
        createDialog(given: object) {
          options = given;
          return {};
        },
      },
      TavrinUiSelectDialog: () => null,
      ToastService: { create: vi.fn() },
      ...provide,
    },
  });
  // The dialogs are registered in a lazy module, which has to be loaded before the injector can
  // find them.
  injector.loadNewModules(['tavrin.dialogs']);
  (injector.get(name) as any)(parameters);
  const $scope: any = injector.get('$rootScope').$new();
  // Remains without effect for a dialog that sets no close handler, such as `CloneListDialog`,
  // which calls `submit` instead.
  let close: Close = async () => {};
  const submit = vi.fn();
  // `resolved` supplies what the dialog service would otherwise have resolved beforehand, such as
  // `initialOrganization`.
  injector.invoke(options.controller, null as any, {
    ...resolved,
    $scope,
    $dialog: {
      setCloseHandler: (handler: Close) => {
        close = handler;
      },
      submit,
    },
  });
  // `resolve` is the map from the dialog's options, not a function that settles it. `close` is
  // wrapped to look up the handler at the time of the call.
  return { scope: $scope, injector, submit, resolve: options.resolve, close: (request: object) => close(request) };
}

/**
 * The organizations differ, so that a test can tell whose organization was selected.
 */
const workspaces = [
  { id: 1, name: 'Museum', organizationId: 7 },
  { id: 2, name: 'Shop', organizationId: 8 },
];

test('a list is created, followed and shared in this order, and a failure after the first step does not stop the rest', async () => {
  const steps: unknown[] = [];
  // Records the call before it settles, so that failing steps appear in the order too.
  const step =
    (name: string, fails = false) =>
    (...values: any[]) => {
      steps.push([name, ...values]);
      return fails ? Promise.reject(new Error(name)) : Promise.resolve({ id: 5 });
    };
  // Lets one dialog meet a refused creation first and an accepted one later.
  let isRefused = true;
  const provide = {
    CreatePreparedAccessesForList: step('share', true),
    SelectedOrganizationService: {
      getWorkspacesInWhichWeCanCreateLists: () => workspaces,
      setSelectedOrganizationIdIfNeeded: (id: number) => steps.push(['organization', id]),
    },
    SubscriptionService: { subscribeMeToList: step('follow', true) },
    TavrinStore: {
      workspace: ({ id }: any) => ({ createList: (payload: object) => ({ id, ...payload }) }),
      dispatch: (action: object) => (isRefused ? Promise.reject(new Error('refused')) : step('create')(action)),
    },
  };
  const { scope, close } = openDialog('CreateListDialog', { workspace: workspaces[1] }, provide);
  // Workspace 2 was given and is permitted, so it is preselected and the selection stays hidden.
  expect([scope.workspace$.getValue(), scope.showWorkspaces$.getValue()]).toEqual([workspaces[1], false]);

  const resolve = vi.fn();
  // The name is still empty, so the handler returns before the first step.
  await close({ resolve });
  expect(steps).toEqual([]);
  scope.listName$.setValue('Loans');
  scope.users$.setValue([{ id: 3 }]);
  // The refusal passes through the handler. The form keeps its values, which the second attempt
  // below uses unchanged.
  await expect(close({ resolve })).rejects.toThrow('refused');
  expect(resolve).not.toHaveBeenCalled();

  isRefused = false;
  await close({ resolve });
  // Following and sharing both reject here, yet the organization is still set and the dialog
  // resolved. The 8 is the organization of workspace 2.
  expect(steps).toEqual([
    ['create', { id: 2, name: 'Loans' }],
    ['follow', 5],
    ['share', { list: { id: 5 }, users: [{ id: 3 }] }],
    ['organization', 8],
  ]);
  expect(resolve).toHaveBeenCalledExactlyOnceWith({ id: 5 });

  // users who may not add lists to the given workspace see where the list will go
  const elsewhere = openDialog('CreateListDialog', { workspace: { id: 9 } }, provide);
  expect([elsewhere.scope.workspace$.getValue(), elsewhere.scope.showWorkspaces$.getValue()]).toEqual([workspaces[0], true]);
});

test('a workspace needs a name, and an organization in which the user may create one', async () => {
  const organizations = [
    { id: 7, name: 'Own' },
    { id: 8, name: 'Other' },
  ] as any[];
  // The roles reach the controller through `load`, as accesses.
  const makeDialog = (initialOrganization: object, roles: object[]) =>
    openDialog(
      'CreateWorkspaceDialog',
      { initialWorkspaceName: ' ' },
      {
        CreatePreparedAccessesForWorkspace: vi.fn(),
        SelectedOrganizationService: { selectedOrganization$: ObservableValue(null), setSelectedOrganizationIdIfNeeded() {} },
        TavrinOrganizationService: {
          organizationsById$: ObservableValue({ 7: organizations[0] }),
          // Needed even though the initial organization is passed in, because creating the dialog
          // starts its own lookup.
          getOrganizationOfCurrentUser: () => null,
        },
        TavrinStore: { accesses: () => ({ load: () => Promise.resolve(roles), subscribe: () => () => {} }) },
      },
      { initialOrganization },
    ).scope;
  const look = (scope: any) => [scope.createWorkspaceDisabled$.getValue(), scope.showOrganizationSelection$.getValue()];
  const owner = { resourceType: 'ORGANIZATION', resourceId: 7, roleId: 'organizationOwner' };

  const own = makeDialog(organizations[0], [owner]);
  // The accesses arrive asynchronously. Until then nothing is permitted and both values are true,
  // so the test has to wait.
  await vi.waitFor(() => expect(look(own)).toEqual([false, false]));
  own.workspaceName$.setValue('');
  // A missing name disables the button but leaves the permission as it is, so the organization
  // selection stays hidden.
  expect(look(own)).toEqual([true, false]);
  own.workspaceName$.setValue('Museum');
  own.selectOrganization(organizations[1]);
  // The user has no role in organization 8. That alone shows the selection, although only one
  // organization is known.
  expect(look(own)).toEqual([true, true]);
});

test('guests of an organization create a workspace in their own one', async () => {
  const [selected, own] = [
    { id: 8, name: 'Museum' },
    { id: 7, name: 'Own' },
  ] as any[];
  // Turns a map from organization id to role into accesses: `{ 7: 'organizationOwner' }` gives one
  // with `resourceId` 7. Only the lookup in the `resolve` map is tested, so the controller gets
  // null.
  const findInitial = (roles: Record<number, string>) =>
    openDialog(
      'CreateWorkspaceDialog',
      {},
      {
        CreatePreparedAccessesForWorkspace: vi.fn(),
        SelectedOrganizationService: { selectedOrganization$: ObservableValue(selected) },
        TavrinOrganizationService: { organizationsById$: ObservableValue({}), getOrganizationOfCurrentUser: async () => own },
        TavrinStore: {
          accesses: () => ({
            load: async () =>
              Object.entries(roles).map(([id, roleId]) => ({ resourceType: 'ORGANIZATION', resourceId: Number(id), roleId })),
            subscribe: () => () => {},
          }),
        },
      },
      { initialOrganization: null },
    ).resolve.initialOrganization;
  // With permission in both, the selected organization wins.
  await expect(findInitial({ 7: 'organizationOwner', 8: 'organizationOwner' })).resolves.toBe(selected);
  await expect(findInitial({ 7: 'organizationOwner' })).resolves.toBe(own);
  // Without permission in either, the selected one is kept and not replaced by the user's own.
  await expect(findInitial({})).resolves.toBe(selected);
});

test('a copy creates a workspace if there is none, and a second click does not create another one', async () => {
  const createWorkspaceForMe = vi.fn(() => Promise.resolve({ id: 4 }));
  const dispatch = vi.fn(() => Promise.resolve());
  // No workspace is permitted, so `workspace$` starts as null and `copy` has to create one.
  const { scope, submit, injector } = openDialog(
    'CloneListDialog',
    { list: { id: 5, name: 'Plan', workspaceId: 1 } },
    {
      CreateWorkspaceDialog: vi.fn(),
      ListModelService: {},
      TavrinStore: { list: ({ id }: any) => ({ clone: (payload: object) => ({ id, ...payload }) }), dispatch },
      WorkspaceModelService: { createWorkspaceForMe },
      WorkspacesAndListsLiveCache: { getWorkspacesInWhichWeCanCreateLists: () => [] },
    },
  );
  // Both calls begin in the same tick. The first sets `isStarting$` before it waits, so the second
  // returns at once.
  await Promise.all([scope.copy(), scope.copy()]);
  expect(createWorkspaceForMe).toHaveBeenCalledOnce();
  expect(submit).toHaveBeenCalledOnce();
  expect(injector.get('$state').go).toHaveBeenCalledExactlyOnceWith('index', { scrollDownToWorkspaceById: 4 });
  // The new workspace's id 4 is the target, not the list's own workspace 1. The uuid is random,
  // and the name is the bare text id because the mocked `$translate` returns what it is given.
  expect(dispatch).toHaveBeenCalledExactlyOnceWith({
    id: 5,
    workspaceId: 4,
    uuid: expect.any(String),
    name: 'DEFAULT_NAME_FOR_CLONED_RESOURCE',
    cloneEntries: true,
  });
});
