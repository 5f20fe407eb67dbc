/*
 * Checks how missing values are loaded into packed entries. Rows are packed first, so the records
 * they hand out start abridged, and a fake `load` stands in for the server. The tests pass row
 * ranges to `completeAround` and check which entries it requests and resolves with.
 */
import { expect, test } from 'vitest';
import type { ListEntry, Uuid } from '../../shared/records';
import { makeUuid } from '../../shared/testing/listFixture';
import { makeCompletion } from './entriesOutOfView';
import { PackedEntries } from './packedEntries';
import { TreeRows } from './treeRows';

const field = { uuid: 'tree' };
/**
 * Six digits, as `pack` requires: an entry with another path would stay a full record and never
 * count as abridged.
 */
const toPath = (index: number) => String(index + 1).padStart(6, '0');
const makeEntry = (index: number, values = {}) =>
  ({
    id: index,
    uuid: makeUuid(index),
    created_at: '2026-01-01',
    tree_path: toPath(index),
    note: 'Whole',
    ...values,
  }) as unknown as ListEntry;
const indexOf = (uuid: Uuid) => Number(uuid.slice(-12));
function makeRows(count: number) {
  const packed = new PackedEntries(field, [], {});
  return TreeRows.of(packed.pack(Array.from({ length: count }, (_, index) => makeEntry(index))), packed, field);
}

test('rows in view are completed first, then many around them, each only once, and newer paths are kept', async () => {
  const requested: Uuid[][] = [];
  const { completeAround } = makeCompletion({
    getField: () => field,
    load: async (uuids) => {
      requested.push(uuids);
      return uuids.map((uuid) => makeEntry(indexOf(uuid)));
    },
  });
  const rows = makeRows(1000);
  const inView = completeAround(rows, 500, 520);
  // The first 21 rows are still awaited, so this call skips them and requests the other 400
  // between 300 and 720.
  const around = completeAround(rows, 500, 520);
  // Both responses are still pending here, so this path must survive the merge.
  (rows.at(500) as unknown as Record<string, string>).tree_path = 'moved';
  expect(await inView).toEqual(rows.between(500, 521));
  expect(rows.at(500)).toMatchObject(makeEntry(500, { tree_path: 'moved' }));
  expect((await around).length).toBeGreaterThan(200);
  expect(rows.heldAt(10)).toBe(undefined);
  expect(await completeAround(rows, 530, 550)).toEqual([]);
  // Rows up to 720 are complete, so this requests 721 to 870.
  expect((await completeAround(rows, 650, 670)).length).toBeGreaterThan(100);
  expect(requested).toHaveLength(3);
  expect(new Set(requested.flat()).size).toBe(requested.flat().length);
});

test('entries created offline count as complete, although the server has not added its values', async () => {
  // Without a numeric id, `pack` returns the entry as it is, without the abridged flag.
  const { id: _id, created_at: _created, ...local } = makeEntry(0);
  const { completeAround } = makeCompletion({ getField: () => field, load: () => Promise.reject(new Error('Nothing is missing.')) });
  const packed = new PackedEntries(field, [], {});
  expect(await completeAround(TreeRows.of(packed.pack([local as ListEntry]), packed, field), 0, 0)).toEqual([]);
});

test('entries that could not be completed are requested again', async () => {
  const rows = makeRows(3);
  let isBroken = true;
  const { completeAround } = makeCompletion({
    getField: () => field,
    load: async (uuids) => (isBroken ? Promise.reject(new Error('The worker has ended.')) : uuids.map((uuid) => makeEntry(indexOf(uuid)))),
  });
  await expect(completeAround(rows, 0, 2)).rejects.toThrow('The worker has ended.');
  isBroken = false;
  // The failed call has released its entries, which are still abridged, so all three are found
  // again.
  expect(await completeAround(rows, 0, 2)).toHaveLength(3);
});
