/*
 * Checks that entries loaded page by page stay equal to a simulated store that keeps changing. The
 * store's state is a map: adding, changing or removing an entry updates it at once, while the
 * matching event reaches the loaded entries later. The tests load pages, mix in such changes and
 * compare the ids with a fresh filtered and sorted read of the map. Because events lag behind the
 * map, they have to be awaited before that comparison.
 */
import { sortBy } from 'lodash-es';
import { expect, test, vi } from 'vitest';
import type { ListEntry } from '../../shared/records';
import { makeEntry } from '../../shared/testing/listFixture';
import { type ChangedEntries, makeLoadedEntries } from './loadedEntries';

/** A store with one manually sorted list, whose entries are changed by others. Responses and events are delayed. */
function makeStore(count: number, delay: () => number = () => 0) {
  const stored = new Map(Array.from({ length: count }, (_, index) => [index, makeEntry(index, { sortOrder: index })]));
  const matches = (entry: ListEntry) => !(entry as any).hidden;
  const read = () => sortBy([...stored.values()].filter(matches), ['sortOrder', 'id']);
  const later = <Value>(value: Value) => new Promise<Value>((resolve) => setTimeout(() => resolve(value), delay()));
  const questions: { skip: number; limit: number }[] = [];

  const loaded = makeLoadedEntries({
    async load({ skip, limit }) {
      questions.push({ skip, limit });
      // With a wait on both sides of the read, a response may already contain a change whose event
      // is still to come, or lack one whose event has arrived.
      await later(null);
      const all = read();
      // return copies, as they are when the store reads them
      return later({ filteredTotal: all.length, listEntries: all.slice(skip, skip + limit).map((entry) => ({ ...entry })) });
    },
    // Has to match the order of read(), otherwise changed entries would be inserted at other
    // places than the pages have them.
    getSorting: () => ({ functions: [({ sortOrder }) => sortOrder, ({ id }) => id], directions: ['asc', 'asc'] }),
    filter: (_listId, entries) => entries.filter(matches),
  });
  // events arrive in the order of the changes
  let notified: Promise<unknown> = Promise.resolve();
  const notify = (changes: Omit<ChangedEntries, 'listId'>) => {
    notified = notified.then(() => later(null)).then(() => loaded.change({ listId: 1, ...changes }));
  };

  return {
    loaded,
    questions,
    read,
    // A function, because each event replaces the promise. It covers the events sent up to the
    // call.
    whenAllNotified: () => notified,
    add(id: number, sortOrder: number) {
      stored.set(id, makeEntry(id, { sortOrder }));
      notify({ added: [{ ...stored.get(id)! }] });
    },
    change(id: number, values: object) {
      // Unknown ids are ignored without an event. The random test needs this, as it also draws ids
      // that were never stored or are already removed.
      const entry = stored.get(id);
      if (!entry) return;
      stored.set(id, { ...entry, ...values });
      notify({ changed: [{ ...stored.get(id)! }] });
    },
    remove(id: number) {
      const entry = stored.get(id);
      stored.delete(id);
      if (entry) notify({ removed: [entry] });
    },
  };
}

const idsOf = (entries: readonly ListEntry[]) => entries.map(({ id }) => id);

test('an entry that changes before its page has loaded is neither lost nor counted twice', async () => {
  const store = makeStore(600);
  await store.loaded.reload(250);
  store.change(500, { displayString: 'changed' });
  store.change(3, { sortOrder: 300.5 });
  store.remove(599);
  await store.whenAllNotified();
  expect(idsOf(store.loaded.entries$.getValue()).slice(-2)).toEqual([3, 500]);
  // The change to 500, which was not loaded, first raises the total from 600 to 601. The debounced
  // recount corrects it, hence the polling.
  await expect.poll(() => store.loaded.total$.getValue()).toBe(599);

  await store.loaded.loadMore(250);
  // By now 499 entries have no gaps, so this requests 260 from position 489 on. Only 110 come
  // back, which marks the end.
  await store.loaded.loadMore(250);
  expect(idsOf(store.loaded.entries$.getValue())).toEqual(idsOf(store.read()));
  expect(store.loaded.total$.getValue()).toBe(599);
  expect(store.loaded.isComplete()).toBe(true);
});

test('nothing is requested any more once all entries are loaded', async () => {
  const store = makeStore(20);
  await store.loaded.reload(250);
  store.add(100, -1);
  store.change(5, { hidden: true });
  store.change(6, { hidden: true });
  store.change(6, { hidden: false, sortOrder: 50 });
  await store.whenAllNotified();
  expect(idsOf(store.loaded.entries$.getValue())).toEqual(idsOf(store.read()));
  // 20 + 1 added - 2 hidden + 1 shown again = 20, computed from the events alone.
  expect(store.loaded.total$.getValue()).toBe(20);
  expect(store.questions).toEqual([{ skip: 0, limit: 250 }]);
});

test('among entries with equal sort values, changed and new ones are sorted by id', async () => {
  const listEntries = [1, 2, 3].map((id) => makeEntry(id));
  const loaded = makeLoadedEntries({
    load: async () => ({ listEntries, filteredTotal: listEntries.length }),
    getSorting: () => ({ functions: [() => 'alike'], directions: ['desc'] }),
    filter: (_listId, entries) => entries,
  });
  await loaded.reload(10);
  // Entries without an id are expected after those with one, in order of arrival, even though the
  // sort direction is descending.
  const [first, second] = [4, 5].map((id) => ({ ...makeEntry(id), id: undefined as unknown as number }));
  loaded.change({ listId: 1, added: [first] });
  loaded.change({ listId: 1, added: [second], changed: [{ ...listEntries[1] }] });
  expect(loaded.entries$.getValue()).toEqual([...listEntries, first, second]);
});

