/*
 * Sends the requests that change, move, copy, delete, search and count many entries at once, and
 * compares the answers and the lists read back afterwards. Each test makes lists of its own, but
 * the service and Ada are shared by the whole file, so a request across all lists of a user also
 * meets what earlier tests have left behind. Values are found under keys that join the uuid of a
 * field with a suffix such as `_categories`, which is why the tests build their keys from the
 * lists they have just made.
 */
import { sortBy } from 'lodash-es';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { shareList } from '../../tests/fixtures/lists';
import { signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, meet, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let ben: TestUser;
beforeAll(async () => {
  [service, ada, ben] = await startWith('Ada', 'Ben');
});
afterAll(() => service.close());

const titles = (entries: any[]) => entries.map(({ displayString }) => displayString);

it('creates trees of subentries, and moves entries within them', async () => {
  const list = await makeList(ada, [{ name: 'Below', elementcategory: 18 }]);
  const { uuid: tree } = list.byName.Below;
  const parent = await list.add('A');
  const other = await list.add('B');
  // Depth counts from the root of the tree: A is at 0, its subentries are at 1. An entry without
  // `targetDepth` ends up directly below the entry in the path.
  const wrap = (title: string, targetDepth?: number) => ({ entry: { uuid: uuid(), [list.title]: title }, targetDepth });
  const path = `${list.path}/entries/${parent.uuid}/elements/${tree}`;
  // The order matters, because A1a at depth 2 goes below the entry before it, A1. A2 returns to
  // depth 1 and so becomes a sibling of A1.
  const response = await ask(ada, 'POST', `${path}/subentries-bulk`, [wrap('A1'), wrap('A1a', 2), wrap('A2', 1)]);
  // A1a is missing here, since the parent refers to its direct subentries alone.
  expect(titles(response.parentEntry[`${tree}_references_sort`])).toEqual(['A1', 'A2']);
  // Without an anchor the new entry comes first, so A0 gets 1.1 and pushes A1 from 1.1 to 1.2.
  await ask(ada, 'POST', `${path}/subentries?beforeAnchorUuid=null`, { uuid: uuid(), [list.title]: 'A0' });
  const places = async () =>
    Object.fromEntries(
      Object.entries(await list.byTitle()).map(([title, entry]) => [title, entry[`${tree}_path`].replaceAll('00000', '')]),
    );
  expect(await places()).toEqual({ A: '1', B: '2', A0: '1.1', A1: '1.2', A1a: '1.2.1', A2: '1.3' });

  // Puts an entry behind the anchor at the given depth, or at the very start if the anchor is
  // null. It uses `request` instead of `ask` because the last move reads the code from the body of
  // an error.
  const move = (title: string, anchor: string | null, targetDepth: number) =>
    list.byTitle().then((all) =>
      ada.request('PUT', `/api/v1/${list.path}/entries/${all[title].uuid}/path`, {
        elementAllId: tree,
        beforeAnchorAllId: anchor && all[anchor].uuid,
        targetDepth,
        connected: false,
      }),
    );
  const moved = (await move('B', 'A1a', 1)).body;
  expect(titles(moved.entries)).toContain('B');
  // B follows A1a but at depth 1, so it comes after the whole branch of A1 and takes 1.3. A2 moves
  // on to 1.4, and the root place 2 is vacant.
  expect(await places()).toEqual({ A: '1', A0: '1.1', A1: '1.2', A1a: '1.2.1', B: '1.3', A2: '1.4' });
  await move('A1', null, 0);
  // A1 has taken A1a along to the root. A is now second, and its remaining subentries are numbered
  // anew without a gap: 2.1, 2.2 and 2.3.
  expect(await places()).toEqual({ A1: '1', A1a: '1.1', A: '2', A0: '2.1', B: '2.2', A2: '2.3' });
  // B is at 2.2 by now, inside the branch of A, so A would end up below itself. Depth 3 would also
  // be two levels below B, which is at depth 1.
  expect((await move('A', 'B', 3)).body.error.code).toBe('C21');
  expect(other.id).toBeGreaterThan(0);
});

it('gives entries from another list positions of their own, also archived ones', async () => {
  const [from, to] = [await makeList(ada), await makeList(ada)];
  const [a, b] = [await from.add('A', { sortOrder: 1 }), await from.add('B', { sortOrder: 2 })];
  for (const title of ['C', 'D']) await to.add(title, { sortOrder: 'highest' });
  await ask(ada, 'DELETE', `${from.path}/entries/${b.uuid}`, {});
  // B is named before A, yet the copies arrive as A, B: their order in the source list counts, not
  // the order in the request. With `deprecateSourceEntries` false the originals stay where they
  // are.
  const copy = { listEntryUuids: [b.uuid, a.uuid], deprecateSourceEntries: false };
  await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, copy);
  const order = async (list = to) =>
    sortBy(Object.values(await list.byTitle()), ['sortOrder', 'id']).map(({ displayString }) => displayString);
  expect(await order()).toEqual(['C', 'D', 'A', 'B']);
});

