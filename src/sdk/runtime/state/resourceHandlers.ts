/*
 * Builds a table with one handler for each kind of resource, which validates identifiers, reads
 * from a state tree, writes to it and announces changes. Factories cover the storage shapes that
 * recur, and kinds with rules of their own are written out in the table. Every `set` changes the
 * tree it receives and returns the same tree. Nested parts are obtained through `writable` or
 * `setMember`, or replaced by new objects, while top-level keys are assigned directly. The
 * finished table is wrapped by `checked`, and handlers that publish through another kind call the
 * wrapped version.
 */
import { sortBy } from 'lodash-es';
import type { Organization, WorkspaceWithLists } from '../../../shared/records';
import { type ParameterDescription, validateParameters } from '../../../shared/utils/validateParameters';
import type { HeldKind, Identifiers, Publication, ResourceChange, ResourceHandler, ResourceHandlers, StateTree } from '../../types';
import { type EmitResourceChanged, makePublishers, publicationOf } from './publishers';
import { type CollectionKey, type Member, memberOf, own, setMember, writable } from './workingCopy';

type Publish = ResourceHandler['publish'];
/** `checked` has validated that these identifiers exist. */
type CheckedIdentifiers = Required<Identifiers>;
/**
 * `Item` is what `get` returns and `Taken` is what `set` accepts. They differ for collections,
 * which are read as maps but can also be written as arrays.
 */
type Handler<Item, Taken = Item> = ResourceHandler<CheckedIdentifiers, Item, Taken, never>;

const number = { type: 'number' } as const;
const string = { type: 'string' } as const;
/**
 * The default for kinds whose changes are not announced to anyone.
 */
const silent: Publish = () => {};

/**
 * `Object.values` accepts arrays and maps alike, so the keys of a passed map are ignored and
 * derived again from the items. If two items share a key, the last one wins: [{ uuid: 'a', step: 1
 * }, { uuid: 'a', step: 2 }] becomes one entry 'a' with step 2.
 */
const keyedBy = <Item extends object>(key: string, values: Record<string, Item> | readonly Item[]): Record<string, Item> =>
  Object.fromEntries(Object.values(values).map((value) => [value[key as keyof Item], value]));

/** Handles collections of lists and workspaces. They are stored as maps by the owner's id and the key of the item. */
function collectionOf<Tree extends CollectionKey>(
  tree: Tree,
  owner: 'listId' | 'workspaceId',
  publish: Publish,
  key: 'uuid' | 'id' = 'uuid',
) {
  type Items = Record<string, Member<Tree>>;
  // Undefined means that nothing is stored for this owner, in contrast to an empty map, which is a
  // stored but empty collection.
  const held = (data: StateTree, identifiers: CheckedIdentifiers) => data[tree]?.[identifiers[owner]] as Items | undefined;
  const all: Handler<Items, Items | readonly Member<Tree>[]> = {
    identifierValidation: { [owner]: number },
    get: held,
    set(data, identifiers, value) {
      // A function, so that `writable` is only called when there is something to change. Removing
      // a collection that does not exist leaves the tree as it is.
      const getCollections = () => writable(data, tree) as Record<number, Items>;
      // An empty array is stored as an empty map. Only null and undefined remove the collection of
      // the owner.
      if (value != null) getCollections()[identifiers[owner]] = own(data, keyedBy(key, value));
      else if (held(data, identifiers)) delete getCollections()[identifiers[owner]];
      return data;
    },
    publish,
  };

  return {
    all,
    // Identifiers in `further` are required and validated, but do not take part in the lookup.
    // LIST_ENTRY_ACTIVITY demands a `listEntryUuid`, for instance, yet finds the activity by
    // `listId` and `uuid` alone.
    one: (further?: Record<string, ParameterDescription>): Handler<Member<Tree>> => ({
      identifierValidation: { [owner]: number, ...further, [key]: key === 'id' ? number : string },
      get: (data, identifiers) => memberOf(data, tree, identifiers[owner], identifiers[key]),
      set(data, identifiers, value) {
        const [id, name] = [identifiers[owner], identifiers[key]];
        // Removing an unknown item does nothing. For a known one, null is passed on to `setMember`
        // as undefined.
        if (value != null || memberOf(data, tree, id, name)) setMember(data, tree, id, name, value ?? undefined);
        return data;
      },
      // Reuses the publisher of the collection: the item is wrapped in an array, and of the
      // identifiers only the owner's id is kept. A view with { listId: 1, uuid: 'a' } is thus
      // published as an array of one for { listId: 1 }.
      publish(publication) {
        const { identifiers, resource } = validateParameters(publication, publicationOf({ type: 'object' }));
        publish({ identifiers: { [owner]: identifiers[owner] }, publishType: publication.publishType, resource: [resource] });
      },
    }),
  };
}

