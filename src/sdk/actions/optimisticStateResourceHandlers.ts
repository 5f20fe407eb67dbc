/*
 * Turns batches of server records into writes to the in-memory database and into events for the
 * pages. The usual path through a handler is to wait until the affected state is loaded, compare
 * the arriving records with the stored ones, write them, and then publish what was found. The
 * comparison has to come before the write, because afterwards the old values are gone. Two views
 * of the state are used: the stored one decides what is new in most comparisons, and the one with
 * queued changes supplies what the pages receive. The handlers keep no state between calls except
 * the tail of a promise chain that puts access changes in sequence.
 */
import { differenceBy, isEqual, keyBy, partition, pick, reject } from 'lodash-es';
import { activityTypes, minimalNewNotificationColumns } from '../../shared/constants/activities';
import type { Activity, ActivityFilter, List, ListElement, ListEntry, User, Uuid, View, WorkspaceWithLists } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { validateParameters } from '../../shared/utils/validateParameters';
import { isOutdated, keepNewer } from '../isOutdated';
import { mergePeople } from '../loaders/mergePeople';
import type {
  Announced,
  Held,
  HeldKind,
  Identifiers,
  IdentifiersOf,
  InMemoryDb,
  MergeHandlers,
  ResourceHandler,
  ResourceHandlers,
  StateTree,
} from '../types';
import { changedFirst } from './changes';
import { compareWithHeld, takeRenumbered, toRenumbering } from './renumberedEntries';

const number = { type: 'number' } as const;
const array = { type: 'array' } as const;
/**
 * Validation rules spread into the schemas of several handlers. Because `publishChanges` defaults
 * to true, a caller has to pass false explicitly to store records without the usual events.
 */
const arrival = {
  user: { type: ['object', 'null', 'undefined'] },
  forcePersist: { type: ['boolean', 'undefined'] },
  publishChanges: { type: 'boolean', default: true },
} as const;

/** Loading a long list takes seconds. Up to this number, entries changed by others are loaded one by one instead. */
const MOST_READ_SINGLY = 20;

interface Dependencies {
  inMemoryDb: InMemoryDb;
  resourceHandlers: ResourceHandlers;
  /** Returns the state with the queued changes applied. */
  getOptimisticData(): StateTree;
  /**
   * Asked before announcing list elements and list views: a record that queued changes touch is
   * still stored, but no added or changed event is sent for it.
   */
  isResourceAffectedByOptimisticUpdates(resource: { resource: string; identifiers: Identifiers }): boolean;
}

type Kind = 'ADDED' | 'CHANGED' | 'REMOVED';

/** Returns how a record has changed, compared with the stored one. */
function kindOfChange(record: { deprecated_at?: unknown }, held: { deprecated_at?: unknown } | null | undefined): Kind {
  // A record that is not deprecated counts as CHANGED even if the stored one was deprecated, so a
  // restored record is not ADDED here; the workspace handler corrects this for itself. A
  // deprecated record is REMOVED when the stored one was active or absent, and CHANGED when both
  // are deprecated, so that a removal is not announced twice.
  if (!record.deprecated_at) return held ? 'CHANGED' : 'ADDED';
  return held?.deprecated_at ? 'CHANGED' : 'REMOVED';
}

/** Records grouped by kind of change, in the order in which the pages are notified. */
const makeGroups = <Value>(): Record<Kind, Value[]> => ({ ADDED: [], CHANGED: [], REMOVED: [] });
/**
 * Relies on string keys keeping their insertion order, so the literal in `makeGroups` decides that
 * ADDED is handled before CHANGED, and CHANGED before REMOVED. Code that replaces a group must
 * assign to the existing key to keep this order.
 */
const inOrder = <Value>(groups: Record<Kind, Value[]>) => Object.entries(groups) as [Kind, Value[]][];

/**
 * The kinds whose events carry an array of records, which is what `publishGroups` sends. Kinds
 * published one record at a time, such as LIST, are not in here.
 */
type Collection = 'LIST_ENTRIES' | 'LIST_ELEMENTS' | 'VIEWS' | 'USER_VIEWS' | 'WORKSPACE_VIEWS' | 'ACTIVITIES' | 'ACTIVITIES_PER_WORKSPACE';

const { FILTER, TYPE, CREATED_IN } = activityTypes;

