/*
 * Tests how the app reacts to failed changes, errors of the SDK worker, new lists and release
 * notes, with the real run blocks and faked services around them. Each test calls start, which
 * builds a separate app, and then plays the part of the SDK by pushing queues through setQueue or
 * errors through report. The fakes record what the app does in the arrays calls, dialogs and
 * toasts, which the tests read after settle or waitFor. Translations return their key followed by
 * the values as JSON, so the expected texts consist of keys.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { applyBlocks } from '../../framework/runBlocks';
import { sendEvent, settle, testInjector } from '../../framework/testing';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { ToastRow } from '../../ui/contracts';
import type { ActionErrorDetails, QueuedAction, WorkerError } from '../contracts';
import './failedActions/later';
import './runReleaseNotes';
import './runSocketRooms';
import './runWorkerErrors';

// Runs once, after the four imports without names have been evaluated and before any test starts
// an app.
applyBlocks();

const { FORBIDDEN, MISSING_PERMISSIONS, NOT_FOUND, PASSWORD_MISMATCH, UNKNOWN_ERROR } = TavrinErrorCodes;

/**
 * What a test can vary about the app. Without any fields, the user is registered and online on a
 * computer, there are no release notes, no list can be found, and the language is ready at once.
 */
interface Surroundings {
  activeRooms?: string[];
  release?: object | null;
  isRegistered?: boolean;
  isOnPhone?: boolean;
  isUsingSharedWorker?: boolean;
  isInDesktopShell?: boolean;
  isOnline?: boolean;
  dropOutcome?: string;
  errorCode?: string;
  /**
   * Spread after errorCode in the fake, so a code in here wins over it.
   */
  errorDetails?: Partial<ActionErrorDetails>;
  existingListId?: number;
  whenLanguageIsReady?: Promise<true>;
}

