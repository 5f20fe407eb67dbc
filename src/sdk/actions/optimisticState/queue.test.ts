import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import { makeResources } from '../../runtime/state/resourceHandlers';
import type { ResourceHandler } from '../../types';
import { startState } from './testing';

const quietly = (level: 'error' | 'warn' = 'error') => vi.spyOn(console, level).mockImplementation(() => {});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const never = () => new Promise(() => {});
const refusal = (key: keyof typeof TavrinErrorCodes) => () => Promise.reject(TavrinErrorCodes[key]);

describe('a dispatch', () => {
  it('updates the pages immediately, and merges the response of the server later', async () => {
    let respond: ((value: unknown) => void) | undefined;
    const { state, hold, dispatch, events, title, queue, inMemoryDb } = startState({
      service: () => new Promise((resolve) => (respond = resolve)),
    });
    await hold({ uuid: 'a', title: 'Old', color: 1 });
    expect(await dispatch('UPDATE', 'a', { title: 'New' })).toEqual({ listId: 1, uuid: 'a', title: 'New', color: 1 });
    expect(events).toMatchObject([{ resource: 'LIST_ENTRIES', changes: { changed: [{ title: 'New' }] } }]);
    expect((inMemoryDb.getData().entriesPerList[1].a as any).title).toBe('Old');
    expect([queue().length, state.isActionQueuedFor('LIST_ENTRY', { uuid: 'a', listId: 1 })]).toEqual([1, true]);

    await vi.waitFor(() => expect(respond).toBeDefined());
    respond?.({ listId: 1, uuid: 'a', title: 'NEW', color: 1 });
    await vi.waitFor(() => expect(queue()).toEqual([]));
    expect(title('a')).toBe('NEW');
    expect(events[1]).toMatchObject({ changes: { changed: [{ title: 'NEW' }] } });
  });

  it('stays on screen and in the queue until its response is merged, and is then not applied again', async () => {
    let merge = () => {};
    const mayMerge = new Promise<void>((resolve) => (merge = resolve));
    const LIST_ENTRY: ResourceHandler<any, any, any> = makeResources({ emitResourceChanged() {} }).LIST_ENTRY;
    const { state, hold, inMemoryDb, queue, stored } = startState({
      definitions: {
        COUNT: {
          resource: 'LIST_ENTRY',
          publishType: 'CHANGED',
          save: async (_data, identifiers) => ({ ...identifiers, count: 2 }),
          optimistic: (data, identifiers) => LIST_ENTRY.set(data, identifiers, { ...identifiers, count: count(data) + 1 }),
          async updateInMemoryDb({ inMemoryDb: db, identifiers, resource }) {
            await mayMerge;
            await db.update('LIST_ENTRY', identifiers as any, resource as any);
          },
        },
      },
    });
    const count = (data: any = state.getData()): number => data.entriesPerList[1].a.count;
    await hold({ uuid: 'a', count: 1 });
    const counts = new Set<number>();
    inMemoryDb.onChange(() => counts.add(count()));
    await state.dispatch({ action: 'COUNT', identifiers: { listId: 1, uuid: 'a' } });
    await vi.waitFor(async () => expect(await stored()).toEqual([]));
    // a change by somebody else arrives
    await inMemoryDb.update('LIST_ENTRY', { listId: 1, uuid: 'b' }, { listId: 1, uuid: 'b' });
    expect([count(), state.isQueueEmpty()]).toEqual([2, false]);
    merge();
    await vi.waitFor(() => expect(state.isQueueEmpty()).toBe(true));
    expect([[...counts], queue()]).toEqual([[2], []]);
  });

  it('publishes nothing if the response equals the optimistic state', async () => {
    const { hold, dispatch, events, queue } = startState();
    await hold({ uuid: 'a', title: 'Old' });
    await dispatch('UPDATE', 'a', { title: 'New' });
    await vi.waitFor(() => expect(queue()).toEqual([]));
    expect(events.length).toBe(1);
  });

  it('resolves with the response only if the caller waits for it', async () => {
    const { dispatch, hold, events } = startState({ service: (name) => ({ from: name }) });
    await hold({ uuid: 'a' });
    expect(await dispatch('ASK', '')).toEqual({ from: 'ASK' });
    expect(await dispatch('ASK', '', undefined, { waitForServerResponse: false })).toBe(null);
    const response = dispatch('UPDATE', 'a', { title: 'New' }, { waitForServerResponse: true });
    expect(await response).toEqual({ from: 'UPDATE' });
    expect(events).toMatchObject([{ changes: { changed: [{ from: 'UPDATE' }] } }]);
  });

  it('rejects unknown actions and invalid identifiers, and leaves the queue unchanged', async () => {
    quietly();
    const { state, dispatch, queue } = startState();
    await state.initialLoad;
    await expect(dispatch('toString', 'a')).rejects.toThrow('Unknown action: toString');
    await expect(state.dispatch({ action: 'UPDATE', identifiers: { listId: 1 } })).rejects.toThrow('uuid is required');
    await expect(dispatch('UPDATE', 'a', {}, { transactionId: 't' })).rejects.toThrow('Transaction t not in progress.');
    expect(queue()).toEqual([]);
  });

  it('computes the undo of each of several changes from the state before it', async () => {
    const { state, dispatch, hold, title } = startState();
    await hold({ uuid: 'a', title: 'One' });
    await Promise.all([
      dispatch('UPDATE', 'a', { title: 'Two' }, { uuid: 'u2' }),
      dispatch('UPDATE', 'a', { title: 'Three' }, { uuid: 'u3' }),
    ]);
    await vi.waitFor(() => expect(state.isQueueEmpty()).toBe(true));
    await state.revertAction({ uuid: 'u3' });
    expect(title('a')).toBe('Two');
  });
});