it('keeps the tree of entries that are moved to another list together', async () => {
  const tree = { name: 'Below', elementcategory: 18 };
  const [from, to] = [await makeList(ada, [tree]), await makeList(ada, [tree])];
  const parent = await from.add('Parent');
  const path = `${from.path}/entries/${parent.uuid}/elements/${from.byName.Below.uuid}/subentries-bulk`;
  const [child, other] = ['Child', 'Other'].map((title) => ({ uuid: uuid(), [from.title]: title }));
  await ask(ada, 'POST', path, [{ entry: child }, { entry: other }]);
  // The child is named before its parent, and still has to find the parent's copy. Other is not
  // named at all, but leaves the source list together with its parent, which is why that list is
  // empty below.
  await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [child.uuid, parent.uuid] });
  const { Parent, Child } = await to.byTitle();
  const key = `${to.byName.Below.uuid}_parents`;
  expect([Parent[key], Child[key]]).toEqual([[], [Parent.uuid]]);
  expect(Object.keys(await from.byTitle())).toEqual([]);
  await ask(ada, 'PUT', `${to.path}/moveToList/${from.id}`, { listEntryUuids: [Parent.uuid] });
  // After two moves the origin is still the very first entry, not the one that was in the second
  // list in between.
  expect((await from.byTitle()).Parent.origin_created_at).toBe(parent.created_at);
});

it('changes a value of several entries, and rejects operators that the field does not support', async () => {
  const list = await makeList(ada, [
    { name: 'Tags', elementcategory: 6, elementData: { predefinedCategories: [{ name: 'x' }, { name: 'y' }, { name: 'z' }] } },
    { name: 'Done', elementcategory: 5 },
  ]);
  const tags = list.byName.Tags;
  const [x, y, z] = tags.elementData.predefinedCategories.map(({ id }: any) => id);
  const key = `${tags.uuid}_categories`;
  const [one, two] = [await list.add('1', { [key]: [x] }), await list.add('2', { [key]: [y] })];
  // With `selectAll` false the change applies to the entries in `listEntryUuids`. With `selectAll`
  // true it applies to all entries except those.
  const change = (action: string, body: object) =>
    ask(ada, 'PUT', `${list.path}/elements/${tags.id}/entries/filter/${action}`, {
      listEntryUuids: [],
      filter: {},
      returnLimit: 100,
      ...body,
    });
  const values = async () => Object.values(await list.byTitle()).map((entry) => entry[key]);
  await change('add', { selectAll: true, value: [z] });
  expect(await values()).toEqual([
    [x, z],
    [y, z],
  ]);
  await change('remove', { listEntryUuids: [two.uuid], selectAll: false, value: [z] });
  await change('replace', { selectAll: true, value: [x], replaceWith: [y] });
  // The first entry had [x, z]: x is taken out and y is added at the end, which gives [z, y]. The
  // second had [y] left after the removal of z and contains no x, so it stays as it is.
  expect(await values()).toEqual([[z, y], [y]]);
  await change('set', { listEntryUuids: [one.uuid], selectAll: true, value: [] });
  // The first entry is the exception here and keeps its labels, while the second is emptied.
  expect(await values()).toEqual([[z, y], []]);
  // Done takes a single value, so there is nothing to add to, and the request is refused instead
  // of setting the value.
  expect(
    await codeOf(ada, 'PUT', `${list.path}/elements/${list.byName.Done.id}/entries/filter/add`, { listEntryUuids: [], value: true }),
  ).toBe('C21');
});

