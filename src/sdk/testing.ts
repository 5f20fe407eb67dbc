import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { WebSocket } from 'ws';
import { bootstrapSdk, type SdkScope } from './runtime/bootstrap';
import type { BuildConstants, InMemoryDb, NewAction, ResourceHandlers, SdkMessage, SdkResponse, SocketMessage } from './types';

interface Options {
  /** The URL of the server, as returned by `startService` in `tests/fixtures/service.ts`. Nothing responds at the default. */
  url?: string;
  /** The offline store. Pass the same one to the next SDK to simulate a restart. */
  store?: IDBFactory;
  globals?: Partial<BuildConstants>;
  /** Replaces the server: responds to the requests, while `push` sends messages through the socket. */
  fetch?: typeof globalThis.fetch;
}

type Write = 'update' | 'modify' | 'updateMultiple' | 'updateMultipleOf';
/** The state with simplified types, because tests often write records with only a few fields. */
export type StateInTests = Omit<InMemoryDb, Write> & Record<Write, (...values: any[]) => Promise<any>>;

/** Creates an empty offline store. */
export const makeStore = () => new IDBFactory();

/** An event that was sent to the pages, with any of its fields. */
export type SeenEvent = { name: string } & Record<string, any>;

interface HeldLock {
  name: string;
  holder: object;
  grant(): void;
}

/** Simulates the browser's locks for all SDKs with the same store. Supports exclusive locks, which are granted in order. */
function makeLocks() {
  let locks: HeldLock[] = [];
  const isHeld = (lock: HeldLock) => locks.find(({ name }) => name === lock.name) === lock;

  function remove(isGone: (lock: HeldLock) => boolean) {
    const holding = locks.filter(isHeld);
    locks = locks.filter((lock) => !isGone(lock));
    for (const lock of locks) if (isHeld(lock) && !holding.includes(lock)) lock.grant();
  }

  return {
    /** Returns the lock manager for one SDK. */
    of: (holder: object) =>
      ({
        async request(name: string, ...rest: any[]) {
          const work: (lock: object | null) => unknown = rest.at(-1);
          const { ifAvailable = false } = rest.length > 1 ? rest[0] : {};
          if (ifAvailable && locks.some((lock) => lock.name === name)) return work(null);
          const lock: HeldLock = { name, holder, grant() {} };
          const granted = new Promise<void>((resolve) => {
            lock.grant = resolve;
          });
          locks.push(lock);
          if (isHeld(lock)) lock.grant();
          await granted;
          try {
            return await work({ name, mode: 'exclusive' });
          } finally {
            remove((other) => other === lock);
          }
        },
        query: async () => ({
          held: locks.filter(isHeld).map(({ name }) => ({ name, mode: 'exclusive' })),
          pending: locks.filter((lock) => !isHeld(lock)).map(({ name }) => ({ name, mode: 'exclusive' })),
        }),
      }) as LockManager,
    /** Releases all locks, as when a tab is closed. */
    release: (holder: object) => remove((lock) => lock.holder === holder),
  };
}

const locksOfStores = new WeakMap<IDBFactory, ReturnType<typeof makeLocks>>();

/** Simulates the push connection without a server. It opens immediately, and the test sends the messages. */
class QuietSocket {
  static OPEN = 1;
  readyState = 1;
  onopen?: () => void;
  onmessage?: (event: { data: string }) => void;
  constructor() {
    setTimeout(() => this.onopen?.());
  }
  send() {}
  close() {}
}

/** Returns a promise that never resolves. */
const never = () => new Promise<never>(() => {});

/**
 * Starts the whole data SDK in this process, with a simulated page that uses the same messages:
 *
 *     const service = await startService();
 *     const store = makeStore();
 *     const sdk = startSdk({ url: service.url, store });
 *     await sdk.command('loginViaToken', { token: (await signUp(service)).token });
 *     await sdk.load('CURRENT_USER');
 *     sdk.close(); // as if the last tab were closed: another SDK can start over the same store
 */
export function startSdk({ url = 'http://127.0.0.1:9', store = makeStore(), globals, fetch }: Options = {}) {
  let isClosed = false;
  let send: (event: { data: unknown }) => void = () => {};
  let lastId = 0;
  const waiting = new Map<unknown, (response: SdkResponse) => void>();
  const watchers = new Set<() => void>();
  const events: SeenEvent[] = [];
  const sockets = new Set<WebSocket>();
  let quietSocket: QuietSocket | undefined;
  const locks = locksOfStores.get(store) ?? makeLocks();
  locksOfStores.set(store, locks);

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
    navigator: { onLine: true, locks: locks.of(watchers) },
    fetch: (...request) =>
      isClosed
        ? never()
        : (fetch ?? globalThis.fetch)(...request).then(
            (response) => (isClosed ? never() : response),
            (error) => (isClosed ? never() : Promise.reject(error)),
          ),
    WebSocket: (fetch
      ? class extends QuietSocket {
          constructor() {
            super();
            quietSocket = this;
          }
        }
      : class extends WebSocket {
          constructor(href: string) {
            super(isClosed ? 'ws://127.0.0.1:9' : href.replace(/^http/, 'ws'));
            sockets.add(this);
          }
        }) as unknown as typeof globalThis.WebSocket,
    postMessage() {},
    addEventListener() {},
    tavrinOnPostMessage(listener) {
      send = listener;
    },
    tavrinPostMessage(message: SdkMessage) {
      // messages are cloned, so values that cannot be cloned must fail here too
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
    /** Sends a push message to an SDK with its own `fetch`. */
    push: (message: SocketMessage) => quietSocket?.onmessage?.({ data: JSON.stringify(message) }),
    /** All events that were sent to the pages, oldest first. */
    events,
    /** Resolves with the first matching event, which may already have been sent. */
    event: (matches: (event: SeenEvent) => unknown) =>
      new Promise<SeenEvent>((resolve) => {
        const watch = () => {
          const found = events.find(matches);
          if (!found) return;
          watchers.delete(watch);
          resolve(found);
        };
        watchers.add(watch);
        watch();
      }),
    /** For tests that need the SDK's internal components. */
    components: components as Omit<typeof components, 'inMemoryDb' | 'resourceHandlers'> & {
      inMemoryDb: StateInTests;
      resourceHandlers: ResourceHandlers & Record<string, any>;
    },
    close() {
      isClosed = true;
      for (const socket of sockets) socket.terminate();
      locks.release(watchers);
    },
  };
}

export type TestSdk = ReturnType<typeof startSdk>;
