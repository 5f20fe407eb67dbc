/*
 * Checks the handlers that get, set and publish each kind of resource. The first part sets values
 * in small trees and compares the results, once with the tree as a working copy and once as a
 * draft, because the handlers have to work the same on both. Earlier trees are checked again after
 * later changes, as they must stay untouched. The second part publishes through the handlers and
 * looks at the events collected in a shared array, which is emptied before each test.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { produceState } from '../../../shared/produceState';
import type { ResourceChange, StateTree } from '../../types';
import { makeFreshTree } from './freshTree';
import { makeResources } from './resourceHandlers';
import { changeTree } from './workingCopy';

const events: ResourceChange[] = [];
/**
 * The loose type lets the tests pick handlers by name and pass incomplete records.
 */
const handlers = makeResources({ emitResourceChanged: (event) => events.push(event) }) as Record<string, any>;

const treeWith = (parts: Record<string, any>): StateTree => ({ ...makeFreshTree(), ...parts });
/**
 * Builds new records per call, so no test can affect another through shared objects. The sort
 * orders 1, 5 and 7 leave gaps in which a moved list can land.
 */
const workspaces = () => [
  { id: 1, name: 'Garden', lists: [{ id: 10, workspaceId: 1, sortOrder: 5 }] },
  {
    id: 2,
    name: 'House',
    lists: [
      { id: 20, workspaceId: 2, sortOrder: 1 },
      { id: 21, workspaceId: 2, sortOrder: 7 },
    ],
  },
];
/**
 * Reduces the tree to list ids per workspace, which shows the order of the workspaces, the order
 * of their lists and their membership at once.
 */
const listIds = (tree: StateTree) => tree.workspacesWithLists?.map(({ lists }) => lists.map(({ id }) => id));

beforeEach(() => {
  // Emptied in place, because the handlers keep pushing to this same array.
  events.length = 0;
});