/**
 * The template expands to four keys: `accessesPerList`, `accessesPerWorkspace`,
 * `lastUsedViewIdPerList` and `lastUsedViewIdPerWorkspace`.
 */
type PerOwner = `${'accesses' | 'lastUsedViewId'}Per${'List' | 'Workspace'}` | 'accessesPerOrganization' | 'categorySortOrdersPerList';
type PerOwnerKey = PerOwner | 'listSynchronizations' | 'workspaceSynchronizations';

/** Handles kinds with one value per list, workspace or organization. */
const perId = <Tree extends PerOwnerKey>(
  tree: Tree,
  owner: 'listId' | 'workspaceId' | 'organizationId',
  publish = silent,
): Handler<StateTree[Tree][number]> => ({
  identifierValidation: { [owner]: number },
  get: (data, identifiers) => data[tree]?.[identifiers[owner]],
  set(data, identifiers, value) {
    const id = identifiers[owner];
    const held = data[tree]?.[id];
    // Called only if the value really changes, as in `collectionOf`.
    const getValues = (): Record<number, typeof value> => writable(data, tree);
    // Null and undefined delete the entry instead of storing an empty value. Other values are
    // compared by identity, so an equal but newly created object is still written.
    if (value == null) {
      if (held != null) delete getValues()[id];
    } else if (value !== held) {
      getValues()[id] = value;
    }
    return data;
  },
  publish,
});

/** Handles kinds with a single value. */
const whole = <Tree extends keyof StateTree>(
  tree: Tree,
  { removable = false, publish = silent } = {},
): Handler<Exclude<StateTree[Tree], undefined>> => ({
  identifierValidation: {},
  get: (data) => data[tree] as Exclude<StateTree[Tree], undefined> | undefined,
  // Null deletes the key only for removable kinds. For the others it is stored as it is, so
  // readers of these keys have to cope with null as well as undefined.
  set(data, _identifiers, value) {
    if (removable && value == null) delete data[tree];
    else data[tree] = value as StateTree[Tree];
    return data;
  },
  publish,
});

interface WithId {
  id: number;
}
/**
 * Returns undefined both for an unknown id and for a list that is not there, so callers need no
 * check of their own.
 */
const withId = <Item extends WithId>(items: readonly Item[] | null | undefined, id: number) => items?.find((item) => item.id === id);

/** Returns the items with the changed one first. Null removes it. */
const replaced = <Item extends WithId>(items: readonly Item[] | null | undefined, id: number, value: Item | null | undefined): Item[] => {
  // `filter` creates a new array, which leaves the passed one untouched. With the ids 1, 2 and 3,
  // changing 2 gives the order 2, 1, 3, and removing it gives 1, 3.
  const others = (items ?? []).filter((item) => item.id !== id);
  return value == null ? others : [value, ...others];
};

/** Handles records in a list that is stored under one key of the tree. */
const inList = <Item extends WithId>(tree: 'users' | 'groups' | 'backgrounds', publish = silent): Handler<Item> => {
  const itemsOf = (data: StateTree) => data[tree] as Item[] | undefined;
  return {
    identifierValidation: { id: number },
    get: (data, { id }) => withId(itemsOf(data), id),
    // The id of the value takes precedence over the identifier, which decides only when something
    // is removed or the value has no id. With the identifier 5 and a value with id 7, record 7 is
    // replaced and record 5 stays. Removing from a missing list stores an empty one.
    set: (data, { id }, value) => Object.assign(data, { [tree]: replaced(itemsOf(data), value?.id ?? id, value) }),
    publish,
  };
};

