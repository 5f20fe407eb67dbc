import type { CategorySortOrder, List, ListEntry, Organization, Organizations, WorkspaceWithLists } from '../../../shared/records';
import type { Identifiers, OfflineStore, StorageHandler, StorageHandlers, StoreDescriptor } from '../../types';
import { addNewPaths, applyNewPaths, type StoredNewPaths } from './newPaths';
import { OBJECT_STORES } from './objectStores';

type Key = string | ((identifiers: Ids) => string);
/** The identifiers that exist for the kind of the record. */
type Ids = Required<Identifiers>;
type Handler = StorageHandler<Ids>;

const makeKeyFunction =
  <Field extends keyof Ids>(prefix: string, field: Field, suffix: string) =>
  (identifiers: Pick<Ids, Field>) =>
    `${prefix}:${identifiers[field]}:${suffix}`;

const WORKSPACES = 'workspaces-with-lists';
const ORGANIZATIONS = 'organizations-container';
const categorySortOrdersKey = makeKeyFunction('list', 'listId', 'category-sort-orders');
const newPathsKey = makeKeyFunction('list', 'listId', 'new-paths');

/** Returns the items with the new one replaced, or added at the end. */
const withItem = <Item extends { id: number }>(items: Item[], value: Item): Item[] =>
  items.some(({ id }) => id === value.id) ? items.map((item) => (item.id === value.id ? value : item)) : [...items, value];