// the server's state is changed as plain copies, and the state with queued changes as drafts
describe.each([
  ['a working copy', changeTree],
  ['a draft', (tree: StateTree, change: (data: StateTree) => unknown) => produceState(tree, (data: StateTree) => void change(data))],
])('in %s', (_name, change) => {
  // Returns the changed tree and leaves the given one as it was, so the results can be chained and
  // compared.
  const set = (tree: StateTree, kind: string, identifiers: any, value: any) =>
    change(tree, (data) => handlers[kind].set(data, identifiers, value));

  it.each([
    ['LIST_ENTRY', { listId: 7, uuid: 'a' }, 'LIST_ENTRIES'],
    ['LIST_ELEMENT', { listId: 7, uuid: 'a' }, 'LIST_ELEMENTS'],
    ['LIST_ACTIVITY', { listId: 7, uuid: 'a' }, 'ACTIVITIES'],
    ['LIST_ENTRY_ACTIVITY', { listId: 7, listEntryUuid: 'e', uuid: 'a' }, 'ACTIVITIES'],
    ['VIEW', { listId: 7, uuid: 'a' }, 'VIEWS'],
    ['LIST_FILTER', { listId: 7, uuid: 'a' }, 'LIST_FILTERS'],
    ['RECURRENCE_RULE', { listId: 7, id: 3 }, 'RECURRENCE_RULES'],
    ['WORKSPACE_ACTIVITY', { workspaceId: 7, uuid: 'a' }, 'ACTIVITIES_PER_WORKSPACE'],
    ['WORKSPACE_VIEW', { workspaceId: 7, uuid: 'a' }, 'WORKSPACE_VIEWS'],
  ])('%s is an item of its collection', (kind, identifiers, collection) => {
    // The collection belongs to the list or workspace alone. Further identifiers of an item, such
    // as `listEntryUuid`, are not part of its owner.
    const owner = 'listId' in identifiers ? { listId: 7 } : { workspaceId: 7 };
    // Recurrence rules are keyed by `id`, the other kinds in this table by `uuid`.
    const key = 'id' in identifiers ? 'id' : 'uuid';
    const first = { ...identifiers, name: 'first' };
    const other = { ...identifiers, [key]: key === 'id' ? 4 : 'b' };

    const one = set(makeFreshTree(), kind, identifiers, first);
    // The very same object is expected back, so the handler stores the record without copying it.
    expect(handlers[kind].get(one, identifiers)).toBe(first);
    // accepts arrays and maps, and the last one of several records with the same key wins
    const all = set(one, collection, owner, [other, first, { ...first, name: 'later' }]);
    // Three records were given but two share a key, so two remain.
    expect(Object.values(handlers[collection].get(all, owner))).toHaveLength(2);
    expect(handlers[kind].get(all, identifiers).name).toBe('later');
    // The key `x` is ignored and the record's own key is used. The collection is also replaced
    // rather than merged, since `first` is gone.
    expect(handlers[collection].get(set(one, collection, owner, { x: other }), owner)).toEqual({ [(other as any)[key]]: other });

    // Null removes the one item and leaves its neighbour alone.
    const without = set(all, kind, identifiers, null);
    expect(handlers[kind].get(without, identifiers)).toBeUndefined();
    expect(Object.values(handlers[collection].get(without, owner))).toEqual([other]);
    // Null for the whole collection removes it, so the getter returns undefined instead of an
    // empty map.
    expect(handlers[collection].get(set(all, collection, owner, null), owner)).toBeUndefined();
    // later changes have not modified the earlier trees
    expect(handlers[kind].get(one, identifiers)).toBe(first);
    // Checked after the removal, which must not reach back into the tree it started from.
    expect(handlers[kind].get(all, identifiers).name).toBe('later');
  });

  it('moves lists between workspaces and keeps their order', () => {
    const tree = treeWith({ workspacesWithLists: workspaces() });
    // The moved list has the same sort order as list 21 and is expected before it: 20 (1), 10 (7),
    // 21 (7).
    const moved = set(tree, 'LIST', { id: 10 }, { id: 10, workspaceId: 2, sortOrder: 7 });
    expect(listIds(moved)).toEqual([[], [20, 10, 21]]);
    expect(listIds(tree)).toEqual([[10], [20, 21]]);
    // Workspace 3 is unknown. The list leaves its former workspace and is added nowhere.
    expect(listIds(set(tree, 'LIST', { id: 10 }, { id: 10, workspaceId: 3, sortOrder: 7 }))).toEqual([[], [20, 21]]);
    // A tree without workspaces has no place for the list, and the result stays empty.
    expect(set(makeFreshTree(), 'LIST', { id: 10 }, { id: 10, workspaceId: 1 }).workspacesWithLists).toEqual([]);
  });

  it('never modifies the given records', () => {
    // The workspace is added and then receives a list within the same change. If the handler
    // stored the given object itself, the second step would add the list to the caller's record.
    const workspace = { id: 3, lists: [] };
    const list = { id: 30, workspaceId: 3, sortOrder: 1 };
    const tree = change(treeWith({ workspacesWithLists: workspaces() }), (data) => {
      handlers.WORKSPACE.set(data, { id: 3 }, workspace);
      handlers.LIST.set(data, { id: 30 }, list);
    });
    expect(handlers.LIST.get(tree, { id: 30 })).toEqual(list);
    // The caller's array is still empty, although the workspace in the tree now contains list 30.
    expect(workspace.lists).toEqual([]);
  });

  it('adds the known lists to workspaces, and removes deleted ones', () => {
    const tree = treeWith({ workspacesWithLists: workspaces() });
    // The new record has no `lists`, so the ones already held for workspace 2 must be carried
    // over.
    const renamed = set(tree, 'WORKSPACE', { id: 2 }, { id: 2, name: 'Home' });
    // The changed workspace also moves to the start.
    expect(renamed.workspacesWithLists?.map(({ name }) => name)).toEqual(['Home', 'Garden']);
    expect(listIds(renamed)).toEqual([[20, 21], [10]]);
    // A workspace with `deprecated_at` counts as deleted and takes its lists with it, leaving the
    // one with list 10.
    expect(listIds(set(tree, 'WORKSPACE', { id: 2 }, { id: 2, deprecated_at: '2024-01-01' }))).toEqual([[10]]);
    // An unknown workspace is added at the start with an empty array of lists, not with a missing
    // one.
    expect(listIds(set(tree, 'WORKSPACE', { id: 9 }, { id: 9 }))).toEqual([[], [10], [20, 21]]);
  });

  it('moves a changed user to the start, and sorts accesses by the time of their change', () => {
    const users = set(treeWith({ users: [{ id: 1 }, { id: 2 }, { id: 3 }] }), 'USER', { id: 2 }, { id: 2, name: 'Ada' }).users;
    // The changed record is first, and the others keep their order.
    expect(users).toEqual([{ id: 2, name: 'Ada' }, { id: 1 }, { id: 3 }]);

    // An access is identified by resource type and resource id together, without an id of its own.
    const access = (resourceId: number, updated_at: string) => ({ resourceType: 'LIST', resourceId, updated_at });
    const tree = treeWith({ accesses: [access(1, '2024-01'), access(2, '2024-03')] });
    const identifiers = { resourceType: 'LIST', resourceId: 1 };
    const ids = (changed: StateTree) => changed.accesses.map(({ resourceId }) => resourceId);
    // Access 1 is now from 2024-05 and therefore follows access 2 from 2024-03, so the oldest
    // change comes first.
    expect(ids(set(tree, 'ACCESS', identifiers, access(1, '2024-05')))).toEqual([2, 1]);
    expect(ids(set(tree, 'ACCESS', identifiers, null))).toEqual([2]);
  });

  it('removes a single value, or replaces it by an empty one', () => {
    // What null leaves behind depends on the kind: the current user becomes null, while user views
    // and timestamps become empty objects.
    expect(handlers.CURRENT_USER.get(set(treeWith({ currentUser: { id: 1 } }), 'CURRENT_USER', {}, null), {})).toBeNull();
    expect(set(treeWith({ userViews: { a: { uuid: 'a' } } }), 'USER_VIEWS', {}, null).userViews).toEqual({});
    expect(handlers.USER_RESOURCES_SYNC_TIMESTAMPS.get(set(makeFreshTree(), 'USER_RESOURCES_SYNC_TIMESTAMPS', {}, null), {})).toEqual({});
    // reminders can only be changed after all of them were written once
    expect(set(makeFreshTree(), 'REMINDER', { uuid: 'r' }, { uuid: 'r' }).reminders).toBeUndefined();
    // An empty map is enough for the reminder to be added, as it shows that the collection was
    // written before.
    expect(set(treeWith({ reminders: {} }), 'REMINDER', { uuid: 'r' }, { uuid: 'r' }).reminders).toEqual({ r: { uuid: 'r' } });
    // A file that is not held is reported as null, whereas items of the collections above give
    // undefined.
    expect(handlers.LIST_FILE.get(makeFreshTree(), { listId: 1, id: 2 })).toBeNull();
  });

  it('merges sort orders and organizations into the existing ones', () => {
    const identifiers = { listId: 7, elementId: 2 };
    const sortOrder = { ...identifiers, sortedCategoryIds: [[1]] };
    const first = set(makeFreshTree(), 'CATEGORY_SORT_ORDER', identifiers, sortOrder);
    // This value lacks `listId`, which has to survive from the existing sort order.
    const second = set(first, 'CATEGORY_SORT_ORDER', identifiers, { elementId: 2, sortedCategoryIds: [[2]] });
    // Fields are merged one level deep: [[1]] is replaced by [[2]], not joined with it. There is
    // still one sort order for the element, not two.
    expect(second.categorySortOrdersPerList[7]).toEqual([{ ...sortOrder, sortedCategoryIds: [[2]] }]);
    expect(first.categorySortOrdersPerList[7]).toEqual([sortOrder]);

    // Changing one organization must leave `myOrganizationId` alone. As with users, the changed
    // record moves to the start.
    const organizations = { organizations: [{ id: 1 }, { id: 2 }], myOrganizationId: 1 };
    expect(set(treeWith({ organizations }), 'ORGANIZATION', { id: 2 }, { id: 2, name: 'Acme' }).organizations).toEqual({
      organizations: [{ id: 2, name: 'Acme' }, { id: 1 }],
      myOrganizationId: 1,
    });
  });
});

