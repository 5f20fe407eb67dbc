/*
 * Checks how changes behave as a group, and how they are undone and redone. The members of a
 * transaction are shown at once, but they are stored and sent only after the commit, as one
 * request. From then on they fail, are retried, discarded or reverted together. The tests compare
 * the titles that the user sees, the queue, the stored queue and the calls of `send`. They use
 * `vi.waitFor` for work that goes on after a call has resolved.
 */
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import { startState } from './testing';

// Some tests silence `console.error`, which all of them share, so the spies have to be removed
// after each test.
afterEach(() => vi.restoreAllMocks());

type Post = (url: string, body: any, options?: any) => Promise<any>;

interface Options extends NonNullable<Parameters<typeof startState>[0]> {
  get?: (url: string) => Promise<any>;
}

/**
 * `send` records the requests of transactions. Single changes do not appear there, because they
 * are saved through `service`.
 */
const start = (post: Post = async () => ({}), { get, ...options }: Options = {}) => {
  const send = vi.fn<Post>(post);
  // Fills in the placeholders of a template: `lists/:listId` with `{ listId: 1 }` becomes
  // `lists/1`.
  const buildUrl = (template: string, values: any) => template.replace(/:(\w+)/g, (_, name) => values[name]);
  return { send, ...startState({ tavrinFetch: { post: send, get, buildUrl }, ...options }) };
};