/** Starts the app with its run blocks. */
function start(surroundings: Surroundings = {}) {
  const { activeRooms = [], release = null, isRegistered = true, isOnPhone = false, isOnline = true } = surroundings;
  const $q = testInjector({ modules: ['kelbro.utils'] }).get('$q');
  const queues = ChangeCallbackMixin<readonly QueuedAction[]>();
  const workerErrors = ChangeCallbackMixin<WorkerError>();
  const calls: unknown[] = [];
  // Makes a fake method that records its name and its first argument before it answers. Without
  // run, the promise resolves with undefined.
  const command = (name: string, run?: (params: any) => unknown) => (params: any) => {
    calls.push([name, params]);
    return $q.resolve(run?.(params));
  };
  const dialogs: { text?: string; confirm(): void; cancel(): void }[] = [];
  const toasts: any[] = [];
  const stored = new Map<string, string>();
  // A dialog is only added to dialogs when it is opened, so questions that are prepared but never
  // shown do not count. Confirm and cancel settle the same promise, and only the first of them has
  // an effect.
  const makeDialog = (question: object) => {
    const closed = $q.defer<any>();
    const dialog = {
      ...question,
      open: () => {
        dialogs.push(dialog);
        return closed.promise;
      },
      confirm: () => closed.resolve(true),
      cancel: () => closed.reject('cancelled'),
    };
    return dialog;
  };

  // the user is still loading when the app starts
  const isRegistered$ = ObservableValue(false);
  // Registration follows in a microtask, after the injector below has been created. The blocks
  // therefore have to react to the change of the value and cannot rely on reading it once at the
  // start.
  if (isRegistered) queueMicrotask(() => isRegistered$.setValue(true));
  const injector = testInjector({
    modules: ['tavrin.sdk', 'tavgular', 'kelbro.utils'],
    provide: {
      $translate: { instant: (id: string, values?: object) => id + (values ? JSON.stringify(values) : '') },
      globals: { isMobileApp: false },
      AuthenticationService: {
        getCurrentUserId: () => 7,
        isAuthenticated: () => true,
        isAuthenticated$: { onChange: () => {} },
        isRegistered: isRegistered$.getValue,
        isRegistered$,
        isCurrentAppInstalled: () => true,
        whenInitialUserResourceSyncDone: $q.resolve(),
        updateUserSettings: command('updateUserSettings'),
      },
      TavrinConfirmService: { getConfirmDialog: makeDialog },
      ListModelService: {
        // Every list except existingListId is reported as not found, which is how the app learns
        // that the user has lost a list.
        getList: (id: number) => (id === surroundings.existingListId ? $q.resolve({ id }) : $q.reject({ code: NOT_FOUND.code })),
      },
      TavrinLanguageService: { isReady: async () => surroundings.whenLanguageIsReady },
      tavrinIsInsideElectron: surroundings.isInDesktopShell ?? false,
      tavrinIsOnMobile: isOnPhone,
      tavrinIsOnMobilePhone: isOnPhone,
      LocalStorageService: {
        getItem: (key: string) => stored.get(key) ?? null,
        setItem: (key: string, value: string) => stored.set(key, value),
      },
      TavrinFileService: { downloadBlob: command('downloadBlob') },
      tavrinLazyLoad: { makeDialog: () => async (parameters: object) => makeDialog(parameters) },
      TavrinStore: {
        isOnline: () => isOnline,
        isUsingSharedWorker: () => surroundings.isUsingSharedWorker ?? false,
        getQueue: () => [],
        onQueueChange: queues.onChange,
        onWorkerError: workerErrors.onChange,
        // The uuid serves as the text id unless errorDetails has another one. The change "a" is
        // therefore described as "A." in its dialog, which tells the tests whose question is open.
        getActionErrorDetails: ({ uuid }: { uuid: string }) =>
          $q.resolve({ translateId: uuid, code: surroundings.errorCode, ...surroundings.errorDetails }),
        retryAction: command('retryAction'),
        dropAction: command('dropAction', () => surroundings.dropOutcome),
        getReleaseNotes: command('getReleaseNotes', () => release),
        isSocketRoomActive: (room: string) => $q.resolve(activeRooms.includes(room)),
        requestSocketRoom: command('requestSocketRoom'),
      },
      ToastService: {
        ERROR: 'error',
        toasts$: { getValue: () => toasts },
        // The toast stays the same object in the same array: update changes it in place, and
        // dismiss takes it out. A test can therefore check that later reports extend an open toast
        // instead of creating a second one.
        create(options: object) {
          const toast = {
            ...options,
            dismiss: () => void toasts.splice(toasts.indexOf(toast), 1),
            update: (fields: object) => void Object.assign(toast, fields),
          };
          toasts.push(toast);
        },
      },
    },
  });
  // An error of {} marks the change as failed, while null stands for one that is waiting or being
  // retried. The fields in more are spread last and replace the defaults.
  const failed = (uuid: string, more = {}) =>
    ({ uuid, action: 'UPDATE', identifiers: {}, payload: {}, error: {}, manualErrorHandling: false, ...more }) as QueuedAction;
  // Reads the rows of all toasts as "title: text", or as the text alone if a row has no title.
  // Toasts without rows, such as those with only a message, add nothing.
  const readLostTexts = () =>
    toasts.flatMap(({ rows = [] }) => rows.map(({ title, text }: ToastRow) => (title ? `${title}: ${text}` : text)));
  return { injector, calls, dialogs, toasts, readLostTexts, failed, setQueue: queues.triggerChange, report: workerErrors.triggerChange };
}

// Of the four changes only "a" leads to a question: "waiting" has no error, "elsewhere" handles
// its errors itself, and "b" has to wait for its turn.
test('asks the user about one failed change at a time', async () => {
  const { setQueue, failed, dialogs, calls } = start();
  const queue = [failed('waiting', { error: null }), failed('elsewhere', { manualErrorHandling: true }), failed('a'), failed('b')];
  setQueue(queue);
  await settle();
  expect(dialogs.map(({ text }) => text)).toEqual(['A.']);
  // The SDK sends a new array with the same changes, which must not open the question about "a"
  // again. After the cancellation "b" is still not asked about, because the queue has not yet
  // changed.
  setQueue([...queue]);
  dialogs[0].cancel();
  await settle();
  // The request for release notes is left out, since it is made at every start with a registered
  // user.
  expect([dialogs.length, calls.filter(([name]: any) => name !== 'getReleaseNotes')]).toEqual([1, [['dropAction', { uuid: 'a' }]]]);

  setQueue([failed('b')]);
  await settle();
  dialogs[1].confirm();
  await settle();
  expect(calls.at(-1)).toEqual(['retryAction', { uuid: 'b' }]);
});