/** Defines how each kind of resource is stored in the offline store. */
export function makeStorageHandlers({ tavrinIndexedDB: store }: { tavrinIndexedDB: OfflineStore }): StorageHandlers {
  const { keyValueStore } = store;

  const keyValue = (key: Key): Handler => {
    const keyOf = typeof key === 'string' ? () => key : key;
    return {
      load: (identifiers) => keyValueStore.getItem(keyOf(identifiers)),
      save: (identifiers, value) => keyValueStore.setItem(keyOf(identifiers), value),
    };
  };

  const single = (storeConfig: StoreDescriptor): Handler => ({
    load: (identifiers) => store.getItem(storeConfig, identifiers),
    save: (identifiers, value) => store.setItem(storeConfig, identifiers, value),
    saveMultiple: (params) => store.setMultipleItems({ storeConfig, ...params }),
  });

  const all = (storeConfig: StoreDescriptor): Handler => ({
    load: () => store.getAll(storeConfig),
    save: (_identifiers, values: readonly object[] | null) => store.setAll(storeConfig, values),
  });

  const allOf = (owner: 'listId' | 'workspaceId', storeConfig: StoreDescriptor): Handler => ({
    load: (identifiers, options) => store.getAllFor(storeConfig, identifiers[owner], options),
    save: (identifiers, values: readonly object[] | null) => store.setAllFor(storeConfig, identifiers[owner], values),
  });

  /** These are read together, but written one by one. */
  const synchronizations = (owner: 'listId' | 'workspaceId', storeConfig: StoreDescriptor): Handler => ({
    load: async () => Object.fromEntries((await store.getAll<Ids>(storeConfig)).map((record) => [record[owner], record])),
    save: () => Promise.reject(new Error('Not implemented.')),
  });

  const loadNewPaths = (identifiers: { listId: number }) => keyValueStore.getItem<StoredNewPaths>(newPathsKey(identifiers));

  const loadWorkspaces = async (): Promise<WorkspaceWithLists[]> => (await keyValueStore.getItem<WorkspaceWithLists[]>(WORKSPACES)) ?? [];

  // These kinds are stored as a part of another value. It is read and written in one transaction, because other tabs change it too.
  const handlers: StorageHandlers = {
    CATEGORY_SORT_ORDER: {
      load: async (identifiers) =>
        ((await keyValueStore.getItem<CategorySortOrder[]>(categorySortOrdersKey(identifiers))) ?? []).find(
          ({ elementId }) => elementId === identifiers.elementId,
        ),
      save: (identifiers, value: CategorySortOrder | null) =>
        keyValueStore.modifyItem(categorySortOrdersKey(identifiers), (held: CategorySortOrder[] | null) => {
          const others = (held ?? []).filter(({ elementId }) => elementId !== identifiers.elementId);
          return value ? [value, ...others] : others;
        }),
    },

    WORKSPACE: {
      async load({ id }) {
        const workspace = (await loadWorkspaces()).find((held) => held.id === id);
        if (!workspace) throw new Error(`WORKSPACE storageHandler: Workspace not found: ${id}`);
        return workspace;
      },
      save: ({ id }, value: WorkspaceWithLists | null) =>
        keyValueStore.modifyItem(WORKSPACES, (held: WorkspaceWithLists[] | null) => {
          const workspaces = held ?? [];
          if (!value || value.deprecated_at) return workspaces.filter((workspace) => workspace.id !== id);
          const lists = value.lists ?? workspaces.find((workspace) => workspace.id === id)?.lists ?? [];
          return withItem(workspaces, { ...value, lists });
        }),
    },

    LIST: {
      async load({ id }) {
        const list = (await loadWorkspaces()).flatMap(({ lists }) => lists).find((held) => held.id === id);
        if (!list) throw new Error(`LIST storageHandler: List not found: ${id}`);
        return list;
      },
      save: ({ id }, value: List | null) =>
        keyValueStore.modifyItem(WORKSPACES, (held: WorkspaceWithLists[] | null) =>
          (held ?? []).map((workspace) => ({
            ...workspace,
            lists:
              value?.workspaceId === workspace.id ? withItem(workspace.lists, value) : workspace.lists.filter((list) => list.id !== id),
          })),
        ),
    },

    ORGANIZATION: {
      async load({ id }) {
        const container = await keyValueStore.getItem<Organizations>(ORGANIZATIONS);
        const organization = container?.organizations?.find((held) => held.id === id);
        if (!organization) throw new Error(`ORGANIZATION storageHandler: Organization not found: ${id}`);
        return organization;
      },
      save: ({ id }, value: Organization | null) =>
        keyValueStore.modifyItem(ORGANIZATIONS, (held: Organizations | null) => {
          const organizations = held?.organizations ?? [];
          const former = organizations.find((organization) => organization.id === id);
          return {
            ...held,
            organizations: value
              ? withItem(organizations, { ...former, ...value })
              : organizations.filter((organization) => organization !== former),
          };
        }),
    },

    LIST_ENTRY: {
      ...single(OBJECT_STORES.LIST_ENTRIES),
      async load(identifiers) {
        const [stored, newPaths] = await Promise.all([
          store.getItem<ListEntry>(OBJECT_STORES.LIST_ENTRIES, identifiers),
          loadNewPaths(identifiers),
        ]);
        return stored && applyNewPaths([stored], newPaths)[0];
      },
    },
    LIST_ENTRIES: {
      async load(identifiers, options) {
        const entries = store.getAllFor<ListEntry>(OBJECT_STORES.LIST_ENTRIES, identifiers.listId, options);
        const [stored, newPaths] = await Promise.all([entries, loadNewPaths(identifiers)]);
        return applyNewPaths(stored, newPaths);
      },
      async save(identifiers, values: readonly ListEntry[] | null) {
        await store.setAllFor(OBJECT_STORES.LIST_ENTRIES, identifiers.listId, values);
        await keyValueStore.setItem(newPathsKey(identifiers), null);
      },
      saveNewPaths: (identifiers, newPaths) =>
        keyValueStore.modifyItem<StoredNewPaths>(newPathsKey(identifiers), (held) => addNewPaths(held, newPaths)),
    },
    LIST_ELEMENT: single(OBJECT_STORES.LIST_ELEMENTS),
    LIST_ELEMENTS: allOf('listId', OBJECT_STORES.LIST_ELEMENTS),
    LIST_ACTIVITY: single(OBJECT_STORES.ACTIVITIES),
    LIST_ENTRY_ACTIVITY: single(OBJECT_STORES.ACTIVITIES),
    ACTIVITIES: allOf('listId', OBJECT_STORES.ACTIVITIES),
    WORKSPACE_ACTIVITY: single(OBJECT_STORES.ACTIVITIES_PER_WORKSPACE),
    ACTIVITIES_PER_WORKSPACE: allOf('workspaceId', OBJECT_STORES.ACTIVITIES_PER_WORKSPACE),
    VIEW: single(OBJECT_STORES.VIEWS),
    VIEWS: allOf('listId', OBJECT_STORES.VIEWS),
    WORKSPACE_VIEW: single(OBJECT_STORES.WORKSPACE_VIEWS),
    WORKSPACE_VIEWS: allOf('workspaceId', OBJECT_STORES.WORKSPACE_VIEWS),
    USER_VIEW: { ...single(OBJECT_STORES.USER_VIEWS), saveMultiple: undefined },
    USER_VIEWS: all(OBJECT_STORES.USER_VIEWS),
    LIST_FILTER: single(OBJECT_STORES.LIST_FILTERS),
    LIST_FILTERS: allOf('listId', OBJECT_STORES.LIST_FILTERS),
    RECURRENCE_RULE: single(OBJECT_STORES.RECURRENCE_RULES),
    RECURRENCE_RULES: allOf('listId', OBJECT_STORES.RECURRENCE_RULES),
    LIST_SYNCHRONIZATION: single(OBJECT_STORES.LIST_SYNCHRONIZATIONS),
    LIST_SYNCHRONIZATIONS: synchronizations('listId', OBJECT_STORES.LIST_SYNCHRONIZATIONS),
    WORKSPACE_SYNCHRONIZATION: single(OBJECT_STORES.WORKSPACE_SYNCHRONIZATIONS),
    WORKSPACE_SYNCHRONIZATIONS: synchronizations('workspaceId', OBJECT_STORES.WORKSPACE_SYNCHRONIZATIONS),
    ACCESS: single(OBJECT_STORES.ACCESSES),
    ACCESSES: all(OBJECT_STORES.ACCESSES),
    BACKGROUND: single(OBJECT_STORES.BACKGROUNDS),
    BACKGROUNDS: all(OBJECT_STORES.BACKGROUNDS),
    USERS: all(OBJECT_STORES.USERS),
    GROUPS: all(OBJECT_STORES.GROUPS),
    ELEMENTCATEGORIES: all(OBJECT_STORES.ELEMENTCATEGORIES),
    USER_TAGS: all(OBJECT_STORES.USER_TAGS),
    USER_TAG_ASSIGNMENTS: all(OBJECT_STORES.USER_TAG_ASSIGNMENTS),
    MINIMAL_NEW_NOTIFICATIONS: all(OBJECT_STORES.MINIMAL_NEW_NOTIFICATIONS),

    CURRENT_USER: keyValue('current-user'),
    WORKSPACES_WITH_LISTS: keyValue(WORKSPACES),
    ORGANIZATIONS: keyValue(ORGANIZATIONS),
    DB_VERSION: keyValue('db-version'),
    ACCESS_TOKEN: keyValue('access-token'),
    USER_RESOURCES_SYNC_TIMESTAMPS: keyValue('user-resources-sync-timestamps'),
    ACCESSES_PER_LIST: keyValue(makeKeyFunction('list', 'listId', 'accesses')),
    ACCESSES_PER_WORKSPACE: keyValue(makeKeyFunction('workspace', 'workspaceId', 'accesses')),
    ACCESSES_PER_ORGANIZATION: keyValue(makeKeyFunction('organization', 'organizationId', 'accesses')),
    CATEGORY_SORT_ORDERS_PER_LIST: {
      ...keyValue(categorySortOrdersKey),
      // return an empty collection if nothing is stored
      load: async (identifiers) => (await keyValueStore.getItem(categorySortOrdersKey(identifiers))) ?? [],
    },
    LAST_USED_VIEW_UUID_PER_LIST: keyValue(makeKeyFunction('list', 'listId', 'last-used-view-uuid')),
    LAST_USED_VIEW_UUID_PER_WORKSPACE: keyValue(makeKeyFunction('workspace', 'workspaceId', 'last-used-view-uuid')),
  };
  return handlers;
}
