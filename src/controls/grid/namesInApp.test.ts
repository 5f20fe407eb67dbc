import { beforeAll, expect, test, vi } from 'vitest';
import { ask, signUp, type TestUser } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeEntry, makeField, makeList, shareList, type TestList } from '../../../tests/fixtures/lists';
import type { ListElement, ListEntry } from '../../shared/records';

const app = await startApp();

let list: TestList;
let goods: TestList;
let childListUUID: string;
let people: Record<string, TestUser>;
const fields: Record<string, string> = {};
const email = `ott.${crypto.randomUUID()}@example.com`;

beforeAll(async () => {
  list = await makeList(app.user, { titles: ['One', 'Two', 'Three'] });
  // more than one search returns
  const screws = Array.from({ length: 30 }, (_, index) => `Screw ${index + 10}`);
  goods = await makeList(app.user, {
    name: 'Goods',
    titles: ['Lamp', 'Lampshade', 'R&D kit', 'Chair', 'Möbel, gross', 'Table', ...screws],
  });
  ({ uuid: childListUUID } = await ask(app.user, 'GET', `lists/${goods.id}`));
  people = {
    ben: await signUp(app.server, 'Ben Otto', { email: `b.${crypto.randomUUID()}@example.com` }),
    benno: await signUp(app.server, 'Benno Ott', { email }),
  };
  for (const person of Object.values(people)) await shareList(app.user, list, person);
  const predefinedCategories = ['Paid', 'Open', 'On hold'].map((name) => ({ uuid: crypto.randomUUID(), name, colorHex: '#888888' }));
  const settings: Record<string, [string, object]> = {
    People: ['Persons', { multiple: true }],
    Owner: ['Persons', { multiple: false }],
    Labels: ['Categories', { predefinedCategories }],
    State: [
      'Categories',
      { multiple: false, predefinedCategories: predefinedCategories.map((label) => ({ ...label, uuid: crypto.randomUUID() })) },
    ],
    Goods: ['References', { childListUUID, allowSearch: true }],
    After: ['Dependencies', {}],
  };
  for (const [name, [category, elementData]] of Object.entries(settings)) {
    fields[name] = (await makeField(app.user, list, name, category, elementData)).uuid;
  }
  await app.open(list.path);
  const CollectionService = app.get('CollectionService');
  await vi.waitFor(
    () => expect(CollectionService.getElements().filter(({ uuid }) => Object.values(fields).includes(uuid))).toHaveLength(6),
    {
      timeout: 10_000,
    },
  );
  await vi.waitFor(() => expect(CollectionService.getVisibleEntries()).toHaveLength(3));
  await app.get('tavrinLazyLoad').load('tavrin.controls.grid');
}, 60_000);

const texts = () => app.get('CellTexts');
function cellOf(title: string, name: string) {
  const CollectionService = app.get('CollectionService');
  const listEntry = CollectionService.getVisibleEntries().find(({ displayString }) => displayString === title) as ListEntry;
  const listElement = CollectionService.getElements().find(({ uuid }) => uuid === fields[name]) as ListElement;
  return { list: CollectionService.getList()!, listEntry, listElement };
}
/** The names that the server has stored, and the text that the cell keeps. */
async function contentOf(title: string, name: string) {
  const cell = cellOf(title, name);
  const stored: ListEntry = await ask(app.user, 'GET', `lists/${list.id}/entries/${cell.listEntry.id}`);
  return [texts().getText({ ...cell, listEntry: stored }), texts().getUnsaved(cell) ?? ''];
}
const becomes = (title: string, name: string, ...content: string[]) =>
  expect.poll(() => contentOf(title, name), { timeout: 30_000 }).toEqual(content);

test('names are added to those that are there; what is not found, or fits several, is kept', async () => {
  const cases: [field: string, ...steps: [typed: string, stored: string, kept: string][]][] = [
    ['People', ['ben otto', 'Ben Otto', ''], ['Ada, Benno', 'Ben Otto, Ada, Benno Ott', ''], ['Ben Otto', 'Ben Otto, Ada, Benno Ott', '']],
    [
      'Owner',
      [email, 'Benno Ott', ''],
      ['Ada', 'Ada', ''],
      ['Ben', 'Ada', 'Ben'],
      [email.slice(0, 4), 'Ada', email.slice(0, 4)],
      ['Benno', 'Benno Ott', ''],
    ],
    [
      'Labels',
      ['paid', 'Paid', ''],
      ['Open\nOn hold', 'Paid', 'Open, On hold'],
      ['250', 'Paid', '250'],
      ['open, hold', 'Paid, Open, On hold', ''],
    ],
    ['State', ['paid', 'Paid', ''], ['on', 'On hold', '']],
    [
      'Goods',
      ['Lamp', 'Lamp', ''],
      ['r&d, Sofa, table', 'Lamp, R&D kit, Table', 'Sofa'],
      ['möbel, gross', 'Lamp, R&D kit, Table, Möbel, gross', ''],
      ['Screw 12, screw 38', 'Lamp, R&D kit, Table, Möbel, gross, Screw 12, Screw 38', ''],
    ],
    ['After', ['two, one', 'Two', 'one']],
  ];
  for (const [field, ...steps] of cases) {
    for (const [typed, stored, kept] of steps) {
      texts().write(cellOf('One', field), typed);
      await becomes('One', field, stored, kept);
    }
  }
  texts().write(cellOf('One', 'After'), 'three');
  await becomes('One', 'After', 'Two, Three', '');
  const steps = [
    ['undo', 'Two', ''],
    ['undo', 'Two', 'one'],
    ['undo', '', 'one'],
    ['undo', '', ''],
    ['redo', '', 'one'],
    ['redo', 'Two', 'one'],
    ['redo', 'Two', ''],
    ['redo', 'Two, Three', ''],
  ] as const;
  for (const [step, stored, kept] of steps) {
    await app.get('TavrinStore')[step]();
    await becomes('One', 'After', stored, kept);
  }
});

