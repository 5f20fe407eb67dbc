import { afterEach, beforeEach, expect, type MockInstance, test, vi } from 'vitest';
import type { SdkPort } from '../types';
import { makeAbortRequestService } from './abortRequests';
import { makePorts, serializeError } from './ports';

let logged: MockInstance;
beforeEach(() => {
  logged = vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => logged.mockRestore());

const abortRequests = makeAbortRequestService();

/** Creates a message port. Like in a worker, messages must be cloneable. */
function makePort() {
  const received: any[] = [];
  let listener: (event: any) => void = () => {};
  const port: SdkPort = {
    postMessage: (message) => received.push(structuredClone(message)),
    addEventListener(_type, callback) {
      listener = callback;
    },
  };
  const send = async (data: unknown, event = {}) => {
    listener({ data, ...event });
    await new Promise((resolve) => setTimeout(resolve));
    return received.splice(0);
  };
  return { port, received, send, ask: (request: object) => send({ sentByTavrinSDK: true, messageId: 'm', ...request }) };
}

function serve(isInPage = false, onUserActivity?: () => void) {
  const ports = makePorts({ isInPage, onUserActivity });
  const pages = [makePort(), makePort()];
  const put = vi.fn(async () => null);
  const rollbackTransaction = vi.fn(async (_transaction: { transactionId: string }) => {});
  for (const { port } of pages) {
    ports.serve(port, {
      optimisticState: {
        dispatch: async ({ action }) => (action === 'CREATE' ? { id: 1 } : Promise.reject({ code: 'C5', statusCode: 400 })),
        rollbackTransaction,
      },
      loaders: {
        LIST: {
          load: (identifiers: unknown, params: unknown) => ({ identifiers, params }),
          loadFunction: () => () => {},
          search: () => Promise.reject(abortRequests.start({ abortKey: null, name: 'search' }).getAbortError()),
        } as any,
      },
      commands: { sum: ([a, b]: number[]) => a + b, login: () => Promise.reject(new TypeError('wrong')) } as any,
      tavrinFetch: { put: put as any, buildUrl: (template, values) => `${template} ${JSON.stringify(values)}` },
      AbortRequestService: abortRequests,
    });
  }
  return { ...ports, pages, put, rollbackTransaction };
}

const load = { type: 'loadRequest', resource: 'LIST', function: 'load' };

test('responds to every kind of request on the port that has sent it', async () => {
  const { pages, put } = serve();
  const [{ ask }, other] = pages;
  const marked = { sentByTavrinSDK: true, messageId: 'm' };

  expect(await ask({ ...load, identifiers: { id: 1 }, params: { a: 2 } })).toEqual([
    { ...marked, type: 'loadResponse', result: { identifiers: { id: 1 }, params: { a: 2 } } },
  ]);
  expect(await ask({ type: 'dispatchRequest', params: { action: 'CREATE' } })).toEqual([
    { ...marked, type: 'dispatchResponse', result: { id: 1 } },
  ]);
  expect(await ask({ type: 'commandRequest', function: 'sum', params: [1, 2], messageId: 0 })).toEqual([
    { ...marked, type: 'commandResponse', result: 3, messageId: 0 },
  ]);
  expect(await ask({ type: 'broadcastRequest', resource: 'LIST_ENTRY', identifiers: { listId: 5, uuid: 'u' }, message: 'hi' })).toEqual([
    { ...marked, type: 'broadcastResponse', result: null },
  ]);
  expect(put).toHaveBeenCalledWith('/lists/:listId/entries/:uuid/broadcast {"listId":5,"uuid":"u"}', 'hi');
  expect(other.received).toEqual([]);
});

test.each<[object, object, boolean]>([
  [{ ...load, function: 'nothing' }, { message: 'This function does not exist: nothing' }, false],
  [{ ...load, resource: 'NOTHING' }, { message: 'This function does not exist: load' }, false],
  [{ ...load, function: 'constructor' }, { message: 'This function does not exist: constructor' }, false],
  [{ type: 'commandRequest', function: 'toString' }, { message: 'This function does not exist: toString' }, false],
  [{ type: 'commandRequest', function: 'login', params: { password: 'secret' } }, { name: 'TypeError', message: 'wrong' }, true],
  [{ type: 'dispatchRequest', params: { action: 'X', payload: 'secret' } }, { code: 'C5' }, true],
  [{ ...load, function: 'search' }, { message: 'search was aborted.' }, false],
  // a result that cannot be cloned must be reported as an error
  [{ ...load, function: 'loadFunction' }, { name: 'DataCloneError' }, true],
])('%o fails with %o', async (request, error, isLogged) => {
  const answers = await serve().pages[0].ask(request);
  expect(answers).toMatchObject([{ messageId: 'm', error }]);
  expect(answers[0]).not.toHaveProperty('result');
  expect(logged).toHaveBeenCalledTimes(isLogged ? 1 : 0);
  expect(JSON.stringify(logged.mock.calls)).not.toContain('secret');
});

test('ignores messages that are not requests of a page', async () => {
  const { send } = serve().pages[0];
  const request = { ...load, messageId: 'm', sentByTavrinSDK: true };
  for (const message of [{ ...request, sentByTavrinSDK: 'true' }, [request], null, 'load', { ...request, type: 'loadResponse' }]) {
    expect(await send(message)).toEqual([]);
  }
  expect(await send({ ...request, messageId: null })).toEqual([]);
  expect(logged).toHaveBeenCalledWith('Got load request without messageId.');
});

test('on the page, only accepts messages of its own window', async () => {
  const { port, send } = serve(true).pages[0];
  const request = { ...load, messageId: 'm', sentByTavrinSDK: true };
  expect(await send(request, { source: {} })).toEqual([]);
  expect(await send(request, { source: port })).toHaveLength(1);
});

test('sends events to every page until it disconnects; its last request still receives a response', async () => {
  const { pages, emitEvent, openPorts } = serve();
  await pages[0].send({ type: 'disconnect', sentByTavrinSDK: true });
  emitEvent({ name: 'queueChanged', queue: [] });
  expect(pages.map(({ received }) => received)).toEqual([
    [],
    [{ type: 'event', event: { name: 'queueChanged', queue: [] }, sentByTavrinSDK: true }],
  ]);
  expect(openPorts).toHaveLength(1);
  expect(await pages[0].ask(load)).toHaveLength(1);
});

test('takes back the transactions of a page that has ended', async () => {
  const { pages, openPorts, rollbackTransaction } = serve();
  for (const [index, page] of pages.entries()) {
    for (const transactionId of [`t${index}`, undefined])
      await page.ask({ type: 'dispatchRequest', params: { action: 'CREATE', transactionId } });
  }
  await pages[0].send({ type: 'disconnect', sentByTavrinSDK: true });
  expect(rollbackTransaction.mock.calls).toEqual([[{ transactionId: 't0' }]]);
  expect(openPorts).toEqual([pages[1].port]);
});

test('every page can report that its user is active', async () => {
  const onUserActivity = vi.fn();
  for (const { send } of serve(false, onUserActivity).pages)
    expect(await send({ type: 'userActivity', sentByTavrinSDK: true })).toEqual([]);
  expect(onUserActivity).toHaveBeenCalledTimes(2);
});

test('only sends some properties of an error', () => {
  const record = { code: 'S6', name: 'Not available', description: 'Why', statusCode: 500, nameTranslateId: 'X' };
  expect(serializeError(record)).toEqual({ code: 'S6', name: 'Not available', description: 'Why' });
  expect(Object.keys(serializeError(new RangeError('far')))).toEqual(['name', 'stack', 'message']);
  expect(serializeError(undefined)).toEqual({});
});

test('a new request aborts the previous one with the same key', () => {
  const [first, second] = [1, 2].map(() => abortRequests.start({ abortKey: 'K', name: 'search' }));
  expect([first.wasAborted(), second.wasAborted()]).toEqual([true, false]);
  first.end();
  expect(second.wasAborted()).toBe(false);
  abortRequests.abort('K');
  expect(second.wasAborted()).toBe(true);
  expect(abortRequests.isAbortError(second.getAbortError())).toBe(true);
  expect(abortRequests.isAbortError(null)).toBe(false);
});