it('rejects missing identifiers and those of another type', () => {
  // Silences the console for the expected failures.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(() => handlers.LIST_ENTRY.get(makeFreshTree(), { listId: 7 })).toThrow('uuid is required');
  // A numeric string is rejected, not converted, so '7' cannot silently address the data of list
  // 7.
  expect(() => handlers.LIST_ENTRIES.set(makeFreshTree(), { listId: '7' }, [])).toThrow('listId is not of type number');
});

describe('events', () => {
  const user = { id: 5 } as any;

  // Each row holds a kind, a publication and the expected part of the event. Items are published
  // under their collection: the uuid disappears from the identifiers, and the record is sent in an
  // array. A null resource asks for a reload even with a type that list entries do not support.
  // Kinds such as the access token put their value directly into the event, without `changes`.
  it.each<[string, any, any]>([
    [
      'LIST_ENTRY',
      { identifiers: { listId: 7, uuid: 'a' }, publishType: 'CHANGED', resource: { uuid: 'a' } },
      { resource: 'LIST_ENTRIES', identifiers: { listId: 7 }, changes: { changed: [{ uuid: 'a' }], user: undefined } },
    ],
    [
      'LIST_ENTRIES',
      { identifiers: { listId: 7 }, publishType: 'ACTIVATED', resource: null, user },
      { changes: { reloadNeeded: true, user } },
    ],
    [
      'LIST_ENTRIES',
      { identifiers: { listId: 7 }, publishType: 'DELETED', resource: { a: { uuid: 'a' } }, user },
      { changes: { deleted: [{ uuid: 'a' }], user } },
    ],
    ['ACTIVITIES', { identifiers: { listId: 7 }, publishType: 'ADDED', resource: [] }, { resource: 'ACTIVITIES' }],
    [
      'WORKSPACE_ACTIVITY',
      { identifiers: { workspaceId: 3, uuid: 'a' }, publishType: 'ADDED', resource: {} },
      { resource: 'ACTIVITIES_PER_WORKSPACE', identifiers: { workspaceId: 3 } },
    ],
    [
      'WORKSPACE',
      { identifiers: {}, publishType: 'REMOVED', resource: { id: 3 }, user },
      { identifiers: { id: 3 }, changes: { removed: { id: 3 }, user } },
    ],
    [
      'ORGANIZATIONS',
      { identifiers: {}, publishType: 'CHANGED', resource: [{ id: 3 }] },
      { resource: 'ORGANIZATION', identifiers: { id: 3 }, changes: { changed: { id: 3 }, user: undefined } },
    ],
    [
      'GROUP',
      { identifiers: { id: 1 }, publishType: 'REMOVED', resource: { id: 1 } },
      { resource: 'GROUPS', identifiers: {}, changes: { removed: [{ id: 1 }] } },
    ],
    [
      'REMINDER',
      { identifiers: { uuid: 'r' }, publishType: 'ACTIVATED', resource: { uuid: 'r' } },
      { resource: 'REMINDERS', identifiers: {}, changes: { activated: [{ uuid: 'r' }] } },
    ],
    [
      'ACCESS',
      { identifiers: { resourceType: 'LIST', resourceId: 1 }, publishType: 'CHANGED', resource: {} },
      { resource: 'ACCESSES', identifiers: {} },
    ],
    ['ACCESS_TOKEN', { identifiers: { x: 1 }, publishType: 'CHANGED', resource: null }, { identifiers: {}, token: null }],
    [
      'ACCESSES_PER_LIST',
      { identifiers: { listId: 7 }, publishType: 'CHANGED', resource: [{ id: 1 }] },
      { identifiers: { listId: 7 }, accesses: [{ id: 1 }] },
    ],
  ])('%s %j', (kind, publication, expected) => {
    handlers[kind].publish(publication);
    // Comparing the whole array also proves that exactly one event was sent. Keys that a row
    // leaves out of the event are not checked.
    expect(events).toEqual([expect.objectContaining(expected)]);
  });

  it('notifies of every workspace that contains a list', () => {
    // Two workspaces give two events in their given order, and their lists cause no events of
    // their own.
    handlers.WORKSPACES_WITH_LISTS.publish({ identifiers: {}, publishType: 'CHANGED', resource: workspaces() });
    expect(events.map(({ resource, identifiers }) => [resource, identifiers])).toEqual([
      ['WORKSPACE', { id: 1 }],
      ['WORKSPACE', { id: 2 }],
    ]);
  });

  it('does not notify without a change, or of unknown types of changes', () => {
    // Publishers that allow a reload turn null into a reload event whatever the type is, so NONE
    // has to be stopped before it reaches them.
    for (const handler of Object.values(handlers)) handler.publish({ identifiers: {}, publishType: 'NONE', resource: null });
    // Installed after the loop, so the count below covers the next two calls alone.
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    // DELETED is supported for list entries but not for list elements.
    handlers.LIST_ELEMENTS.publish({ identifiers: { listId: 7 }, publishType: 'DELETED', resource: [] });
    // Reminders accept ACTIVATED as their additional type, so DELETED is refused here too.
    handlers.REMINDERS.publish({ identifiers: {}, publishType: 'DELETED', resource: [] });
    expect(events).toEqual([]);
    // One warning for each refused publication, and no event for either.
    expect(warn).toHaveBeenCalledTimes(2);
  });
});
