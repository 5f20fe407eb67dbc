import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { WebSocket } from 'ws';
import { bootstrapSdk, type SdkScope } from './runtime/bootstrap';
import type { BuildConstants, NewAction, SdkEvent, SdkMessage, SdkResponse } from './types';

interface Options {
  /** Of the service, as `startService` of `tests/fixtures/service.ts` gives it. Nothing answers at the default. */
  url?: string;
  /** What is kept over a restart: pass the same one to the next SDK. */
  store?: IDBFactory;
  globals?: Partial<BuildConstants>;
  /** Takes the place of the network. */
  fetch?: typeof globalThis.fetch;
}

/** An empty offline store. */
export const makeStore = () => new IDBFactory();

/** A locked door of the world: what is asked never comes back. */
const never = () => new Promise<never>(() => {});

/**
 * The whole data SDK in this process, with a page in front of it that speaks the protocol:
 *
 *     const service = await startService();
 *     const store = makeStore();
 *     const sdk = startSdk({ url: service.url, store });
 *     await sdk.command('loginViaToken', { token: (await signUp(service)).token });
 *     await sdk.load('CURRENT_USER');
 *     sdk.close(); // as if the last tab were closed: another SDK can start over the same store
 */
export function startSdk({ url = 'http://127.0.0.1:9', store = makeStore(), globals, fetch = globalThis.fetch }: Options = {}) {
  let isClosed = false;
  let send: (event: { data: unknown }) => void = () => {};
  let lastId = 0;
  const waiting = new Map<unknown, (response: SdkResponse) => void>();
  const watchers = new Set<() => void>();
  const events: SdkEvent[] = [];
  const sockets = new Set<WebSocket>();

  const scope: SdkScope = {
    globals: {
      version: '1.0.0',
      environment: 'production',
      serverUrl: url,
      appType: 'fendra',
      isMobileApp: false,
      pretendToBeOffline: false,
      ...globals,
    },
    location: { search: '' },
    indexedDB: store,
    fetch: (...request) =>
      isClosed
        ? never()
        : fetch(...request).then(
            (answer) => (isClosed ? never() : answer),
            (error) => (isClosed ? never() : Promise.reject(error)),
          ),
    WebSocket: class extends WebSocket {
      constructor(address: string) {
        super(isClosed ? 'ws://127.0.0.1:9' : address.replace(/^http/, 'ws'));
        sockets.add(this);
      }
    } as unknown as typeof globalThis.WebSocket,
    postMessage() {},
    addEventListener() {},
    tavrinOnPostMessage(listener) {
      send = listener;
    },
    tavrinPostMessage(message: SdkMessage) {
      // messages are copies, and what cannot be copied must fail here too
      const copy = structuredClone(message);
      if (isClosed) return;
      if (copy.type === 'event') {
        events.push(copy.event);
        for (const watch of watchers) watch();
      } else {
        const { messageId } = copy as SdkResponse;
        waiting.get(messageId)?.(copy as SdkResponse);
        waiting.delete(messageId);
      }
    },
  };
  const components = bootstrapSdk(scope);

  const ask = (request: Record<string, unknown>) =>
    new Promise<any>((resolve, reject) => {
      const messageId = String(++lastId);
      waiting.set(messageId, ({ error, result }) => (error ? reject(error) : resolve(result)));
      send({ data: structuredClone({ ...request, messageId, sentByTavrinSDK: true }) });
    });

  return {
    load: (resource: string, identifiers = {}, params?: unknown, name = 'load') =>
      ask({ type: 'loadRequest', resource, function: name, identifiers, params }),
    dispatch: (action: NewAction) => ask({ type: 'dispatchRequest', params: action }),
    command: (name: string, params?: unknown) => ask({ type: 'commandRequest', function: name, params }),
    broadcast: (resource: string, identifiers: object, message: unknown) =>
      ask({ type: 'broadcastRequest', resource, identifiers, message }),
    /** Everything that the pages were told, oldest first. */
    events,
    /** The first event, also an earlier one, for which `matches` is true. */
    event: (matches: (event: SdkEvent) => unknown) =>
      new Promise<SdkEvent>((resolve) => {
        const watch = () => {
          const found = events.find(matches);
          if (!found) return;
          watchers.delete(watch);
          resolve(found);
        };
        watchers.add(watch);
        watch();
      }),
    /** For looks behind the protocol. */
    components,
    close() {
      isClosed = true;
      for (const socket of sockets) socket.terminate();
    },
  };
}

export type TestSdk = ReturnType<typeof startSdk>;
