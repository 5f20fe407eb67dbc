import { afterEach, expect, test, vi } from 'vitest';
import { makeClient } from './testing/sdkDouble';

const update = { action: 'UPDATE_LIST', identifiers: { id: 1 }, payload: {} } as const;
afterEach(() => vi.restoreAllMocks());

/** Creates an SDK that reverts exactly the requested action. */
function makeClientWithUndo() {
  const client = makeClient();
  client.sdk.respondTo('revertAction', ({ params }) => ({
    removeFromSourceStack: [params.uuid],
    addToTargetStack: [`${params.uuid} reverted`],
  }));
  return client;
}

test('undo returns to the screen of the change, and redo reverts the undo', async () => {
  const { sdk, store } = makeClientWithUndo();
  const goToList = vi.fn();
  await expect(store.undo()).rejects.toThrow('Nothing to undo.');
  expect(sdk.sent('revertAction')).toHaveLength(0);

  store.setUndoContext(goToList);
  await store.dispatch(update);
  const { uuid } = sdk.sent('UPDATE_LIST')[0].params;
  store.setUndoContext(() => {});

  await store.undo();
  expect(goToList).toHaveBeenCalledOnce();

  await store.redo();
  // the user is already on this page
  expect(goToList).toHaveBeenCalledOnce();
  expect(sdk.sent('revertAction').map(({ params }) => params.uuid)).toEqual([uuid, `${uuid} reverted`]);
  await expect(store.redo()).rejects.toThrow('Nothing to redo.');
});

test('the changes of one step are undone and redone together', async () => {
  const { sdk, store } = makeClientWithUndo();
  await store.dispatch(update);
  await Promise.all([1, 2, 3].map(() => store.dispatch(update, { undoStep: 'paste' })));
  const uuids = sdk.sent('UPDATE_LIST').map(({ params }) => params.uuid);
  expect(sdk.sent('UPDATE_LIST')[1].params).not.toHaveProperty('undoStep');
  const takeReverted = () => sdk.sent('revertAction').map(({ params }) => params.uuid);

  await store.undo();
  const undone = uuids.slice(1).reverse();
  expect(takeReverted()).toEqual(undone);
  await store.redo();
  const redone = undone.map((uuid) => `${uuid} reverted`).reverse();
  expect(takeReverted().slice(3)).toEqual(redone);
  await store.undo();
  await store.undo();
  expect(takeReverted().slice(6)).toEqual([...redone.map((uuid) => `${uuid} reverted`).reverse(), uuids[0]]);
});

test('redo can repeat a change that never reached the SDK, after older ones and until there is a new change', async () => {
  const { sdk, store } = makeClientWithUndo();
  const repeat = vi.fn(async () => store.dispatch({ ...update, payload: { name: 'typed' } }));
  const undoBoth = async () => {
    store.addRedo(repeat);
    await store.undo();
  };
  await store.dispatch(update);
  await undoBoth();
  await store.redo();
  expect(repeat).not.toHaveBeenCalled();
  await store.redo();
  expect(repeat).toHaveBeenCalledOnce();
  await store.undo();
  expect(sdk.sent('revertAction').at(-1)?.params.uuid).toBe(sdk.sent('UPDATE_LIST').at(-1)?.params.uuid);

  await undoBoth();
  await store.dispatch(update);
  await expect(store.redo()).rejects.toThrow('Nothing to redo.');
});

test('a new change clears the redo stack; failed ones and those outside of the undo stack do not', async () => {
  const { sdk, store } = makeClientWithUndo();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await store.dispatch(update);
  await store.undo();

  await store.dispatch(update, { addToUndoStack: false, failSilently: true });
  expect(sdk.sent('UPDATE_LIST')[1].params).toMatchObject({ failSilently: true });
  expect(sdk.sent('UPDATE_LIST')[1].params).not.toHaveProperty('addToUndoStack');
  sdk.respondTo('DELETE_LIST', () => Promise.reject({ message: 'no' }));
  await expect(store.dispatch({ ...update, action: 'DELETE_LIST' })).rejects.toEqual({ message: 'no' });
  await store.redo();

  await store.undo();
  await store.dispatch(update);
  await expect(store.redo()).rejects.toThrow('Nothing to redo.');
});

