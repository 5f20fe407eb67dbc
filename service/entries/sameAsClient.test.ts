/*
 * Runs one list of actions on an offline client and on the real service, and demands after each
 * step that both hold the same entries. The set-up fills a store through a first client, closes
 * it, and opens a second one on that store which takes itself to be offline, so that its entries
 * come from its own calculation. The test then sends each step to both sides and compares the
 * results by uuid. Steps build on each other: later ones use entries that earlier ones created or
 * moved, so their order matters.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { makeStore, startSdk, type TestSdk } from '../../src/sdk/testing';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, makeList, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let sdk: TestSdk;
let list: TestList;

/**
 * The test reads the ids of these by position, as `open` and `done`, so a category added in front
 * would shift both.
 */
const predefinedCategories = [
  { name: 'Open', resourceTags: [{ tag: 'todo' }] },
  { name: 'Done', resourceTags: [{ tag: 'done' }] },
];
const fields = [
  { name: 'Below', elementcategory: 18 },
  { name: 'Needs', elementcategory: 19 },
  { name: 'Stage', elementcategory: 6, resourceTags: [{ tag: 'stage' }], elementData: { predefinedCategories } },
  { name: 'Due', elementcategory: 4 },
];

beforeAll(async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  [service, ada] = await startWith('Ada');
  list = await makeList(ada, fields);
  // Tagging comes before the requests below, so that the data copied into the client is fetched
  // when the service already knows the tag.
  await ask(ada, 'POST', 'users/me/resource-tags', { resourceTags: [{ resourceType: 'LIST', listId: list.id, tag: 'tasks' }] });

  const store = makeStore();
  const first = startSdk({ url: service.url, store });
  await first.command('loginViaToken', { token: ada.token });
  const { inMemoryDb } = first.components;
  const listId = list.id;
  await inMemoryDb.update('CURRENT_USER', {}, await ask(ada, 'GET', 'auth/currentuser'));
  await inMemoryDb.update('ELEMENTCATEGORIES', {}, await ask(ada, 'GET', 'elementcategories'));
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, await ask(ada, 'GET', 'users/me/workspacesWithLists'));
  // Nothing here loads the list through the client itself, so the record that says it was
  // synchronized is written by hand, along with its fields.
  await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: true }, { forcePersist: true });
  await inMemoryDb.update('LIST_ELEMENTS', { listId }, await ask(ada, 'GET', `${list.path}/elements`), { forcePersist: true });
  first.close();
  sdk = startSdk({ url: service.url, store, globals: { pretendToBeOffline: true } });
  // The store is read asynchronously. Without this wait, the first action could run before the
  // categories and fields are there.
  await sdk.components.inMemoryDb.initialLoad;
});
afterAll(async () => {
  sdk.close();
  await service.close();
  vi.restoreAllMocks();
});

/**
 * Returns the data that must be equal on client and server: columns that users see, and all values. Records inside an entry are
 * compared by name.
 */
function comparable(entry: Record<string, any>) {
  // A key with a hyphen is taken for the value of a field, since it begins with the uuid of that
  // field. Columns such as `created_at` have none and are dropped here; the few that count are
  // picked by name below.
  const values = Object.entries(entry).flatMap(([key, value]) => {
    // ids are assigned by the server, and positions at the top of a tree depend on them, which also affects the paths
    const isOwn = !key.includes('-') || key.endsWith('_textType') || key.endsWith('_sortOrder');
    // A missing value, null, [] and {} are treated alike, so a side that stores an empty list
    // equals one that stores nothing. 0, false and '' are kept and compared.
    const isEmpty = (value ?? null) === null || (typeof value === 'object' && !Object.keys(value).length);
    if (isOwn || isEmpty) return [];
    return [[key, key.endsWith('_sort') ? value.map((record: any) => record?.name ?? record?.displayString) : value]];
  });
  // Both sides may note different times for a removal, so just the fact of it is compared.
  // `Number` makes a position equal whether it is held as text or as a number.
  const { displayString, sortOrder, deprecated_at, created_by_displayname: author } = entry;
  return { displayString, author, sortOrder: Number(sortOrder), isRemoved: Boolean(deprecated_at), ...Object.fromEntries(values) };
}

/**
 * Keyed by uuid, the result doesn't depend on the order in which either side returns its entries,
 * while a missing or additional entry still fails the comparison.
 */
const byUuid = (entries: Record<string, any>[]) => Object.fromEntries(entries.map((entry) => [entry.uuid, comparable(entry)]));

