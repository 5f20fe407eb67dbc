import { expect, test } from 'vitest';
import type { ListEntry, Uuid } from '../../shared/records';
import { ecMap } from '../../shared/testing/ecMap';
import { makeElement, makeEntry as makeListEntry } from '../../shared/testing/listFixture';
import { makeAbridging, makeCompletion } from './entriesOutOfView';

const field = { uuid: 'tree' };
const makeEntry = (index: number, values = {}) =>
  ({ uuid: `entry ${index}`, created_at: '2026-01-01', tree_path: `${index}`, note: 'Whole', ...values }) as unknown as ListEntry;
const makeRows = (count: number) => Array.from({ length: count }, (_, index) => makeEntry(index)).map(makeAbridging(field, [], {}));

test('rows are completed in view first, then around it many at once, each only once, and keep a newer path', async () => {
  const asked: Uuid[][] = [];
  const { completeAround } = makeCompletion({
    getField: () => field,
    load: async (uuids) => {
      asked.push(uuids);
      return uuids.map((uuid) => makeEntry(Number(uuid.slice(6))));
    },
  });
  const rows = makeRows(1000);
  const inView = completeAround(rows, 500, 520);
  const around = completeAround(rows, 500, 520);
  (rows[500] as unknown as Record<string, string>).tree_path = 'moved';
  expect(await inView).toEqual(rows.slice(500, 521));
  expect(rows[500]).toEqual(makeEntry(500, { tree_path: 'moved' }));
  expect((await around).length).toBeGreaterThan(200);
  expect(rows[10]).not.toHaveProperty('note');
  expect(await completeAround(rows, 530, 550)).toEqual([]);
  expect((await completeAround(rows, 650, 670)).length).toBeGreaterThan(100);
  expect(asked).toHaveLength(3);
  expect(new Set(asked.flat()).size).toBe(asked.flat().length);
});

test('a card can be renamed, ticked off and given a person before the rest of its entry is there', () => {
  const elements = [makeElement('Textfield', { isPrimary: true }), makeElement('Categories'), makeElement('Persons')];
  const values = { shortId: 'one', Textfield_text: 'Milk', Textfield_textType: 'html', Categories_categories: [2], Persons_persons: [3] };
  const { note, ...needed } = { ...makeListEntry(1, values), note: 'Whole' };
  const abridged = makeAbridging(field, elements, ecMap)({ ...needed, note } as unknown as ListEntry);
  const { sortOrder: _order, deprecated_at: _archived, ...kept } = needed as unknown as Record<string, unknown>;
  expect(abridged).toMatchObject(kept);
  expect(abridged).not.toHaveProperty('note');
});

test('entries made offline count as whole, though the server has not completed them', async () => {
  const { created_at: _created, ...local } = makeEntry(0);
  const { completeAround } = makeCompletion({ getField: () => field, load: () => Promise.reject(new Error('Nothing is missing.')) });
  expect(await completeAround([local as ListEntry], 0, 0)).toEqual([]);
});

test('entries whose rest could not be loaded are asked for again', async () => {
  const rows = makeRows(3);
  let isBroken = true;
  const { completeAround } = makeCompletion({
    getField: () => field,
    load: async () => (isBroken ? Promise.reject(new Error('The worker has ended.')) : rows.map((_row, index) => makeEntry(index))),
  });
  await expect(completeAround(rows, 0, 2)).rejects.toThrow('The worker has ended.');
  isBroken = false;
  expect(await completeAround(rows, 0, 2)).toHaveLength(3);
});
