import { expect, test, vi } from 'vitest';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import './selectListDialog.dialogs';

test('the dialog does not report missing lists while they are loading', async () => {
  let finishLoading = (_workspaces: object[]) => {};
  const loading = new Promise<object[]>((resolve) => {
    finishLoading = resolve;
  });
  const kit = lazyDialogKit({ WorkspacesAndListsLiveCache: { getWorkspacesWithLists: () => loading } });
  const dialog = kit.get('SelectListDialog')();
  kit.follow(dialog.open({ mode: 'modal' }));
  const placeholders = () => [
    kit.box().find('.tavrin-ui-content-placeholder .tvi-spinner').length,
    ...kit.texts('.tavrin-ui-content-placeholder__text'),
  ];
  await kit.until(() => expect(kit.box().find('input')).toHaveLength(1));
  kit.type('port');
  expect(placeholders()).toEqual([1]);
  finishLoading([{ id: 2, name: 'Office', lists: [{ id: 5, uuid: 'u5', name: 'Errands' }] }]);
  await kit.until(() => expect(placeholders()).toEqual([0, 'GLOBAL_SEARCH.NO_RESULTS']));
  kit.type('err');
  await kit.until(() => expect(kit.rows().join()).toContain('Errands'));
  dialog.cancel();
  await kit.closed();
});

test('lists that could not be loaded are loaded again on request', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const getWorkspacesWithLists = vi
    .fn()
    .mockRejectedValueOnce(new Error('No connection'))
    .mockResolvedValue([{ id: 2, name: 'Office', lists: [{ id: 5, uuid: 'u5', name: 'Errands' }] }]);
  const kit = lazyDialogKit({ WorkspacesAndListsLiveCache: { getWorkspacesWithLists } });
  const dialog = kit.get('SelectListDialog')();
  kit.follow(dialog.open({ mode: 'modal' }));
  await kit.until(() => expect(kit.rows()).toEqual(['ORGANIZATION_SETTINGS.RETRY_LOADING']));
  expect(kit.box().find('.tvi-spinner')).toHaveLength(0);
  kit.clickRow('RETRY_LOADING');
  await kit.until(() => expect(kit.rows()).toEqual([expect.stringContaining('Errands')]));
  dialog.cancel();
  await kit.closed();
});