test('an undo or redo waits for the previous one, but never reverts a change made meanwhile', async () => {
  const { sdk, store } = makeClientWithUndo();
  await store.dispatch(update);
  const undoOlder = store.prepareUndo();
  await store.dispatch(update);
  const [older, newer] = sdk.sent('UPDATE_LIST').map(({ params }) => params.uuid);
  const reverted = () => sdk.sent('revertAction').map(({ params }) => params.uuid);

  await Promise.all([store.undo(), store.undo(), undoOlder(), store.redo()]);
  expect(reverted()).toEqual([newer, older, `${older} reverted`]);

  store.addRedo(() => store.dispatch(update));
  await Promise.all([store.redo(), store.undo()]);
  expect(reverted()).toEqual([newer, older, `${older} reverted`, sdk.sent('UPDATE_LIST')[2].params.uuid]);

  const undoing = store.undo();
  const tooLate = expect(store.undo()).rejects.toThrow('Undo or redo in progress.');
  await Promise.all([undoing, tooLate, store.dispatch(update)]);
  expect(reverted()).toHaveLength(5);
});

test('keys that are pressed while the user waits for an undo do not undo more', async () => {
  const { sdk, store } = makeClientWithUndo();
  let seconds = 0;
  vi.spyOn(Date, 'now').mockImplementation(() => seconds * 1000);
  for (let count = 0; count < 3; count++) await store.dispatch(update);
  const undoOldest = store.prepareUndo();
  sdk.respondTo('revertAction', ({ params }) => {
    seconds += 6;
    return { removeFromSourceStack: [params.uuid], addToTargetStack: [], hasWaited: true };
  });
  const outcomes = await Promise.allSettled([store.undo(), store.undo(), store.undo(), undoOldest()]);
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'rejected', 'fulfilled']);
  expect(sdk.sent('revertAction')).toHaveLength(1);
  await store.undo();
  expect(sdk.sent('revertAction')).toHaveLength(2);
});

test('undo right after a change reverts that change, also while it is stored', async () => {
  const { sdk, store } = makeClientWithUndo();
  await store.dispatch(update);
  let finishStoring: (value: unknown) => void = () => {};
  sdk.respondTo('UPDATE_LIST', () => new Promise((resolve) => (finishStoring = resolve)));

  const changing = store.dispatch(update);
  vi.useFakeTimers();
  const undoing = store.undo();
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(sdk.sent('UPDATE_LIST')).toHaveLength(2);
  expect(sdk.sent('revertAction')).toHaveLength(0);
  finishStoring(null);
  await Promise.all([changing, undoing]);
  const { uuid } = sdk.sent('UPDATE_LIST')[1].params;
  expect(sdk.sent('revertAction').map(({ params }) => params.uuid)).toEqual([uuid]);
});

test('a change that is never dispatched is undone and redone in its turn, unless nothing is left of it', async () => {
  const { sdk, store } = makeClientWithUndo();
  let text = 'typed';
  function setText(next: string) {
    const isChanged = text !== next;
    text = next;
    return isChanged;
  }
  const addText = () => store.addUndo({ ...update, keys: [] }, { undo: () => setText(''), redo: () => setText('typed') });
  const becomes = async (change: 'undo' | 'redo', ...expected: [text: string, reverts: number]) => {
    await store[change]();
    expect([text, sdk.sent('revertAction').length]).toEqual(expected);
  };
  // the SDK has not responded yet
  void store.dispatch(update);
  addText();
  await becomes('undo', '', 0);
  await becomes('undo', '', 1);
  await becomes('redo', '', 2);
  await becomes('redo', 'typed', 2);
  setText('');
  await becomes('undo', '', 3);
  const goToCell = vi.fn();
  store.setUndoContext(goToCell);
  addText();
  await expect(store.redo()).rejects.toThrow('Nothing to redo.');
  store.setUndoContext(() => {});
  setText('');
  await expect(store.undo()).rejects.toThrow('Nothing to undo.');
  expect(goToCell).not.toHaveBeenCalled();
});

test('undo waits until a running transaction is committed', async () => {
  const { sdk, store } = makeClientWithUndo();
  sdk.respondTo('beginTransaction', () => ({ transactionId: 't' }));
  let commit: (value: unknown) => void = () => {};
  sdk.respondTo('commitTransaction', () => new Promise((resolve) => (commit = resolve)));
  const running = store.runInTransaction(({ transactionId }) => store.dispatch(update, { transactionId }));
  await vi.waitFor(() => expect(sdk.requests.some((request) => request.function === 'commitTransaction')).toBe(true));
  const undoing = store.undo();
  await new Promise((resolve) => setTimeout(resolve));
  expect(sdk.sent('revertAction')).toHaveLength(0);
  commit(null);
  await Promise.all([running, undoing]);
  expect(sdk.sent('revertAction')).toHaveLength(1);
});

