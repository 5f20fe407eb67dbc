/*
 * Compares packed records with freshly made equal ones, through reading, copying, writing and
 * failing. Fake timers replace the waits for idle time, so each test has to advance the clock
 * before it can see packed records.
 */
import { cloneDeep, isPlainObject } from 'lodash-es';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isPacked, makePacker, packRecords } from './packedRecords';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Waits long enough for the records to be packed and then unused. */
const rest = () => vi.advanceTimersByTimeAsync(30_000);

/**
 * Odd records have nested lists and objects. The undefined sits inside a label, where it does not
 * prevent packing as it would at the top level.
 */
const makeRecords = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    id: index,
    title: `Über ${index}`,
    labels: index % 2 ? [{ id: index, of: [[index], {}], name: null, none: undefined }] : [],
    files: [] as string[],
    due: null as string | null,
  }));

/**
 * The clock has to advance before the promise is awaited, otherwise it would never settle. Items
 * that were not packed are returned as they are.
 */
async function pack<Item extends object>(items: Item[]) {
  const packing = packRecords(items);
  await rest();
  const packed = await packing;
  return items.map((item) => packed.get(item) ?? item);
}

test('packed records and their copies have all values, even after a long time without use', async () => {
  // 600 records fill three pages of 200.
  const packed = await pack(makeRecords(600));
  const records = makeRecords(600);
  for (let round = 0; round < 2; round += 1) {
    expect(packed).toEqual(records);
    for (const copy of [
      packed.map((record) => ({ ...record })),
      structuredClone(packed),
      cloneDeep(packed),
      JSON.parse(JSON.stringify(packed)),
    ])
      expect(copy).toEqual(records);
    // The second round has to read everything from bytes again.
    await rest();
  }
  expect(packed.every((record) => isPlainObject(record) && isPacked(record))).toBe(true);
});

test('setting a value in a packed record changes only that record', async () => {
  const packed = await pack(makeRecords(100));
  // `title` differs between the records and is written to the shared page, while `due` is null in
  // all of them and gets redefined on this record alone.
  Object.assign(packed[3], { title: 'New', due: '2027-01-01' });
  await rest();
  expect({ ...packed[3] }).toEqual({ ...makeRecords(4)[3], title: 'New', due: '2027-01-01' });
  expect(packed[4]).toEqual(makeRecords(5)[4]);
});

test('records of a rare shape, or with values that JSON would lose, are not packed', async () => {
  const odd = [
    { id: 1, extra: true },
    { ...makeRecords(1)[0], due: undefined },
    { ...makeRecords(1)[0], id: Number.NaN },
  ];
  // The 120 regular records have one shape and exceed the minimum of 50.
  const packed = await pack<object>([...makeRecords(60), ...odd, ...makeRecords(60)]);
  expect(packed.map(isPacked)).toEqual([...Array(60).fill(true), false, false, false, ...Array(60).fill(true)]);
  expect(packed).toStrictEqual([...makeRecords(60), ...odd, ...makeRecords(60)]);
});

test('a failure stops packing only until the next change', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  let records = makeRecords(100);
  let isBroken = true;
  const packer = makePacker({
    fewest: 60,
    getRecords: () => records,
    replace(packed) {
      if (isBroken) throw new Error('A screen could not follow');
      records = records.map((record) => packed.get(record) ?? record);
    },
  });
  packer.pack();
  await rest();
  // One warning shows that the loop ended instead of retrying.
  expect([warn.mock.calls.length, records.filter(isPacked).length]).toEqual([1, 0]);
  isBroken = false;
  packer.pack();
  await rest();
  expect(records.every(isPacked)).toBe(true);
  warn.mockRestore();
});