test('responses to outdated requests are dropped', async () => {
  const store = makeStore(600);
  await store.loaded.reload(250);
  const page = store.loaded.loadMore(250);
  expect(store.loaded.loadMore(250)).toBe(page);
  // Both are awaited so that the outdated page has really arrived. If it were applied, there would
  // be more than 100 entries.
  await Promise.all([store.loaded.reload(100), page]);
  expect(store.loaded.entries$.getValue().length).toBe(100);
  store.loaded.clear();
  expect([store.loaded.total$.getValue(), store.loaded.isComplete()]).toEqual([0, true]);
});

test.each([1, 2, 3, 4, 5, 6, 7, 8])('changes during the load lead to the same entries as in the store (%i)', async (seed) => {
  let state = seed * 7919;
  const random = (limit: number) => {
    // Repeatable pseudorandom numbers from 0 to limit - 1. The products stay far below 2^53, so
    // they are exact. Seed 1 gives 382258049 first, hence a first delay of 2 ms.
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
  const store = makeStore(120, () => random(3));
  const { loaded } = store;
  // Not awaited, so that the first changes can arrive while the page is still loading.
  const first = loaded.reload(25);
  for (let step = 0; step < 60; step += 1) {
    const id = random(130);
    const doing = random(5);
    if (doing === 0) store.add(200 + step, random(1200) / 10);
    else if (doing === 1) store.remove(id);
    else if (doing === 2) store.change(id, { sortOrder: random(1200) / 10 + 0.001 * step });
    else if (doing === 3) store.change(id, { hidden: random(2) === 0 });
    else if (!loaded.isComplete()) loaded.loadMore(10);
    await new Promise((resolve) => setTimeout(resolve, random(2)));

    // Even while events are outstanding, no entry may appear twice or out of order.
    const ids = idsOf(loaded.entries$.getValue());
    expect(new Set(ids).size).toBe(ids.length);
    const places = loaded.entries$.getValue().map(({ sortOrder }) => sortOrder);
    expect(places).toEqual(sortBy(places));
  }
  await first;
  await store.whenAllNotified();
  // Each failed attempt is repeated, so pages are loaded until the end is reached and the total is
  // right.
  await vi.waitFor(async () => {
    if (!loaded.isComplete()) await loaded.loadMore(25);
    expect(loaded.isComplete()).toBe(true);
  });
  expect(idsOf(loaded.entries$.getValue())).toEqual(idsOf(store.read()));
  expect(loaded.total$.getValue()).toBe(store.read().length);
  loaded.destroy();
});

test('after a jump, the loaded range follows changes before, inside and after it', async () => {
  const store = makeStore(3000);
  const { loaded } = store;
  const expectSameAsStore = () => {
    const ids = idsOf(loaded.entries$.getValue());
    expect(ids).toEqual(idsOf(store.read()).slice(loaded.getSkipped(), loaded.getSkipped() + ids.length));
  };
  await loaded.reload(250, 2500);
  store.change(2500, { displayString: 'the first one stays' });
  // Moves a loaded entry before the range, so the skipped count rises to 2501 and 2500 remains the
  // first loaded entry.
  store.change(2600, { sortOrder: -1 });
  store.add(5000, 2650.5);
  await store.whenAllNotified();
  expectSameAsStore();
  expect(idsOf(loaded.entries$.getValue())[0]).toBe(2500);

  store.add(5001, -2);
  store.remove(7);
  store.remove(8);
  await store.whenAllNotified();
  // Changes among the skipped entries leave the count at 2501. Reaching the end corrects it: 3000
  // in total - 500 loaded = 2500.
  await loaded.loadMore(500);
  expectSameAsStore();
  expect([loaded.total$.getValue(), loaded.isAtEnd(), loaded.isComplete()]).toEqual([3000, true, false]);

  // Nothing exists at 9000, so the reload starts again at 3000 - 250 = 2750.
  await loaded.reload(250, 9000);
  expect(idsOf(loaded.entries$.getValue()).at(-1)).toBe(2999);
});

test('further entries are shown in order, but not where entries are missing, and do not count', async () => {
  const { loaded } = makeStore(600);
  const others = [3.5, 255.5, 599.5].map((sortOrder, index) => makeEntry(1000 + index, { sortOrder }));
  // Pairs each further entry with the id shown just before it.
  const show = () => idsOf(loaded.getEntriesWith(others)).flatMap((id, place, ids) => (id >= 1000 ? [[ids[place - 1], id]] : []));
  await loaded.reload(250);
  expect(show()).toEqual([[3, 1000]]);
  await loaded.reload(300, 250);
  expect(show()).toEqual([[255, 1001]]);
  // The explicit 0 is needed, since a reload otherwise starts at the current 250.
  await loaded.reload(600, 0);
  expect(show()).toEqual([
    [3, 1000],
    [255, 1001],
    [599, 1002],
  ]);
  expect([loaded.entries$.getValue().length, loaded.total$.getValue()]).toEqual([600, 600]);
});
