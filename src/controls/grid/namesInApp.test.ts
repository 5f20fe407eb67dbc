import { beforeAll, expect, test, vi } from 'vitest';
import { ask, signUp, type TestUser } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeField, makeList, shareList, type TestList } from '../../../tests/fixtures/lists';
import type { ListElement, ListEntry } from '../../shared/records';

const app = await startApp();

let list: TestList;
let goods: TestList;
let people: Record<string, TestUser>;
const fields: Record<string, string> = {};

beforeAll(async () => {
  list = await makeList(app.user, { titles: ['One', 'Two', 'Three'] });
  goods = await makeList(app.user, { name: 'Goods', titles: ['Lamp', 'Lampshade', 'R&D kit', 'Chair', 'Möbel, gross', 'Table'] });
  const { uuid: childListUUID } = await ask(app.user, 'GET', `lists/${goods.id}`);
  people = {
    ben: await signUp(app.server, 'Ben Otto', { email: `b.${crypto.randomUUID()}@example.com` }),
    benno: await signUp(app.server, 'Benno Ott', { email: `ott.${crypto.randomUUID()}@example.com` }),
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
const becomes = (title: string, name: string, ...content: string[]) => expect.poll(() => contentOf(title, name)).toEqual(content);

test('names are added to those that are there; what is not found, or fits several, is kept', async () => {
  const cases: [field: string, ...steps: [typed: string, stored: string, kept: string][]][] = [
    ['People', ['ben otto', 'Ben Otto', ''], ['Ada, Benno', 'Ben Otto, Ada, Benno Ott', ''], ['Ben Otto', 'Ben Otto, Ada, Benno Ott', '']],
    ['Owner', ['Ada', 'Ada', ''], ['Ben', 'Ada', 'Ben'], ['Benno', 'Benno Ott', '']],
    ['Labels', ['paid', 'Paid', ''], ['250', 'Paid', '250'], ['open, hold', 'Paid, Open, On hold', '']],
    ['State', ['paid', 'Paid', ''], ['on', 'On hold', '']],
    [
      'Goods',
      ['Lamp', 'Lamp', ''],
      ['r&d, Sofa, table', 'Lamp, R&D kit, Table', 'Sofa'],
      ['möbel, gross', 'Lamp, R&D kit, Table, Möbel, gross', ''],
    ],
    ['After', ['two', 'Two', ''], ['one', 'Two', 'one']],
  ];
  for (const [field, ...steps] of cases) {
    for (const [typed, stored, kept] of steps) {
      texts().write(cellOf('One', field), typed);
      await becomes('One', field, stored, kept);
    }
  }
});