// The text id of the unknown error says nothing about what the user did, so the message uses the
// key of the action instead.
test('a failure without a text of its own is described by the name of the change', async () => {
  const { setQueue, failed, dialogs } = start({ errorDetails: { translateId: 'ERRORS.UNKNOWN_ERROR.NAME' } });
  setQueue([failed('a', { action: 'UPDATE_LIST_BACKGROUND' })]);
  await settle();
  expect(dialogs.map(({ text }) => text)).toEqual(['STORE.ACTIONS.UPDATE_LIST_BACKGROUND.']);
});

test('texts of removed records can be copied from one message, each below the name of its place', async () => {
  const { report, readLostTexts, toasts } = start();
  const reportArchived = (uuid: string, displayString: string, text: string) =>
    report({ type: 'PLACE_OF_TEXT_WAS_ARCHIVED', uuid, displayString, text });
  // Six reports become three rows. The empty text is dropped. Both texts of "fern" share a row
  // below the name that was reported first. "Old oak" has no title because the text equals the
  // name, and its second report differs only in spaces, so it is not repeated.
  report({ type: 'PLACE_OF_TEXT_WAS_DELETED', text: 'one' });
  report({ type: 'PLACE_OF_TEXT_WAS_DELETED', text: '' });
  reportArchived('fern', 'Fern', 'three');
  reportArchived('fern', 'Tall fern', 'four');
  reportArchived('oak', 'Old oak', 'Old oak');
  reportArchived('oak', 'Old oak', ' Old  oak');
  await vi.waitFor(() => expect(readLostTexts()).toEqual(['one', 'Fern: three\nfour', 'Old oak']), 10_000);
  expect(toasts).toHaveLength(1);
});

test('a text in the archive is not called unsaved, and is not offered while its entry is open', async () => {
  const { injector, report, readLostTexts, toasts } = start();
  const reportArchived = (uuid: string, text: string) => report({ type: 'PLACE_OF_TEXT_WAS_ARCHIVED', uuid, displayString: text, text });
  // The app announces an archived text with this event, and a listener that prevents the default
  // takes charge of the text. Here this happens for "fern", as if its entry were open, so only
  // "Old oak" is offered.
  injector.get('$rootScope').$on('tavrin-text-saved-in-archive', (event, uuid) => uuid === 'fern' && event.preventDefault());
  reportArchived('fern', 'Tall fern');
  reportArchived('oak', 'Old oak');
  await vi.waitFor(() => expect(readLostTexts()).toEqual(['Old oak']));
  expect(toasts[0].title).toBe('TEXTS_IN_ARCHIVE');
  // A text whose place was deleted is in no archive. It joins the open toast, whose title then has
  // to change, because it would be wrong for one of the two rows.
  report({ type: 'PLACE_OF_TEXT_WAS_DELETED', text: 'Soft moss' });
  await vi.waitFor(() => expect(readLostTexts()).toEqual(['Old oak', 'Soft moss']));
  expect(toasts[0].title).toBe('LOST_TEXTS');
});

test('entries that are gone with the changes made to them are named in one message', async () => {
  const { report, toasts } = start();
  // The missing name is skipped and the second "Fern" is not repeated, which leaves "Fern" and
  // "Oak". Since toMatchObject also compares the length of arrays, this proves that there is a
  // single toast.
  for (const displayString of ['Fern', undefined, 'Oak', 'Fern']) report({ type: 'ENTRY_OF_CHANGE_IS_GONE', displayString });
  await vi.waitFor(() => expect(toasts).toMatchObject([{ message: 'Fern\nOak' }]));
});

