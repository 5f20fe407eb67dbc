import { sortBy } from 'lodash-es';
import type {
  Access,
  CategorySortOrder,
  List,
  ListElement,
  Notification,
  OrganizationGroup,
  RecurrenceRule,
  Reminder,
  TagAssignment,
  User,
  UserTag,
  Uuid,
  View,
  Workspace,
} from '../../shared/records';
import type { ResourceKind } from '../../shared/sdkConstants';
import type {
  BuildConstants,
  Commands,
  Given,
  Held,
  Identifiers,
  IdentifiersOf,
  InMemoryDb,
  OptimisticState,
  PublishType,
  ResourceHandler,
  ResourceHandlers,
  SdkEvent,
  SdkEventOf,
  SerializedError,
  SocketMessage,
  SocketService,
  Synchronization,
  TavrinFetch,
} from '../types';

interface Options {
  inMemoryDb: InMemoryDb;
  optimisticState: OptimisticState;
  resourceHandlers: ResourceHandlers;
  SocketService: Pick<SocketService, 'on'>;
  synchronization: Synchronization;
  commands: Required<Commands>;
  tavrinFetch: TavrinFetch;
  globals: Pick<BuildConstants, 'appType'>;
  emitEvent: (event: SdkEvent) => void;
}

interface OfList {
  listIdentifier: number;
}
interface OfOrganization {
  organizationId: number;
}
/** `user` is the author of the change. */
interface Push<Data> {
  data: Data;
  action?: string;
  user?: User | null;
}
type AccessPush = Push<{ access: Access; users?: User[]; groups?: OrganizationGroup[] }>;

/** The data of the messages, by type and model. */
interface Messages {
  'socket::sync::entries': OfList;
  'socket::sync::elements': OfList;
  'socket::sync::files': OfList;
  'socket::sync::webhooks': OfList;
  'socket::sync::automations': OfOrganization;
  'socket::sync::organization-resources': OfOrganization;
  'socket::sync::list-rights': OfList;
  /** has a workspace or a list identifier */
  'socket::sync::activities': OfList & { workspaceIdentifier: number };
  'socket::push::views': Push<View[]> & OfList;
  'socket::push::lists': Push<List | null>;
  'socket::push::workspace': Push<Workspace | null>;
  'socket::push::categories-sort-order': Push<CategorySortOrder>;
  'socket::push::tags': Push<UserTag>;
  'socket::push::tagAssignments': Push<TagAssignment[] | null>;
  'socket::sync::organization': OfOrganization;
  'socket::push::notifications': Push<Notification[] | null>;
  'socket::push::subscriptions': object;
  'socket::push::remindertemplates': object;
  'socket::push::reminders': Push<Reminder | null>;
  'socket::push::recurrence-rule': Push<RecurrenceRule>;
  'socket::sync::accesses': object;
  'socket::push::list-accesses': AccessPush & OfList;
  'socket::push::workspace-accesses': AccessPush & { workspaceIdentifier: number };
  'socket::sync::me': object;
  'socket::sync::people': object;
  'socket::sync::user-views': object;
  'socket::broadcast::workspace': { workspaceId: number };
  'socket::broadcast::list': { listId: number };
  'socket::broadcast::entry': { listId: number; listEntryUuid: Uuid };
}

/**
 * The delay in ms after which missed changes are loaded. The rooms must be joined before, or changes made in between would be missed
 * as well.
 */
const CATCH_UP_DELAY = 500;

const publishTypes: Record<string, PublishType | undefined> = {
  create: 'ADDED',
  update: 'CHANGED',
  delete: 'REMOVED',
  activate: 'ACTIVATED',
};

/** Returns the stored records, with those that have arrived replaced or added by uuid. */
function merge<Item extends { uuid: string }>(stored: readonly Item[] | null | undefined, arrived: readonly Item[]): Item[] {
  const byUuid = new Map([...(stored ?? []), ...arrived].map((item) => [item.uuid, item]));
  return [...byUuid.values()];
}

