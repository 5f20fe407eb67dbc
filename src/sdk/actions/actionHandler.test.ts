/*
 * Checks when queued actions become obsolete, how the defaults of an action definition behave, and
 * how a repeated upload finds its file. The queue predicates get arrays of handmade actions. The
 * other tests use the real resource handlers, with a mocked database or fetch function in place of
 * the outer world.
 */
import { expect, it, vi } from 'vitest';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { makeFreshTree } from '../runtime/state/freshTree';
import { makeResources } from '../runtime/state/resourceHandlers';
import type { ActionDefinition, ActionObject, ActionTools } from '../types';
import {
  isOverwrittenByLaterAction,
  isThereAnotherActionOfTheSameTypeWithTheSameIdentifiers,
  makeActionRoutines,
  normalizeActionHandler,
} from './actionHandler';

/**
 * Shared by all tests of the file. A test that publishes before the one that expects an empty
 * array would break it.
 */
const published: any[] = [];
const resourceHandlers = makeResources({ emitResourceChanged: (event) => published.push(event) });

/**
 * Builds only the members that the predicates read; the cast hides the rest.
 */
const queued = (uuid: string, action: string, identifiers: object, further = {}) =>
  ({ uuid, action, identifiers, ...further }) as ActionObject;

it('sends only the last of several changes of the same value', () => {
  const first = queued('1', 'UPDATE_MINDMAP', { listId: 1, uuid: 'a' });
  const other = queued('2', 'UPDATE_LIST', { listId: 1, uuid: 'a' });
  // The keys are in another order than in `first`, because identifiers must be compared by value.
  const last = queued('3', 'UPDATE_MINDMAP', { uuid: 'a', listId: 1 });
  const elsewhere = queued('4', 'UPDATE_MINDMAP', { uuid: 'a', listId: 2 });
  const queue = [first, other, last, elsewhere];
  const isObsolete = (actionObject: ActionObject) => isThereAnotherActionOfTheSameTypeWithTheSameIdentifiers({ actionObject, queue });
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Only `first` has a later twin: `other` differs in its action and `elsewhere` in its `listId`.
  expect(queue.map(isObsolete)).toEqual([true, false, false, false]);
  expect(error).not.toHaveBeenCalled();
  // An action that is not in the queue has no position to search from: it is kept, and the error
  // is logged.
  expect(isObsolete(queued('5', 'UPDATE_MINDMAP', {}))).toBe(false);
  expect(error).toHaveBeenCalled();
  error.mockRestore();
});

// The later action must write every key of the earlier one, and must not be open to a rollback.
it.each([
  ['a later change of the same key', { name: 'New' }, { name: 'Newer', color: 1 }, {}, true],
  ['a later change of another key', { name: 'New' }, { color: 1 }, {}, false],
  ['a later change that may be taken back', { name: 'New' }, { name: 'Newer' }, { transactionId: 't' }, false],
  ['a later change that was committed', { name: 'New' }, { name: 'Newer' }, { transactionId: 't', committed: true }, true],
])('%s', (_case, payload, laterPayload, further, expected) => {
  const actionObject = queued('1', 'UPDATE_USER_VIEW', { uuid: 'a' }, { payload });
  const later = queued('2', 'UPDATE_USER_VIEW', { uuid: 'a' }, { payload: laterPayload, ...further });
  expect(isOverwrittenByLaterAction({ actionObject, queue: [actionObject, later] })).toBe(expected);
});

it('merges the response into the resource and publishes it, also without a payload', async () => {
  const definition: ActionDefinition = { resource: 'LIST', publishType: 'CHANGED', save: async () => null };
  const handler = normalizeActionHandler(definition, resourceHandlers.LIST);
  const inMemoryDb = { update: vi.fn() } as any;
  const warn = vi.spyOn(console, 'warn');
  await handler.updateInMemoryDb({ inMemoryDb, identifiers: { id: 1 }, payload: undefined, resource: { id: 1 }, isFollowed: false });
  expect(warn).not.toHaveBeenCalled();
  expect(inMemoryDb.update).toHaveBeenCalledWith('LIST', { id: 1 }, { id: 1 });

  const publish = { data: makeFreshTree(), identifiers: { id: 1 }, publishType: 'CHANGED' } as const;
  // An undefined response is treated like null: nothing is published.
  expect(handler.publishServerResponseAndReturnResource({ ...publish, serverResponse: undefined })).toBe(null);
  expect(published).toEqual([]);
  expect(handler.publishServerResponseAndReturnResource({ ...publish, serverResponse: { id: 1 } })).toEqual({ id: 1 });
  expect(published).toMatchObject([{ resource: 'LIST', changes: { changed: { id: 1 } } }]);
  expect([handler.isOptimisticUpdatePossible({} as any, {}, {}), handler.getUndoAction({} as any, {}, {}, {})]).toEqual([false, null]);
});

it('uses the file that an earlier attempt has stored', async () => {
  const exists = TavrinErrorCodes.RESOURCE_ALREADY_EXISTS;
  // Every upload is refused as already stored, so the outcome depends on the `uuid` alone.
  const send = vi.fn(async (_url: string, _options: any) => Promise.reject(exists));
  const tavrinFetch = Object.assign(send, {
    get: vi.fn(async () => ({ id: 1 })),
    buildUrl: (template: string, values: any) => template.replace(':fileAllId', values.fileAllId),
  });
  const { uploadFile } = makeActionRoutines({ resourceHandlers, tavrinFetch } as unknown as ActionTools);
  const file = new File(['text'], 'notes.txt');

  // With a `uuid`, the refusal proves that an earlier attempt arrived, and the stored record is
  // fetched instead.
  expect(await uploadFile('lists/1/files', { file, uuid: 'u' })).toEqual({ id: 1 });
  expect(tavrinFetch.get).toHaveBeenCalledWith('/files/u/model');
  expect([...send.mock.calls[0][1].body.keys()]).toEqual(['uuid', 'file']);
  // Without a `uuid` there is nothing to look up, so the same error object must reach the caller.
  await expect(uploadFile('lists/1/files', { file })).rejects.toBe(exists);
  expect([...send.mock.calls[1][1].body.keys()]).toEqual(['file']);
});