describe('sending', () => {
  it('sends changes one by one, those with a higher priority in parallel, and uploads last', async () => {
    const started: string[] = [];
    const finish: Record<string, (value?: unknown) => void> = {};
    const { dispatch, hold } = startState({
      service: (_name, _identifiers, { title }) => {
        started.push(title);
        return new Promise((resolve) => (finish[title] = resolve));
      },
    });
    await hold({ uuid: 'a' });
    await dispatch('UPDATE', 'a', { title: 'upload' }, { priority: -1, waitForServerResponse: false });
    await vi.waitFor(() => expect(started).toEqual(['upload']));
    await dispatch('UPDATE', 'a', { title: 'first' });
    await dispatch('UPDATE', 'a', { title: 'second' });
    await dispatch('UPDATE', 'a', { title: 'upload 2' }, { priority: -1 });
    await dispatch('UPDATE', 'a', { title: 'urgent' }, { priority: 1 });
    await vi.waitFor(() => expect(started).toEqual(['upload', 'first', 'urgent']));
    finish.first();
    finish.urgent();
    await vi.waitFor(() => expect(started).toEqual(['upload', 'first', 'urgent', 'second']));
    finish.second();
    finish.upload();
    await vi.waitFor(() => expect(started.length).toBe(5));
  });

  it('tries again once after a pause, stores the error, and lets the user retry or discard', async () => {
    let isBroken = true;
    const requests: number[] = [];
    const { state, dispatch, hold, queue, title, events } = startState({
      service() {
        requests.push(Date.now());
        if (isBroken) throw new Error('Broken');
      },
    });
    await hold({ uuid: 'a', title: 'Old' });
    await dispatch('UPDATE', 'a', { title: 'New' }, { uuid: 'u1' });
    await dispatch('UPDATE', 'a', { title: 'Newer' }, { uuid: 'u2' });
    await vi.waitFor(() => expect(queue()[0].error?.message).toBe('Broken'));
    expect(requests.length).toBe(2);
    expect(requests[1] - requests[0]).toBeGreaterThan(500);
    expect(await state.getActionErrorDetails({ uuid: 'u1' })).toEqual({
      translateId: 'ERRORS.UNKNOWN_ERROR.NAME',
      message: TavrinErrorCodes.UNKNOWN_ERROR.description,
      code: 'S1',
      serverSideErrorMessage: TavrinErrorCodes.UNKNOWN_ERROR.description,
      actionIsAvailableOffline: false,
      typedText: 'New',
    });
    await expect(state.getActionErrorDetails({ uuid: 'u2' })).rejects.toThrow('does not have an error');

    // the single automatic retry is not repeated
    await state.retryAction({ uuid: 'u1' });
    await vi.waitFor(() => expect(queue()[0].error?.message).toBe('Broken'));
    expect(requests.length).toBe(3);

    isBroken = false;
    events.length = 0;
    // two parts of the page may discard the same change
    const discard = () => state.dropAction({ uuid: 'u1' });
    expect(await Promise.all([discard(), discard()])).toEqual(['notSaved', 'notSaved']);
    expect(events).toMatchObject([{ changes: { changed: [{ title: 'Newer' }] } }]);
    await vi.waitFor(() => expect(queue()).toEqual([]));
    expect([title('a'), requests.length]).toEqual(['Old', 4]);
    await expect(state.revertAction({ uuid: 'u1' })).rejects.toThrow('Action not registered.');
    await expect(state.dropAction({ uuid: 'u1' })).rejects.toThrow('not in the queue');
  });

  it('shows a resource again if its removal is discarded, also if the removal no longer applies', async () => {
    let isPossible = true;
    const { state, dispatch, hold, queue, events } = startState({
      definitions: {
        MOVE_AWAY: {
          resource: 'LIST_ENTRY',
          publishType: 'REMOVED',
          isOptimisticUpdatePossible: () => isPossible,
          save() {
            throw new Error('Archived');
          },
        },
      },
    });
    await hold({ uuid: 'a', title: 'Milk' });
    await dispatch('MOVE_AWAY', 'a', {}, { uuid: 'u1' });
    await vi.waitFor(() => expect(queue()[0].error?.message).toBe('Archived'));
    isPossible = false;
    await hold({ uuid: 'a', title: 'Milk' }, { uuid: 'b', title: 'Bread' });
    events.length = 0;
    await state.dropAction({ uuid: 'u1' });
    expect(events).toMatchObject([{ changes: { added: [{ title: 'Milk' }] } }]);
  });

  it('removes new entries that the user may not see in one step, and says so', async () => {
    const made = ['a', 'b'].map((uuid) => ({ listId: 1, uuid, displayString: uuid, isWithheld: true }));
    const { state, hold, events, sdkEvents, title } = startState({
      definitions: {
        CREATE_MANY: {
          resource: 'LIST_ENTRIES',
          publishType: 'NONE',
          save: async () => made,
          updateInMemoryDb: ({ inMemoryDb }) => inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values: made as any[] }),
        },
      },
    });
    await hold({ uuid: 'c', title: 'Milk' });
    await state.dispatch({ action: 'CREATE_MANY', identifiers: { listId: 1 }, waitForServerResponse: true });
    expect(events.filter(({ changes }: any) => changes.removed?.length)).toMatchObject([
      { changes: { removed: [{ uuid: 'a' }, { uuid: 'b' }] } },
    ]);
    expect(sdkEvents).toMatchObject([{ name: 'workerError', error: { type: 'ADDED_ENTRIES_ARE_WITHHELD', displayString: 'a', count: 2 } }]);
    expect([Object.keys((state.getData() as any).entriesPerList[1]), title('c')]).toEqual([['c'], 'Milk']);
  });

  it('explains a refusal with its description, since the message is for developers', async () => {
    const translation = { descriptionId: 'ERRORS.TOO_MANY_LEVELS', descriptionValues: { count: 100 } };
    const error = { ...TavrinErrorCodes.NOT_ELIGIBLE, description: 'At most 100 levels.', message: '"depth" is wrong.', ...translation };
    const { state, dispatch, hold, queue } = startState({ service: () => Promise.reject(error) });
    await hold({ uuid: 'a', title: 'Old' });
    await dispatch('UPDATE', 'a', { title: 'New' }, { uuid: 'u1' });
    await vi.waitFor(() => expect(queue()[0].error).toBeTruthy());
    const details = { code: 'E3', serverSideErrorMessage: 'At most 100 levels.', ...translation };
    expect(await state.getActionErrorDetails({ uuid: 'u1' })).toMatchObject(details);
  });

  it('reverts a change that fails silently, and rejects for the caller who waits', async () => {
    const { dispatch, events, title } = startState({ service: refusal('API_LIMIT_EXCEEDED') });
    const response = dispatch('CREATE', 'a', { title: 'New' }, { failSilently: true, waitForServerResponse: true });
    await expect(response).rejects.toMatchObject({ code: 'D2' });
    expect(title('a')).toBe(undefined);
    expect(events).toMatchObject([{ changes: { removed: [{ title: 'New' }] } }]);
  });

  it('waits for the server only as long as there is a connection, and then lets the user decide on a refusal', async () => {
    let refuse = (_error: unknown) => {};
    const answer = new Promise((_resolve, reject) => {
      refuse = reject;
    });
    const { dispatch, hold, title, connect, queue } = startState({ service: () => answer });
    await hold({ uuid: 'a', title: 'Old' }, { uuid: 'b', title: 'Old' });
    const options = { failSilently: true, waitForServerResponse: 'whileOnline' } as const;
    const responses = ['a', 'b'].map((uuid) => dispatch('UPDATE', uuid, { title: 'New' }, options));
    const early = vi.fn();
    void Promise.race(responses).then(early);
    await vi.waitFor(() => expect([title('a'), title('b')]).toEqual(['New', 'New']));
    expect(early).not.toHaveBeenCalled();
    connect(false);
    expect(await Promise.all(responses)).toMatchObject([{ title: 'New' }, { title: 'New' }]);
    expect(await dispatch('UPDATE', 'a', { title: 'Newer' }, options)).toMatchObject({ title: 'Newer' });
    connect(true);
    refuse(TavrinErrorCodes.API_LIMIT_EXCEEDED);
    await vi.waitFor(() => expect(queue()[0].error?.code).toBe(TavrinErrorCodes.API_LIMIT_EXCEEDED.code));

    const online = startState({ service: refusal('API_LIMIT_EXCEEDED') });
    await online.hold({ uuid: 'a', title: 'Old' });
    await expect(online.dispatch('UPDATE', 'a', { title: 'New' }, options)).rejects.toMatchObject({ code: 'D2' });
    expect(online.title('a')).toBe('Old');
  });

  it.each(['API_LIMIT_EXCEEDED', 'LIST_ELEMENT_DESCRIPTION_TOO_LONG', 'RESOURCE_ALREADY_EXISTS', 'DEPENDENCIES_CYCLE'] as const)(
    'does not retry after %s, and continues if the caller handles the error',
    async (key) => {
      const service = vi.fn(refusal(key));
      const { dispatch, queue } = startState({ service });
      await dispatch('CREATE', 'a', {}, { manualErrorHandling: true });
      await vi.waitFor(() => expect(queue()[0].error?.code).toBe(TavrinErrorCodes[key].code));
      expect(service).toHaveBeenCalledTimes(1);
      await dispatch('ASK', '', undefined, { waitForServerResponse: false });
      await vi.waitFor(() => expect(service).toHaveBeenCalledTimes(2));
    },
  );

  it('sends a lost request again, also if the caller handles errors', async () => {
    const lost = { message: 'Failed to fetch', descriptionId: TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.descriptionTranslateId };
    const badGateway = new Error('Unexpected non-json error.');
    const service = vi.fn().mockRejectedValue(lost).mockRejectedValueOnce(badGateway);
    const { connect, dispatch, queue } = startState({ service });
    await dispatch('CREATE', 'a', { title: 'New' }, { manualErrorHandling: true });
    await vi.waitFor(() => expect(queue()[0].error).toBeTruthy(), 5000);
    expect(service).toHaveBeenCalledTimes(2);

    service.mockResolvedValue({ title: 'New' });
    connect(false);
    connect(true);
    await vi.waitFor(() => expect(queue()).toEqual([]));
    expect(service).toHaveBeenCalledTimes(3);
  });

  it('treats a record as created when a server that ignores idempotency keys rejects the retry', async () => {
    const service = vi.fn(refusal('RESOURCE_ALREADY_EXISTS')).mockRejectedValueOnce(new TypeError('Failed to fetch'));
    const { dispatch, hold, queue } = startState({ service });
    await hold({ uuid: 'a', title: 'Arrived by a push' });
    const response = dispatch('CREATE', 'a', { title: 'New' }, { waitForServerResponse: true });
    expect(await response).toMatchObject({ title: 'Arrived by a push' });
    expect(queue()).toEqual([]);
  });

  it('does not report a saved change as failed when its response cannot be merged', async () => {
    const error = quietly();
    const { dispatch, queue } = startState({
      definitions: {
        SAVE: {
          resource: 'NO_RESOURCE',
          publishType: 'NONE',
          save: async () => ({ id: 1 }),
          updateInMemoryDb: () => Promise.reject(new Error('No room')),
        },
      },
    });
    expect(await dispatch('SAVE', '', undefined, { identifiers: {} })).toEqual({ id: 1 });
    expect(queue()).toEqual([]);
    expect(error).toHaveBeenCalledWith('A saved change could not be merged.', expect.anything(), expect.anything());
  });

  it('publishes a copy even if another change of the original is waiting', async () => {
    const { dispatch, events, inMemoryDb } = startState({
      definitions: {
        COPY: {
          resource: 'VIEW',
          publishType: 'ADDED',
          async save() {
            // the user continues to edit in the meantime
            await dispatch('RENAME', 'a');
            return { listId: 1, uuid: 'b' };
          },
          updateInMemoryDb: async () => null,
        },
        RENAME: { resource: 'VIEW', publishType: 'CHANGED', save: never, optimistic: (data) => data },
      },
    });
    await inMemoryDb.update('VIEW', { listId: 1, uuid: 'a' }, { listId: 1, uuid: 'a' });
    await dispatch('COPY', 'a');
    expect(events).toContainEqual(expect.objectContaining({ resource: 'VIEWS', changes: { added: [{ listId: 1, uuid: 'b' }] } }));
  });

  it('resolves for a caller who waits for a change that a later one has replaced', async () => {
    const save = vi.fn(async () => null);
    const { dispatch, connect } = startState({
      isOnline: false,
      definitions: {
        REPLACE: {
          resource: 'NO_RESOURCE',
          publishType: 'NONE',
          save,
          optimistic: (data) => data,
          isActionObsolete: ({ actionObject, queue }) => queue.at(-1) !== actionObject,
        },
      },
    });
    const first = dispatch('REPLACE', '', undefined, { identifiers: {}, waitForServerResponse: true });
    const second = dispatch('REPLACE', '', undefined, { identifiers: {}, waitForServerResponse: true });
    await new Promise((resolve) => setTimeout(resolve, 50));
    connect(true);
    expect(await Promise.all([first, second])).toEqual([null, null]);
    expect(save).toHaveBeenCalledTimes(1);
  });

  it('stores and shows the progress of a long request, and retries only the rest', async () => {
    const seen: unknown[] = [];
    const { hold, dispatch, queue, events, title } = startState({
      definitions: {
        UPLOAD: {
          resource: 'LIST_ENTRY',
          publishType: 'CHANGED',
          async save(_data, _identifiers, payload, updatePayload) {
            seen.push(payload.title);
            await updatePayload({ title: 'half' });
            if (seen.length === 1) throw new Error('Cut');
            return null;
          },
          optimistic: (data, identifiers, payload) => {
            data.entriesPerList = { 1: { [String(identifiers.uuid)]: { ...identifiers, ...payload } } };
            return data;
          },
        },
      },
    });
    await hold({ uuid: 'a' });
    await dispatch('UPLOAD', 'a', { title: 'nothing' });
    await vi.waitFor(() => expect(queue()).toEqual([]));
    expect(seen).toEqual(['nothing', 'half']);
    expect(events).toContainEqual(
      expect.objectContaining({ changes: expect.objectContaining({ changed: [{ listId: 1, uuid: 'a', title: 'half' }] }) }),
    );
    expect(title('a')).toBe(undefined);
  });
});

