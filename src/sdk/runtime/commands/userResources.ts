import { groupBy, isEqual, mapValues, pickBy, uniqBy } from 'lodash-es';
import type {
  Activity,
  ListElement,
  ListEntry,
  MinimalNotification,
  OwnAccess,
  RenamedPerson,
  ServerPause,
  Stamp,
  TagAssignment,
  UserTag,
  UserTimestamps,
  Uuid,
  View,
  Watermark,
  WorkspaceWithLists,
} from '../../../shared/records';
import { isOutdated } from '../../isOutdated';
import type { Announced, Commands, CommandTools, HeldKind, PublishType, ResourceHandler, SdkEventOf } from '../../types';
import { renamePeople } from '../renamedPeople';

interface Delta<Item> {
  created?: Item[];
  updated?: Item[];
  deprecated?: Item[];
}
/** The entries are missing if there are too many. */
interface RecentChanges {
  listEntriesDelta?: Delta<ListEntry> | null;
  listActivitiesDelta?: Delta<Activity> | null;
  listElementsDelta?: Delta<ListElement> | null;
}

const accessKey = ({ resourceType, resourceId }: OwnAccess) => `${resourceType}-${resourceId}`;

/** Whether both arrays contain the same resources, in any order. */
function nameTheSame(some: readonly OwnAccess[], others: readonly OwnAccess[]): boolean {
  const keys = new Set(some.map(accessKey));
  const otherKeys = new Set(others.map(accessKey));
  return some.length === others.length && [...keys].every((key) => otherKeys.has(key)) && [...otherKeys].every((key) => keys.has(key));
}

/**
 * Numbers the requests for a resource. Each call starts one and returns a function that tells, once the response has arrived, whether a
 * later request was answered first. Such a response is outdated: it may lack a list that the user already sees.
 */
function numberRequests() {
  let started = 0;
  let answered = 0;
  return () => {
    started += 1;
    const own = started;
    return () => {
      const isOvertaken = own < answered;
      answered = Math.max(answered, own);
      return isOvertaken;
    };
  };
}

/** Returns all changed items, each once. */
const union = <Item extends { uuid: Uuid }>({ created = [], updated = [], deprecated = [] }: Delta<Item>) =>
  uniqBy([...created, ...updated, ...deprecated], 'uuid');

/** Returns the timestamps of the latest changes that this device has received, by list, workspace and kind of data. */
function changeStampsOf(inMemoryDb: CommandTools['inMemoryDb']): Stamp[] {
  const copies = [inMemoryDb.getActiveListSynchronizations(), inMemoryDb.getActiveWorkspaceSynchronizations()].flatMap(Object.values);
  const watermarks = copies.flatMap((copy: object) =>
    Object.entries(copy).flatMap(([key, mark]: [string, Watermark | Stamp | null]) =>
      mark && key.endsWith('Watermark') ? [typeof mark === 'string' ? mark : mark.updated_at] : [],
    ),
  );
  const workspaces = inMemoryDb.getData().workspacesWithLists ?? [];
  return [...watermarks, ...workspaces.flatMap(({ updated_at, lists }) => [updated_at, ...lists.map((list) => list.updated_at)])];
}