test('a column of names asks once for each name, and adds them to what others have stored in the meantime', async () => {
  const rows = Array.from({ length: 12 }, (_, index) => `Row ${index}`);
  const [other, cells] = [await makeList(app.user, { titles: rows }), [] as ReturnType<typeof cellOf>[]];
  const own = await Promise.all(
    Object.entries({ People: 'Persons', Goods: 'References' }).map(async ([name, category]) =>
      makeField(app.user, other, name, category, category === 'Persons' ? { multiple: true } : { childListUUID, allowSearch: true }),
    ),
  );
  await shareList(app.user, other, people.ben);
  await app.open(other.path);
  const CollectionService = app.get('CollectionService');
  await vi.waitFor(() => expect(CollectionService.getVisibleEntries()).toHaveLength(12), { timeout: 10_000 });
  const findField = (uuid: string) => CollectionService.getElements().find((element) => element.uuid === uuid)!;
  await vi.waitFor(() => expect(own.map(({ uuid }) => findField(uuid))).not.toContain(undefined), { timeout: 10_000 });

  const TavrinStore = app.get('TavrinStore');
  const { search } = TavrinStore.globalEntries();
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const delayedSearch = vi.fn((parameters: Parameters<typeof search>[0]) => isAnswered.then(() => search(parameters)));
  const delayed = { ...TavrinStore.globalEntries(), search: delayedSearch as unknown as typeof search };
  const store = vi.spyOn(TavrinStore, 'globalEntries').mockReturnValue(delayed);
  const members = vi.spyOn(TavrinStore, 'listUsers');
  // in lower case, since answers to the names of the other tests are used again
  for (const [index, listEntry] of CollectionService.getVisibleEntries().entries()) {
    const cell = { list: CollectionService.getList()!, listEntry };
    texts().write({ ...cell, listElement: findField(own[0].uuid) }, 'Ben');
    texts().write({ ...cell, listElement: findField(own[1].uuid) }, ['lamp', 'chair', 'table'][index % 3]);
    cells.push({ ...cell, listElement: findField(own[1].uuid) });
  }
  const [first] = cells;
  // Escape in the cell does not stop the search
  texts().forgetUnsaved(first);
  expect([texts().getUnsaved(first), texts().isPending(first)]).toEqual(['lamp', true]);
  const entriesOf = (id: number): Promise<any[]> => ask(app.user, 'POST', `lists/${id}/entries/filter`, {});
  const chair = (await entriesOf(goods.id)).find(({ displayString }) => displayString === 'Chair');
  await ask(app.user, 'PUT', `lists/${other.id}/entries/${first.listEntry.id}`, { [`${own[1].uuid}_references`]: [chair.uuid] });
  await app.open(list.path);
  await vi.waitFor(() => expect(CollectionService.getVisibleEntries()).toHaveLength(3));
  answer();

  const read = async () =>
    (await entriesOf(other.id)).map((entry) => own.map(({ uuid }, index) => entry[`${uuid}_${index ? 'references' : 'persons'}`].length));
  await expect.poll(read, { timeout: 30_000 }).toEqual(rows.map((_, index) => [1, index === 0 ? 2 : 1]));
  expect(delayedSearch.mock.calls.length).toBeLessThanOrEqual(3);
  // the list page asks too
  expect(members.mock.calls.length).toBeLessThan(5);
  for (const spy of [store, members]) spy.mockRestore();
});

test('a failed search keeps the text, and what is chosen for it later goes to all cells of the field with this text', async () => {
  const TavrinStore = app.get('TavrinStore');
  const failing = vi.spyOn(TavrinStore, 'globalEntries').mockImplementation(() => {
    throw new Error('offline');
  });
  for (const [title, text] of Object.entries({ Two: 'lamp, sofa', Three: 'Sofa' })) texts().write(cellOf(title, 'Goods'), text);
  await expect.poll(() => texts().isPending(cellOf('Two', 'Goods')) || texts().isPending(cellOf('Three', 'Goods'))).toBe(false);
  failing.mockRestore();
  await becomes('Two', 'Goods', '', 'lamp, sofa');
  texts().write(cellOf('Two', 'Goods'), 'lamp, sofa');
  await becomes('Two', 'Goods', 'Lamp', 'sofa');
  expect(texts().getMissingName(cellOf('Two', 'Goods'))).toBe('sofa');

  const sofa = await makeEntry(app.user, goods, 'Sofa');
  texts().resolveMissingName(cellOf('Two', 'Goods'), 'sofa', sofa);
  await becomes('Three', 'Goods', 'Sofa', '');
  // the dialog itself saves it in its own cell
  await becomes('Two', 'Goods', 'Lamp', '');
});

test('complete returns the name that would be taken, only for the latest text', async () => {
  const cell = cellOf('Three', 'People');
  const completions = ['B', 'Be', 'Ben O'].map((text) => texts().complete(cell, text));
  expect(await Promise.all(completions)).toEqual([undefined, undefined, 'Ben Otto']);
  expect(await texts().complete(cell, 'Ada, Benno')).toBe('Ada, Benno Ott');
  expect(await texts().complete(cell, 'Ada, Otto K')).toBeUndefined();
  expect(await texts().complete(cellOf('Three', 'State'), 'on')).toBe('On hold');
});
