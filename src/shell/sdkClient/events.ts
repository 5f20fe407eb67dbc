import { groupBy, isEmpty } from 'lodash-es';
import type { BuildConstants, ResourceChange, SdkEvent, SdkEventName, SdkEventOf, SyncStatus } from '../../sdk/types';
import type { ResourceKind } from '../../shared/sdkConstants';
import { mayReach } from '../../shared/urls';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { validateParameters } from '../../shared/utils/validateParameters';
import type {
  BroadcastEvent,
  Connection,
  LegacyEvent,
  ListSynchronizationChange,
  QueuedAction,
  TavrinStore,
  WorkerError,
  WorkspaceSynchronizationChange,
} from '../contracts';

type Kind = 'added' | 'changed' | 'removed' | 'deleted';

/** Defines how changes of one kind of resource are broadcast on the root scope. */
interface LegacyRow {
  name: string;
  kinds: readonly Kind[];
  /** For collections, only arrays that are not empty are broadcast. */
  isCollection?: boolean;
  values: (changed: unknown, user: unknown) => unknown[];
}

const alone = (changed: unknown) => [changed];
const withUser = (changed: unknown, user: unknown) => [changed, user];
const basic = ['added', 'changed', 'removed'] as const;
const activities: LegacyRow = { name: 'tavrin-activities', kinds: basic, isCollection: true, values: alone };

const legacyRows: Partial<Record<ResourceKind, LegacyRow>> = {
  LIST_ENTRIES: { name: 'tavrin-collection-listentries', kinds: [...basic, 'deleted'], isCollection: true, values: withUser },
  ACTIVITIES: activities,
  ACTIVITIES_PER_WORKSPACE: activities,
  LIST_ELEMENTS: { name: 'tavrin-list-elements', kinds: basic, isCollection: true, values: withUser },
  VIEWS: { name: 'tavrin-list-views', kinds: basic, isCollection: true, values: alone },
  LIST: { name: 'tavrin-list', kinds: basic, values: (list, user) => [{ list, user }] },
  WORKSPACE: { name: 'tavrin-workspace', kinds: basic, values: alone },
  USER: { name: 'tavrin-user', kinds: ['changed'], values: alone },
};

/** Returns the events that notify older screens of a change. */
export function legacyEventsFor({ resource, identifiers, changes }: ResourceChange): LegacyEvent[] {
  if (resource === 'ORGANIZATION') return identifiers?.id ? [['tavrin-organization-changed', identifiers.id]] : [];
  const row = legacyRows[resource];
  if (!row || !changes) return [];
  return row.kinds
    .filter((kind) => (row.isCollection ? !isEmpty(changes[kind]) : changes[kind] != null))
    .map((kind) => [`${row.name}-${kind}`, ...row.values(changes[kind], changes.user)]);
}

/** Returns the same key for the same identifiers, in any order. */
const keyOf = (resource: string, identifiers: object) => {
  const known = Object.entries(identifiers).filter(([, value]) => value !== undefined);
  return `${resource} ${JSON.stringify(known.sort(([first], [second]) => (first < second ? -1 : 1)))}`;
};

const queuedActionQuery = {
  resource: { type: 'string' },
  identifiers: { type: 'object' },
  action: { type: ['string', 'undefined'] },
} as const;

type EventMembers = Pick<
  TavrinStore,
  | 'onSyncStatusChanged'
  | 'onListSynchronizationChanged'
  | 'onWorkspaceSynchronizationChanged'
  | 'onConnectionChanged'
  | 'isOnline'
  | 'getConnection'
  | 'onQueueChange'
  | 'getQueue'
  | 'isQueueEmpty'
  | 'getQueuedActionsFor'
  | 'isActionQueuedFor'
  | 'onReconnectSucceeded'
  | 'onReconnectFailed'
  | 'onWorkerError'
  | 'onLegacyEvent'
  | 'onBroadcastEvent'
>;

interface Options {
  $q: angular.IQService;
  globals: Pick<BuildConstants, 'environment' | 'pretendToBeOffline' | 'serverUrl'>;
  /** Called before the subscribers, so that caches are cleared first: see `resources.ts`. */
  onResourceChanged: (event: ResourceChange) => void;
}

