/*
 * Builds a working queue for tests: the state in memory, the resource handlers and the storage
 * code are the real ones, while the server and the connection are simulated. A dispatched action
 * changes the state through its `optimistic` function, and the `save` functions of the simple
 * actions pass the request to `service`. The returned helpers show what the user sees, what is
 * stored and what the pages were told. The connection goes on or off only through `connect`, which
 * then informs the observers.
 */
import { IDBFactory } from 'fake-indexeddb';
import { mapValues } from 'lodash-es';
import type { ListEntry } from '../../../shared/records';
import { makeInMemoryDb } from '../../runtime/state/inMemoryDb';
import { makeResources } from '../../runtime/state/resourceHandlers';
import { makeIndexedDB } from '../../runtime/store/indexedDb';
import { makeStorageHandlers } from '../../runtime/store/storageHandlers';
import type { StateInTests } from '../../testing';
import type {
  ActionDefinition,
  ActionObject,
  BuildConstants,
  ConnectionReport,
  Identifiers,
  NewAction,
  ResourceChange,
  ResourceHandler,
  SdkEvent,
  TavrinFetch,
} from '../../types';
import { normalizeActionHandler } from '../actionHandler';
import { makeOptimisticState } from './makeOptimisticState';

interface Options {
  /** The offline store. Pass the same one again to simulate a restart. */
  store?: IDBFactory;
  isOnline?: boolean;
  /** Responds to the requests. Receives the name, the identifiers and the payload of the action. */
  service?: (name: string, identifiers: any, payload: any) => any;
  /** Additional actions. `CREATE`, `UPDATE`, `REMOVE` (for entries) and `ASK`, which is not optimistic, always exist. */
  definitions?: Record<string, ActionDefinition<Identifiers, any>>;
  tavrinFetch?: Partial<TavrinFetch>;
  locks?: LockManager;
  /** Receives the events that are sent to the pages. */
  onEvent?: (event: ResourceChange) => void;
}

/**
 * `stored` reads this key directly from the store, so it has to match the one under which the
 * queue is written.
 */
const QUEUE_KEY = 'tavrin-offline-storage-queue';