test('files whose entry is gone can be downloaded, until the user discards them', async () => {
  const { setQueue, failed, toasts, calls } = start();
  const upload = (name: string, code?: string) =>
    failed(name, {
      action: 'UPLOAD_FILE_FOR_LIST_ENTRY',
      error: { code },
      payload: { file: new File([], name) },
      manualErrorHandling: true,
    });
  // Both uploads handle their errors themselves, but only the one whose entry was not found is
  // offered. The unknown error of "b.jpg" does not mean that its entry is gone.
  setQueue([upload('a.jpg', NOT_FOUND.code), upload('b.jpg', UNKNOWN_ERROR.code)]);
  await vi.waitFor(() => expect(toasts).toMatchObject([{ rows: [{ text: 'a.jpg' }] }]));
  const [download, discard] = toasts[0].rows[0].buttons;
  // Downloading neither drops the change nor closes the toast, so the user can download the file
  // again. Only the discard button drops it.
  await download.onClick();
  expect([calls.at(-1), toasts.length]).toEqual([['downloadBlob', { blob: expect.any(File), filename: 'a.jpg' }], 1]);
  await discard.onClick();
  expect(calls.at(-1)).toEqual(['dropAction', { uuid: 'a.jpg' }]);
  // The row follows the queue: the toast goes away when the SDK no longer lists the upload.
  setQueue([]);
  await vi.waitFor(() => expect(toasts).toEqual([]));
});

test('a comment whose entry is gone is offered with its text and all its files, and without a question', async () => {
  // The link has no file, so it adds neither a line to the text nor a download button.
  const enrichments = [{ fileBlob: new File([], 'a.jpg') }, { type: 'Link' }, { fileBlob: new File([], 'b.jpg') }];
  const { setQueue, failed, toasts, dialogs, calls } = start({ errorCode: NOT_FOUND.code, errorDetails: { typedText: 'Look' } });
  const comment = { action: 'CREATE_LIST_ENTRY_COMMENT', payload: { message: 'Look', enrichments }, manualErrorHandling: true };
  setQueue([failed('one', { ...comment, error: { code: NOT_FOUND.code } })]);
  await vi.waitFor(() => expect(toasts).toMatchObject([{ rows: [{ text: 'Look\na.jpg\nb.jpg' }] }]));
  await settle();
  // Unlike a comment that consists only of text, this one is not dropped by itself, because its
  // files can be downloaded only as long as the change is kept. It waits for the discard button.
  expect([dialogs, toasts.length, calls.filter(([name]: any) => name === 'dropAction')]).toEqual([[], 1, []]);
  // The buttons are copy, one download for each of the two files, and discard. The skipped one
  // downloads "a.jpg".
  const [copy, , downloadSecond, discard] = toasts[0].rows[0].buttons;
  expect(copy.text).toBe('BUTTONS.COPY_TO_CLIPBOARD');
  await downloadSecond.onClick();
  expect(calls.at(-1)).toEqual(['downloadBlob', { blob: enrichments[2].fileBlob, filename: 'b.jpg' }]);
  await discard.onClick();
  expect(calls.at(-1)).toEqual(['dropAction', { uuid: 'one' }]);
});

test('waits for the texts of the language', async () => {
  let showTexts = () => {};
  // The executor runs immediately, so showTexts already resolves this promise when the test calls
  // it below.
  const whenLanguageIsReady = new Promise<true>((resolve) => {
    showTexts = () => resolve(true);
  });
  const { setQueue, failed, dialogs, toasts, report } = start({ whenLanguageIsReady });
  setQueue([failed('a')]);
  report({ type: 'MOVE_WAS_DROPPED', displayString: 'Fern' });
  await settle();
  // Without the texts, the user would see bare keys. Both the question and the toast are held
  // back, and neither is lost: each appears once after the language is ready.
  expect([dialogs, toasts]).toEqual([[], []]);
  showTexts();
  await vi.waitFor(() => expect([dialogs.length, toasts.length]).toEqual([1, 1]));
});

test.each(['MISSING_PERMISSIONS', 'PASSWORD_MISMATCH'] as const)(
  'a change that the server will always reject (%s) is shown once, and not retried',
  async (key) => {
    const { setQueue, failed, dialogs, calls } = start({ errorCode: TavrinErrorCodes[key].code });
    setQueue([failed('a')]);
    await settle();
    expect(dialogs[0]).toMatchObject({ okButtonText: 'BUTTONS.OK', showCancelButton: false });
    // The only button is OK, so confirming means that the user has read the message. It has to
    // drop the change here, whereas it retries the change in a question with two buttons.
    dialogs[0].confirm();
    await settle();
    expect(calls.at(-1)).toEqual(['dropAction', { uuid: 'a' }]);
  },
);

