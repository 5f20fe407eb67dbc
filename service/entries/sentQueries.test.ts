/*
 * Checks that filters and orders sent with an API key get status 400 if something in them isn't
 * understood, and that well-formed ones find the expected entries. One table pairs each bad body
 * with the key that the message must quote, another pairs good bodies with titles, both against
 * the same three entries. In between, an unclear filter is tried on the deletion route, and once
 * without the key.
 */
import { expect, it } from 'vitest';
import { CODES, ELEMENT_CATEGORIES, type ElementCategoryName } from '../../src/shared/records';
import { ask, makeList, startWith } from '../testing';

const { CUSTOM } = CODES.dateTimeFilterModi;
const field = (name: string, category: ElementCategoryName, elementData = {}) => ({
  name,
  elementData,
  elementcategory: ELEMENT_CATEGORIES.find((known) => known.name === category)!.id,
});

it('refuses filters and orders of an API key that are not understood, and answers our own clients', async () => {
  const [service, ada, eve] = await startWith('Ada', 'Eve');
  const { api_key: apiKey } = await ask(ada, 'PUT', 'users/me/apikey');
  // Without a third argument, the request carries the API key. Passing {} leaves it out, and the
  // request then counts as one from our own clients.
  const send = (path: string, body: object, headers: Record<string, string> = { 'tavrin-api-key': apiKey }) =>
    ada.request('POST', `/api/v1/${path}`, body, headers);
  const list = await makeList(ada, [
    field('Group', 'Categories', { predefinedCategories: [{ name: 'Press' }, { name: 'Lenders' }] }),
    field('Count', 'Number'),
    field('Due', 'Date'),
    field('Done', 'Checkbox'),
  ]);
  // This field exists, but in a list of another user. It must be refused just like an id that
  // doesn't exist.
  const foreign = (await makeList(eve)).byName.Title.id;
  const { Title, Group, Count, Due, Done } = list.byName;
  const [press, lenders] = Group.elementData.predefinedCategories.map(({ id }: { id: number }) => id);
  const add = (title: string, count: number, group: number) =>
    list.add(title, { [`${Count.uuid}_number`]: count, [`${Group.uuid}_categories`]: [group], [`${Due.uuid}_date`]: '2026-03-05' });
  // A and C share a group while B is alone in the other, and the counts let a range from 20 to 30
  // find B and C but not A.
  await add('A', 10, lenders);
  await add('B', 25, press);
  await add('C', 30, lenders);
  const query = (terms: object[], more = {}) => ({ filter: { AND: { TERMS: terms } }, ...more });

  // The needed key can depend on the modus: `less_or_equal` reads `numberTo`, so a term with just
  // `numberFrom: 20` is told that `numberTo` is missing.
  const refused: [named: string, body: object][] = [
    ['modus', query([{ elementId: Count.id, modus: 'between', numberFrom: 20 }])],
    ['modus', query([{ elementId: Title.id, modus: 'greater_or_equal', text: 'B' }])],
    ['Text', query([{ elementId: Title.id, modus: 'contains', Text: 'B' }])],
    ['text', query([{ elementId: Title.id, modus: 'contains' }])],
    ['numberTo', query([{ elementId: Count.id, modus: 'less_or_equal', numberFrom: 20 }])],
    ['numberFrom', query([{ elementId: Count.id, numberFrom: 'many' }])],
    ['filterCategories', query([{ elementId: Group.id, modus: 'contains', filterCategories: [String(press)], negated: true }])],
    ['dateType', query([{ elementId: Due.id, dateFrom: '2026-03-01' }])],
    ['dateFrom', query([{ elementId: Due.id, dateType: CUSTOM, dateFrom: 'March', dateTo: '2026-04-01' }])],
    ['modus', query([{ elementId: Due.id, modus: 'less_or_equal', dateType: CUSTOM, dateFrom: '2026-03-01' }])],
    ['modus', query([{ elementId: Due.id, modus: 'empty', dateType: CUSTOM, dateTo: '2026-03-01' }])],
    ['AND', { filter: { TERMS: [{ elementId: Title.id, text: 'B' }], AND: { TERMS: [] } } }],
    ['checked', query([{ elementId: Done.id, checked: true }])],
    ['elementId', query([{ elementId: 999_999, text: 'B' }])],
    ['elementId', query([{ elementId: foreign, text: 'B' }])],
    ['terms', { filter: { AND: { terms: [] } } }],
    ['and', { filter: { and: { TERMS: [] } } }],
    ['elementId', query([], { sort: { elementId: 999_999 } })],
    ['column', query([], { sort: { column: 'Group' } })],
    ['filters', { filters: { AND: { TERMS: [] } } }],
    ['orderBy', query([], { orderBy: { elementId: Count.id } })],
  ];
  for (const [named, body] of refused) {
    const { status, body: response } = await send(`${list.path}/entries/filter/list`, body);
    // The quotation marks belong to the expected text, so the exact key must be named. The body is
    // the message, which shows the failing case.
    expect([status, response.error?.message], JSON.stringify(body)).toEqual([400, expect.stringContaining(`"${named}"`)]);
  }
  // Takes the body of the first case, so a new case put in front would change the checks below.
  const [[, unclear]] = refused;
  for (const wrong of [unclear, { filters: unclear }]) {
    // This asks to delete whatever the filter matches, so an ignored mistake would empty the list.
    // The second body has its filter under a key that isn't known.
    const wholeList = { ...wrong, listEntryUuids: [], shouldDeleteAll: true };
    expect((await send(`${list.path}/entries/delete/filter`, wholeList)).status).toBe(400);
  }
  // Three results show both that our own client gets an answer and that the refused deletions
  // removed nothing.
  expect((await send(`${list.path}/entries/filter/list`, unclear, {})).body.listEntries).toHaveLength(3);

  const accepted: [titles: string[], body: object][] = [
    [['B', 'C'], query([{ elementId: Count.id, modus: 'in_range', numberFrom: 20, numberTo: 30 }])],
    [['B'], query([{ elementId: Group.id, modus: 'contains', negated: false, filterCategories: [press] }])],
    [['A', 'B', 'C'], query([{ elementId: Due.id, modus: 'greater_or_equal', dateType: CUSTOM, dateFrom: '2026-03-01' }])],
    [[], query([{ elementId: Due.id, modus: 'less_or_equal', dateType: CUSTOM, dateTo: '2026-03-01' }])],
    [['B', 'C', 'A'], { filter: null, sort: { elementId: Group.id } }],
  ];
  for (const [titles, body] of accepted) {
    const { listEntries } = (await send(`${list.path}/entries/filter/list`, body)).body;
    const found = listEntries.map((entry: { displayString: string }) => entry.displayString);
    // Titles are sorted unless the body asks for an order. In the case that does, B comes first
    // because its group is the first one defined in the field.
    expect('sort' in body ? found : found.sort(), JSON.stringify(body)).toEqual(titles);
  }
  await service.close();
});