describe('offline', () => {
  it('shows changes that can be applied locally, and rejects the others until the connection returns', async () => {
    const service = vi.fn((name: string) => Promise.reject(new Error(`No network for ${name}`)));
    const { dispatch, hold, connect, queue } = startState({ service, isOnline: false });
    await hold({ uuid: 'a', title: 'Old' });
    await dispatch('UPDATE', 'a', { title: 'New' });
    const response = dispatch('ASK', '');
    await vi.waitFor(() => expect(queue()[1]?.error?.code).toBe('S6'));
    // it would overtake the first change if the connection returned at this moment
    expect(service).not.toHaveBeenCalled();

    service.mockImplementation(async (name) => ({ name }) as never);
    connect(true);
    expect(await response).toEqual({ name: 'ASK' });
    expect(queue()).toEqual([]);
  });

  it('sends nothing without a connection, so that a discarded change cannot have been saved', async () => {
    const save = vi.fn(async () => null);
    const { state, dispatch, hold, connect, queue } = startState({
      definitions: { RENAME: { resource: 'LIST_ENTRY', publishType: 'CHANGED', isOptimisticUpdatePossible: () => false, save } },
    });
    await hold({ uuid: 'a' });
    connect(false);
    const renaming = dispatch('RENAME', 'a', { title: 'New' }, { uuid: 'u1' }).then(
      () => 'saved',
      () => 'discarded',
    );
    await vi.waitFor(() =>
      expect(queue()[0]).toMatchObject({ status: 'stored', error: { code: TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.code } }),
    );
    expect(await state.dropAction({ uuid: 'u1' })).toBe('notSaved');
    expect(await renaming).toBe('discarded');
    expect(save).not.toHaveBeenCalled();
  });

  it('detects a lost connection by the failed request', async () => {
    const service = vi.fn(async (): Promise<unknown> => {
      connect(false);
      throw new TypeError('Failed to fetch');
    });
    const { dispatch, hold, connect, queue } = startState({ service });
    await hold({ uuid: 'a' });
    await dispatch('UPDATE', 'a', { title: 'New' });
    await vi.waitFor(() => expect(service).toHaveBeenCalledOnce());
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(queue()).toMatchObject([{ error: null, retryCount: 0 }]);

    // the connection is unstable
    for (const times of [2, 3, 4]) {
      connect(true);
      await vi.waitFor(() => expect(service).toHaveBeenCalledTimes(times));
    }
    service.mockImplementation(async () => null);
    await vi.waitFor(() => {
      connect(true);
      expect(queue()).toEqual([]);
    });
  });
});

