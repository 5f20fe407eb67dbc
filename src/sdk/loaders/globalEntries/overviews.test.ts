/*
 * Runs the home screen loaders against a real SDK whose state is filled by hand and whose network
 * is down apart from two fixed answers, so the results must come from held data. `listOf` builds a
 * tagged list with a `hold` function for its records, `start` puts these holdings into the store
 * in order, and the returned `load` calls a loader by name. The tests then compare whole results,
 * often after changing the clock or one held value. Time zone, console, clock and SDK are reset by
 * the hooks.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userViewModi } from '../../../shared/constants/views';
import { type AppType, CODES, ELEMENT_CATEGORIES, type ElementCategoryName } from '../../../shared/records';
import { categoryOf, makeElement, makeEntry, makeUuid } from '../../../shared/testing/listFixture';
import { startSdk, type TestSdk } from '../../testing';

/** A value in the SDK's state: kind, identifiers, value. */
type Holding = [kind: string, identifiers: object, value: unknown];

let sdk: TestSdk | undefined;
const zone = process.env.TZ;
beforeAll(() => {
  // Day limits depend on the local zone, so a fixed one makes the expected counts the same on each
  // machine.
  process.env.TZ = 'America/New_York';
});
afterAll(() => {
  // Assigning undefined to an environment variable would store the text "undefined", so an unset
  // zone has to be deleted.
  if (zone === undefined) delete process.env.TZ;
  else process.env.TZ = zone;
});
beforeEach(() => {
  for (const method of ['log', 'info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => {
  // Optional, since a test can fail before it has started an SDK.
  sdk?.close();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function start(holdings: Holding[]) {
  const running = startSdk({
    fetch: async (url) => {
      if (String(url).endsWith('/elementcategories')) return Response.json(ELEMENT_CATEGORIES);
      if (String(url).endsWith('/backgrounds')) return Response.json([]);
      // The error `fetch` throws when there is no connection, so the SDK behaves as if offline.
      throw new TypeError('Failed to fetch');
    },
  });
  // Stored before the holdings are applied, so the SDK is closed even if one of them fails.
  sdk = running;
  const hold = (...[kind, identifiers, value]: Holding) => running.components.inMemoryDb.update(kind, identifiers, value);
  for (const holding of holdings) await hold(...holding);
  return { hold, load: (name: string, params?: object) => running.load('GLOBAL_ENTRIES', {}, params, name) };
}

/**
 * Spread into a record to mark it as deleted; the statistics are expected to leave such entries
 * out of their counts.
 */
const removed = { deprecated_at: '2024-01-01T00:00:00.000Z' };
const signedIn = (id: number, settings = {}): Holding => ['CURRENT_USER', {}, { id, fullname: 'Ada', settings }];

/** Creates a list of an edition with its tags, its fields by type and tag, and its entries. */
function listOf(appType: AppType, id: number, tag: string, elements: [type: ElementCategoryName, tag: string, changes?: object][]) {
  const tagged = (name: string) => [{ appType, tag: name }];
  const list = { id, shortId: `l${id}`, workspaceId: 1, name: `List ${id}`, sortOrder: id, resourceTags: tagged(tag) };
  // Marks the list as synchronized, which makes it available offline. A list that is passed
  // without these holdings serves as one that is not. Entry ids follow from the position: the
  // eighth entry of list 1 is 107.
  const hold = (entries: object[]): Holding[] => [
    ['LIST_SYNCHRONIZATION', { listId: id }, { listId: id, wasSynchronizedAtLeastOnce: true }],
    [
      'LIST_ELEMENTS',
      { listId: id },
      elements.map(([type, name, changes]) => makeElement(type, { listId: id, resourceTags: tagged(name) as any, ...changes })),
    ],
    ['LIST_ENTRIES', { listId: id }, entries.map((values, index) => makeEntry(id * 100 + index, { listId: id, ...values }))],
  ];
  return { list, hold };
}

const stage = (appType: AppType) => ({
  elementData: { predefinedCategories: ['todo', 'done'].map((tag, id) => ({ id, name: tag, resourceTags: [{ appType, tag }] })) },
});
const [todo, done] = [{ Categories_categories: [0] }, { Categories_categories: [1] }];
const taskFields = (appType: AppType): Parameters<typeof listOf>[3] => [
  ['Categories', 'stage', stage(appType)],
  ['Date', 'dueDate'],
  ['Persons', 'assignments'],
];

test('counts open tasks by day in the calendar and for the signed-in user', async () => {
  // Half an hour before midnight in the user's time zone. In UTC it is already Wednesday.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-11T03:30:00.000Z') });
  const { list, hold: withEntries } = listOf('pemmo', 1, 'list', taskFields('pemmo'));
  // A plain day has 10 characters; anything longer carries a time.
  const due = (Date_date: string) => ({ ...todo, Date_date, Date_hasTime: Date_date.length > 10 });
  // Lists 2 and 3 have no synchronization record, so they should not show up. Entry 107 has a tag,
  // while the assignment of 106 is empty and must not count as tagged.
  const { hold, load } = await start([
    signedIn(7),
    ['WORKSPACES_WITH_LISTS', {}, [{ id: 1, name: 'Home', lists: [list, { ...list, id: 2 }, { ...list, id: 3, isBuilding: true }] }]],
    [
      'USER_TAG_ASSIGNMENTS',
      {},
      [
        { id: 1, listId: 1, listEntryId: 107, tagIds: [5] },
        { id: 2, listId: 1, listEntryId: 106, tagIds: [] },
      ],
    ],
    ...withEntries([
      due('2026-03-09'),
      { ...due('2026-03-09'), ...done },
      due('2026-03-11T03:59:00.000Z'),
      due('2026-03-11T04:01:00.000Z'),
      due('2026-03-16'),
      due('2026-03-17'),
      { Persons_persons: [7, 8] },
      { Persons_persons: [8], Categories_categories: [0, 1] },
      { ...due('2026-03-09'), ...removed },
    ]),
  ]);
  // Shortens each result to "total/overdue" and drops the zeros, so the expectations name only
  // what has tasks.
  const count = async () => {
    const { byListId, byViewType } = await load('loadStatisticsForPemmoApp');
    const named = Object.entries(userViewModi).map(([name, type]) => [name, byViewType[type]]);
    const texts = [...named, ...Object.entries(byListId)].map(([name, { total, overdue }]: any) => [name, `${total}/${overdue}`]);
    return Object.fromEntries(texts.filter(([, text]) => text !== '0/0'));
  };

  // Of nine entries, one is removed and one is done, which leaves 7. The agenda has the overdue
  // one, 23:59 today, 00:01 tomorrow and 16 March, six days ahead; 17 March is one day too far.
  // Today has the first two of these.
  const tuesday = {
    1: '7/1',
    USER_ALL: '7/1',
    USER_DONE: '1/0',
    USER_AGENDA: '4/1',
    USER_TODAY: '2/1',
    USER_ASSIGNMENTS: '1/0',
    USER_TAGS: '1/0',
  };
  expect(await count()).toEqual(tuesday);
  // Exactly midnight in New York. The task of 23:59 becomes overdue, the one of 00:01 is now due
  // today, and 17 March enters the agenda.
  vi.setSystemTime(new Date('2026-03-11T04:00:00.000Z'));
  const wednesday = { ...tuesday, 1: '7/2', USER_ALL: '7/2', USER_AGENDA: '5/2', USER_TODAY: '3/2' };
  expect(await count()).toEqual(wednesday);
  await hold(...signedIn(8));
  // User 8 is assigned to two entries, user 7 to only one of them.
  expect(await count()).toEqual({ ...wednesday, USER_ASSIGNMENTS: '2/0' });
  // Without its synchronization record the list is no longer available offline, although its
  // entries are still held.
  await hold('LIST_SYNCHRONIZATION', { listId: 1 }, null);
  expect(await load('loadStatisticsForPemmoApp')).toEqual({ byListId: {}, byViewType: {} });
  expect(await load('loadDataForPemmoAppWidget')).toEqual({});
});

test('the widget shows the inbox, the smart lists and the other lists, with up to a hundred tasks each', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T12:00:00.000Z') });
  const [lists, inbox] = [listOf('pemmo', 1, 'list', taskFields('pemmo')), listOf('pemmo', 2, 'inbox', taskFields('pemmo'))];
  const other = listOf('pemmo', 3, 'list', []);
  const { USER_TODAY, USER_ALL, USER_AGENDA, USER_TAGS } = userViewModi;
  // Covers the settings side by side: one smart list hidden, one visible, one automatic, and the
  // agenda without a setting. Workspace 4 is sorted before workspace 1, against the order in which
  // they are held.
  const { load } = await start([
    signedIn(7, {
      sortedWorkspaceIds: [4, 1],
      smartListsVisibility: { [USER_ALL]: 'hidden', [USER_TAGS]: 'visible', [USER_TODAY]: 'auto' },
    }),
    [
      'WORKSPACES_WITH_LISTS',
      {},
      [
        { id: 1, name: 'Home', lists: [lists.list, inbox.list] },
        { id: 4, name: 'Work', lists: [{ ...other.list, workspaceId: 4 }] },
      ],
    ],
    ...lists.hold(Array.from({ length: 150 }, (_, index) => ({ ...todo, displayString: `${index}`, sortOrder: `${150 - index}` }))),
    // This week ends on Saturday, and the next seven days end on Monday.
    ...inbox.hold(['2026-03-15', '2026-03-14', '2026-03-09'].map((Date_date) => ({ Date_date, displayString: Date_date }))),
    ...other.hold([{}]),
  ]);

  const { lists: groups } = await load('loadDataForPemmoAppWidget');
  const shown = groups.map(({ key, isInbox, tasks }: any) => [key, isInbox, tasks.length]);
  // The inbox comes first, then the smart lists, then the lists by workspace order. The visible
  // tags view stays although it is empty, and the hidden one is missing. List 3 has an entry but
  // no task fields, so it shows no tasks, and the 150 tasks of list 1 are cut to 100.
  expect(shown).toEqual([
    ['list_2', true, 3],
    [`view_${USER_TAGS}`, undefined, 0],
    [`view_${USER_TODAY}`, undefined, 1],
    [`view_${USER_AGENDA}`, undefined, 2],
    ['list_3', undefined, 0],
    ['list_1', undefined, 100],
  ]);
  // The entries are held with the latest date first, so this also proves the sorting by date. The
  // 15th is left out, as it is after this Saturday.
  expect(groups[3].tasks.map(({ displayString, isOverdue }: any) => [displayString, isOverdue])).toEqual([
    ['2026-03-09', true],
    ['2026-03-14', false],
  ]);
  // The sort orders run from 150 down to 1, so the entry created last comes first, and its text
  // order arrives as a number.
  expect(groups[5].tasks[0]).toMatchObject({ displayString: '149', sortOrder: 1, isStarred: false, listName: 'List 1' });
});

test('projects: overdue work is due today, and work continues until its end', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T12:00:00.000Z') });
  const project = listOf('corvano', 1, 'project', [...taskFields('corvano'), ['Number', 'workload']]);
  // Has task fields but no workload field, unlike the project above.
  const bare = listOf('corvano', 2, 'project', taskFields('corvano'));
  const { hold, load } = await start([
    signedIn(7),
    ['WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists: [project.list, bare.list, { ...bare.list, id: 3 }] }]],
    ...project.hold([
      {},
      { ...todo, Date_date: '2026-03-01', Number_number: 5, Persons_persons: [7] },
      { ...done, Date_date: '2026-03-01', Number_number: 10 },
      { ...done, Date_date: '2026-03-01', Date_duration: '10 day', Number_number: 20, Persons_persons: [7] },
      { Categories_categories: [0, 1], Date_date: '2026-03-16', Number_number: 0 },
      removed,
    ]),
    ...bare.hold([{}]),
  ]);
  // List 3 has no held data and 99 does not exist; neither may appear in the result. The default
  // workload of 2 applies to the empty entry of list 1.
  const ask = { sources: [{ listId: 1 }, { listId: 2 }, { listId: 3 }, { listId: 99 }], defaultWorkload: 2 };
  const block = (total: number, totalWorkload: number, totalDone: number, totalWorkloadDone: number) => ({
    total,
    totalWorkload,
    totalDone,
    totalWorkloadDone,
  });

  const result = await load('loadAggregationsForCorvanoDashboard', ask);
  // The workload is 2 + 5 + 10 + 20 + 0 = 37, of which 30 is done. Today has the overdue task (5)
  // and the finished one that runs for ten days from 1 March (20); the other finished task is past
  // and not late. The week adds 16 March with a workload of 0. The entry in both categories makes
  // their counts add up to 6 for 5 entries, and it is not counted as done.
  expect(result).toEqual({
    ...block(5, 37, 2, 30),
    today: block(2, 25, 1, 20),
    week: block(3, 25, 1, 20),
    assignedToMe: { ...block(2, 25, 1, 20), today: block(2, 25, 1, 20), week: block(2, 25, 1, 20) },
    byListId: {
      1: {
        total: 5,
        totalWorkload: 37,
        totalPerCategory: { [-1]: 1, 0: 2, 1: 3 },
        totalWorkloadPerCategory: { [-1]: 2, 0: 5, 1: 30 },
      },
      2: { total: 0, totalWorkload: 0, totalPerCategory: {}, totalWorkloadPerCategory: {} },
    },
  });

  // an error only affects its own caller
  const [refused, next] = await Promise.allSettled([{}, ask].map((params) => load('loadAggregationsForCorvanoDashboard', params)));
  expect([refused.status, next]).toEqual(['rejected', { status: 'fulfilled', value: result }]);
  await hold('CURRENT_USER', {}, null);
  // With nobody signed in, no task counts as the user's own.
  expect((await load('loadAggregationsForCorvanoDashboard', ask)).assignedToMe.total).toBe(0);
});

test('counts values that are equal to names of object properties', async () => {
  // On a plain object, looking up "constructor" finds an inherited function, and assigning to
  // "__proto__" changes the prototype instead of adding a key. Counting by such names must not be
  // affected by either.
  const names = ['constructor', '__proto__', 'toString'];
  const categories = names.map((name, id) => ({ id, name }));
  const candidates = listOf('selvaro', 1, 'candidates', [
    ['Categories', 'candidateSkills'],
    ['Textfield', 'candidatePreferredLocation'],
    ['Number', 'candidateDesiredSalary'],
  ]);
  const jobs = listOf('selvaro', 2, 'jobs', [['Persons', 'jobAssignments']]);
  const { load } = await start([
    ['WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists: [candidates.list, jobs.list], resourceTags: [{ appType: 'selvaro', tag: 'agency' }] }]],
    ...candidates.hold([...names, names[1], null].map((Textfield_text) => ({ Textfield_text, Categories_categories_sort: categories }))),
    ...jobs.hold([{ Persons_persons_sort: [{ id: 7, displayname: 'Ada' }] }, {}, removed]),
  ]);

  const { perList } = (await load('loadAggregationsForSelvaroDashboard'))[1];
  // Fields are looked up by the id of their element category, which the fixture's lists have at
  // most once each.
  const bucketsOf = (listId: number, type: ElementCategoryName) => Object.entries(perList[listId].perElement[categoryOf(type).id].perValue);
  expect(perList[1]).toMatchObject({ id: 1, shortId: 'l1', name: 'List 1', count: 5 });
  // Three fields are defined, but the salary gets no counts per value.
  expect(Object.keys(perList[1].perElement)).toHaveLength(2);
  // The repeated name gives "__proto__" a count of 2, and the entry without text gets a bucket of
  // its own with a null id.
  expect(bucketsOf(1, 'Textfield')).toEqual([
    ['constructor', { id: 'constructor', name: 'constructor', count: 1 }],
    ['__proto__', { id: '__proto__', name: '__proto__', count: 2 }],
    ['toString', { id: 'toString', name: 'toString', count: 1 }],
    ['null', { id: null, name: null, count: 1 }],
  ]);
  expect(bucketsOf(1, 'Categories')).toEqual(categories.map((category) => [`${category.id}`, { ...category, count: 5 }]));
  // The removed job is not counted, and the unassigned one adds to the total without creating a
  // bucket.
  expect([perList[2].count, bucketsOf(2, 'Persons')]).toEqual([2, [['7', { id: 7, name: 'Ada', count: 1 }]]]);
});

test('merges categories with the same name in several lists, and uses the colour of the last one', async () => {
  // The colour contains the list id, so the result reveals which list it was taken from.
  const withCategories = (listId: number, ...categories: [name: string, sortOrder: number][]) =>
    listOf('fendra', listId, 'list', [
      [
        'Categories',
        'stage',
        {
          elementData: {
            predefinedCategories: categories.map(([name, sortOrder]) => ({
              listId,
              name,
              sortOrder,
              colorHex: `#${listId}`,
              resourceTags: [],
            })),
          },
        },
      ],
    ]);
  const first = withCategories(1, ['Open', 1], ['__proto__', 2]);
  const second = withCategories(2, ['Open', 3], ['constructor', 2]);
  const { load } = await start([
    ['WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists: [first.list, second.list] }]],
    ...first.hold([]),
    ...second.hold([]),
  ]);
  const { id } = categoryOf('Categories');
  const merge = (...sources: object[]) => load('loadVirtualCategories', { sources });

  // Names the stage field once by tag and once by id, and asks for list 2 first to show that the
  // order of the sources has no influence on which list is last.
  const merged = await merge(
    { listId: 2, categoryElementResourceTag: { appType: 'fendra', tag: 'stage' } },
    { listId: 1, categoryElementId: id },
  );
  // "Open" has position 1 in the first list and 3 in the second. It comes after the two names at
  // position 2, so the position is taken from the last list just like the colour.
  expect(merged.map(({ key, colorHex, listIds }: any) => [key, colorHex, listIds])).toEqual([
    ['__proto__', '#1', [1]],
    ['constructor', '#2', [2]],
    ['Open', '#2', [1, 2]],
  ]);
  // An unknown field gives an empty result, while a source that names no field at all is an error.
  expect(await merge({ listId: 1, categoryElementId: 999 })).toEqual([]);
  await expect(merge({ listId: 1 })).rejects.toMatchObject({
    message: 'Either categoryElementId or categoryElementResourceTag should be set',
  });
});

test('loads forms with their users and latest change', async () => {
  const { list, hold } = listOf('quessa', 1, 'results', []);
  const changed = (day: number) => ({ updated_at: `2026-03-0${day}T00:00:00.000Z` });
  const view = (id: number, type: number, changes: object) => ({ id, uuid: makeUuid(id), listId: 1, type, ...changes });
  const { FORM, LIST } = CODES.viewTypes;
  // The second list is not held and must be missing from the result. The list view has the latest
  // date of all, to show that only forms are considered.
  const { load } = await start([
    [
      'WORKSPACES_WITH_LISTS',
      {},
      [
        {
          id: 1,
          lists: [
            { ...list, ...changed(1) },
            { ...list, id: 2 },
          ],
        },
      ],
    ],
    ...hold([changed(2), { ...changed(4), ...removed }]),
    ['VIEWS', { listId: 1 }, [view(1, FORM, changed(3)), view(2, FORM, removed), view(3, LIST, changed(9))]],
    [
      'ACCESSES_PER_LIST',
      { listId: 1 },
      [
        { id: 1, userId: 7 },
        { id: 2, userId: 8, groupId: null },
        { id: 3, groupId: 1 },
      ],
    ],
  ]);
  // Accesses count as users if their group is missing or null. The removed form is still among the
  // form views. The removed entry is not counted, yet its change on day 4 is the latest one, since
  // a removal is a change too.
  expect(await load('loadStatisticsForFormsApp')).toEqual({
    1: { listId: 1, users: 2, groups: 1, formViews: 2, entries: 1, lastUpdated: changed(4).updated_at },
  });
});

test('loads notebooks that are completely available offline, with sorted pages', async () => {
  const notes = listOf('quillory', 1, 'notes', [['Subentries', 'subpages']]);
  const tasks = listOf('quillory', 2, 'tasks', taskFields('quillory'));
  const resourceTags = [{ appType: 'quillory', tag: 'notebook' }];
  const notebook = (id: number, ...lists: object[]) => ({ id, name: 'My NOTES', created_at: 'then', resourceTags, lists });
  // Only the first notebook qualifies: the second refers to a list that is not held, the third has
  // no task list and the fourth has no lists.
  const { hold, load } = await start([
    [
      'WORKSPACES_WITH_LISTS',
      {},
      [notebook(1, notes.list, tasks.list), notebook(2, { ...notes.list, id: 3 }), notebook(3, notes.list), notebook(4)],
    ],
    ...notes.hold([
      ...Array.from({ length: 20 }, (_, index) => ({ displayString: `${index}`, Subentries_path: `${String.fromCharCode(120 - index)}` })),
      { Subentries_parents: [makeUuid(1)], Subentries_path: 'a', updated_at: '2026-03-05', updated_by_displayname: 'Ada' },
      { Subentries_path: 'a', ...removed },
    ]),
    ...tasks.hold([todo, done, { Categories_categories: [0, 1] }, { ...done, ...removed }]),
  ]);
  const load1 = async () => (await load('loadStatisticsForQuilloryApp'))[1];
  expect(Object.keys(await load('loadStatisticsForQuilloryApp'))).toEqual(['1']);
  // The paths run from "x" backwards, so sorting by path puts page 19 first, and the preview stops
  // after 15 lines at page 5. The subpage would sort before them but is neither counted nor
  // previewed, though it does supply the latest change. A task in both categories counts as done
  // here.
  expect(await load1()).toEqual({
    id: 1,
    created: 'then',
    name: 'my notes',
    updated: '2026-03-05',
    updatedBy: 'Ada',
    numberOfPages: 20,
    numberOfTasks: 3,
    numberOfDoneTasks: 2,
    pagesPreview: Array.from({ length: 15 }, (_, index) => 19 - index).join('\n'),
    wasSynchronizedAtLeastOnce: true,
  });
  for (const listId of [1, 2]) await hold('LIST_ENTRIES', { listId }, []);
  // Held but empty lists still yield the notebook, just without a last change or pages.
  expect(await load1()).toMatchObject({ updated: undefined, numberOfPages: 0, pagesPreview: '' });
});
