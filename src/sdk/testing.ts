import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { WebSocket } from 'ws';
import { bootstrapSdk, type SdkScope } from './runtime/bootstrap';
import type { BuildConstants, InMemoryDb, NewAction, ResourceHandlers, SdkMessage, SdkResponse, SocketMessage } from './types';

interface Options {
  /** The URL of the server, as returned by `startService` in `tests/fixtures/service.ts`. Nothing responds at the default. */
  url?: string;
  /** The offline store, which survives a restart: pass the same one to the next SDK. */
  store?: IDBFactory;
  globals?: Partial<BuildConstants>;
  /** Takes the place of the server: answers the requests, while `push` says what comes by the socket. */
  fetch?: typeof globalThis.fetch;
}

type Write = 'update' | 'modify' | 'updateMultiple' | 'updateMultipleOf';
/** The state as tests write to it: a few fields are enough of a record. */
export type StateInTests = Omit<InMemoryDb, Write> & Record<Write, (...values: any[]) => Promise<any>>;

/** An empty offline store. */
export const makeStore = () => new IDBFactory();

/** What the pages were told, with the fields of any event. */
export type SeenEvent = { name: string } & Record<string, any>;

interface HeldLock {
  name: string;
  holder: object;
  grant(): void;
}

/** The browser's locks, for all SDKs over one store: exclusive ones, in the order in which they were asked for. */
function makeLocks() {
  let locks: HeldLock[] = [];
  const isHeld = (lock: HeldLock) => locks.find(({ name }) => name === lock.name) === lock;

  function remove(isGone: (lock: HeldLock) => boolean) {
    const holding = locks.filter(isHeld);
    locks = locks.filter((lock) => !isGone(lock));
    for (const lock of locks) if (isHeld(lock) && !holding.includes(lock)) lock.grant();
  }

  return {
    /** The locks as one SDK sees them. */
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
    /** As when a tab is closed. */
    release: (holder: object) => remove((lock) => lock.holder === holder),
  };
}

const locksOfStores = new WeakMap<IDBFactory, ReturnType<typeof makeLocks>>();

/** A push connection without a service: it opens at once, and the test says what comes in. */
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
    /** A message of the server, for an SDK with a `fetch` of its own. */
    push: (message: SocketMessage) => quietSocket?.onmessage?.({ data: JSON.stringify(message) }),
    /** Everything that the pages were told, oldest first. */
    events,
    /** The first event, also an earlier one, for which `matches` is true. */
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
    /** For looks behind the protocol. */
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