test.each([
  ['is gone', NOT_FOUND.code],
  ['may no longer be changed', MISSING_PERMISSIONS.code],
])('if the record of a typed text %s, the text can be copied, and nobody is asked, since later changes would wait', async (_, code) => {
  const errorDetails = { code, translateId: 'RENAME', translateValues: { name: 'Walks' }, typedText: 'Long walk' };
  const { setQueue, failed, dialogs, readLostTexts, calls } = start({ errorDetails });
  // comments report their failures themselves, as long as their entry exists
  const comment = { action: 'CREATE_LIST_ENTRY_COMMENT', manualErrorHandling: true };
  // Both are comments that handle their own errors. The first has no code and is left alone, while
  // NOT_FOUND in the queue makes the app take over the second. The code from the error details
  // then varies between the two cases, and the outcome has to be the same.
  setQueue([failed('other', comment), failed('a', { ...comment, error: { code: NOT_FOUND.code } })]);
  await settle();
  // The row has the name from translateValues as its title and the typed text below it. Once the
  // text is offered there, the change can be dropped immediately, which lets the queue go on.
  expect([dialogs, readLostTexts()]).toEqual([[], ['Walks: Long walk']]);
  expect(calls.at(-1)).toEqual(['dropAction', { uuid: 'a' }]);
});

test('a change of a list that the user has lost is discarded without a question, unless the list still exists', async () => {
  const errorDetails = { code: NOT_FOUND.code, translateId: 'TICK' };
  const { setQueue, failed, dialogs, calls } = start({ errorDetails, existingListId: 8 });
  // List 7 cannot be loaded, so nothing is left to decide about "a" and it is dropped. List 8
  // still exists, so NOT_FOUND must concern something else, and the user is asked about "b".
  setQueue([failed('a', { identifiers: { listId: 7 } }), failed('b', { identifiers: { listId: 8 } })]);
  await settle();
  expect([dialogs.length, calls.at(-1)]).toEqual([0, ['dropAction', { uuid: 'a' }]]);
  setQueue([failed('b', { identifiers: { listId: 8 } })]);
  await settle();
  expect(dialogs).toHaveLength(1);
});

test('one question is enough for all changes of a list that were waiting, and the others are reported together', async () => {
  const { injector, setQueue, failed, dialogs, toasts, readLostTexts } = start({ errorCode: MISSING_PERMISSIONS.code });
  const store = injector.get('TavrinStore');
  // Changes whose name starts with "Tick" have no typed text, the others do. This decides whether
  // a change is later named in the common message or offered as a text to copy.
  store.getActionErrorDetails = async ({ uuid }) => ({
    ...{ code: MISSING_PERMISSIONS.code, serverSideErrorMessage: 'b' },
    ...(uuid.startsWith('Tick') ? { translateId: uuid } : { translateId: 'A', typedText: uuid }),
  });
  const names = ['Tick 1', 'Ash', 'Tick 3', 'Birch', 'Tick 4', 'Cedar', 'Tick 5'];
  const changes = names.map((uuid) => failed(uuid, { identifiers: { listId: uuid === 'Tick 5' ? 2 : 1 } }));
  // The queue contains all changes from the beginning, so the later ones were already waiting when
  // the first question is shown.
  store.getQueue = () => changes;
  // Each round removes the first change, as if the app's decision about it had reached the SDK.
  for (const [index] of changes.entries()) {
    setQueue(changes.slice(index));
    await settle();
    if (index === 0) dialogs[0].confirm();
    await settle();
  }
  const messages = toasts.flatMap(({ message }) => message ?? []);
  // The first question is about "Tick 1" and covers the rest of list 1: "Tick 3" and "Tick 4"
  // share one message, and the three typed texts get rows. "Tick 5" belongs to list 2 and needs
  // the second question.
  expect([dialogs.length, messages, readLostTexts()]).toEqual([2, ['Tick 3.\nTick 4.'], ['Ash', 'Birch', 'Cedar']]);
});

test('a change that another tab has retried, and that has failed again, is shown and not discarded', async () => {
  const { setQueue, failed, dialogs, calls } = start();
  setQueue([failed('a')]);
  await settle();
  // Both queues arrive without a pause. The first closes the open question, and this must not be
  // taken for the user's wish to discard the change. The second is a new failure and needs a new
  // question.
  setQueue([failed('a', { error: null })]);
  setQueue([failed('a')]);
  await settle();
  expect([dialogs.length, calls.filter(([name]: any) => name === 'dropAction')]).toEqual([2, []]);
});