/** Handles pushes from the server: updates the state, starts a synchronization, or notifies the pages. */
export function initSocketHandlers(options: Options): void {
  const { inMemoryDb, optimisticState, resourceHandlers, SocketService, synchronization, commands, tavrinFetch, globals, emitEvent } =
    options;

  const notifyPages = (...args: SdkEventOf<'legacyEvent'>['args']) => emitEvent({ name: 'legacyEvent', args });
  const broadcast = (resource: ResourceKind, identifiers: Identifiers, message: unknown) =>
    emitEvent({ name: 'broadcastMessage', resource, identifiers, message });

  /** Updates a kind that consists of a single value, and publishes it with the changes that are still queued. */
  async function changeAndPublish<Name extends 'USER_TAGS' | 'USER_TAG_ASSIGNMENTS' | 'MINIMAL_NEW_NOTIFICATIONS'>(
    resource: Name,
    change: (held: Held<Name> | undefined) => Given<Name>,
  ) {
    await inMemoryDb.modify(resource, {}, change);
    const handler: ResourceHandler = resourceHandlers[resource];
    handler.publish({ identifiers: {}, publishType: 'CHANGED', resource: handler.get(optimisticState.getData(), {}) });
  }

  /** The first download of a list may have passed the changed records, and pages only read the copy once it is complete. */
  function followFirstDownload(listId: number) {
    const isDownloading = inMemoryDb.getListSynchronization({ listId }) && !inMemoryDb.isListAvailableOffline({ listId });
    if (isDownloading) synchronization.eventuallyTriggerListSynchronization({ listId });
  }

  /** Members who were invited to a single list know a workspace only while it contains one of their lists. */
  function hasMovedToUnknownWorkspace({ id, workspaceId }: List) {
    const known = inMemoryDb.getData().workspacesWithLists ?? [];
    return known.some(({ lists }) => lists.some((list) => list.id === id)) && !known.some((workspace) => workspace.id === workspaceId);
  }

  const handlers: { [Type in keyof Messages]: (message: SocketMessage & Messages[Type]) => unknown } = {
    'socket::sync::entries'({ listIdentifier: listId }) {
      if (inMemoryDb.isListAvailableOffline({ listId })) return synchronization.eventuallySynchronizeListEntries({ listId });
      notifyPages('tavrin-entries-might-be-outdated', { listId });
      followFirstDownload(listId);
    },
    'socket::sync::elements'({ listIdentifier: listId }) {
      if (inMemoryDb.isListAvailableOffline({ listId })) return synchronization.eventuallyTriggerListSynchronization({ listId });
      notifyPages('tavrin-elements-might-be-outdated', { listId });
      // this push is also sent for saved filters, so the pages reload theirs
      resourceHandlers.LIST_FILTERS.publish({ identifiers: { listId }, publishType: 'CHANGED', resource: {} });
      followFirstDownload(listId);
    },
    'socket::sync::files': ({ listIdentifier: listId }) => notifyPages('tavrin-files-might-be-outdated', { listId }),
    'socket::sync::webhooks': ({ listIdentifier: listId }) => notifyPages('tavrin-webhooks-might-be-outdated', { listId }),
    'socket::sync::automations': ({ organizationId }) => notifyPages('tavrin-automations-might-be-outdated', { organizationId }),
    'socket::sync::organization-resources': ({ organizationId }) =>
      notifyPages('tavrin-organization-resources-might-be-outdated', { organizationId }),
    async 'socket::sync::list-rights'({ listIdentifier: listId }) {
      // The synchronization downloads the list again if its restrictions have changed.
      if (inMemoryDb.isListAvailableOffline({ listId })) return synchronization.eventuallyTriggerListSynchronization({ listId });
      followFirstDownload(listId);
      resourceHandlers.LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'CHANGED', resource: null });
      const listElements = await tavrinFetch.get<ListElement[]>(tavrinFetch.buildUrl('lists/:listId/elements', { listId }));
      await optimisticState.onListElementsArrived({ listId, listElements, publishChanges: true });
    },
    'socket::sync::activities'({ listIdentifier: listId, workspaceIdentifier: workspaceId }) {
      // the offline copy may contain only some kinds of activities, so the pages read the others from the server
      if (Number.isFinite(listId)) {
        const isOffline = inMemoryDb.isListAvailableOffline({ listId });
        if (isOffline) synchronization.eventuallySynchronizeListActivities({ listId });
        else followFirstDownload(listId);
        if (!isOffline || !inMemoryDb.areAllListActivitiesAvailableOffline({ listId })) {
          notifyPages('tavrin-activities-might-be-outdated', { listId });
        }
      } else if (Number.isFinite(workspaceId)) {
        const isOffline = inMemoryDb.isWorkspaceAvailableOffline({ workspaceId });
        if (isOffline) synchronization.eventuallyTriggerWorkspaceSynchronization({ workspaceId });
        if (!isOffline || !inMemoryDb.areAllWorkspaceActivitiesAvailableOffline({ workspaceId })) {
          notifyPages('tavrin-activities-might-be-outdated', { workspaceId });
        }
      }
    },
    'socket::push::views'({ action, data: listViews, listIdentifier: listId, user }) {
      if (action !== 'create' && action !== 'update' && action !== 'delete') return;
      return optimisticState.onListViewsArrived({ user, listId, listViews, publishChanges: true });
    },
    async 'socket::push::lists'({ data: list, user }) {
      if (!list) return;
      // without the workspace, the list would disappear
      if (hasMovedToUnknownWorkspace(list)) await commands.syncWorkspacesWithLists();
      await optimisticState.onListsArrived({ lists: [list], user });
    },
    async 'socket::push::workspace'({ data: workspace, action, user }) {
      if (!workspace) return;
      const identifiers = { id: workspace.id };
      const stored = inMemoryDb.update('WORKSPACE', identifiers, action === 'delete' ? null : workspace);
      // a list may move there right away, and pages close a list in a workspace that they do not know
      if (action !== 'create') await stored;
      const publishType = publishTypes[action ?? ''];
      if (publishType) resourceHandlers.WORKSPACE.publish({ identifiers, publishType, resource: workspace, user });
      await stored;
    },
    async 'socket::push::categories-sort-order'({ data: sortOrder, user }) {
      const identifiers = { listId: sortOrder.listId, elementId: sortOrder.elementId };
      await inMemoryDb.update('CATEGORY_SORT_ORDER', identifiers, sortOrder);
      resourceHandlers.CATEGORY_SORT_ORDER.publish({ identifiers, publishType: 'CHANGED', resource: sortOrder, user });
    },
    async 'socket::push::tags'({ data: tag }) {
      await changeAndPublish('USER_TAGS', (held) => sortBy(merge(held, [tag]), 'sortOrder'));
    },
    async 'socket::push::tagAssignments'({ data: assignments }) {
      if (assignments) await changeAndPublish('USER_TAG_ASSIGNMENTS', (held) => merge(held, assignments));
    },
    'socket::sync::organization'({ organizationId }) {
      if (!Number.isFinite(organizationId)) return console.warn('Invalid organization socket update');
      notifyPages('tavrin-organization-changed', organizationId);
      // Members can also change through requests that are no actions. The pages cache the roles until they receive this event.
      resourceHandlers.ACCESSES_PER_ORGANIZATION.publish({ identifiers: { organizationId }, publishType: 'CHANGED', resource: null });
    },
    async 'socket::push::notifications'(message) {
      const { data: notifications, action } = message;
      if (!notifications) return commands.syncMinimalNewNotifications();
      if (action !== 'create' && action !== 'update') return;
      const own = notifications.filter(({ appType }: { appType: string }) => appType === globals.appType);
      if (own.length === 0) return;
      await optimisticState.onNotificationsArrived({ notifications: own });
      notifyPages('socket::push::notifications', message);
    },
    'socket::push::subscriptions': (message) => notifyPages('socket::push::subscriptions', message),
    'socket::push::remindertemplates': (message) => notifyPages('socket::push::remindertemplates', message),
    'socket::push::reminders'({ data: reminder, action }) {
      const publishType = publishTypes[action ?? ''];
      if (publishType) resourceHandlers.REMINDERS.publish({ identifiers: {}, publishType, resource: reminder ? [reminder] : null });
    },
    'socket::push::recurrence-rule'({ data: rule, action, user }) {
      if (action === 'create') notifyPages('tavrin-recurrence-rule-added', rule, user);
      if (action === 'delete') notifyPages('tavrin-recurrence-rule-removed', rule, user);
    },
    async 'socket::sync::accesses'() {
      if (!inMemoryDb.getData().currentUser) return;
      // the server hides the reminders and notifications of what the user can no longer see
      resourceHandlers.REMINDERS.publish({ identifiers: {}, publishType: 'CHANGED', resource: null });
      await Promise.all([commands.syncAccesses(), commands.syncMinimalNewNotifications()]);
    },
    'socket::push::list-accesses': (message) => mergeAccess('ACCESSES_PER_LIST', { listId: message.listIdentifier }, message),
    'socket::push::workspace-accesses': (message) =>
      mergeAccess('ACCESSES_PER_WORKSPACE', { workspaceId: message.workspaceIdentifier }, message),
    'socket::sync::me': () => commands.syncCurrentUser(),
    'socket::sync::people': () => commands.syncPeople(),
    'socket::sync::user-views': () => commands.syncUserViews(),
    'socket::broadcast::workspace': ({ workspaceId, data }) => broadcast('WORKSPACE', { id: workspaceId }, data),
    'socket::broadcast::list': ({ listId, data }) => broadcast('LIST', { id: listId }, data),
    'socket::broadcast::entry': ({ listId, listEntryUuid, data }) => broadcast('LIST_ENTRY', { listId, uuid: listEntryUuid }, data),
  };

  function mergeAccess<Name extends 'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE'>(
    resource: Name,
    identifiers: IdentifiersOf<Name>,
    { action, data: { access, users, groups } }: AccessPush,
  ) {
    const publishType = publishTypes[action ?? ''];
    return publishType && optimisticState.onAccessChanged({ resource, identifiers, publishType, access, users, groups });
  }

  for (const [type, handle] of Object.entries<(message: never) => unknown>(handlers)) {
    SocketService.on(type, async ({ detail }) => {
      try {
        await handle(detail as never);
      } catch (error) {
        // The next push or synchronization contains the missing data. The pages cannot do anything about this error.
        console.error(type, error);
      }
    });
  }

  /**
   * Pushes that were sent while the socket was closed are not repeated. This also affects the time between the first synchronization
   * and the first connection, which can be seconds after an offline start.
   */
  function catchUp() {
    const { currentUser, elementsPerList } = inMemoryDb.getData();
    for (const listId of Object.keys(elementsPerList).map(Number)) {
      if (!inMemoryDb.isListAvailableOffline({ listId })) notifyPages('tavrin-entries-might-be-outdated', { listId });
    }
    if (!currentUser) return;
    // Both fail if the connection is lost again. The next reconnect then repeats them.
    synchronization.triggerBackgroundSynchronization().catch(() => {});
    commands.syncAllUserResources().catch(() => {});
  }
  let mayHaveMissedChanges = false;
  synchronization.onSyncStatusChanged(() => {
    mayHaveMissedChanges = true;
  });
  let catchUpTimer: ReturnType<typeof setTimeout> | undefined;
  SocketService.on('online', () => {
    clearTimeout(catchUpTimer);
    if (mayHaveMissedChanges) catchUpTimer = setTimeout(catchUp, CATCH_UP_DELAY);
    mayHaveMissedChanges = true;
  });

  SocketService.on('reconnected', () => emitEvent({ name: 'reconnectSucceeded' }));
  SocketService.on('disconnected', () => emitEvent({ name: 'reconnectFailed' }));
  SocketService.on('error', ({ detail }) => {
    const { name, message, description } = detail as SerializedError;
    emitEvent({ name: 'workerError', error: { type: 'SOCKET_ERROR', name, message: message || description } });
  });
}