const finalErrors = [{ message: 'This action cannot be undone.' }, { code: 'C2', message: 'It does not exist any more.' }];
test.each(finalErrors)('a change that cannot be undone is reported once, and does not block older ones', async (error) => {
  const { sdk, store } = makeClientWithUndo();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  sdk.respondTo('beginTransaction', () => ({ transactionId: 't' }));
  await store.dispatch(update);
  await store.runInTransaction(async ({ transactionId }) => {
    for (let count = 0; count < 2; count++) await store.dispatch({ ...update, action: 'MOVE_LIST_ENTRIES_TO_LIST' }, { transactionId });
  });
  const [{ params: older }] = sdk.sent('UPDATE_LIST');
  sdk.respondTo('revertAction', ({ params }) =>
    params.uuid === older.uuid ? { removeFromSourceStack: [older.uuid], addToTargetStack: [older.uuid] } : Promise.reject(error),
  );
  await expect(store.undo()).rejects.toMatchObject(error);
  expect(logged).not.toHaveBeenCalled();
  await store.undo();
  await expect(store.undo()).rejects.toThrow('Nothing to undo.');
});

test('if one change of a step cannot be undone, the others are undone anyway', async () => {
  const { sdk, store } = makeClientWithUndo();
  for (let count = 0; count < 3; count++) await store.dispatch(update, { undoStep: 'paste' });
  const uuids = sdk.sent('UPDATE_LIST').map(({ params }) => params.uuid);
  sdk.respondTo('revertAction', ({ params }) =>
    params.uuid === uuids[1]
      ? Promise.reject({ message: 'This action cannot be undone.' })
      : { removeFromSourceStack: [params.uuid], addToTargetStack: [] },
  );
  await expect(store.undo()).rejects.toMatchObject({ message: 'This action cannot be undone.' });
  expect(sdk.sent('revertAction').map(({ params }) => params.uuid)).toEqual(uuids.toReversed());
  await expect(store.undo()).rejects.toThrow('Nothing to undo.');
});

test('a store that became unusable is also reported as an error of the worker', async () => {
  const { sdk, store } = makeClient();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const heard = vi.fn();
  store.onWorkerError(heard);
  sdk.respondTo('UPDATE_LIST', () => Promise.reject({ name: 'InvalidStateError', message: 'closed' }));
  await expect(store.dispatch(update)).rejects.toMatchObject({ message: 'closed' });
  expect(heard).toHaveBeenCalledExactlyOnceWith({ name: 'InvalidStateError', message: 'closed', type: 'INDEXED_DB_INVALID_STATE' });
});

test('uploads contain copies of their files, at any depth', async () => {
  const { sdk, store } = makeClient();
  const file = new File(['hello'], 'a.txt', { type: 'text/plain', lastModified: 7 });
  const payload = { message: 'see', enrichments: [{ file }] };
  await store.dispatch({ action: 'CREATE_LIST_COMMENT', identifiers: {}, payload });
  const sent = sdk.sent('CREATE_LIST_COMMENT')[0].params.payload.enrichments[0].file;
  expect(sent).not.toBe(file);
  expect([sent.name, sent.type, sent.lastModified, await sent.text()]).toEqual(['a.txt', 'text/plain', 7, 'hello']);
  expect(payload.enrichments[0].file).toBe(file);
});

test('a transaction is committed, or rolled back when its callback fails; joining one does neither', async () => {
  const { sdk, store } = makeClient();
  sdk.respondTo('beginTransaction', () => ({ transactionId: 't' }));
  const commands = () => sdk.requests.filter(({ type }) => type === 'commandRequest').map((request) => request.function);

  expect(await store.runInTransaction(({ transactionId }) => `in ${transactionId}`)).toBe('in t');
  expect(commands()).toEqual(['beginTransaction', 'commitTransaction']);

  const broken = () => {
    throw new Error('body');
  };
  await expect(store.useOrCreateTransaction(null, broken)).rejects.toThrow('body');
  expect(commands().slice(2)).toEqual(['beginTransaction', 'rollbackTransaction']);

  await expect(store.useOrCreateTransaction('other', broken)).rejects.toThrow('body');
  expect(commands()).toHaveLength(4);
});