test.each([
  ['notSaved', []],
  ['saved', ['ACTION_FAILED_DIALOG.WAS_SAVED']],
  ['unknown', ['ACTION_FAILED_DIALOG.MAY_BE_SAVED']],
])('discarding a change that is %s on the server shows %j', async (dropOutcome, messages) => {
  const { injector, toasts } = start({ dropOutcome });
  await injector.get('discardAction')('a');
  expect(toasts.map(({ message }) => message)).toEqual(messages);
});

test('shows no dialog while the user is typing', async () => {
  const { setQueue, failed, dialogs } = start();
  const type = () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
  type();
  setQueue([failed('a')]);
  // Three keys at intervals of 400 ms keep the question away for 1.2 seconds. The pause that the
  // app waits for must be longer than such an interval, but short enough for the question to
  // appear within the second that waitFor allows by default.
  for (let word = 0; word < 3; word++) {
    await new Promise((resolve) => setTimeout(resolve, 400));
    type();
  }
  expect(dialogs).toEqual([]);
  await vi.waitFor(() => expect(dialogs).toHaveLength(1));
});

test('does not discard a change that another tab has handled', async () => {
  const { setQueue, failed, dialogs, calls } = start();
  setQueue([failed('a')]);
  await settle();
  // The spy still calls the real function, so the promise of the dialog is rejected just as if the
  // user had cancelled. The app has to tell the two apart and must not drop the change.
  const cancel = vi.spyOn(dialogs[0], 'cancel');
  setQueue([failed('a', { error: null })]);
  await settle();
  expect(cancel).toHaveBeenCalledOnce();
  expect(calls.filter(([name]: any) => name === 'dropAction')).toEqual([]);
});

const id = (name: string) => `ACTION_FAILED_DIALOG.${name}`;
// Each case has a name, the error details, whether the app is online, and the expected message.
// The first line describes the change and ends with exactly one full stop; a second one gives the
// reason if there is a useful one. For missing permissions this is a general text, unless a
// descriptionId shows that the server gave a specific reason, as with "ERRORS.CSV_EMPTY". The
// server's message is left out for an unknown error.
test.each<[string, ActionErrorDetails, boolean, string]>([
  ['nothing known', {}, true, ''],
  ['a full stop is added', { translateId: 'Saved' }, true, 'Saved.'],
  [
    'an entry without a title',
    { translateId: 'A', translateValues: { displayString: '' } },
    true,
    'A{"displayString":"LIST_ENTRIES.UNTITLED_ENTRY"}.',
  ],
  ['a full stop is there', { translateId: 'Saved.' }, true, 'Saved.'],
  ['a Japanese full stop is there', { translateId: '保存済み。' }, true, '保存済み。'],
  [
    'offline',
    { translateId: 'A', serverSideErrorMessage: 'b', actionIsAvailableOffline: false },
    false,
    `A.\n${id('FEATURE_NOT_AVAILABLE_OFFLINE')}`,
  ],
  ['forbidden', { code: FORBIDDEN.code, translateId: 'A', serverSideErrorMessage: 'b' }, true, `A.\n${id('FORBIDDEN')}`],
  ['right lost', { code: MISSING_PERMISSIONS.code, translateId: 'A', serverSideErrorMessage: 'b' }, true, `A.\n${id('FORBIDDEN')}`],
  [
    'a refusal with a reason',
    { code: MISSING_PERMISSIONS.code, translateId: 'A', serverSideErrorMessage: 'b', descriptionId: 'ERRORS.CSV_EMPTY' },
    true,
    `A.\n${id('SERVER_ERROR_HEADING')}:\nb`,
  ],
  [
    'a wrong password',
    { code: PASSWORD_MISMATCH.code, translateId: 'A', serverSideErrorMessage: 'b' },
    true,
    `A.\n${id('SERVER_ERROR_HEADING')}:\nb`,
  ],
  ['unknown', { code: UNKNOWN_ERROR.code, translateId: 'A', serverSideErrorMessage: 'b' }, true, 'A.'],
  ['explained', { code: NOT_FOUND.code, translateId: 'A', serverSideErrorMessage: 'b' }, true, `A.\n${id('SERVER_ERROR_HEADING')}:\nb`],
])('the message for a failed change: %s', (_, details, isOnline, expected) => {
  expect(start({ isOnline }).injector.get('getTranslatedErrorMessage')(details)).toBe(expected);
});