describe('a transaction', () => {
  it('is shown immediately, and stored and sent as one request after the commit', async () => {
    // The title of b differs from the dispatched one, so that the response can be told from the
    // optimistic entry. The `null` for list 2 must not disturb the merging.
    const { state, send, dispatch, title, stored, queue, events } = start(async () => ({
      entriesPerList: {
        1: [
          { listId: 1, uuid: 'a', title: 'A' },
          { listId: 1, uuid: 'b', title: 'B, as the service has it' },
        ],
        2: null,
      },
    }));
    const { transactionId } = state.beginTransaction();
    await dispatch('CREATE', 'a', { title: 'A' }, { transactionId });
    // The captcha of one member is sent as headers of the whole request, and is not repeated among
    // the actions.
    await dispatch('CREATE', 'b', { title: 'B' }, { transactionId, captcha: { key: 'k', solution: 's' } });
    expect([title('a'), queue().length, await stored(), send.mock.calls]).toEqual(['A', 2, [], []]);

    events.length = 0;
    // Resolves after the response was merged, so the checks below do not have to wait.
    expect(await state.commitTransaction({ transactionId, waitForServerResponse: true })).toBe(null);
    // The members keep the order in which they were dispatched. The id of the transaction is the
    // idempotency key, by which a repeated request can be recognized.
    expect(send).toHaveBeenCalledExactlyOnceWith(
      'actions',
      {
        actions: [
          { action: 'CREATE', identifiers: { listId: 1, uuid: 'a' }, payload: { title: 'A' } },
          { action: 'CREATE', identifiers: { listId: 1, uuid: 'b' }, payload: { title: 'B' } },
        ],
      },
      {
        headers: {
          'Tavrin-Captcha-Key': 'k',
          'Tavrin-Captcha-Solution': 's',
          'idempotency-key': transactionId,
          'tavrin-changed-at': expect.stringMatching(/^\d{4}-.*Z$/),
        },
      },
    );
    expect([title('b'), queue(), await stored()]).toEqual(['B, as the service has it', [], []]);
    // The first commit has ended the transaction, so its id is no longer accepted.
    await expect(state.commitTransaction({ transactionId })).rejects.toThrow(`Transaction not in progress ${transactionId}.`);
  });

  it('is rolled back in one step, and rejects for the callers who wait', async () => {
    const { state, dispatch, title, events, queue, send } = start();
    const { transactionId } = state.beginTransaction();
    await dispatch('CREATE', 'a', { title: 'A' }, { transactionId });
    await dispatch('UPDATE', 'a', { title: 'B' }, { transactionId });
    // `ASK` is not optimistic, so its caller waits for a response that can only come after the
    // transaction. The rollback has to reject it, or the caller would wait forever.
    const dependent = dispatch('ASK', '', undefined, { dependentOnTransactionId: transactionId });
    // The rejection happens during the rollback, before the `expect` below is attached. Without
    // this handler it would count as unhandled.
    dependent.catch(() => {});
    await vi.waitFor(() => expect(queue().length).toBe(3));
    events.length = 0;
    await state.rollbackTransaction({ transactionId });
    await expect(dependent).rejects.toThrow('Rollback');
    expect([title('a'), queue(), send.mock.calls]).toEqual([undefined, [], []]);
    // The entry was added and then changed, but the pages only hear of its removal, in a single
    // event.
    expect(events).toMatchObject([{ changes: { removed: [{ uuid: 'a' }] } }]);
  });

  it('rejects changes that are only ready after the commit', async () => {
    const { state, dispatch, queue, inMemoryDb } = start(undefined, { isOnline: false });
    // `loadStateFor` only loads the state of lists that are available offline. For another list,
    // the dispatch would not call the method that is held up below.
    await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId: 1 }, { listId: 1, wasSynchronizedAtLeastOnce: true });
    let load = () => {};
    // The first call hangs until `load` is called. This keeps the change out of the queue while
    // its transaction is committed.
    vi.spyOn(inMemoryDb, 'ensureListStateIsLoaded').mockReturnValueOnce(new Promise((resolve) => (load = resolve)));
    const { transactionId } = state.beginTransaction();
    const late = dispatch('CREATE', 'a', {}, { transactionId });
    // The transaction has no members yet, so the commit resolves although there is no connection.
    await state.commitTransaction({ transactionId, waitForServerResponse: true });
    load();
    await expect(late).rejects.toThrow(`Transaction ${transactionId} not in progress.`);
    expect(queue()).toEqual([]);
  });

  it('fails, is retried and is discarded as a whole', async () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    const { state, dispatch, send, queue, title } = start(() => Promise.reject({ code: 'C5', name: 'Missing' }));
    const { transactionId } = state.beginTransaction();
    await dispatch('CREATE', 'a', { title: 'A' }, { transactionId, uuid: '1' });
    // The password is only there for the last check, which searches the logged errors for it.
    await dispatch('CREATE', 'b', { title: 'B', password: 'secret' }, { transactionId, uuid: '2', priority: 5 });
    await dispatch('UPDATE', 'b', { title: 'C' }, { dependentOnTransactionId: transactionId, uuid: '3' });
    await state.commitTransaction({ transactionId });
    // The error is attached to the first member, on behalf of the whole transaction. The second
    // member and the dependent change show none.
    await vi.waitFor(() => expect(queue().map((action) => action.error?.code)).toEqual(['C5', undefined, undefined]));
    expect(send).toHaveBeenCalledTimes(1);
    // A later change does not send the transaction again, although another member has the higher priority.
    await dispatch('CREATE', 'c');
    // Gives an unwanted request time to appear, as `waitFor` cannot prove that something does not
    // happen.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(send).toHaveBeenCalledTimes(1);

    await state.retryAction({ uuid: '1' });
    await vi.waitFor(() => expect(queue()[0].error?.code).toBe('C5'));
    expect(send).toHaveBeenCalledTimes(2);
    // Naming one member discards the whole transaction, and the update of b that depends on it.
    await state.dropAction({ uuid: '1' });
    expect([title('a'), title('b')]).toEqual([undefined, undefined]);
    await vi.waitFor(() => expect(queue()).toEqual([]));
    expect(JSON.stringify(error.mock.calls)).not.toContain('secret');
  });

  it('is not sent again when the response was lost or cannot be merged', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const held = new Map<string, any>();
    // While this is set, the server saves the changes, but its response gets lost.
    let isCut = true;
    const { state, dispatch, queue, title, inMemoryDb } = start(
      async (_url, { actions }) => {
        // As soon as entries are held, a further request is refused because they already exist.
        // The queue has to take this as a sign that the first request was successful.
        if (held.size) throw TavrinErrorCodes.RESOURCE_ALREADY_EXISTS;
        for (const { identifiers, payload } of actions) held.set(identifiers.uuid, { ...identifiers, ...payload, id: 7 });
        if (isCut) throw new TypeError('Failed to fetch');
        return { entriesPerList: { 1: [...held.values()] } };
      },
      { get: async (url) => held.get(url.split('/').at(-1) as string) },
    );
    const { transactionId } = state.beginTransaction();
    await dispatch('CREATE', 'a', { title: 'A' }, { transactionId, uuid: '1' });
    await state.commitTransaction({ transactionId });
    await vi.waitFor(() => expect(queue()[0].error).toBeTruthy());
    await state.retryAction({ uuid: '1' });
    await vi.waitFor(() => expect(queue()).toEqual([]));
    // The server assigned the id 7, and no response to `post` has contained it. So the entry must
    // have been fetched with `get`.
    expect([held.size, (inMemoryDb.getData().entriesPerList[1].a as any).id]).toEqual([1, 7]);

    isCut = false;
    held.clear();
    // This time the response arrives, but it cannot be merged. The server already has the change,
    // so the commit still resolves and the queue is emptied, although b is then not shown.
    vi.spyOn(inMemoryDb, 'updateMultipleOf').mockRejectedValueOnce(new Error('No room'));
    const second = state.beginTransaction();
    await dispatch('CREATE', 'b', { title: 'B' }, second);
    expect(await state.commitTransaction({ ...second, waitForServerResponse: true })).toBe(null);
    expect([queue(), title('b')]).toEqual([[], undefined]);
  });

  it('survives a restart only after the commit', async () => {
    const store = new IDBFactory();
    const before = start(undefined, { store, isOnline: false });
    const first = before.state.beginTransaction();
    const second = before.state.beginTransaction();
    await before.dispatch('CREATE', 'a', {}, first);
    await before.dispatch('CREATE', 'b', {}, second);
    await before.state.commitTransaction(first);

    // Uses the same store, but has its own state and its own `send`, which therefore counts only
    // the requests after the restart.
    const after = start(undefined, { store });
    await vi.waitFor(() => expect(after.send).toHaveBeenCalledTimes(1));
    // The transaction of b was still open, so it had not been stored and is gone.
    expect(after.send.mock.calls[0][1].actions.map(({ identifiers }: any) => identifiers.uuid)).toEqual(['a']);
    await vi.waitFor(async () => expect(await after.stored()).toEqual([]));
  });
});