/** Reloads the user's own data when it has changed, and lists that are not available offline. */
export default (tools: CommandTools): Commands => {
  const { tavrinFetch, inMemoryDb, optimisticState, resourceHandlers, emitEvent } = tools;
  const notifyPages = (...args: SdkEventOf<'legacyEvent'>['args']) => emitEvent({ name: 'legacyEvent', args });
  const publish = <Name extends HeldKind>(kind: Name, resource: Announced<Name> | undefined) =>
    (resourceHandlers[kind] as ResourceHandler).publish({ identifiers: {}, publishType: 'CHANGED', resource });

  const startAccessRequest = numberRequests();
  const startNotificationRequest = numberRequests();
  const startTagRequest = numberRequests();
  const startViewRequest = numberRequests();

  let workspacesUnderWay: Promise<WorkspaceWithLists[]> | null = null;

  /** Sends one request at a time. Concurrent callers receive the same response. */
  function requestWorkspacesWithLists(): Promise<WorkspaceWithLists[]> {
    workspacesUnderWay ??= readWorkspacesWithLists().finally(() => {
      workspacesUnderWay = null;
    });
    return workspacesUnderWay;
  }

  async function readWorkspacesWithLists() {
    let workspacesWithLists: WorkspaceWithLists[];
    let former: WorkspaceWithLists[] | undefined;
    do {
      // A list that was pushed in the meantime may be missing in the response, and would disappear again. So repeat the request.
      former = inMemoryDb.getData().workspacesWithLists;
      workspacesWithLists = await tavrinFetch.get('users/me/workspacesWithLists');
    } while (former !== inMemoryDb.getData().workspacesWithLists);
    // an empty list is a valid response: the user has no workspaces left
    if (workspacesWithLists) await optimisticState.onWorkspacesWithListsArrived({ workspacesWithLists });
    return workspacesWithLists;
  }

  let checkedWorkspaces: WorkspaceWithLists[] | undefined;

  /** A workspace can pass to an organization that the pages have not loaded. They would hide it. */
  inMemoryDb.onChange(() => {
    const { workspacesWithLists = [], organizations } = inMemoryDb.getData();
    if (!organizations || workspacesWithLists === checkedWorkspaces) return;
    checkedWorkspaces = workspacesWithLists;
    const known = new Set(organizations.organizations.map(({ id }) => id));
    const isUnknown = ({ organizationId }: WorkspaceWithLists) => organizationId && !known.has(organizationId);
    if (workspacesWithLists.some(isUnknown)) notifyPages('tavrin-organization-changed');
  });

  /** An error has occurred since the lists were last loaded, so the stored accesses do not show whether lists are missing. */
  let mayLackLists = false;

  async function readAccesses(mayHaveOtherLists: boolean) {
    const begunBefore = workspacesUnderWay;
    const isOvertaken = startAccessRequest();
    const accesses: OwnAccess[] = await tavrinFetch.get('/users/me/sync-accesses');
    await inMemoryDb.initialLoad;
    if (isOvertaken()) return inMemoryDb.getData().accesses ?? accesses;
    if (mayHaveOtherLists || mayLackLists || !nameTheSame(accesses, inMemoryDb.getData().accesses ?? [])) {
      mayLackLists = false;
      // a request that has already started may not include the latest changes
      Promise.resolve(begunBefore)
        .catch(() => {})
        .then(requestWorkspacesWithLists)
        .catch((error) => {
          mayLackLists = true;
          console.error('Workspaces not read again', error);
        });
    }
    await inMemoryDb.update('ACCESSES', {}, accesses);
    publish('ACCESSES', accesses);
    return accesses;
  }

  const syncAccesses = ({ mayHaveOtherLists = false } = {}) =>
    readAccesses(mayHaveOtherLists).catch((error) => {
      mayLackLists = true;
      throw error;
    });

  async function syncMinimalNewNotifications() {
    const isOvertaken = startNotificationRequest();
    const notifications = await tavrinFetch.get<MinimalNotification[]>('users/me/new-notifications-in-minimal-format');
    if (isOvertaken()) return notifications;
    // the pages need not wait for the store, which reports its own errors
    inMemoryDb.update('MINIMAL_NEW_NOTIFICATIONS', {}, notifications).catch(() => {});
    publish('MINIMAL_NEW_NOTIFICATIONS', notifications);
    return notifications;
  }

  async function syncUserViews() {
    const isOvertaken = startViewRequest();
    const userViews = await tavrinFetch.get<View[]>('/users/me/views');
    if (!isOvertaken()) await optimisticState.onUserViewsArrived({ userViews });
  }

  let latestRenaming: Promise<unknown> = Promise.resolve();

  /** Loads the people whose names or pictures have changed since the last time. Resolves to false if it has to be repeated. */
  function syncPeople(): Promise<boolean> {
    const renaming = latestRenaming
      .catch(() => {})
      .then(async () => {
        const since = inMemoryDb.getData().userResourcesSyncTimestamps?.people;
        const users = await tavrinFetch.get<RenamedPerson[]>('users/me/renamed-people', { query: since ? { since } : {} });
        return renamePeople(tools, users);
      });
    latestRenaming = renaming;
    return renaming;
  }

  async function syncTags() {
    const isOvertaken = startTagRequest();
    const { tags, tagAssignments } = await tavrinFetch.get<{ tags: UserTag[]; tagAssignments: TagAssignment[] }>(
      '/users/me/tags-and-assignments',
    );
    if (isOvertaken()) return;
    await Promise.all([inMemoryDb.update('USER_TAGS', {}, tags), inMemoryDb.update('USER_TAG_ASSIGNMENTS', {}, tagAssignments)]);
    // include the changes that are still queued
    const data = optimisticState.getData();
    publish('USER_TAGS', resourceHandlers.USER_TAGS.get(data, {}));
    publish('USER_TAG_ASSIGNMENTS', resourceHandlers.USER_TAG_ASSIGNMENTS.get(data, {}));
  }

  /**
   * The last version of each field that was sent to the pages. Every open tab requests the changes, and the first response is sent to
   * all of them.
   */
  const publishedElements = new Map<Uuid, ListElement>();

  async function mergeElements(listId: number, elements: ListElement[], publishType: PublishType) {
    const held = resourceHandlers.LIST_ELEMENTS.get(inMemoryDb.getData(), { listId }) ?? {};
    const changed = elements.filter(
      (element) => !isOutdated(element, held[element.uuid]) && !isEqual(element, publishedElements.get(element.uuid)),
    );
    if (changed.length === 0) return;
    for (const element of changed) publishedElements.set(element.uuid, element);
    await Promise.all(
      changed.map((element) =>
        inMemoryDb.update('LIST_ELEMENT', { listId, uuid: element.uuid }, publishType === 'REMOVED' ? null : element),
      ),
    );
    resourceHandlers.LIST_ELEMENTS.publish({ identifiers: { listId }, publishType, resource: changed });
  }

  /**
   * Changes that were made after a backup are missing on the server once the backup is restored. Their timestamps are from a time when no
   * server was running, as far as the restored one knows, and it may not know the run of the server in which they were made. Records from
   * before the backup may have newer versions here, which would be kept, so everything is loaded again. Unsent changes are kept.
   */
  async function dropIfLost({ startedAt }: Partial<UserTimestamps>, changeStamps: Stamp[]) {
    const known = inMemoryDb.getData().userResourcesSyncTimestamps?.startedAt;
    if (!known || !startedAt || known === startedAt) return;
    const pauses = await tavrinFetch.get<ServerPause[]>('users/me/server-pauses', { query: { since: known } });
    const isLost = (stamp: Stamp) => pauses.some(({ stopped, started }) => stopped < stamp && stamp < started);
    if (pauses.some(({ started }) => started === known) && !changeStamps.some(isLost)) return;
    await inMemoryDb.clear({ stayLoggedIn: true });
    notifyPages('tavrin-offline-data-dropped');
  }

  let latestCheck: Promise<void> = Promise.resolve();

  /** Several tabs and the reconnected socket synchronize at the same time. Only the first may drop the data, which is then loaded again. */
  function dropLostChanges(timestamps: Partial<UserTimestamps>, changeStamps: Stamp[]): Promise<void> {
    latestCheck = latestCheck.catch(() => {}).then(() => dropIfLost(timestamps, changeStamps));
    return latestCheck;
  }

  return {
    async syncAllUserResources() {
      const [timestamps, changeStamps] = await Promise.all([
        tavrinFetch.get<Partial<UserTimestamps>>('users/me/resources-updated-at'),
        // read before newer changes arrive, which would replace the timestamps of lost ones
        inMemoryDb.initialLoad.then(() => changeStampsOf(inMemoryDb)),
      ]);
      await dropLostChanges(timestamps, changeStamps);
      const known = inMemoryDb.getData().userResourcesSyncTimestamps ?? {};
      const { people } = known;
      const hasChanged = (...kinds: (keyof UserTimestamps)[]) => kinds.some((kind) => (timestamps[kind] ?? null) !== (known[kind] ?? null));

      notifyPages('tavrin-notifications-updated-at', timestamps.notifications);
      await Promise.all([
        hasChanged('accesses') && syncAccesses(),
        hasChanged('workspaces', 'lists', 'accesses') && requestWorkspacesWithLists(),
        hasChanged('userViews') && syncUserViews(),
        hasChanged('userTags', 'userTagAssignments') && syncTags(),
        hasChanged('notifications') && syncMinimalNewNotifications(),
      ]).catch(async (error) => {
        // Some of it may have arrived. The next timestamps can be the former ones, when the user is back at an allowed IP address.
        const { people: _people, startedAt: _startedAt, ...others } = timestamps;
        const toRepeat = pickBy(others, (_stamp, kind) => hasChanged(kind as keyof UserTimestamps));
        await inMemoryDb.modify('USER_RESOURCES_SYNC_TIMESTAMPS', {}, (held) => held && { ...held, ...mapValues(toRepeat, () => '') });
        throw error;
      });
      // update the timestamps last, so that failed requests are repeated the next time
      // a device that has not stored anything before has no old names
      const hasOldNames = people !== undefined && hasChanged('people');
      await inMemoryDb.update('USER_RESOURCES_SYNC_TIMESTAMPS', {}, hasOldNames ? { ...timestamps, people } : timestamps);
      if (!hasOldNames) return null;
      // This can take a while with many lists, and nobody waits for it. It is repeated the next time if it does not finish.
      syncPeople()
        .then(async (isComplete) => {
          if (isComplete) await inMemoryDb.modify('USER_RESOURCES_SYNC_TIMESTAMPS', {}, (held) => ({ ...held, people: timestamps.people }));
        })
        .catch((error) => console.error('Names not read again', error));
      return null;
    },
    /** Lists can also appear and disappear while the accesses name the same resources, for example when a list is restored. */
    syncAccesses: () => syncAccesses({ mayHaveOtherLists: true }),
    async syncWorkspacesWithLists() {
      await requestWorkspacesWithLists();
      return null;
    },
    async getWorkspacesWithListsForMe() {
      // without a stored state, ask the server
      await inMemoryDb.initialLoad.catch(() => {});
      const { currentUser, workspacesWithLists: stored } = inMemoryDb.getData();
      if (currentUser && stored?.length) return stored;
      // guests with a password receive no pushes, so a stored list may have been archived
      return requestWorkspacesWithLists().catch((error) => {
        // offline, users without workspaces still have none
        if (stored && !error?.code) return stored;
        throw error;
      });
    },
    syncMinimalNewNotifications,
    syncUserViews,
    syncPeople,

    async updateRecentlyChangedResourcesOfList({ listId, fromDate }) {
      const path = tavrinFetch.buildUrl('lists/:listId/recently-changed-resources', { listId });
      const { listEntriesDelta, listActivitiesDelta, listElementsDelta } = await tavrinFetch.get<RecentChanges>(path, {
        query: { fromDate },
      });
      const { created, updated, deprecated }: Delta<ListElement> = listElementsDelta ?? {};

      if (!listEntriesDelta) {
        // there are too many, so the pages reload the entries
        resourceHandlers.LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'CHANGED', resource: null });
      }
      await Promise.all([
        listEntriesDelta && optimisticState.onListEntriesArrived({ listId, listEntries: union(listEntriesDelta), publishChanges: true }),
        listActivitiesDelta &&
          optimisticState.onListActivitiesArrived({ listId, listActivities: union(listActivitiesDelta), publishChanges: true }),
        created && mergeElements(listId, created, 'ADDED'),
        updated && mergeElements(listId, updated, 'CHANGED'),
        deprecated && mergeElements(listId, deprecated, 'REMOVED'),
      ]);
      return null;
    },
    async handlePushNotificationData({ activities }: { activities: Activity[] }) {
      const ofLists = groupBy(
        activities.filter(({ listId }) => listId),
        'listId',
      );
      const ofWorkspaces = groupBy(
        activities.filter(({ listId, workspaceId }) => !listId && workspaceId),
        'workspaceId',
      );
      await Promise.all([
        ...Object.entries(ofLists).map(([listId, listActivities]) =>
          optimisticState.onListActivitiesArrived({ listId: Number(listId), listActivities, publishChanges: true }),
        ),
        ...Object.entries(ofWorkspaces).map(([workspaceId, workspaceActivities]) =>
          optimisticState.onWorkspaceActivitiesArrived({ workspaceId: Number(workspaceId), workspaceActivities, publishChanges: true }),
        ),
      ]);
      return null;
    },

    getNotifications: (query) => tavrinFetch.get('users/me/notifications', { query }),
    async setLastUsedWorkspaceView({ workspaceId, viewUuid }) {
      await inMemoryDb.update('LAST_USED_VIEW_UUID_PER_WORKSPACE', { workspaceId }, viewUuid);
    },
    addResourceTags: (resourceTags) => tavrinFetch.post('/users/me/resource-tags', { resourceTags }),
    removeResourceTags: (resourceTags) => tavrinFetch.delete('/users/me/resource-tags', { resourceTags }),
    registerDevice: (device) => tavrinFetch.post('/users/me/devices', device),
    getCurrentIP: () => tavrinFetch.get('users/me/ip'),
  };
};