/** Mirrors the SDK's state in the page and notifies its subscribers. */
export function makeEvents({ $q, globals, onResourceChanged }: Options) {
  const syncStatus = ChangeCallbackMixin<SyncStatus>();
  const listSynchronizations = ChangeCallbackMixin<ListSynchronizationChange>();
  const workspaceSynchronizations = ChangeCallbackMixin<WorkspaceSynchronizationChange>();
  const connections = ChangeCallbackMixin<Connection>();
  const queues = ChangeCallbackMixin<readonly QueuedAction[]>();
  const reconnectSucceeded = ChangeCallbackMixin();
  const reconnectFailed = ChangeCallbackMixin();
  const workerErrors = ChangeCallbackMixin<WorkerError>();
  const legacyEvents = ChangeCallbackMixin<LegacyEvent>();
  const broadcasts = ChangeCallbackMixin<BroadcastEvent>();

  const startsOnline = !globals.pretendToBeOffline && (globals.environment === 'development' || mayReach(globals.serverUrl, navigator));
  // this object stays the same and is updated in place, because subscribers keep it
  const connection: Connection = startsOnline ? { onLine: true, status: 200 } : { onLine: false, status: -1 };
  let queue: readonly QueuedAction[] = [];
  /** Computed when needed. Every card reads it after each change, and a long paste changes the queue a thousand times. */
  let actionsByKey: Partial<Record<string, QueuedAction[]>> | undefined;

  function reportWorkerError(error: WorkerError) {
    if (workerErrors.getSubscriptionCount() > 0) workerErrors.triggerChange(error);
    else console.error('Got worker error: ', error);
  }

  const handlers: { [Name in SdkEventName]: (event: SdkEventOf<Name>) => void } = {
    resourceChanged(event) {
      onResourceChanged(event);
      for (const legacyEvent of legacyEventsFor(event)) legacyEvents.triggerChange(legacyEvent);
    },
    syncStatusChanged: (event) => syncStatus.triggerChange(event.syncStatus),
    listSynchronizationChanged: ({ listId, synchronization }) => listSynchronizations.triggerChange({ listId, synchronization }),
    workspaceSynchronizationChanged: ({ workspaceId, synchronization }) =>
      workspaceSynchronizations.triggerChange({ workspaceId, synchronization }),
    onlineStatusChanged({ onLine, status }) {
      if (connection.onLine === onLine && connection.status === status) return;
      Object.assign(connection, { onLine, status });
      connections.triggerChange(connection);
    },
    queueChanged(event) {
      queue = event.queue as readonly QueuedAction[];
      actionsByKey = undefined;
      queues.triggerChange(queue);
    },
    reconnectSucceeded: () => reconnectSucceeded.triggerChange(),
    reconnectFailed: () => reconnectFailed.triggerChange(),
    workerError: (event) => reportWorkerError(event.error),
    legacyEvent: (event) => legacyEvents.triggerChange(event.args),
    broadcastMessage: (event) => broadcasts.triggerChange(event),
  };

  const members: EventMembers = {
    onSyncStatusChanged: syncStatus.onChange,
    onListSynchronizationChanged: listSynchronizations.onChange,
    onWorkspaceSynchronizationChanged: workspaceSynchronizations.onChange,
    onConnectionChanged: connections.onChange,
    isOnline: () => connection.onLine,
    getConnection: () => connection,
    onQueueChange: queues.onChange,
    getQueue: () => queue,
    isQueueEmpty: () => $q.resolve(queue.length === 0),
    getQueuedActionsFor(query) {
      const { resource, identifiers, action } = validateParameters(query, queuedActionQuery);
      if (queue.length === 0) return [];
      actionsByKey ??= groupBy(queue, (queued) => keyOf(queued.resource, queued.identifiers));
      const queued = actionsByKey[keyOf(resource, identifiers)] ?? [];
      // compare the action, which determines the payload
      return queued.filter((candidate) => !action || candidate.action === action) as QueuedAction<never>[];
    },
    isActionQueuedFor: (query) => members.getQueuedActionsFor(query).length > 0,
    onReconnectSucceeded: reconnectSucceeded.onChange,
    onReconnectFailed: reconnectFailed.onChange,
    onWorkerError: workerErrors.onChange,
    onLegacyEvent: legacyEvents.onChange,
    onBroadcastEvent: broadcasts.onChange,
  };

  return {
    members,
    reportWorkerError,
    handleEvent(event: SdkEvent) {
      const handle = handlers[event.name] as ((event: SdkEvent) => void) | undefined;
      if (handle) handle(event);
      else console.warn('Unknown event name', event.name);
    },
  };
}

/** The browser reports when the network changes, but not whether the server can be reached, so check twice. */
export function checkConnectionWithBrowser(checkConnection: () => angular.IPromise<unknown>) {
  const check = () => {
    for (const delay of [100, 1100]) {
      // a failed check is reported in the same way as other results
      setTimeout(() => checkConnection().catch(() => {}), delay);
    }
  };
  window.addEventListener('online', check);
  window.addEventListener('offline', check);
}