it('changes entries in the same way as an offline client', async () => {
  const listId = list.id;
  const { Below, Needs, Stage, Due } = list.byName;
  // The uuids are chosen here and sent to both sides. Ids given by each side could not be matched
  // with each other.
  const [a, b, c, d, e, f, g] = Array.from({ length: 7 }, uuid);
  const [open, done] = Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const stage = `${Stage.uuid}_categories`;
  const entry = (id: string, title: string, values = {}) => ({ uuid: id, listId, [list.title]: title, ...values });
  const steps: [string, object, unknown][] = [
    ['CREATE_LIST_ENTRY', { listId, uuid: a }, entry(a, 'A')],
    [
      'CREATE_LIST_ENTRY',
      { listId, uuid: b },
      entry(b, 'B', { sortOrder: 'highest', [stage]: [open], [`${Due.uuid}_date`]: '2024-03-05' }),
    ],
    ['CREATE_LIST_ENTRIES_BULK', { listId }, { entries: [entry(c, 'C'), entry(d, 'D')] }],
    ['CREATE_SUBENTRY', { listId, uuid: a }, { subentry: entry(e, 'E', { [stage]: [open], sortOrder: 50 }), listElementUuid: Below.uuid }],
    [
      'CREATE_SUBENTRIES_BULK',
      { listId, uuid: a },
      {
        subentryWrappers: [{ entry: entry(f, 'F', { sortOrder: 51 }) }, { entry: entry(g, 'G', { sortOrder: 52 }), targetDepth: 2 }],
        listElementUuid: Below.uuid,
        beforeAnchorUuid: null,
      },
    ],
    ['UPDATE_LIST_ENTRY', { listId, uuid: a }, { [list.title]: 'A!', [stage]: [done] }],
    ['UPDATE_LIST_ENTRY', { listId, uuid: b }, { [list.title]: 'B!' }],
    ['UPDATE_LIST_ENTRY', { listId, uuid: g }, { [stage]: [open], [`${Needs.uuid}_references`]: [b, c] }],
    ['REORDER_LIST_ENTRY', { listId, uuid: a }, { beforeAnchorUuid: b, elementIdX: Stage.id, valuesX: [open] }],
    ['REORDER_LIST_ENTRY', { listId, uuid: c }, { beforeAnchorUuid: null }],
    [
      'UPDATE_PATH_OF_LIST_ENTRY',
      { listId, uuid: d },
      { beforeAnchorAllId: f, elementAllId: Below.uuid, targetDepth: 1, connected: false },
    ],
    [
      'UPDATE_PATH_OF_LIST_ENTRY',
      { listId, uuid: e },
      { beforeAnchorAllId: g, elementAllId: Below.uuid, targetDepth: 2, connected: false },
    ],
    [
      'UPDATE_PATH_OF_LIST_ENTRY',
      { listId, uuid: f },
      { beforeAnchorAllId: null, elementAllId: Below.uuid, targetDepth: 0, connected: true },
    ],
    ['DEPRECATE_LIST_ENTRY', { listId, uuid: f }, { deprecated_at: new Date(), removeEntriesFromReferences: false }],
    ['UPDATE_LIST_ENTRY', { listId, uuid: a }, { [`${Below.uuid}_references`]: [b] }],
    // the first entry is a descendant of the other one
    ['DEPRECATE_LIST_ENTRIES', { listId }, { listEntryUuids: [b, a], shouldDeleteAll: false }],
    ['RESTORE_LIST_ENTRIES', { listId }, { listEntryUuids: [b, a], shouldRestoreAll: false }],
  ];
  for (const [action, identifiers, payload] of steps) {
    await sdk.dispatch({ action, identifiers, payload } as never);
    // The offline client keeps its change to itself, so the service must be sent the same action
    // separately.
    await ask(ada, 'POST', 'actions', { actions: [{ action, identifiers, payload }] });
    const held = Object.values(sdk.components.optimisticState.getData().entriesPerList[listId] ?? {}) as Record<string, any>[];
    // Comparing after each step shows the first one that diverges, and the action passed as the
    // message names it.
    expect(byUuid(held), action).toEqual(byUuid(await list.all()));
  }
  // Equality would also hold if both sides had lost the link, so this checks that `b` is still
  // below `a` after both were removed and restored.
  expect((await list.byTitle())['A!'][`${Below.uuid}_references`]).toEqual([b]);
});