describe('a restart', () => {
  it('keeps the order of the changes when the clock was set back between them', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const store = new IDBFactory();
    const before = startState({ store, isOnline: false });
    await before.hold({ uuid: 'a', title: 'Old' });
    await before.dispatch('UPDATE', 'a', { title: 'One' });
    vi.setSystemTime(Date.now() - 60_000);
    await before.dispatch('UPDATE', 'a', { title: 'Two' });

    const after = startState({ store, isOnline: false });
    await after.state.initialLoad;
    expect(after.queue().map(({ payload }) => payload)).toEqual([{ title: 'One' }, { title: 'Two' }]);
  });

  it('sends the stored changes, without passwords and without transactions that can no longer be committed', async () => {
    const store = new IDBFactory();
    const before = startState({ store, isOnline: false });
    await before.hold({ uuid: 'a', title: 'Old' });
    const date = new Date(1e12);
    await before.dispatch('UPDATE', 'a', { title: 'New', due: date });
    await before.dispatch('UPDATE', 'a', { password: 'secret', providerData: { password: 'secret', name: 'n' } });
    const { transactionId } = before.state.beginTransaction();
    await before.dispatch('UPDATE', 'a', { title: 'Held' }, { transactionId });
    expect([before.queue().length, before.title('a')]).toEqual([3, 'Held']);
    expect((await before.stored()).map(({ payload }) => payload)).toEqual([
      { title: 'New', due: date.toJSON() },
      { providerData: { name: 'n' } },
    ]);
    expect(before.queue()[1].payload).toMatchObject({ password: 'secret' });

    const service = vi.fn();
    const after = startState({ store, service });
    await vi.waitFor(() => expect(after.queues.length).toBeGreaterThan(1));
    await vi.waitFor(() => expect(after.queue()).toEqual([]));
    expect(service.mock.calls.map(([, , payload]) => payload)).toEqual([
      { title: 'New', due: date.toJSON() },
      { providerData: { name: 'n' } },
    ]);
    expect(await after.stored()).toEqual([]);
  });

  it('runs the changes of known types, and keeps the others for a newer version', async () => {
    const error = quietly();
    const store = new IDBFactory();
    const before = startState({
      store,
      isOnline: false,
      definitions: { FORMER: { resource: 'NO_RESOURCE', publishType: 'NONE', save: never, optimistic: (data) => data } },
    });
    await before.dispatch('FORMER', '', { password: 'secret', title: 'Kept' }, { identifiers: {} });
    await before.dispatch('CREATE', 'a', { title: 'New' });

    const after = startState({ store, isOnline: false });
    await after.state.initialLoad;
    expect([after.title('a'), after.queue().length]).toEqual(['New', 1]);
    expect(JSON.stringify(error.mock.calls)).not.toContain('secret');
    expect((await after.stored()).map(({ action }) => action)).toEqual(['FORMER', 'CREATE']);
  });

  it('asks the user after the SDK was closed during two attempts', async () => {
    const store = new IDBFactory();
    for (const _attempt of [1, 2]) {
      const { state, dispatch, queue, stored } = startState({ store, service: never });
      await state.initialLoad;
      if (!queue().length) await dispatch('CREATE', 'a');
      await vi.waitFor(async () => expect((await stored())[0].attemptCount).toBe(_attempt));
    }
    const service = vi.fn();
    const last = startState({ store, service });
    await vi.waitFor(() => expect(last.queue()[0]?.error?.message).toBe('Too many attempts without manual retry.'));
    expect(service).not.toHaveBeenCalled();
    await last.state.retryAction({ uuid: last.queue()[0].uuid });
    await vi.waitFor(() => expect(last.queue()).toEqual([]));
    expect(service).toHaveBeenCalledTimes(1);
  });

  it('sends a change once more if the connection was lost whenever the SDK was closed', async () => {
    const store = new IDBFactory();
    for (const _attempt of [1, 2]) {
      const { state, dispatch, queue, stored, connect } = startState({ store, service: never });
      await state.initialLoad;
      if (!queue().length) await dispatch('CREATE', 'a');
      await vi.waitFor(async () => expect((await stored())[0].attemptCount).toBe(1));
      connect(false);
      await vi.waitFor(async () => expect((await stored())[0].attemptCount).toBe(0));
    }
    const last = startState({ store });
    await last.state.initialLoad;
    await vi.waitFor(() => expect(last.queue()).toEqual([]));
    expect(last.queues.flat().filter(({ error }) => error)).toEqual([]);
  });

  it('does not create an access whose password was not stored', async () => {
    const service = vi.fn();
    const { dispatch, queue } = startState({
      definitions: { CREATE_LIST_ACCESS: { resource: 'NO_RESOURCE', publishType: 'NONE', save: service } },
    });
    void dispatch('CREATE_LIST_ACCESS', '', { provider: 'PASSWORD', providerData: {} }, { identifiers: {} });
    await vi.waitFor(() => expect(queue()[0]?.error?.code).toBe('PASSWORD_WAS_NOT_KEPT'));
    expect(service).not.toHaveBeenCalled();
  });
});

