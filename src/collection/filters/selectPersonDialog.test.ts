/*
 * Runs the person picker against a fake user search that can be switched from failing to
 * answering, and reads the outcome from placeholder texts and rows. One dialog stays open
 * throughout, so each step starts from the state the previous one left.
 */
import { expect, test } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import './selectPersonDialog.dialogs';

test('if people fail to load, this is not shown as "no results", and the next search can succeed', async () => {
  let isOffline = true;
  const kit = lazyDialogKit({
    ShareDialogService: {},
    TavrinStore: {
      listUsers: () => ({
        search: async ({ query }: { query: string }) => {
          if (isOffline) throw new Error('offline');
          return { users: query === 'ada' ? [{ id: 1, displayname: 'Ada' }] : [] };
        },
      }),
    },
    WorkspacesAndListsLiveCache: { lists$: ObservableValue([]) },
  });
  const dialog = kit.get('SelectPersonDialog')({ personsElement: { listId: 5 } as any });
  kit.follow(dialog.open());
  const said = () => kit.texts('.tavrin-ui-content-placeholder__text');
  await kit.until(() => expect(said()).toEqual(['CONTROLS.PERSONS.LOADING_FAILED']));
  isOffline = false;
  kit.type('nobody');
  await kit.until(() => expect(said()).toEqual(['GLOBAL_SEARCH.NO_RESULTS']));
  // The fake finds no users for an empty query either, yet the expected text differs from the one
  // for `nobody`.
  kit.type('');
  await kit.until(() => expect(said()).toEqual(['CONTROLS.PERSONS.ALL_CHOSEN']));
  kit.type('ada');
  await kit.until(() => expect(kit.rows().join()).toContain('Ada'));
  dialog.cancel();
  await kit.closed();
});
