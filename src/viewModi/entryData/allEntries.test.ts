import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import type { ListEntry } from '../../shared/records';
import type { EntriesModel, EntryChanges } from '../../shell/contracts';
import { isPacked } from '../packing/packedRecords';
import { followAllEntries } from './allEntries';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const toPath = (index: number) => String(index).padStart(6, '0');
const makeEntry = (index: number, title = `Block ${index}`) =>
  ({
    id: index,
    uuid: `entry-${index}`,
    title,
    updated_at: '2027-01-01',
    tree_path: toPath(index),
    tree_parents: [],
  }) as unknown as ListEntry & { title: string; tree_path: string };

test('a long list is packed while the user is idle, and loses no changes made before, during or after that', async () => {
  let publish = (_changes: EntryChanges) => {};
  const model = {
    load: async () => Array.from({ length: 450 }, (_, index) => makeEntry(index)),
    subscribe(callback: typeof publish) {
      publish = callback;
      return () => {};
    },
    onReloadNeeded: () => () => {},
  } as unknown as EntriesModel;
  const { listEntries$ } = followAllEntries(testInjector().get('$rootScope').$new(), model);
  const renumber = (step: number) =>
    publish({
      renumbered: {
        keys: { path: 'tree_path', parents: 'tree_parents' },
        paths: Object.fromEntries(Array.from({ length: 450 }, (_, index) => [`entry-${index}`, toPath(index + step)])),
        updated_at: `2027-01-0${step}`,
      },
    });
  const getEntries = () => listEntries$.getValue() as ReturnType<typeof makeEntry>[];
  const read = () => getEntries().map(({ title, tree_path, updated_at }) => [title, tree_path, updated_at]);
  const countPacked = () => listEntries$.getValue().filter(isPacked).length;
  const expected = (step: number, titles: Record<number, string> = {}) =>
    Array.from({ length: 450 }, (_, index) =>
      titles[index] ? [titles[index], toPath(index), '2027-01-01'] : [`Block ${index}`, toPath(index + step), `2027-01-0${step}`],
    );

  document.dispatchEvent(new KeyboardEvent('keydown'));
  await vi.advanceTimersByTimeAsync(9000);
  expect(countPacked()).toBe(0);
  // Make one change after the other, so that each applies to a different state.
  for (let step = 2; step < 9; step += 1) {
    await vi.advanceTimersByTimeAsync(step * 150);
    renumber(step);
    expect(read()).toEqual(expected(step));
  }
  await vi.advanceTimersByTimeAsync(20_000);
  expect(countPacked()).toBe(450);
  expect(read()).toEqual(expected(8));

  publish({ changed: [makeEntry(7, 'New')] });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(read()).toEqual(expected(8, { 7: 'New' }));
  renumber(9);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(read()).toEqual(expected(9).with(7, ['New', toPath(16), '2027-01-09']));
  expect(getEntries().filter(({ title }) => title === 'New')).toHaveLength(1);
});