describe('the offline store', () => {
  it('rejects only the change that cannot be stored', async () => {
    const { dispatch, hold, title, queue, tavrinIndexedDB, state } = startState({ isOnline: false });
    await hold({ uuid: 'a', title: 'Old' });
    // The store is tried once together with the next change, and once alone.
    const noRoom = new Error('No room');
    vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem').mockRejectedValueOnce(noRoom).mockRejectedValueOnce(noRoom);
    const refused = dispatch('UPDATE', 'a', { title: 'Lost' }, { uuid: 'u1' });
    const accepted = dispatch('UPDATE', 'a', { color: 1 });
    await expect(refused).rejects.toThrow('No room');
    await accepted;
    expect([title('a'), queue().length]).toEqual(['Old', 1]);
    await expect(state.revertAction({ uuid: 'u1' })).rejects.toThrow('Action not registered.');
  });

  it('stores hundreds of simultaneous changes in a few writes, and rejects only the one that does not fit', async () => {
    const { state, dispatch, title, queue, tavrinIndexedDB } = startState({ isOnline: false });
    await state.initialLoad;
    const { modifyItem } = tavrinIndexedDB.keyValueStore;
    const write = vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem');
    await Promise.all(Array.from({ length: 300 }, (_, index) => dispatch('CREATE', `e${index}`, { title: 'New' })));
    expect(write.mock.calls.filter(([key]) => key.endsWith('queue')).length).toBeLessThan(6);
    expect(queue().length).toBe(300);

    write.mockImplementation((key, modify) =>
      modifyItem(key, (stored) => {
        const changed: any = modify(stored);
        if (changed.some(({ payload }: any) => payload.title === 'Too long')) throw new Error('No room');
        return changed;
      }),
    );
    const changes = ['One', 'Too long', 'Three'].map((text, index) => dispatch('UPDATE', `e${index}`, { title: text }));
    expect((await Promise.allSettled(changes)).map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
    expect(['e0', 'e1', 'e2'].map(title)).toEqual(['One', 'New', 'Three']);
  });

  it('a change that is stored at the second attempt is published', async () => {
    const { dispatch, hold, queue, tavrinIndexedDB } = startState({ service: never });
    await hold({ uuid: 'a', title: 'Old' });
    vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem').mockRejectedValueOnce(new Error('No room'));
    await dispatch('UPDATE', 'a', { title: 'New' });
    expect(queue()).toMatchObject([{ payload: { title: 'New' } }]);
  });

  it('pages show a change before it is stored; the request and the caller wait', async () => {
    const service = vi.fn(async () => null);
    const { dispatch, hold, title, events, queue, tavrinIndexedDB, state } = startState({ service, isOnline: false });
    await hold({ uuid: 'a', title: 'Old' });
    let refuse = (_error: Error) => {};
    const refusal = new Promise<void>((_resolve, reject) => {
      refuse = reject;
    });
    vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem').mockReturnValueOnce(refusal);
    const refused = dispatch('UPDATE', 'a', { title: 'New' });
    await vi.waitFor(() => expect(events).toHaveLength(1));
    expect([title('a'), queue().length, state.isQueueEmpty()]).toEqual(['New', 0, true]);
    // The next change is shown while the first one is still being written.
    const next = dispatch('CREATE', 'b', { title: 'Next' });
    await vi.waitFor(() => expect(events.splice(1)).toMatchObject([{ changes: { added: [{ title: 'Next' }] } }]));

    refuse(new Error('No room'));
    await expect(refused).rejects.toThrow('No room');
    await next;
    expect([title('a'), title('b')]).toEqual(['Old', 'Next']);
    expect(events).toMatchObject([{ changes: { changed: [{ title: 'New' }] } }, { changes: { changed: [{ title: 'Old' }] } }]);
    expect(service).not.toHaveBeenCalled();
  });

  it('if it is full, changes are sent when online, and resolve only after the server has stored them', async () => {
    quietly();
    let respond: (() => void) | undefined;
    const { dispatch, hold, title, queues, sdkEvents, tavrinIndexedDB, inMemoryDb } = startState({
      service: (_name, identifiers, payload) => new Promise((resolve) => (respond = () => resolve({ ...identifiers, ...payload }))),
    });
    await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId: 1 }, { listId: 1, wasSynchronizedAtLeastOnce: true });
    await hold({ uuid: 'a', title: 'Old' });
    const full = new DOMException('Full', 'QuotaExceededError');
    vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem').mockRejectedValue(full);
    vi.spyOn(tavrinIndexedDB, 'setItem').mockRejectedValue(full);

    const accepted = vi.fn();
    void dispatch('UPDATE', 'a', { title: 'New' }).then(accepted);
    await vi.waitFor(() => expect(respond).toBeDefined());
    expect([title('a'), accepted.mock.calls, queues.flat()]).toEqual(['New', [], []]);
    expect(sdkEvents).toEqual([{ name: 'workerError', error: { type: 'QUOTA_EXCEEDED' } }]);
    respond?.();
    await vi.waitFor(() => expect(accepted).toHaveBeenCalled());
    expect(title('a')).toBe('New');
  });

  it('if it is full, failures are still shown and can be retried', async () => {
    quietly();
    const service = vi.fn(refusal('API_LIMIT_EXCEEDED'));
    const { state, dispatch, connect, queue, tavrinIndexedDB } = startState({ service, isOnline: false });
    await dispatch('CREATE', 'a', {}, { uuid: 'u' });
    vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem').mockRejectedValue(new Error('No room'));
    connect(true);
    await vi.waitFor(() => expect(queue()[0].error?.code).toBe('D2'));
    service.mockResolvedValue(null as never);
    await state.retryAction({ uuid: 'u' });
    await vi.waitFor(() => expect(queue()).toEqual([]));
  });

  it('is read again after a failure, without losing changes', async () => {
    quietly();
    const store = new IDBFactory();
    const before = startState({ store, isOnline: false });
    await before.dispatch('CREATE', 'a', { title: 'Stored' });

    const after = startState({ store, isOnline: false });
    const getItem = after.tavrinIndexedDB.keyValueStore.getItem;
    let failures = 1;
    after.tavrinIndexedDB.keyValueStore.getItem = async (key) => {
      if (key.endsWith('queue') && failures-- > 0) throw new Error('Busy');
      return getItem(key);
    };
    await after.state.initialLoad;
    expect(after.queue()).toEqual([]);
    await after.dispatch('CREATE', 'b', { title: 'New' });
    expect([after.title('a'), after.title('b'), (await after.stored()).length]).toEqual(['Stored', 'New', 2]);
  });

  it('is optional', async () => {
    vi.spyOn(console, 'info').mockImplementation(() => {});
    const { dispatch, title } = startState({
      store: {
        deleteDatabase: () => {
          throw new Error('Private mode');
        },
      } as any,
      isOnline: false,
    });
    await dispatch('CREATE', 'a', { title: 'New' });
    expect(title('a')).toBe('New');
  });
});