it('assigns people who have left the list only to entries that they had before', async () => {
  // Hides the Ben of the whole file. This one loses his access below, while the other is invited
  // to lists in a later test.
  const ben = await signUp(service, 'Ben');
  const list = await makeList(ada, [{ name: 'Who', elementcategory: 14 }]);
  const access = await shareList(ada, { ...list, shortId: '', workspaceId: 0, titleKey: list.title }, ben);
  const who = `${list.byName.Who.uuid}_persons`;
  const [task, other] = [await list.add('Task', { [who]: [ben.id] }), await list.add('Other')];
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.uuid}`);
  const assign = async (entry: { uuid: string }, persons: number[]) =>
    (await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [who]: persons }))[who];
  expect(await assign(task, [])).toEqual([]);
  // The task was emptied one step before. What counts is therefore that Ben had been assigned to
  // it at some time, not that he still is.
  expect(await assign(task, [ben.id])).toEqual([ben.id]);
  // Ben never had this entry, so he is dropped from the value without an error.
  expect(await assign(other, [ben.id])).toEqual([]);
  // whoever has the entry keeps it
  await assign(other, [ada.id]);
  // Dropping Ben would leave nobody, and the entry would lose Ada through a change that could not
  // be made. The old value stays instead.
  expect(await assign(other, [ben.id])).toEqual([ada.id]);
  // Moving an entry to another column of a board sets the value of a field too, so the same rule
  // has to hold on this path.
  const toColumn = { elementIdX: list.byName.Who.id, valuesX: [ben.id] };
  await ask(ada, 'PUT', `${list.path}/entries/${other.uuid}/reorder`, toColumn);
  expect((await list.byTitle()).Other[who]).toEqual([ada.id]);
  // Ada is shared with the later test that asks for everything assigned to her and expects a
  // single entry. Without this step it would find Other as well.
  await assign(other, []);
});

it('removes, restores, copies and deletes selected entries', async () => {
  const list = await makeList(ada);
  // C is made as well but needs no name, as it is reached through the selection of all entries.
  const [a, b] = [await list.add('A'), await list.add('B'), await list.add('C')];
  const post = (path: string, body: object) => ask(ada, 'POST', `${list.path}/${path}`, { listEntryUuids: [], ...body });
  // `shouldDeleteAll` turns the listed entries into exceptions, so A stays and the other two are
  // removed.
  expect(titles(await post('entries/delete/filter', { listEntryUuids: [a.uuid], shouldDeleteAll: true })).sort()).toEqual(['B', 'C']);
  await post('deprecated-entries/restore/filter', { listEntryUuids: [b.uuid] });
  expect(Object.keys(await list.byTitle())).toEqual(['A', 'B']);
  // C is still removed at this point, so "all" means A and B.
  expect(titles(await post('entries/copy/filter', { shouldCopyAll: true }))).toEqual(['B', 'A']);
  // live entries are never deleted permanently
  expect(titles((await post('deprecated-entries/delete/filter', { shouldDeleteAll: true })).entries)).toEqual(['C']);
  // A, B and their two copies are left. C is gone for good.
  expect(await list.all()).toHaveLength(4);
});

it('removes deleted entries from the references and dependencies of others, also in other lists', async () => {
  const list = await makeList(ada, [{ name: 'After', elementcategory: 19 }]);
  // The field About in the second list refers to entries of the first, which is identified by its
  // uuid.
  const { uuid: childListUUID } = await ask(ada, 'GET', list.path);
  const other = await makeList(ada, [{ name: 'About', elementcategory: 16, elementData: { childListUUID } }]);
  const [kept, one, two] = [await list.add('Kept'), await list.add('One'), await list.add('Two')];
  const uuids = [kept.uuid, one.uuid, two.uuid];
  const after = list.byName.After.uuid;
  // Last depends on three entries and has a tag for one of them, so the test can tell whether the
  // tag disappears along with its reference.
  const last = await list.add('Last', {
    [`${after}_references`]: uuids,
    [`${after}_tags`]: { [one.uuid]: { type: 'ss', lag: '1 day', text: '' } },
  });
  const note = await other.add('Note', { [`${other.byName.About.uuid}_references`]: uuids });

  // Both entries are removed here, but just One is then deleted permanently. Removal alone leaves
  // references intact, since the entry can be restored: Two is still listed below, while One and
  // its tag are gone.
  for (const { uuid: gone } of [one, two]) await ask(ada, 'DELETE', `${list.path}/entries/${gone}`, {});
  await ask(ada, 'DELETE', `${list.path}/deprecated-entries/${one.uuid}`);
  expect(await ask(ada, 'GET', `${list.path}/entries/${last.uuid}`)).toMatchObject({
    [`${after}_references`]: [kept.uuid, two.uuid],
    [`${after}_tags`]: {},
  });
  // Deletes Two through the selection instead of its own URL. Both ways have to clean up the
  // references, in this list and in the other one.
  await ask(ada, 'POST', `${list.path}/deprecated-entries/delete/filter`, { listEntryUuids: [], shouldDeleteAll: true });
  expect((await ask(ada, 'GET', `${list.path}/entries/${last.uuid}`))[`${after}_references`]).toEqual([kept.uuid]);
  expect((await ask(ada, 'GET', `${other.path}/entries/${note.uuid}`))[`${other.byName.About.uuid}_references`]).toEqual([kept.uuid]);
});

it('moves entries to another list with their values, and suggests the same list and fields next time', async () => {
  const stage = (...names: string[]) => ({
    name: 'Stage',
    elementcategory: 6,
    elementData: { predefinedCategories: names.map((name) => ({ name })) },
  });
  // The target field knows Old but not New, so the move has to match one label by name and create
  // the other.
  const [from, to] = [await makeList(ada, [stage('New', 'Old')]), await makeList(ada, [stage('Old')])];
  const value = (list: typeof from, entry: any) => entry[`${list.byName.Stage.uuid}_categories_sort`].map(({ name }: any) => name);
  const idOf = (name: string) => from.byName.Stage.elementData.predefinedCategories.find((option: any) => option.name === name).id;
  const entry = await from.add('Thing', { [`${from.byName.Stage.uuid}_categories`]: [idOf('Old'), idOf('New')] });
  const id = uuid();
  // `listEntryUuidMap` lets the caller choose the uuid of the moved entry, which is checked right
  // below.
  const [moved] = await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, {
    listEntryUuids: [entry.uuid],
    listEntryUuidMap: { [entry.uuid]: id },
    deprecateSourceEntries: true,
    suggestionsMap: {},
  });
  expect(moved).toMatchObject({
    uuid: id,
    displayString: 'Thing',
    originData: { uuid: entry.uuid, listName: 'Things', isListEntryDeprecated: true },
  });
  // The ids of labels differ between the two lists, so the names are compared. Their order is that
  // of the original value, Old before New.
  expect(value(to, moved)).toEqual(['Old', 'New']);
  expect(await from.byTitle()).toEqual({});
  expect(await ask(ada, 'GET', `${from.path}/lastTargetList`)).toMatchObject({ id: to.id });
  // The move was sent with an empty `suggestionsMap`. The fields are paired nevertheless, as both
  // are called Stage.
  const { suggestionsMap } = await ask(ada, 'GET', `${from.path}/elementMappingSuggestions/${to.id}`);
  expect(suggestionsMap[from.byName.Stage.uuid]).toBe(to.byName.Stage.uuid);
});

it('gives moved entries the label of the same color if several have its name', async () => {
  const predefinedCategories = ['#b0485c', '#2f7d52'].map((colorHex) => ({ name: 'Hall', colorHex }));
  const room = { name: 'Room', elementcategory: 6, elementData: { predefinedCategories } };
  const [from, to] = [await makeList(ada, [room]), await makeList(ada, [room])];
  const idsOf = ({ byName }: typeof from) => byName.Room.elementData.predefinedCategories.map(({ id }: { id: number }) => id);
  // Takes the second label on purpose: a match by name alone would stop at the first Hall and give
  // the wrong color.
  const entry = await from.add('Vase', { [`${from.byName.Room.uuid}_categories`]: [idsOf(from)[1]] });
  const [moved] = await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [entry.uuid] });
  expect(moved[`${to.byName.Room.uuid}_categories`]).toEqual([idsOf(to)[1]]);
});

it('gives moved values to the fields of the same name, and suggests another mapping only after it was confirmed', async () => {
  const [from, to] = [
    await makeList(ada, [
      { name: 'Start', elementcategory: 4 },
      { name: 'Due', elementcategory: 4 },
      { name: 'Cost', elementcategory: 2 },
    ]),
    await makeList(ada, [
      { name: 'Due', elementcategory: 4 },
      { name: 'Start', elementcategory: 4 },
      { name: 'Hours', elementcategory: 2 },
      { name: 'Price', elementcategory: 2 },
    ]),
  ];
  const key = (list: typeof from, name: string, part: string) => `${list.byName[name].uuid}_${part}`;
  const values = { [key(from, 'Start', 'date')]: '2024-03-05', [key(from, 'Due', 'date')]: '2024-03-08' };
  const path = `${from.path}/moveToList/${to.id}`;
  // Sends no mapping. Start and Due are in opposite order in the two lists, so pairing the date
  // fields by position would swap the two dates.
  const [moved] = await ask(ada, 'PUT', path, { listEntryUuids: [(await from.add('One', values)).uuid] });
  expect(moved).toMatchObject({ [key(to, 'Start', 'date')]: '2024-03-05', [key(to, 'Due', 'date')]: '2024-03-08' });

  const { Cost } = from.byName;
  const suggest = async (user = ada) => {
    const { suggestionsMap, confirmedElements } = await ask(user, 'GET', `${from.path}/elementMappingSuggestions/${to.id}`);
    return [suggestionsMap[Cost.uuid], confirmedElements];
  };
  const suggestionsMap = { [Cost.uuid]: to.byName.Price.uuid };
  await ask(ada, 'PUT', path, { listEntryUuids: [(await from.add('Two')).uuid], suggestionsMap });
  // Cost has no field of the same name in the target, so Hours, the first one of its category, is
  // suggested. The move to Price did not change that, because it was not confirmed.
  expect(await suggest()).toEqual([to.byName.Hours.uuid, []]);
  await ask(ada, 'PUT', path, { listEntryUuids: [(await from.add('Three')).uuid], suggestionsMap, confirmedElements: [Cost.uuid] });
  expect(await suggest()).toEqual([to.byName.Price.uuid, [Cost.uuid]]);

  // what others have confirmed is proposed, but not taken as confirmed
  for (const list of [from, to]) await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'listAdmin' });
  expect(await suggest(ben)).toEqual([to.byName.Price.uuid, []]);
  const byBen = { [Cost.uuid]: to.byName.Hours.uuid };
  const entry = await from.add('Four');
  await ask(ben, 'PUT', path, { listEntryUuids: [entry.uuid], suggestionsMap: byBen, confirmedElements: [Cost.uuid] });
  // Ben's own confirmation now takes precedence for him over what Ada has confirmed. The next
  // check makes sure that hers is not overwritten by it.
  expect(await suggest(ben)).toEqual([to.byName.Hours.uuid, [Cost.uuid]]);
  expect(await suggest()).toEqual([to.byName.Price.uuid, [Cost.uuid]]);
});

it('moves dates until all dependencies are met, and returns the critical path', async () => {
  const list = await makeList(ada, [
    { name: 'After', elementcategory: 19 },
    { name: 'Date', elementcategory: 4 },
  ]);
  const [after, date] = [list.byName.After.uuid, list.byName.Date.uuid];
  // Takes the entries that must come first, and stores their uuids as references. `tags` holds
  // type and lag by the uuid of such an entry; without a tag, the day after is early enough.
  const add = (title: string, day: string, needs: any[] = [], tags = {}) =>
    list.add(title, { [`${date}_date`]: day, [`${after}_references`]: needs.map(({ uuid }) => uuid), [`${after}_tags`]: tags });
  const dig = await add('Dig', '2024-03-05');
  const build = await add('Build', '2024-03-05', [dig]);
  const paint = await add('Paint', '2024-03-01', [build], { [build.uuid]: { type: 'sf', lag: '2 day', text: '' } });
  // the next day is late enough, regardless of the time
  await add('Morning', '2024-03-02T09:00:00Z', [await add('Evening', '2024-03-01T18:00:00Z')]);
  const path = `${list.path}/dependencies/${after}/dates/${date}`;
  const changed = await ask(ada, 'PUT', path, { strategy: 'moveLater' });
  // Build shares 5 March with Dig and moves to the 6th. Paint is measured against this new date,
  // not the old one, and lands three days later on the 9th, two of them due to the lag. Dig,
  // Evening and Morning already fit and are not returned.
  expect(changed.map((entry: any) => [entry.displayString, entry[`${date}_date`]])).toEqual([
    ['Build', '2024-03-06'],
    ['Paint', '2024-03-09'],
  ]);
  expect(await ask(ada, 'GET', `${path}/critical-paths`)).toEqual([{ uuids: [dig, build, paint].map(({ uuid }) => uuid) }]);
  // Paint depends on Build and Build on Dig, so this reference would close a circle in which no
  // date could ever be late enough.
  expect(await codeOf(ada, 'PUT', `${list.path}/entries/${dig.id}`, { [`${after}_references`]: [paint.uuid] })).toBe('DEPENDENCIES_CYCLE');
});

it('finds and sorts entries of several lists', async () => {
  const [one, two] = [
    await makeList(ada, [{ name: 'Who', elementcategory: 14 }]),
    await makeList(ada, [{ name: 'Due', elementcategory: 4 }]),
  ];
  const due = two.byName.Due;
  await one.add('Buy milk', { [`${one.byName.Who.uuid}_persons`]: [ada.id] });
  const milk = await two.add('milk', { [`${due.uuid}_date`]: '2024-03-05', [`${due.uuid}_duration`]: '2 day' });
  const found = await ask(ada, 'GET', 'entries/search?query=buy%20milk&limit=1');
  // 'Buy milk' contains both words and comes before 'milk', which the limit of 1 cuts off and
  // `thereAreMoreResults` announces. `lists` covers the returned entries, hence one list.
  expect(found).toMatchObject({ listEntries: [{ displayString: 'Buy milk' }], thereAreMoreResults: true, lists: [{ id: one.id }] });
  const sources = [one, two].map(({ id }) => ({ listId: id, filter: null, orderBy: [{ column: 'displayString', direction: 'desc' }] }));
  const page = await ask(ada, 'POST', 'users/me/entries', { sources });
  // The order applies across both lists: the entry of the second comes first, as the direction is
  // descending.
  expect([titles(page.listEntries), page.filteredTotal]).toEqual([['milk', 'Buy milk'], 2]);
  expect(titles((await ask(ada, 'POST', `users/me/entries/assigned-to/${ada.id}`, {})).listEntries)).toEqual(['Buy milk']);
  const span = { dateFrom: '2024-03-06T00:00:00.000Z', dateTo: '2024-03-31T23:59:59.999Z' };
  const calendar = () => ask(ada, 'POST', 'users/me/entries/calendar', { sources: [{ listId: two.id, dateElementId: due.id }], ...span });
  // The entry lasts two days, 5 and 6 March. The span starts on the 6th, so the entry is found
  // although it begins earlier, and just the day within the span is counted.
  expect(await calendar()).toMatchObject({
    listEntries: [{ displayString: 'milk' }],
    listEntriesTotalPerDay: { '2024-03-06': 1 },
    virtualOccurrences: [],
  });
  await ask(ada, 'PUT', `${two.path}/entries/${milk.id}`, { [`${due.uuid}_date`]: '2024-03-20' });
  expect((await calendar()).listEntriesTotalPerDay).toEqual({ '2024-03-20': 1, '2024-03-21': 1 });
  const countBy = async (aggregateInterval: string) => {
    const graphParameters = {
      xAxisElementParams: [{ elementId: due.id, aggregateInterval }],
      yAxisElementParams: [{ elementId: 'COUNT', identifier: 'count' }],
    };
    return (await ask(ada, 'POST', `${two.path}/entries/filter/graph`, { filter: null, graphParameters })).graphData;
  };
  // An entry counts once in its interval, although it lasts two days. The interval is named by its
  // first day.
  expect(await countBy('month')).toEqual([{ date: '2024-03-01T00:00:00.000Z', count: 1 }]);
  await ask(ada, 'PUT', 'users/me/settings', { startOfTheWeek: 'sunday' });
  // 20 March 2024 is a Wednesday, and the Sunday before it is the 17th. With weeks that start on
  // Monday the date would be the 18th.
  expect(await countBy('week')).toEqual([{ date: '2024-03-17T00:00:00.000Z', count: 1 }]);
});

it('shows the labels of a chart in the order of their field, also if two have the same name', async () => {
  const predefinedCategories = [{ name: 'To do' }, { name: 'Done' }, { name: 'Done' }];
  const list = await makeList(ada, [{ name: 'Stage', elementcategory: 6, elementData: { predefinedCategories } }]);
  const { Stage } = list.byName;
  const labels: { id: number }[] = Stage.elementData.predefinedCategories;
  // Adds the entries in the opposite order of the labels, so a chart that followed the entries
  // would come out reversed. The copy keeps `labels` itself in order.
  for (const label of [...labels].reverse()) await list.add('Task', { [`${Stage.uuid}_categories`]: [label.id] });
  await list.add('Idea');
  const chart = await ask(ada, 'POST', `${list.path}/entries/filter/graph`, {
    filter: null,
    graphParameters: { xAxisElementParams: [{ elementId: Stage.id }], yAxisElementParams: [{ elementId: 'COUNT', identifier: 'count' }] },
  });
  // Idea has no label and forms the group with the empty name, which comes first. Grouping by name
  // instead of id would merge the two labels into one Done with a count of 2.
  expect(chart.graphData).toEqual(['', 'To do', 'Done', 'Done'].map((groupName) => ({ groupName, count: 1 })));
});
