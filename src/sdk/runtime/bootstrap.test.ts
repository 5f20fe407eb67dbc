import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bootstrapSdk, type SdkScope } from './bootstrap';

const given = { environment: 'production', serverUrl: 'https://given.example', appType: 'fendra' };

/** Creates a global scope in which no request ever gets a response. */
const scopeWith = (scope: object) =>
  ({
    location: { search: `?version=2&Globals=${encodeURIComponent(JSON.stringify(given))}` },
    fetch: () => new Promise(() => {}),
    WebSocket: class {
      close() {}
    },
    postMessage() {},
    addEventListener() {},
    ...scope,
  }) as unknown as SdkScope;

// there is no offline store here, and the SDK logs that
beforeAll(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
});
afterAll(() => {
  vi.restoreAllMocks();
});

test.each<[string, object, object]>([
  [
    'own constants come first',
    { WorkerGlobalScope: {}, globals: { serverUrl: 'https://own.example' } },
    { ...given, serverUrl: 'https://own.example' },
  ],
  ['a worker knows the service from its address', { WorkerGlobalScope: {} }, given],
  ['the page never does: anybody can make such a link', {}, { environment: 'production', appType: 'fendra' }],
])('build constants: %s', (_, scope, expected) => {
  expect(bootstrapSdk(scopeWith(scope)).globals).toEqual(expected);
});

test('does not start without an environment', () => {
  expect(() => bootstrapSdk(scopeWith({ location: { search: '?globals=%7B%7D' } }))).toThrow('Worker Error: Environment not set.');
});

test('a shared worker serves every tab that connects', () => {
  const scope = scopeWith({ SharedWorkerGlobalScope: {}, WorkerGlobalScope: {} });
  const { emitEvent } = bootstrapSdk(scope);
  const heard: number[] = [];
  for (const tab of [1, 2, 3]) {
    const port = { start: () => heard.push(tab), addEventListener() {}, postMessage: () => heard.push(tab) };
    scope.onconnect?.({ ports: [port] } as unknown as MessageEvent);
  }
  expect(heard.splice(0)).toEqual([1, 2, 3]);
  emitEvent({ name: 'queueChanged', queue: [] });
  expect(heard).toEqual([1, 2, 3]);
});

test('a tab that connects later receives the changes that are not sent yet', async () => {
  // respond to the requests of the start, but not to changes
  const fetch = async (_address: string, { method = 'get' } = {}) =>
    /get/i.test(method) ? Response.json([{ id: 1 }]) : new Promise(() => {});
  const scope = scopeWith({ SharedWorkerGlobalScope: {}, WorkerGlobalScope: {}, fetch });
  const { optimisticState } = bootstrapSdk(scope);
  await optimisticState.dispatch({ action: 'RESET_ONBOARDING', identifiers: {}, waitForServerResponse: false });
  const postMessage = vi.fn();
  scope.onconnect?.({ ports: [{ start() {}, addEventListener() {}, postMessage }] } as unknown as MessageEvent);
  expect(postMessage.mock.calls[0][0]).toMatchObject({ event: { name: 'queueChanged', queue: [{ action: 'RESET_ONBOARDING' }] } });
});