test('errors of the data SDK show a toast with a solution', async () => {
  // Starts a new app for every error, so the first toast can only come from this report. The
  // result is undefined if there is no toast.
  const messageOf = async (surroundings: Surroundings, error: WorkerError) => {
    const { report, toasts } = start(surroundings);
    report(error);
    await settle();
    return toasts[0]?.message;
  };
  const broken = { type: 'INDEXED_DB_INVALID_STATE' } as const;
  const prefix = 'STORE.ERROR_MESSAGES.INDEXED_DB_INVALID_STATE STORE.ERROR_MESSAGES.INDEXED_DB_INVALID_STATE_SUGGESTION_';
  expect(await messageOf({}, broken)).toBe(`${prefix}WEB`);
  expect(await messageOf({ isUsingSharedWorker: true }, broken)).toBe(`${prefix}WEB_SHARED_WORKER`);
  // The desktop app gets its own suggestion even though it uses a shared worker too, so the shell
  // has to be checked first.
  expect(await messageOf({ isUsingSharedWorker: true, isInDesktopShell: true }, broken)).toBe(`${prefix}APP`);
  expect(await messageOf({}, { type: 'SOCKET_ERROR', name: 'Socket', message: 'closed' })).toBe('closed');
  expect(await messageOf({}, { type: 'PLACE_WAS_ARCHIVED', displayString: 'Fern' })).toContain('PLACE_WAS_ARCHIVED');
  expect(await messageOf({}, { type: 'MOVE_WAS_DROPPED', displayString: 'Fern' })).toContain('MOVE_WAS_DROPPED');
  // Without a name, the message cannot say which entry was moved, so another text is used.
  expect(await messageOf({}, { type: 'MOVE_WAS_DROPPED' })).toContain('MOVED_ENTRY_IS_GONE');
  expect(await messageOf({}, { type: 'ANYTHING' } as any)).toBe(undefined);
});

test('subscribes to new lists and workspaces if all of them are subscribed to', async () => {
  // The active room ends with 7, the id of the signed-in user. It is the sign that the app follows
  // the activities of all lists and workspaces.
  const { injector, calls } = start({ activeRooms: ['tavrin_room_useractivities_7'] });
  const $rootScope = injector.get('$rootScope');
  sendEvent($rootScope, 'tavrin-list-added', { list: { id: 5 } });
  // A list that is still being built gets no room, so only list 5 and workspace 8 appear in the
  // requests below.
  sendEvent($rootScope, 'tavrin-list-added', { list: { id: 6, isBuilding: true } });
  sendEvent($rootScope, 'tavrin-workspace-added', { id: 8 });
  await settle();
  expect(calls.filter(([name]: any) => name === 'requestSocketRoom').map(([, room]: any) => room)).toEqual([
    'tavrin_room_list_5_activities',
    'tavrin_room_workspace_8_activities',
  ]);
});

test('release notes are shown once, and not to users who have started to work', async () => {
  const release = { id: 1, watermark: 'w5' };
  const { calls, dialogs } = start({ release, isOnPhone: true });
  await settle();
  // The exact comparison also shows that the watermark is not saved while the dialog is still
  // open.
  expect(calls).toEqual([['getReleaseNotes', { deviceType: 'mobilePhone' }]]);
  // Cancelling counts as having seen the notes, so the watermark "w5" is stored in the settings of
  // the user.
  dialogs[0].cancel();
  await settle();
  expect(calls[1]).toEqual(['updateUserSettings', { releaseNotesWatermark: 'w5' }]);

  const visitor = start({ release, isRegistered: false });
  const upToDate = start();
  await settle();
  // A visitor does not even cause a request. A registered user without new notes does, but sees no
  // dialog.
  expect([visitor.calls, upToDate.dialogs]).toEqual([[], []]);

  const writer = start({ release });
  // Lets the microtask from start run first, so that the user is registered and the notes are
  // requested before the key is pressed.
  await null;
  dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
  await settle();
  // The single call is the request for the notes. As no watermark is saved, the notes do not count
  // as seen.
  expect([writer.calls.length, writer.dialogs]).toEqual([1, []]);
});
