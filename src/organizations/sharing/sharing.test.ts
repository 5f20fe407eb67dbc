/*
 * Tests sharing dialogs through their rendered texts and clicks: choosing the public role of a
 * list, making views public, and showing what happens to owned resources before an account is
 * deleted. Each test creates its own kit, with replaced services where needed, and opens a dialog
 * from it. Rendering and promises finish later, so kit.until repeats an expectation until it
 * holds.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import './ownershipTransferBeforeLeaving.dialogs';
import './publicAccess.dialogs';
import '../../ui/selectDialogs/selectDialogs.dialogs';

// Rows and buttons left in the body by one test would be found by the selectors of the next.
afterEach(() => document.body.replaceChildren());

test('a published list offers three roles and starts with its own', async () => {
  const kit = lazyDialogKit();
  const outcome = kit.follow(
    kit
      .get('SelectPublicRoleDialog')({ list: { publicAccess: { provider: 'PUBLIC', roleId: 'readOnlyListUser' } } })
      .open(),
  );
  await kit.until(() =>
    expect(kit.texts('.tavrin-ui-list__row__title')).toEqual([
      'ROLES.LIST_USER',
      'ROLES.WRITE_ONLY_LIST_USER',
      'ROLES.READ_ONLY_LIST_USER',
    ]),
  );
  expect(kit.texts('[aria-current]')).toEqual([expect.stringContaining('ROLES.READ_ONLY_LIST_USER')]);
  kit.clickRow('ROLES.LIST_USER');
  kit.click('.tavrin-button-primary');
  await kit.until(() => expect(outcome.result).toMatchObject({ id: 'listUser' }));
});

test('views are made public one by one', async () => {
  const kit = lazyDialogKit();
  const view = (uuid: string) => ({ uuid, name: uuid, iconClassNames: '', isPublic: false, save: vi.fn(async () => {}) });
  const [board, table] = [view('Board'), view('Table')];
  const privateViews$ = ObservableValue<any[]>([board, table]);
  kit.follow(kit.get('ListViewsPublicVisibilityDialog')({ privateViews$ }).open());
  await kit.until(() => expect(kit.rows().length).toBe(2));
  kit.click('button:contains("MAKE_VIEW_PUBLIC")');
  expect([board.isPublic, board.save.mock.calls.length, table.isPublic]).toEqual([true, 1, false]);
  // The test empties the observable itself, as if no private view were left; the rows then give
  // way to a single box.
  privateViews$.setValue([]);
  await kit.until(() => expect([kit.rows(), kit.boxes().length]).toEqual([[], 1]));
});

test('before an account is deleted, its user sees who gets the lists of every edition, and can transfer them to others', async () => {
  // The signed-in user is 3, so lists 1 and 3 are owned, while list 2 belongs to user 4 and must
  // not be shown.
  const list = (id: number, created_by: number, updated_at: string) => ({ id, name: `List ${id}`, workspaceId: 7, created_by, updated_at });
  const allLists$ = ObservableValue([list(1, 3, '2024-01-01'), list(2, 4, '2024-03-01'), list(3, 3, '2024-02-01')]);
  const allWorkspacesById$ = ObservableValue<object>({ 7: { id: 7, name: 'Museum', created_by: 3 } });
  const TransferOwnershipDialog = vi.fn(() => null);
  const hasFailed$ = ObservableValue(false);
  const kit = lazyDialogKit({
    AuthenticationService: { getCurrentUserId: () => 3 },
    TransferOwnershipDialog,
    TavrinStore: { accesses: () => ({ subscribe: () => () => {} }) },
    TavrinRest: {
      // List 5 is deprecated and known only from this answer, so the dialog has to combine it with
      // the cached lists.
      get: async () => ({
        lists: [
          { resource: { id: 1 }, heir: 'Bob', ends: false },
          { resource: { id: 3 }, heir: null, ends: true },
          { resource: { ...list(5, 3, '2023-01-01'), deprecated_at: '2023-01-02' }, heir: 'Bob', ends: false },
        ],
        workspaces: [{ resource: { id: 7, name: 'Museum' }, heir: null, ends: false }],
      }),
    },
    WorkspacesAndListsLiveCache: {
      isLoading$: ObservableValue(false),
      hasFailed$,
      allLists$,
      allWorkspacesById$,
    },
  });
  const makeDialog = kit.get('OwnershipTransferBeforeAccountDeletionDialog');
  const dialog = makeDialog()!;
  const outcome = kit.follow(dialog.open());
  // The list that ends comes first, then the two that pass to Bob, and the workspace last.
  await kit.until(() => expect(kit.texts('.tavrin-ui-list__row__title')).toEqual(['List 3', 'List 1', 'List 5', 'Museum']));
  expect(kit.texts('.tavrin-ui-list__row__sub-title')).toEqual([
    expect.stringMatching(/^Museum · .*ENDS$/),
    expect.stringMatching(/^Museum · .*PASSES_TO$/),
    expect.stringMatching(/^Museum · .*PASSES_TO$/),
    expect.stringMatching(/STAYS$/),
  ]);
  kit.clickRow('List 1');
  await kit.until(() => expect(TransferOwnershipDialog).toHaveBeenCalledWith({ list: allLists$.getValue()[0] }));
  // Emptying the cache takes away lists 1 and 3; list 5 and the workspace remain, which makes two
  // rows.
  allLists$.setValue([]);
  await kit.until(() => expect(kit.rows()).toHaveLength(2));
  dialog.submit();
  await kit.until(() => expect(outcome).toHaveProperty('result'));
  // Null means that there is nothing to show. User 3 still owns the workspace, but it matters only
  // while it contains a list of somebody else, as the next check shows.
  expect(makeDialog(), 'for a user who owns no lists').toBeNull();
  allLists$.setValue([list(2, 4, '2024-03-01')]);
  expect(makeDialog(), 'for the owner of a workspace with a list of somebody else').not.toBeNull();
  allWorkspacesById$.setValue({ 7: { id: 7, name: 'Museum', created_by: 4 } });
  expect(makeDialog(), 'for a member of that workspace').toBeNull();
  // The same data gave null a moment ago, but after a failed load it cannot prove that the user
  // owns nothing.
  hasFailed$.setValue(true);
  expect(makeDialog(), 'while the lists are unknown').not.toBeNull();
});