describe('undo and redo', () => {
  it('remove a queued change from the queue, and restore it with the same uuid', async () => {
    const { state, dispatch, hold, title, connect, queue } = start(undefined, { isOnline: false });
    await hold({ uuid: 'a', title: 'Old' });
    await dispatch('UPDATE', 'a', { title: 'New' }, { uuid: 'u' });
    // Each round makes the same call: the first takes the change out of the queue, the next puts
    // it back, and so on. After four rounds it is queued again, ready for the connection.
    for (const expected of ['Old', 'New', 'Old', 'New']) {
      expect(await state.revertAction({ uuid: 'u' })).toEqual({ removeFromSourceStack: ['u'], addToTargetStack: ['u'] });
      expect(title('a')).toBe(expected);
    }
    connect(true);
    await vi.waitFor(() => expect(queue()).toEqual([]));
    expect(title('a')).toBe('New');
  });

  it('send the opposite of a saved change, and then the opposite of that', async () => {
    const service = vi.fn(async (_name, identifiers, payload) => ({ ...identifiers, ...payload }));
    const { state, dispatch, hold, title } = start(undefined, { service });
    await hold({ uuid: 'a', title: 'Old' });
    await dispatch('UPDATE', 'a', { title: 'New' }, { uuid: 'u' });
    let uuid = 'u';
    for (const expected of ['Old', 'New']) {
      // A change that is still queued would just be taken out of the queue. To get an opposite
      // change, each round has to wait until the previous one is saved.
      await vi.waitFor(() => expect(state.isQueueEmpty()).toBe(true));
      const response = await state.revertAction({ uuid });
      expect([response.removeFromSourceStack, title('a')]).toEqual([[uuid], expected]);
      // The opposite change can be reverted too, with the uuid that is returned for the other
      // stack.
      [uuid] = response.addToTargetStack;
    }
    // One request for the original change, and one for each of the two opposites.
    await vi.waitFor(() => expect(service).toHaveBeenCalledTimes(3));
  });

  it('reject running changes, changes that cannot be undone, and unknown ones', async () => {
    let finish: (() => void) | undefined;
    // The request stays open until `finish` is called, so the change counts as running in the
    // meantime.
    const { state, dispatch, hold } = start(undefined, { service: () => new Promise((resolve) => (finish = () => resolve(null))) });
    await hold({ uuid: 'a' });
    await dispatch('REMOVE', 'a', undefined, { uuid: 'u' });
    // before that, it would be undone
    await vi.waitFor(() => expect(finish).toBeDefined());
    await expect(state.revertAction({ uuid: 'u' })).rejects.toThrow('currently running');
    finish!();
    await vi.waitFor(() => expect(state.isQueueEmpty()).toBe(true));
    // `REMOVE` has no `getUndoAction`, so there is no opposite to send once it is saved.
    await expect(state.revertAction({ uuid: 'u' })).rejects.toThrow('This action cannot be undone.');
    await expect(state.revertAction({ uuid: 'x' })).rejects.toThrow('Action not registered.');
  });

  it('revert a queued transaction with the changes that depend on it', async () => {
    const { state, dispatch, queue, title } = start(undefined, { isOnline: false });
    const { transactionId } = state.beginTransaction();
    await dispatch('CREATE', 'a', { title: 'A' }, { transactionId, uuid: '1' });
    await dispatch('CREATE', 'b', { title: 'B' }, { transactionId, uuid: '2' });
    await dispatch('UPDATE', 'a', { title: 'C' }, { dependentOnTransactionId: transactionId, uuid: '3' });
    await state.commitTransaction({ transactionId });
    // The uuid of any member will do. All three changes leave the source stack, but only the given
    // uuid is added to the other one, where it stands for the group.
    expect(await state.revertAction({ uuid: '2' })).toEqual({ removeFromSourceStack: ['1', '2', '3'], addToTargetStack: ['2'] });
    expect([title('a'), title('b'), queue()]).toEqual([undefined, undefined, []]);
    expect(await state.revertAction({ uuid: '2' })).toEqual({ removeFromSourceStack: ['1', '2', '3'], addToTargetStack: ['2'] });
    // The changes return in their original order. The dependent update therefore runs after the
    // creation of a, whose title ends as "C" and not as "A".
    expect([title('a'), title('b'), queue().map(({ uuid }) => uuid)]).toEqual(['C', 'B', ['1', '2', '3']]);
  });

  it('restore a transaction completely or not at all', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const { state, dispatch, queue, tavrinIndexedDB } = start(undefined, { isOnline: false });
    const { transactionId } = state.beginTransaction();
    for (const uuid of ['1', '2', '3']) await dispatch('CREATE', uuid, {}, { transactionId, uuid });
    await state.commitTransaction({ transactionId });
    await state.revertAction({ uuid: '1' });

    // Has to be read before the spy takes its place, as the first write below should really be
    // carried out.
    const { modifyItem } = tavrinIndexedDB.keyValueStore;
    const write = vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem');
    // The second write fails, so the restoring breaks off when a part of it is already done.
    write.mockImplementationOnce(modifyItem).mockRejectedValueOnce(new Error('No room'));
    await expect(state.revertAction({ uuid: '1' })).rejects.toThrow('No room');
    expect(queue()).toEqual([]);
    // The failed attempt must not use up the reverted transaction: the same call works now, and
    // restores all three members.
    expect((await state.revertAction({ uuid: '1' })).removeFromSourceStack).toEqual(['1', '2', '3']);
    expect(queue().map(({ uuid }) => uuid)).toEqual(['1', '2', '3']);
  });

  it('revert a saved transaction with another transaction, or not at all', async () => {
    const { state, dispatch, hold, send, queue } = start();
    await hold({ uuid: 'a', title: 'Old' });
    const first = state.beginTransaction();
    await dispatch('UPDATE', 'a', { title: 'New' }, { ...first, uuid: '1' });
    await dispatch('CREATE', 'b', {}, { ...first, uuid: '2' });
    await state.commitTransaction({ ...first, waitForServerResponse: true });
    const { removeFromSourceStack, addToTargetStack } = await state.revertAction({ uuid: '1' });
    // The order of the first list does not matter here, so it is sorted. The single uuid in the
    // second one stands for the whole reverting transaction.
    expect([removeFromSourceStack.sort(), addToTargetStack.length]).toEqual([['1', '2'], 1]);
    await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2));
    // The opposites are sent in reverse order. The creation of b came last, so its removal comes
    // first.
    expect(send.mock.calls[1][1].actions.map(({ action }: any) => action)).toEqual(['REMOVE', 'UPDATE']);

    const second = state.beginTransaction();
    await dispatch('REMOVE', 'a', undefined, { ...second, uuid: '4' });
    await state.commitTransaction({ ...second, waitForServerResponse: true });
    // The removal has no opposite, so the transaction that contains it cannot be reverted. The
    // queue has to be empty afterwards, without remains of the attempt.
    await expect(state.revertAction({ uuid: '4' })).rejects.toThrow('This action cannot be undone.');
    await vi.waitFor(() => expect(queue()).toEqual([]));
  });
});