/**
 * Decides only what is stored for a list. A filter other than the two tested here, including NONE,
 * lets every activity pass.
 */
function passesFilter({ type }: Activity, filter: ActivityFilter): boolean {
  if (filter === FILTER.COMMENTS) return type === TYPE.COMMENT;
  if (filter === FILTER.SYSTEM_MESSAGES) return type !== TYPE.COMMENT;
  return true;
}

function belongsToList({ id, created_in, listEntryUUID }: Activity): boolean {
  // An activity created in a list entry needs the uuid of that entry. Without it, the problem is
  // logged and false is returned, so the activity is not stored, but the rest of the batch
  // continues.
  if (created_in !== CREATED_IN.LIST_ENTRY) return created_in === CREATED_IN.LIST;
  if (!listEntryUUID) console.error(`Expected activity ${id} to have a listEntryUuid.`);
  return Boolean(listEntryUUID);
}

/**
 * Merges records from the server into the state: from loaders, synchronization, pushes and responses to transactions. The pages
 * receive the changed records as the user sees them, with the queued changes applied.
 */
export function makeOptimisticStateResourceHandlers(dependencies: Dependencies): MergeHandlers {
  const { inMemoryDb, resourceHandlers, getOptimisticData, isResourceAffectedByOptimisticUpdates } = dependencies;

  // Reads the stored state at the moment of the call. Calls before and after a write therefore
  // give different answers, which is why the handlers classify records or take their `former`
  // value first.
  const held = <Name extends HeldKind>(kind: Name, identifiers: IdentifiersOf<Name>) =>
    resourceHandlers[kind].get(inMemoryDb.getData(), identifiers);
  // The counterpart of `held` that includes queued changes. It is called again after a write, so
  // that events carry the merged result and not the raw server record.
  const shown = <Name extends HeldKind>(kind: Name, identifiers: IdentifiersOf<Name>) =>
    resourceHandlers[kind].get(getOptimisticData(), identifiers);

  /** Drops items that were changed after the server read them for this response. */
  const withoutOutdated = <Item extends { uuid: string; updated_at?: unknown }>(
    arrived: Item[],
    known: Record<string, Item> = {},
  ): Item[] => arrived.filter((item) => !isOutdated(item, known[item.uuid]));

  /** Publishes one event for each group that is not empty. */
  function publishGroups<Name extends Collection>(
    kind: Name,
    identifiers: IdentifiersOf<Name>,
    groups: Record<Kind, Extract<Announced<Name>, readonly unknown[]>[number][]>,
    user?: User | null,
  ) {
    // The wider type is needed because the compiler cannot match the generic `Name` with the
    // argument type of one specific handler.
    const handler: ResourceHandler = resourceHandlers[kind];
    for (const [publishType, resource] of inOrder(groups)) {
      if (resource.length) handler.publish({ identifiers, publishType, resource, user });
    }
  }
  const mapGroups = <Value>(groups: Record<Kind, Value[]>, change: (value: Value) => Value): Record<Kind, Value[]> => ({
    ADDED: groups.ADDED.map(change),
    CHANGED: groups.CHANGED.map(change),
    REMOVED: groups.REMOVED.map(change),
  });

  /** Activities are compared with what the user sees, and never announced as removed. */
  function makeActivityMerge<Name extends 'ACTIVITIES' | 'ACTIVITIES_PER_WORKSPACE'>(
    collection: Name,
    identifiers: IdentifiersOf<Name>,
    activities: Activity[],
  ) {
    // A function and not a constant, because the state is read twice: once before the write to
    // classify the activities, and once in `publish` to send their current form.
    const getShown = (): Record<Uuid, Activity> => shown(collection, identifiers) ?? {};
    const known = getShown();
    // Must run before the activities are written, or all of them would already be known.
    // Deprecated activities go to `changed` even if they were never seen, so for an unknown uuid,
    // only an active one counts as added.
    const [added, changed] = partition(activities, ({ uuid, deprecated_at }) => !deprecated_at && !known[uuid]);
    return {
      publish() {
        // Activities that the list filter kept out of the store are not found here, so the
        // arriving record itself is published for them.
        const present = getShown();
        publishGroups(
          collection,
          identifiers,
          mapGroups({ ADDED: added, CHANGED: changed, REMOVED: [] }, (activity) => present[activity.uuid] ?? activity),
        );
      },
    };
  }

  // Tail of the queue of access changes, shared by all calls to `onAccessChanged` on this set of
  // handlers.
  let lastAccessMerge: Promise<unknown> = Promise.resolve();

  async function mergeAccess({
    resource,
    identifiers,
    publishType,
    access,
    users,
    groups,
  }: Parameters<MergeHandlers['onAccessChanged']>[0]) {
    await inMemoryDb.initialLoad;
    // the push contains a single access, and the others may not be loaded yet
    if ('listId' in identifiers) await inMemoryDb.ensureListStateIsLoaded({ ...identifiers, withEntries: false });
    else await inMemoryDb.ensureWorkspaceStateIsLoaded(identifiers);

    await Promise.all([
      mergePeople(inMemoryDb, { users, groups }),
      inMemoryDb.modify(resource, identifiers, (known) => {
        // Removing the uuid first makes the merge repeatable: an access that is pushed twice
        // replaces its older version instead of appearing twice. If nothing is stored yet,
        // `reject` returns an empty array.
        const others = reject(known, { uuid: access.uuid });
        return publishType === 'REMOVED' ? others : [access, ...others];
      }),
    ]);
    // Read only after both people and accesses are merged. The event carries the full set of
    // accesses, also after a removal, which is why its type is CHANGED and not REMOVED.
    const accesses = shown(resource, identifiers);
    const handler: ResourceHandler = resourceHandlers[resource];
    handler.publish({ identifiers, publishType: 'CHANGED', resource: accesses });
    return accesses;
  }

  return {
    async onListsArrived(params) {
      const { lists, user } = validateParameters(params, { lists: array, user: arrival.user });
      await inMemoryDb.initialLoad;
      const groups = makeGroups<List>();
      // Has to precede `updateMultiple`. Once the lists are written, `held` would find each of
      // them and no list would count as added.
      for (const list of lists) groups[kindOfChange(list, held('LIST', { id: list.id }))].push(list);
      await inMemoryDb.updateMultiple(lists.map((list) => ({ resource: 'LIST', identifiers: { id: list.id }, value: list })));
      for (const [publishType, changed] of inOrder(groups)) {
        for (const list of changed) {
          const identifiers = { id: list.id };
          resourceHandlers.LIST.publish({ identifiers, publishType, resource: shown('LIST', identifiers) ?? list, user });
        }
      }
    },

    async onListEntriesArrived(params) {
      const { listId, user, forcePersist, publishChanges, evenIfNotStored, onHeld, ...arrived } = validateParameters(params, {
        listId: number,
        listEntries: array,
        evenIfNotStored: { type: 'boolean', default: false },
        onHeld: { type: ['function', 'undefined'] },
        ...arrival,
      });
      if (!arrived.listEntries.length) return;
      // the kind of each change is only needed to notify the pages
      const isFew = arrived.listEntries.length <= MOST_READ_SINGLY;
      // All entries are loaded only if events are wanted and the batch is large: 20 entries are
      // read one by one below, while 21 cause the whole list to be loaded. Without events, no
      // stored entries are requested here.
      await inMemoryDb.ensureListStateIsLoaded({ listId, withEntries: publishChanges && !isFew });
      if (publishChanges && isFew && inMemoryDb.isListAvailableOffline({ listId })) {
        await Promise.all(arrived.listEntries.map(({ uuid }) => inMemoryDb.ensureEntryIsLoaded({ listId, uuid })));
      }
      // Looks the entry up on each call instead of using a snapshot, because the state may change
      // during the awaited comparison below.
      const findHeld = (uuid: string) => held('LIST_ENTRY', { listId, uuid });
      const wasKept = inMemoryDb.isListAvailableOffline({ listId });
      // Without an offline copy, the entries may come from a request of one page, and the other pages do not know their changes.
      const publishesPathsSeparately = publishChanges && wasKept;
      // With an empty array, nothing is compared in advance. The returned function is then not
      // called either, because `takeRenumbered` receives an empty array under the same condition.
      const findNewPathOf = await compareWithHeld(publishesPathsSeparately ? arrived.listEntries : [], findHeld);
      // The user may have signed out or removed the copy in the meantime. Data stored now would never be deleted.
      if (wasKept && !inMemoryDb.isListAvailableOffline({ listId })) return;
      // From here to the start of the writes there is no `await`, so the outdated check, the
      // grouping and the search for new paths all see the same stored entries. An `await` in
      // between would let them disagree.
      const listEntries: ListEntry[] = arrived.listEntries.filter((entry) => !isOutdated(entry, findHeld(entry.uuid)));
      const groups = makeGroups<ListEntry>();
      for (const entry of listEntries) groups[kindOfChange(entry, findHeld(entry.uuid))].push(entry);
      // Separates entries in which nothing but a path and `updated_at` differs, but only if there
      // are more than 100 of them. With 100 or fewer, `renumbered` is empty and `others` holds all
      // changed entries, so they are published in the ordinary way.
      const { renumbered, others } = takeRenumbered(publishesPathsSeparately ? groups.CHANGED : [], findNewPathOf);
      // After a new first entry, this contains all other entries, whose paths are already computed. Writing them again would be slow.
      const known: ReadonlySet<string> = renumbered.get('') ?? new Set();
      // Splits the batch in two: entries under the key '' differ from the stored ones in
      // `updated_at` at most and are only confirmed, while the remaining ones are written in full.
      // With 5000 arrived entries of which 4999 are already up to date, a single entry is written.
      const values = listEntries.filter(({ uuid }) => !known.has(uuid));
      const options = { forcePersist, evenIfNotStored };
      await Promise.all([
        inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values, onHeld, ...options }),
        known.size && inMemoryDb.confirmEntries({ values: listEntries.filter(({ uuid }) => known.has(uuid)), ...options }),
      ]);
      if (!publishChanges) return;
      const asShown = (entry: ListEntry) => shown('LIST_ENTRY', { listId: entry.listId, uuid: entry.uuid }) ?? entry;
      // publish these first, so that the pages can position new entries among them
      for (const [pathKey, uuids] of renumbered) {
        // Cannot be empty, since a key exists only once a changed entry was added to its set.
        // `toRenumbering` depends on this, as it reads `updated_at` from the first entry.
        const resource = groups.CHANGED.filter(({ uuid }) => uuids.has(uuid)).map(asShown);
        const publication = { identifiers: { listId }, publishType: 'CHANGED', resource, user } as const;
        resourceHandlers.LIST_ENTRIES.publish({ ...publication, renumbered: toRenumbering(resource, pathKey) });
      }
      // Keeps the entries published above from being sent a second time. The condition matters:
      // without separate publishing, `others` was built from an empty array, and assigning it
      // would discard every changed entry.
      if (publishesPathsSeparately) groups.CHANGED = others;
      publishGroups('LIST_ENTRIES', { listId }, mapGroups(groups, asShown), user);
    },

    async onNewPathsArrived({ listId, newPaths }) {
      await inMemoryDb.ensureListStateIsLoaded({ listId });
      if (!inMemoryDb.isListAvailableOffline({ listId })) return;
      const { key } = newPaths;
      // Start value in case the callback is not called. The callback replaces it with the state at
      // the time of the change, so that changes made by the user while waiting are not mistaken
      // for effects of the renumbering.
      let before = getOptimisticData();
      const onBeforeChange = () => {
        before = getOptimisticData();
      };
      const moved = await inMemoryDb.renumberEntries({ listId, newPaths, onBeforeChange });
      // Most entries may already have moved, because the user has added entries in the meantime.
      const formerPaths = new Map<string, string>();
      // Keeps only entries whose visible path differs from the former one; returning an empty
      // array drops the others, including entries that are no longer shown. Their former paths are
      // collected on the way and are needed below.
      const resource = moved.flatMap((uuid) => {
        const entry = shown('LIST_ENTRY', { listId, uuid });
        const former = resourceHandlers.LIST_ENTRY.get(before, { listId, uuid })?.[key];
        if (!entry || entry[key] === former) return [];
        formerPaths.set(uuid, String(former ?? ''));
        return entry;
      });
      if (!resource.length) return;
      // Returns the last part of a path with its dot, so '2.7' gives '.7'.
      const segmentOf = (path: string) => path.slice(path.lastIndexOf('.'));
      const element = { uuid: key.replace('_path', '') };
      // True if the last of the entry's parents has moved too and the entry kept its place below
      // it. If a parent goes from '2' to '3', its child goes from '2.1' to '3.1': both end in
      // '.1', so the child's path follows from that of the parent. A child that goes from '2.1' to
      // '3.2' does not qualify.
      const followsParent = (entry: ListEntry) =>
        formerPaths.has(getEntryValue(entry, element, 'parents')?.at(-1) ?? '') &&
        segmentOf(formerPaths.get(entry.uuid)!) === segmentOf(getEntryValue(entry, element, 'path') ?? '');
      // Contains only the paths that do not follow from a parent, while `resource` still has all
      // moved entries. The topmost moved entry of a tree has no moved parent and therefore stays,
      // which gives `toRenumbering` the first entry it needs.
      const renumbered = toRenumbering(reject(resource, followsParent), key);
      resourceHandlers.LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'CHANGED', resource, renumbered });
    },

    async onListActivitiesArrived(params) {
      const { listId, forcePersist, publishChanges, ...arrived } = validateParameters(params, {
        listId: number,
        listActivities: array,
        ...arrival,
      });
      if (!arrived.listActivities.length) return;
      await inMemoryDb.ensureListStateIsLoaded({ listId, withEntries: false });
      const listActivities = withoutOutdated(arrived.listActivities, held('ACTIVITIES', { listId }));
      // Created before the write, because it compares with the state at this point. It receives
      // the activities before filtering, so pages also hear of those that are not stored.
      const merge = makeActivityMerge('ACTIVITIES', { listId }, listActivities);
      const filter = inMemoryDb.getListSynchronization({ listId })?.activitiesFilter ?? FILTER.NONE;
      // Applies to storage only. With the filter for comments, for example, a system message is
      // published but not kept.
      const values = listActivities.filter((activity) => passesFilter(activity, filter) && belongsToList(activity));
      await inMemoryDb.updateMultipleOf({ resource: 'LIST_ACTIVITY', values, forcePersist });
      if (publishChanges) merge.publish();
    },

    async onWorkspaceActivitiesArrived(params) {
      const { workspaceId, forcePersist, publishChanges, ...arrived } = validateParameters(params, {
        workspaceId: number,
        workspaceActivities: array,
        ...arrival,
      });
      if (!arrived.workspaceActivities.length) return;
      await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId });
      const workspaceActivities = withoutOutdated(arrived.workspaceActivities, held('ACTIVITIES_PER_WORKSPACE', { workspaceId }));
      const merge = makeActivityMerge('ACTIVITIES_PER_WORKSPACE', { workspaceId }, workspaceActivities);
      await inMemoryDb.updateMultipleOf({ resource: 'WORKSPACE_ACTIVITY', values: workspaceActivities, forcePersist });
      if (publishChanges) merge.publish();
    },

    async onListElementsArrived(params) {
      const { listId, user, forcePersist, publishChanges, ...arrived } = validateParameters(params, {
        listId: number,
        listElements: array,
        ...arrival,
      });
      await inMemoryDb.ensureListStateIsLoaded({ listId, withEntries: false });
      // Snapshot from before the update, used both to classify the arriving elements and to find
      // the missing ones.
      const former = held('LIST_ELEMENTS', { listId }) ?? {};
      const listElements = keepNewer(arrived.listElements, former);
      const groups = makeGroups<ListElement>();
      for (const element of listElements) {
        const identifiers = { listId, uuid: element.uuid };
        const isQuiet = !publishChanges || isResourceAffectedByOptimisticUpdates({ resource: 'LIST_ELEMENT', identifiers });
        if (!isQuiet && !isEqual(former[element.uuid], element)) groups[kindOfChange(element, former[element.uuid])].push(element);
      }
      // The response is taken as the complete set: if A and B are stored and only B arrives, A is
      // announced as removed. For the same reason there is no early return for an empty array,
      // unlike in the handlers that receive partial batches.
      groups.REMOVED.push(...differenceBy(Object.values(former), listElements, 'uuid'));
      await inMemoryDb.update('LIST_ELEMENTS', { listId }, listElements, { forcePersist });
      publishGroups('LIST_ELEMENTS', { listId }, groups, user);
    },

    async onListViewsArrived(params) {
      const { listId, user, forcePersist, publishChanges, ...arrived } = validateParameters(params, {
        listId: number,
        listViews: array,
        ...arrival,
      });
      if (!arrived.listViews.length) return;
      await inMemoryDb.ensureListStateIsLoaded({ listId, withEntries: false });
      const listViews = withoutOutdated(arrived.listViews, held('VIEWS', { listId }));
      const groups = makeGroups<View>();
      // The groups serve only the events, so nothing is compared when none are wanted. The views
      // are stored below in either case.
      for (const view of publishChanges ? listViews : []) {
        const identifiers = { listId, uuid: view.uuid };
        const former = held('VIEW', identifiers);
        if (isResourceAffectedByOptimisticUpdates({ resource: 'VIEW', identifiers }) || isEqual(former, view)) continue;
        // A private view of another user is announced as removed, so that pages drop a view whose
        // owner has just made it private. With current user 5, a view with `isPublic` false and
        // `userId` 7 is foreign. The strict comparison with false leaves views without this value
        // alone.
        const isForeign = !view.deprecated_at && view.isPublic === false && view.userId !== held('CURRENT_USER', {})?.id;
        groups[isForeign ? 'REMOVED' : kindOfChange(view, former)].push(view);
      }
      await inMemoryDb.updateMultiple(
        listViews.map((view) => ({ resource: 'VIEW', identifiers: { listId, uuid: view.uuid }, value: view, options: { forcePersist } })),
      );
      const asShown = (view: View) => shown('VIEW', { listId, uuid: view.uuid }) ?? view;
      publishGroups('VIEWS', { listId }, mapGroups(groups, asShown), user);
    },

    async onUserViewsArrived(params) {
      const { userViews, user, forcePersist, publishChanges } = validateParameters(params, { userViews: array, ...arrival });
      await inMemoryDb.initialLoad;
      const former = held('USER_VIEWS', {}) ?? {};
      const [changed, added] = partition(userViews, ({ uuid }) => former[uuid]);
      // Pages close a view that is marked as removed.
      const deprecated_at = new Date().toISOString();
      // Works on copies, so the stored views are not marked. It has to run before the update,
      // which replaces the set that the missing views are found in.
      const removed = differenceBy(Object.values(former), userViews, 'uuid').map((view) => ({ ...view, deprecated_at }));
      await inMemoryDb.update('USER_VIEWS', {}, userViews, { forcePersist });
      if (!publishChanges) return;
      const asShown = (view: View) => shown('USER_VIEW', { uuid: view.uuid }) ?? view;
      // The removed views skip `asShown`, so that the copies with their `deprecated_at` mark reach
      // the pages.
      publishGroups('USER_VIEWS', {}, { ADDED: added.map(asShown), CHANGED: changed.map(asShown), REMOVED: removed }, user);
    },

    async onWorkspaceViewsArrived(params) {
      const { workspaceId, workspaceViews, user, forcePersist, publishChanges } = validateParameters(params, {
        workspaceId: number,
        workspaceViews: array,
        ...arrival,
      });
      await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId });
      const former = held('WORKSPACE_VIEWS', { workspaceId }) ?? {};
      const groups = makeGroups<View>();
      for (const view of workspaceViews) {
        // Unchanged views are skipped, since the response lists all views of the workspace and not
        // just the changed ones.
        if (!isEqual(former[view.uuid], view)) groups[kindOfChange(view, former[view.uuid])].push(view);
      }
      groups.REMOVED.push(...differenceBy(Object.values(former), workspaceViews, 'uuid'));
      await inMemoryDb.update('WORKSPACE_VIEWS', { workspaceId }, workspaceViews, { forcePersist });
      if (!publishChanges) return;
      const asShown = (view: View) => shown('WORKSPACE_VIEW', { workspaceId, uuid: view.uuid }) ?? view;
      publishGroups('WORKSPACE_VIEWS', { workspaceId }, mapGroups(groups, asShown), user);
    },

    async onCategorySortOrdersArrived(params) {
      const { listId, categorySortOrders, forcePersist } = validateParameters(params, {
        listId: number,
        categorySortOrders: array,
        forcePersist: arrival.forcePersist,
      });
      // Reduces each item to the stored fields and adds `listId`. Other fields from the server
      // would make the later comparison with `isEqual` fail each time.
      const sortOrders = categorySortOrders.map(({ elementId, sortedCategoryIds }) => ({ listId, elementId, sortedCategoryIds }));
      // Compare before the list is loaded, so that pages without its sort orders receive all of them.
      const former = keyBy(held('CATEGORY_SORT_ORDERS_PER_LIST', { listId }), 'elementId');
      await inMemoryDb.ensureListStateIsLoaded({ listId, withEntries: false });
      await inMemoryDb.update('CATEGORY_SORT_ORDERS_PER_LIST', { listId }, sortOrders, { forcePersist });
      for (const sortOrder of sortOrders) {
        const { elementId } = sortOrder;
        if (isEqual(sortOrder, former[elementId])) continue;
        resourceHandlers.CATEGORY_SORT_ORDER.publish({ identifiers: { listId, elementId }, publishType: 'CHANGED', resource: sortOrder });
      }
    },

    async onWorkspacesWithListsArrived(params) {
      const { workspacesWithLists } = validateParameters(params, { workspacesWithLists: array });
      await inMemoryDb.initialLoad;
      const former = held('WORKSPACES_WITH_LISTS', {});
      await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, workspacesWithLists);
      // Without an earlier state there is nothing to compare with, so the first arrival is stored
      // without events.
      if (!former) return;

      const isRemoved = new Set(former.filter(({ deprecated_at }) => deprecated_at).map(({ id }) => id));
      const listsOf = (workspaces: WorkspaceWithLists[]) => workspaces.flatMap(({ lists }) => lists ?? []);
      // Compares by id and deeply. A workspace contains its lists, so a renamed list makes both
      // the list and its workspace count as changed.
      const compare = <Item extends List | WorkspaceWithLists>(present: Item[], before: Item[]) => {
        const byId = new Map(before.map((record) => [record.id, record]));
        const groups = makeGroups<Item>();
        for (const record of present) {
          const known = byId.get(record.id);
          if (isEqual(record, known)) continue;
          groups[kindOfChange(record, known)].push(record);
        }
        return groups;
      };
      const publishEach = <Name extends 'LIST' | 'WORKSPACE'>(kind: Name, groups: Record<Kind, Held<Name>[]>) => {
        const handler: ResourceHandler = resourceHandlers[kind];
        for (const [publishType, records] of inOrder(groups)) {
          for (const resource of records) handler.publish({ identifiers: { id: resource.id }, publishType, resource });
        }
      };
      const workspaces = compare(workspacesWithLists, former);
      // a restored workspace is new to the pages
      const [restored, changed] = partition(workspaces.CHANGED, ({ id, deprecated_at }) => !deprecated_at && isRemoved.has(id));
      // Assigning to existing keys keeps their position, so ADDED is still published first.
      Object.assign(workspaces, { ADDED: [...workspaces.ADDED, ...restored], CHANGED: changed });
      // Workspaces missing from the response count as removed, even though no deprecated record
      // arrived for them.
      workspaces.REMOVED.push(...differenceBy(former, workspacesWithLists, 'id'));
      publishEach('WORKSPACE', workspaces);
      publishEach('LIST', compare(listsOf(workspacesWithLists), listsOf(former)));
    },

    onAccessChanged(params) {
      // run one after the other, because each push changes the result of the previous one
      const merge = lastAccessMerge.then(() => mergeAccess(params));
      // The queue continues after a failure, because the stored promise swallows the error. The
      // caller gets `merge` itself and still sees the rejection.
      lastAccessMerge = merge.catch(() => {});
      return merge;
    },

    async onNotificationsArrived({ notifications }) {
      if (!notifications?.length) return null;
      await inMemoryDb.initialLoad;
      const arrived = notifications
        .filter(({ isNew }) => isNew === true)
        .map((notification) => pick(notification, minimalNewNotificationColumns));
      const read = notifications.filter(({ isNew }) => isNew === false);
      // The read notifications are taken out last, so an id that arrives both as new and as read
      // in one batch ends up removed. Items whose `isNew` is neither true nor false have no
      // effect.
      await inMemoryDb.modify('MINIMAL_NEW_NOTIFICATIONS', {}, (known) => differenceBy(changedFirst(arrived, known, 'id'), read, 'id'));
      // without notifications that the user has just read, which the server may not know yet
      const resource = shown('MINIMAL_NEW_NOTIFICATIONS', {});
      resourceHandlers.MINIMAL_NEW_NOTIFICATIONS.publish({ identifiers: {}, publishType: 'CHANGED', resource });
      return null;
    },
  };
}