it('keeps stored changes for the next sign-in if the session ends before they could be read', async () => {
  quietly();
  const store = new IDBFactory();
  await startState({ store, isOnline: false }).dispatch('CREATE', 'a');
  const { state, stored, inMemoryDb, tavrinIndexedDB } = startState({ store, isOnline: false });
  vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem').mockRejectedValueOnce(new Error('Busy'));
  await state.initialLoad;
  await inMemoryDb.update('CURRENT_USER', {}, { id: 7 });
  await state.clearQueue({ keptFor: 7 });
  expect(await stored()).toMatchObject([{ action: 'CREATE', keptFor: 7 }]);
});

it('signing out discards everything, also changes that are being saved', async () => {
  let respond = (_value: unknown) => {};
  const { state, dispatch, hold, queue, inMemoryDb, events } = startState({
    service: () => new Promise((resolve) => (respond = resolve)),
  });
  await hold({ uuid: 'a', title: 'Old' });
  await dispatch('UPDATE', 'a', { title: 'New' }, { uuid: 'u1' });
  const waiting = dispatch('ASK', '');
  waiting.catch(() => {});
  await vi.waitFor(() => expect(queue().length).toBe(2));
  events.length = 0;
  await state.clearQueue();
  await expect(waiting).rejects.toThrow('The queue was cleared.');
  respond({ listId: 1, uuid: 'a', title: 'Late' });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([(inMemoryDb.getData().entriesPerList[1].a as any).title, events, queue()]).toEqual(['Old', [], []]);
  await expect(state.revertAction({ uuid: 'u1' })).rejects.toThrow('Action not registered.');
});