/** Creates a queue with a real state and store, a few simple actions, and a simulated server. */
export function startState({ store = new IDBFactory(), isOnline = true, service, definitions, tavrinFetch, locks, onEvent }: Options = {}) {
  const events: ResourceChange[] = [];
  const resourceHandlers = makeResources({
    emitResourceChanged(event) {
      events.push(event);
      onEvent?.(event);
    },
  });
  const LIST_ENTRY: ResourceHandler<Identifiers, any, any> = resourceHandlers.LIST_ENTRY;
  // Without a service, the server confirms a change by returning it. Updating entry a with `{
  // title: 'New' }` results in `{ listId: 1, uuid: 'a', title: 'New' }`.
  const respond = service ?? ((_name, identifiers, payload) => ({ ...identifiers, ...payload }));
  const save = (name: string) => async (_data: unknown, identifiers: any, payload: any) => respond(name, identifiers, payload);

  const own: Record<string, ActionDefinition<Identifiers, any>> = {
    CREATE: {
      resource: 'LIST_ENTRY',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      save: save('CREATE'),
      // The identifiers come last, so that a payload cannot move the entry to another list or
      // uuid.
      optimistic: (data, identifiers, payload) => LIST_ENTRY.set(data, identifiers, { ...payload, ...identifiers }),
      getUndoAction: (_data, identifiers) => ({ action: 'REMOVE', identifiers }),
    },
    UPDATE: {
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      save: save('UPDATE'),
      isOptimisticUpdatePossible: (data, identifiers) => Boolean(LIST_ENTRY.get(data, identifiers)),
      optimistic: (data, identifiers, payload) => LIST_ENTRY.set(data, identifiers, { ...LIST_ENTRY.get(data, identifiers), ...payload }),
      // Has to see the data before `optimistic` changes it, as it reads the old values. If the
      // title is "Old", the payload `{ title: 'New' }` becomes `{ title: 'Old' }`.
      getUndoAction: (data, identifiers, payload) => ({
        action: 'UPDATE',
        identifiers,
        payload: mapValues(payload, (_value, key) => LIST_ENTRY.get(data, identifiers)[key]),
      }),
    },
    REMOVE: {
      resource: 'LIST_ENTRY',
      publishType: 'REMOVED',
      save: save('REMOVE'),
      optimistic: (data, identifiers) => LIST_ENTRY.set(data, identifiers, null),
    },
    ASK: { resource: 'NO_RESOURCE', publishType: 'NONE', save: save('ASK') },
    ...definitions,
  };

  const observers = new Set<(report: ConnectionReport) => void>();
  // `connect` changes this object in place, and `isOnline` reads it at the time of the call.
  const report: ConnectionReport = { onLine: isOnline, status: 200 };
  const reportConnection = () => {
    // Observers may subscribe or unsubscribe while they are called, so the loop runs over a copy
    // of the set. Each one receives its own copy of the report, which later changes do not reach.
    for (const observer of [...observers]) observer({ ...report });
  };

  const tavrinIndexedDB = makeIndexedDB({ factory: store });
  const storageHandlers = makeStorageHandlers({ tavrinIndexedDB });
  const inMemoryDb = makeInMemoryDb({
    resourceHandlers,
    storageHandlers,
    tavrinIndexedDB,
    tavrinFetch: { get: async () => [{ id: 1 }] as any },
    emitEvent() {},
  });
  const sdkEvents: SdkEvent[] = [];
  const queues: ActionObject[][] = [];
  const state = makeOptimisticState({
    globals: { isMobileApp: false } as BuildConstants,
    actionHandlers: mapValues(own, (definition) => normalizeActionHandler(definition, resourceHandlers[definition.resource])),
    inMemoryDb,
    resourceHandlers,
    storageHandlers,
    tavrinIndexedDB,
    tavrinFetch: tavrinFetch as TavrinFetch,
    locks,
    emitEvent: (event) => sdkEvents.push(event),
    connectionChecker: {
      isOnline: () => report.onLine,
      onConnectionChanged(observer) {
        observers.add(observer);
        return () => observers.delete(observer);
      },
      // The observers are called in a later task, after the caller has finished its synchronous
      // work.
      checkConnection: () => void setTimeout(reportConnection),
    },
  });
  state.onQueueChange((queue) => queues.push(queue));

  return {
    state,
    inMemoryDb: inMemoryDb as StateInTests,
    tavrinIndexedDB,
    events,
    sdkEvents,
    /** The versions of the queue that the pages have received, oldest first. */
    queues,
    // Until the first version arrives, the queue counts as empty.
    queue: () => queues.at(-1) ?? [],
    stored: (): Promise<ActionObject[]> => tavrinIndexedDB.keyValueStore.getItem(QUEUE_KEY) as Promise<any>,
    /** Returns the title of an entry of list 1 as the user sees it. */
    title: (uuid: string) => (LIST_ENTRY.get(state.getData(), { listId: 1, uuid }) as any)?.title,
    // Puts entries into list 1 without dispatching an action, so there is nothing to send or undo
    // for them.
    hold: (...entries: object[]) =>
      inMemoryDb.update('LIST_ENTRIES', { listId: 1 }, entries.map((entry) => ({ listId: 1, ...entry })) as ListEntry[]),
    // `ASK` belongs to no list, so the uuid is ignored for it. `further` can add a transaction, or
    // the uuid of the action itself, which is not the uuid of the entry.
    dispatch: (action: string, uuid: string, payload?: any, further?: Partial<NewAction>) =>
      state.dispatch({ action, identifiers: action === 'ASK' ? {} : { listId: 1, uuid }, payload, ...further }),
    connect(onLine: boolean) {
      // Has to be set first, since the observers receive a copy of it.
      report.onLine = onLine;
      reportConnection();
    },
  };
}
