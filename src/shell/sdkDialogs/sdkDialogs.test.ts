/*
 * Drives the two dialogs through their rendered elements, with small fakes in place of the
 * services, and checks the text of the queue report directly. The imports without names are needed
 * for their side effect: they register the dialogs that the kit then gets by name. The tests
 * change state by calling captured listeners or by setting an observable, and wait with kit.until
 * because the page is updated later.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import type { SyncStatus } from '../../sdk/types';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import { describeQueue } from './queueReport';
import './queueDialog.dialogs';
import './synchronizationStatusDialog.dialogs';

// Elements left in the body could otherwise be found by the next test.
afterEach(() => document.body.replaceChildren());

/**
 * By default an action has no error and has priority 0. The extra fields are spread last, so they
 * can replace any default.
 */
const action = (uuid: string, more = {}) => ({
  uuid,
  action: 'UPDATE_LIST_ENTRY',
  identifiers: {},
  timestamp: '2024-05-01T08:05:00',
  priority: 0,
  error: null,
  ...more,
});

test('each queued change shows its state, and can be retried or discarded', async () => {
  // The fake entry of the store turns this uuid into "Entry fern", which covers a name that has to
  // be loaded. Action b has its name in the payload instead.
  const ofFern = { resource: 'LIST_ENTRY', identifiers: { listId: 1, uuid: 'fern' } };
  // One action for each rule: a is the first of priority 0 and b waits behind it, c is the first
  // of priority 5, and d has a transaction that takes precedence over its error.
  let queue: any[] = [
    action('a', ofFern),
    action('b', { payload: { name: 'Plans' } }),
    action('c', { priority: 5 }),
    action('d', { transactionId: 't', error: {} }),
  ];
  // These listeners are really removed when their end function is called, so the test can check at
  // the end that the dialog has unsubscribed.
  const listeners: ((value: any) => void)[] = [];
  const connection = { onLine: true, status: 200 };
  let onConnectionChanged = (_connection: object) => {};
  const TavrinStore = {
    getQueue: () => queue,
    onQueueChange(listener: () => void) {
      listeners.push(listener);
      return () => void listeners.splice(listeners.indexOf(listener), 1);
    },
    getConnection: () => connection,
    onConnectionChanged(listener: typeof onConnectionChanged) {
      onConnectionChanged = listener;
      return () => {};
    },
    getActionErrorDetails: vi.fn(async ({ uuid }) => ({ translateId: `reason of ${uuid}` })),
    retryAction: vi.fn(async () => {}),
    entry: ({ uuid }: { uuid: string }) => ({ load: async () => ({ displayString: `Entry ${uuid}` }) }),
  };
  // Rejects, so that the confirmed discard ends in the failure toast.
  const discardAction = vi.fn(() => Promise.reject({ description: 'It is on its way.' }));
  const kit = lazyDialogKit({
    TavrinStore,
    discardAction,
    // Returns the id untranslated, which makes the expected state predictable: "reason of a".
    getTranslatedErrorMessage: ({ translateId }: any) => translateId,
    AuthenticationService: { currentUser: { fullname: 'Ada' }, getUserSettings: () => ({ dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' }) },
    SharedAppLogic: {},
    TavrinUrlService: {},
  });
  const dialog = kit.get('QueueDialog')();
  kit.follow(dialog.open());
  const states = () => kit.texts('.tavrin-queue-dialog__state');
  await kit.until(() => expect(states()).toEqual(['SYNCHRONIZING', 'QUEUED', 'SYNCHRONIZING', 'TRANSACTION_IS_PENDING']));
  await kit.until(() =>
    expect(kit.rows().slice(0, 2)).toEqual([
      'STORE.ACTIONS.UPDATE_LIST_ENTRY Entry fern 01.05.2024 08:05 SYNCHRONIZING',
      'STORE.ACTIONS.UPDATE_LIST_ENTRY Plans 01.05.2024 08:05 QUEUED',
    ]),
  );

  // The same object is changed in place, as the SDK client does it. The new state is only noticed
  // because the dialog stores copies.
  connection.onLine = false;
  onConnectionChanged(connection);
  // an upload that waits for the connection has not failed
  queue = [action('a', { error: { code: 1 } }), action('b', { error: { code: 'S6' } })];
  for (const tell of listeners) tell(queue);
  await kit.until(() => expect(states()).toEqual(['reason of a', 'QUEUED']));
  expect(kit.box().find('.tvi-repeat, .tvi-delete').length).toBe(3);
  kit.click('button:has(.tvi-repeat)');
  expect(TavrinStore.retryAction).toHaveBeenCalledWith({ uuid: 'a' });
  kit.click('button:has(.tvi-delete)');
  await kit.until(() => expect(kit.boxes().length).toBe(2));
  // The empty list of calls shows that nothing is discarded before the confirmation.
  expect([kit.box().text(), discardAction.mock.calls]).toEqual([expect.stringContaining('UPDATE_LIST_ENTRY: Entry fern'), []]);
  kit.click('.tavrin-button-danger');
  await kit.until(() =>
    expect(kit.get('ToastService').toasts$.getValue()).toMatchObject([{ title: 'DISCARD_CHANGE_FAILED', message: 'It is on its way.' }]),
  );
  expect(kit.rows().length).toBe(3);

  for (const tell of listeners) tell([]);
  await kit.until(() => expect([kit.rows(), kit.texts('p')]).toEqual([[], ['BUTTONS.DONE']]));
  dialog.cancel();
  await kit.closed();
  // Closing the dialog must end its subscription to the queue.
  expect(listeners).toEqual([]);
});

test('the report contains the changes, but no secrets', () => {
  // The keys cover a secret at the top of the payload, a nested one and one with a prefix. The
  // captcha is masked as a whole, because its own key matches, so the harmless key names inside it
  // do not matter.
  const queue: any[] = [
    action('a', { payload: { name: 'Plans', password: 'p4ss', providerData: { password: 'p4ss' }, trello_token: 't0ken' } }),
    action('b', { captcha: { key: 'k3y', solution: 's0lved' }, payload: { token: '123456' } }),
  ];
  const { subject, body } = describeQueue({ appName: 'Fendra', userName: 'Ada', queue, connection: { onLine: false, status: -1 } });
  expect(subject).toBe('Unsynchronized Changes in Fendra');
  expect(body).toContain('"name": "Plans"');
  expect(body).toMatch(/"onLine": false[\s\S]*Cheers,\nAda$/);
  expect(body).not.toMatch(/p4ss|t0ken|k3y|s0lved|123456/);
});

test('the results of a synchronization are still shown after it has ended', async () => {
  const nothing: SyncStatus = { inProgress: false, current: [], todo: [], done: [], failed: [] };
  const list = (listId: number) => ({ key: `list-${listId}`, listId });
  // Starts without a value, as long as no status is known. The dialog then shows neither rows nor
  // a message.
  const syncStatus$ = ObservableValue<SyncStatus | undefined>();
  const kit = lazyDialogKit({
    globals: { appType: 'fendra', isMobileApp: false },
    SharedAppLogic: { getListName: ({ name }: any) => name, getWorkspaceName: ({ name }: any) => name },
    SynchronizationService: { syncStatus$ },
    WorkspacesAndListsLiveCache: {
      listsById$: ObservableValue({ 1: { name: 'Plans', workspaceId: 7 }, 2: { name: 'Notes', workspaceId: 7 } }),
      workspacesById$: ObservableValue({ 7: { name: 'Museum' } }),
    },
  });
  kit.follow(kit.get('SynchronizationStatusDialog')().open());
  await kit.settle();
  const shown = () => [kit.texts('p'), kit.texts('.tavrin-ui-list__section__header'), kit.rows()];
  expect(shown()).toEqual([[], [], []]);
  // A status that is not in progress and has no failures counts as done, even if nothing was
  // synchronized.
  syncStatus$.setValue(nothing);
  await kit.until(() => expect(shown()[0]).toEqual(['SYNCHRONIZATION_IS_DONE']));

  // List 1 is shown with its workspace, the workspace item has only a title, and list 3 is missing
  // from the cache and gets the fallback title.
  syncStatus$.setValue({ ...nothing, inProgress: true, current: [list(1)], todo: [{ key: 'workspace-7', workspaceId: 7 }, list(3)] });
  await kit.until(() =>
    expect(shown()).toEqual([[], ['FILES.PREVIEW.DOWNLOADING', 'QUEUED'], ['Plans Museum', 'Museum', 'ERRORS.NOT_FOUND.NAME']]),
  );
  expect(kit.box().find('.fa-spin').length).toBe(1);

  // The results come with this status, and the next one is empty. Both sections must remain, with
  // the failures first. The message that all is done stays away, because the failure that was kept
  // still counts.
  syncStatus$.setValue({ ...nothing, inProgress: true, done: [list(1)], failed: [list(2)] });
  syncStatus$.setValue(nothing);
  await kit.until(() =>
    expect(shown()).toEqual([
      [],
      ['ACTION_FAILED_DIALOG.HEADING.AN_ERROR_OCCURRED', 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.DONE'],
      ['Notes Museum', 'Plans Museum'],
    ]),
  );
});