/**
 * Defines for each kind of resource where it is stored in the tree, how it is identified, and how changes are published. `set` and
 * `get` work with any tree. Collections are stored by the key of their items, and can be passed as arrays or maps.
 */
export function makeResources({ emitResourceChanged }: { emitResourceChanged: EmitResourceChanged }): ResourceHandlers {
  const publishers = makePublishers(emitResourceChanged);

  /** Publishes the resource under a field of its own instead of `changes`. */
  const announce =
    (kind: HeldKind, field: keyof ResourceChange, type?: ParameterDescription['type']): Publish =>
    (publication) => {
      // Kinds that are declared without a type are emitted without a check of their resource.
      if (type) validateParameters(publication, publicationOf({ type }));
      // The field name is computed: `announce('USERS', 'users')` emits { resource: 'USERS',
      // identifiers, users: … }.
      emitResourceChanged({ resource: kind, identifiers: publication.identifiers, [field]: publication.resource });
    };

  /** Publishes a single record as a change of its collection. */
  const asPartOf =
    (kind: 'GROUPS' | 'USER_VIEWS' | 'REMINDERS'): Publish =>
    ({ publishType, resource }) =>
      (handlers[kind] as ResourceHandler).publish({ identifiers: {}, publishType, resource: [resource] });

  // Each of these provides two handlers, `one` and `all`, that work on the same stored map. A
  // write through LIST_ENTRY is therefore visible through LIST_ENTRIES, and the other way round.
  const entries = collectionOf('entriesPerList', 'listId', publishers.listEntries);
  const elements = collectionOf('elementsPerList', 'listId', publishers.listElements);
  const activities = collectionOf('activitiesPerList', 'listId', publishers.activities);
  const views = collectionOf('viewsPerList', 'listId', publishers.views);
  const filters = collectionOf('filtersPerList', 'listId', publishers.filters);
  // The only collection here that is keyed by a numeric `id` instead of a `uuid`.
  const recurrenceRules = collectionOf('recurrenceRulesPerList', 'listId', publishers.recurrenceRules, 'id');
  // Shares its publisher with the activities of lists. The publications differ in their
  // identifiers, which contain `workspaceId` instead of `listId`.
  const workspaceActivities = collectionOf('activitiesPerWorkspace', 'workspaceId', publishers.activities);
  const workspaceViews = collectionOf('viewsPerWorkspace', 'workspaceId', publishers.workspaceViews);

  // Handlers in this table rely on validated identifiers and are not meant to be called directly.
  // Several kinds may share one key of the tree, such as LIST_SYNCHRONIZATION, which handles one
  // entry of what LIST_SYNCHRONIZATIONS handles as a whole.
  const table: ResourceHandlers = {
    LIST_ENTRY: entries.one(),
    LIST_ENTRIES: entries.all,
    LIST_ELEMENT: elements.one(),
    LIST_ELEMENTS: elements.all,
    LIST_ACTIVITY: activities.one(),
    LIST_ENTRY_ACTIVITY: activities.one({ listEntryUuid: string }),
    ACTIVITIES: activities.all,
    VIEW: views.one(),
    VIEWS: views.all,
    LIST_FILTER: filters.one(),
    LIST_FILTERS: filters.all,
    RECURRENCE_RULE: recurrenceRules.one(),
    RECURRENCE_RULES: recurrenceRules.all,
    WORKSPACE_ACTIVITY: workspaceActivities.one(),
    ACTIVITIES_PER_WORKSPACE: workspaceActivities.all,
    WORKSPACE_VIEW: workspaceViews.one(),
    WORKSPACE_VIEWS: workspaceViews.all,

    ACCESSES_PER_LIST: perId('accessesPerList', 'listId', announce('ACCESSES_PER_LIST', 'accesses', 'array')),
    ACCESSES_PER_WORKSPACE: perId(
      'accessesPerWorkspace',
      'workspaceId',
      announce('ACCESSES_PER_WORKSPACE', 'accesses', ['object', 'null']),
    ),
    ACCESSES_PER_ORGANIZATION: perId(
      'accessesPerOrganization',
      'organizationId',
      announce('ACCESSES_PER_ORGANIZATION', 'accesses', ['object', 'null']),
    ),
    LAST_USED_VIEW_UUID_PER_LIST: perId('lastUsedViewIdPerList', 'listId'),
    LAST_USED_VIEW_UUID_PER_WORKSPACE: perId('lastUsedViewIdPerWorkspace', 'workspaceId'),
    CATEGORY_SORT_ORDERS_PER_LIST: perId('categorySortOrdersPerList', 'listId'),
    LIST_SYNCHRONIZATION: perId('listSynchronizations', 'listId'),
    WORKSPACE_SYNCHRONIZATION: perId('workspaceSynchronizations', 'workspaceId'),

    USERS: whole('users', { publish: announce('USERS', 'users') }),
    GROUPS: whole('groups', { publish: publishers.groups }),
    ELEMENTCATEGORIES: whole('elementcategories', { removable: true }),
    BACKGROUNDS: whole('backgrounds', { removable: true }),
    LIST_SYNCHRONIZATIONS: whole('listSynchronizations', { removable: true }),
    WORKSPACE_SYNCHRONIZATIONS: whole('workspaceSynchronizations', { removable: true }),
    DB_VERSION: whole('dbVersion', { removable: true }),
    REMINDERS: whole('reminders', { publish: publishers.reminders }),
    USER_TAGS: whole('userTags', { publish: announce('USER_TAGS', 'userTags') }),
    USER_TAG_ASSIGNMENTS: whole('userTagAssignments', { publish: announce('USER_TAG_ASSIGNMENTS', 'userTagAssignments') }),
    MINIMAL_NEW_NOTIFICATIONS: whole('minimalNewNotifications', {
      publish: announce('MINIMAL_NEW_NOTIFICATIONS', 'minimalNewNotifications'),
    }),
    ACCESSES: whole('accesses', {
      // Emits no data, only the fact that the accesses changed.
      publish: ({ identifiers }) => emitResourceChanged({ resource: 'ACCESSES', identifiers }),
    }),
    ACCESS_TOKEN: whole('accessToken', {
      removable: true,
      // There is only one token, so identifiers of the publication are dropped before it is
      // announced.
      publish: (publication) => announce('ACCESS_TOKEN', 'token', ['string', 'null'])({ ...publication, identifiers: {} }),
    }),
    CURRENT_USER: {
      ...whole('currentUser', {
        removable: true,
        publish: (publication) => announce('CURRENT_USER', 'user', ['object', 'null'])({ ...publication, identifiers: {} }),
      }),
      // Has to follow the spread, which brings a `get` of its own. Callers receive null instead of
      // undefined when no user is stored.
      get: (data) => data.currentUser ?? null,
    },
    USER_RESOURCES_SYNC_TIMESTAMPS: {
      ...whole('userResourcesSyncTimestamps'),
      // The fallback is a new object that does not belong to the tree. Changes to it are lost
      // unless they are passed to `set`.
      get: (data) => data.userResourcesSyncTimestamps ?? {},
    },

    USER: {
      ...inList('users'),
      // Replaces the silent default of `inList`. The publish type is not passed on, so the user is
      // reported under `changed` whatever the type is.
      publish: ({ identifiers, resource }) => emitResourceChanged({ resource: 'USER', identifiers, changes: { changed: resource } }),
    },
    GROUP: {
      ...inList('groups', asPartOf('GROUPS')),
      identifierValidation: { id: number, organizationId: { type: ['number', 'undefined'] } },
    },
    BACKGROUND: inList('backgrounds'),

    ORGANIZATION: {
      identifierValidation: { id: number },
      // Organizations are nested one level deeper than users and groups, in an object that can
      // hold further fields.
      get: (data, { id }) => withId(data.organizations?.organizations, id),
      set(data, { id }, value) {
        const organizations = replaced(data.organizations?.organizations, value?.id ?? id, value);
        // Copies the surrounding object to keep its other fields and to leave the former object
        // unchanged. The list must come after the spread, or the old one would overwrite it. If
        // nothing was stored yet, the spread adds nothing.
        data.organizations = { ...(data.organizations as NonNullable<StateTree['organizations']>), organizations };
        return data;
      },
      publish: publishers.organization,
    },
    ORGANIZATIONS: whole('organizations', {
      removable: true,
      // Publishes each organization on its own, with its own id as identifier and the publish type
      // of the whole. An empty array publishes nothing.
      publish(publication) {
        const { resource } = validateParameters(publication, publicationOf({ type: 'array' }));
        for (const organization of resource as Organization[]) {
          handlers.ORGANIZATION.publish({ ...publication, identifiers: { id: organization.id }, resource: organization });
        }
      },
    }),

    ACCESS: {
      identifierValidation: { resourceType: string, resourceId: number },
      // Only type and id together identify an access, because a list and a workspace may have the
      // same id.
      get: (data, { resourceType, resourceId }) =>
        data.accesses?.find((access) => access.resourceType === resourceType && access.resourceId === resourceId),
      set(data, { resourceType, resourceId }, value) {
        const others = (data.accesses ?? []).filter((access) => access.resourceType !== resourceType || access.resourceId !== resourceId);
        // Sorts ascending, so the access that was updated last is at the end. The sort is stable,
        // which puts the changed access after others with the same `updated_at`.
        data.accesses = sortBy(value == null ? others : [...others, value], 'updated_at');
        return data;
      },
      // the kind of change does not matter, because the pages reload the list
      publish: () => handlers.ACCESSES.publish({ identifiers: {} } as Publication<Identifiers, never>),
    },

    USER_VIEW: {
      identifierValidation: { uuid: string },
      get: (data, { uuid }) => data.userViews?.[uuid],
      set(data, { uuid }, value) {
        // Null for an unknown view changes nothing and does not call `writable`.
        if (value != null) writable(data, 'userViews')[uuid] = value;
        else if (data.userViews?.[uuid]) delete writable(data, 'userViews')[uuid];
        return data;
      },
      // Checks the single view before it is wrapped, since the collection's publisher receives an
      // array.
      publish(publication) {
        validateParameters(publication, publicationOf({ type: 'object' }));
        asPartOf('USER_VIEWS')(publication);
      },
    },
    USER_VIEWS: {
      identifierValidation: {},
      get: (data) => data.userViews,
      set(data, _identifiers, value) {
        // Null and undefined result in an empty map here, whereas other collections are removed by
        // them.
        data.userViews = own(data, keyedBy('uuid', value ?? []));
        return data;
      },
      publish: publishers.userViews,
    },

    REMINDER: {
      identifierValidation: { uuid: string },
      // Compares the field of each reminder instead of looking up the key, because REMINDERS
      // stores its value as passed, without keying it again.
      get: (data, { uuid }) => Object.values(data.reminders ?? {}).find((reminder) => reminder.uuid === uuid),
      set(data, { uuid }, value) {
        // As long as no reminders are stored, single ones are ignored. Otherwise the tree would
        // hold one reminder that looks like the complete collection.
        if (!data.reminders) return data;
        if (value != null) writable(data, 'reminders')[uuid] = value;
        else delete writable(data, 'reminders')[uuid];
        return data;
      },
      publish: asPartOf('REMINDERS'),
    },

    CATEGORY_SORT_ORDER: {
      identifierValidation: { listId: number, elementId: number },
      get: (data, { listId, elementId }) =>
        data.categorySortOrdersPerList?.[listId]?.find((sortOrder) => sortOrder.elementId === elementId),
      set(data, { listId, elementId }, value) {
        const held = data.categorySortOrdersPerList?.[listId] ?? [];
        const index = held.findIndex((sortOrder) => sortOrder.elementId === elementId);
        // An existing sort order is merged with the new fields and keeps its position, a new one
        // is appended, and null removes it. The index has to be checked before `with`, which
        // counts negative indexes from the end: -1 would replace the last element. All three
        // branches create a new array and leave `held` unchanged.
        const changed =
          value == null
            ? held.filter((sortOrder) => sortOrder.elementId !== elementId)
            : index < 0
              ? [...held, value]
              : held.with(index, { ...held[index], ...value });
        writable(data, 'categorySortOrdersPerList')[listId] = changed;
        return data;
      },
      publish: publishers.categorySortOrder,
    },

    WORKSPACES_WITH_LISTS: whole('workspacesWithLists', {
      removable: true,
      // Emits one WORKSPACE event for each workspace rather than one for the whole list. Null, as
      // after a removal, emits nothing.
      publish({ resource }) {
        for (const workspace of (resource ?? []) as WorkspaceWithLists[]) {
          emitResourceChanged({ resource: 'WORKSPACE', identifiers: { id: workspace.id }, changes: { changed: workspace } });
        }
      },
    }),
    WORKSPACE: {
      identifierValidation: { id: number },
      get: (data, { id }) => withId(data.workspacesWithLists, id),
      set(data, { id }, value) {
        // A workspace with `deprecated_at` is treated like null and removed. Otherwise lists that
        // are missing in the value are taken from the stored workspace: { id: 1, name } keeps the
        // lists of workspace 1, and an unknown workspace starts with an empty array.
        const isGone = value == null || value.deprecated_at;
        // responses about a single workspace do not contain its lists
        const complete = isGone || value.lists ? value : { ...value, lists: withId(data.workspacesWithLists, id)?.lists ?? [] };
        // A removal goes by the identifier, a change by the id of the value.
        data.workspacesWithLists = replaced(
          data.workspacesWithLists,
          isGone ? id : value.id,
          isGone ? null : (complete as WorkspaceWithLists),
        );
        return data;
      },
      publish: publishers.workspace,
    },
    LIST: {
      identifierValidation: { id: number },
      // Lists are stored only inside their workspaces, and the identifier does not name the
      // workspace, so all of them are searched.
      get(data, { id }) {
        for (const workspace of data.workspacesWithLists ?? []) {
          const list = withId(workspace.lists, id);
          if (list) return list;
        }
        return undefined;
      },
      // One pass covers adding, changing, moving and removing. If list 5 moves from workspace 1 to
      // 2, workspace 1 loses it and workspace 2 receives it. The value replaces the stored list
      // completely. If its `workspaceId` matches no stored workspace, the list is removed
      // everywhere.
      set(data, { id }, value) {
        data.workspacesWithLists ??= [];
        for (const [index, workspace] of data.workspacesWithLists.entries()) {
          const held = workspace.lists ?? [];
          const others = held.filter((list) => list.id !== id);
          const belongsHere = value != null && value.workspaceId === workspace.id;
          // Workspaces that neither contained the list nor receive it are left untouched.
          if (!belongsHere && others.length === held.length) continue;
          // The list is inserted according to its `sortOrder`. Among equal values it comes first,
          // because the sort is stable.
          writable(data, 'workspacesWithLists', index).lists = belongsHere ? sortBy([value, ...others], 'sortOrder') : others;
        }
        return data;
      },
      publish: publishers.list,
    },

    NO_RESOURCE: { identifierValidation: {}, get: () => null, set: (data) => data, publish: silent },
    LIST_FILE: { identifierValidation: { listId: number, id: number }, get: () => null, set: (data) => data, publish: silent },
  };

  // Wraps a handler so that `get` and `set` receive the identifiers that `validateParameters`
  // returned. Identifiers of publications are not checked here, because that is left to the
  // individual `publish`.
  const checked = (handler: ResourceHandler): ResourceHandler => {
    const identifiersOf = (identifiers: Identifiers): Identifiers => validateParameters(identifiers, handler.identifierValidation);
    return {
      identifierValidation: handler.identifierValidation,
      get: (data, identifiers) => handler.get(data, identifiersOf(identifiers)),
      set: (data, identifiers, value) => handler.set(data, identifiersOf(identifiers), value),
      publish(publication) {
        // NONE suppresses the announcement for every kind. A publication without any type still
        // passes, which ACCESS depends on when it publishes through ACCESSES.
        if (publication.publishType !== 'NONE') handler.publish(publication);
      },
    };
  };
  // Handlers in the table refer to this constant although it is assigned after them. That works
  // because they read it only while publishing, not while the table is built.
  const handlers = Object.fromEntries(Object.entries(table).map(([kind, handler]) => [kind, checked(handler)])) as typeof table;
  return handlers;
}
