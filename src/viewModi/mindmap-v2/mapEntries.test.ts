import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import type { ListEntry, Uuid } from '../../shared/records';
import { ecMap } from '../../shared/testing/ecMap';
import { makeElement, makeEntry, makeUuid } from '../../shared/testing/listFixture';
import type { EntryChanges } from '../../shell/contracts';
import { followMapEntries } from './mapEntries';

const field = makeElement('Subentries');
const uuidOf = (id: number) => makeUuid(1000 + id);

/** Makes entries 1 to 300, where each tenth is the parent of the nine before it. The parents are ordered by descending id. */
function makeNode(id: number, values: object = {}): ListEntry {
  const parent = Math.ceil(id / 10) * 10;
  const isParent = id === parent;
  return makeEntry(id, {
    shortId: `short${id}`,
    displayString: `Entry "${id}"`,
    Subentries_connected: true,
    Subentries_path: `${String(1000 - parent).padStart(6, '0')}${isParent ? '' : `.${String(id % 10).padStart(6, '0')}`}`,
    Subentries_parents: isParent ? [] : [uuidOf(parent)],
    Subentries_references: isParent ? Array.from({ length: 9 }, (_, index) => uuidOf(parent - 9 + index)) : [],
    ...values,
  });
}

async function openMap({ isAvailableOffline = true, needsAll = false } = {}) {
  const stored = Array.from({ length: 300 }, (_, index) => makeNode(index + 1));
  const loadViaUUID = vi.fn(async ({ uuids }: { uuids: Uuid[] }) => structuredClone(stored.filter(({ uuid }) => uuids.includes(uuid))));
  let publish: (changes: EntryChanges) => void = () => {};
  const model = {
    load: async ({ skip, limit }: { skip: number; limit: number }) => structuredClone(stored.slice(skip, skip + limit)),
    loadViaUUID,
    subscribe(callback: typeof publish) {
      publish = callback;
      return () => {};
    },
    onReloadNeeded: () => () => {},
  };
  const $injector = testInjector({
    provide: { TavrinStore: { entries: () => model, getEcMap: () => ecMap, isListAvailableOffline: async () => isAvailableOffline } },
  });
  const entries = followMapEntries({
    $injector,
    scope: $injector.get('$rootScope').$new(),
    listId: 1,
    selectedElement$: ObservableValue(field),
    listElements$: ObservableValue([field]),
    needsAll: () => needsAll,
  });
  await entries.reload();
  return { entries, loadViaUUID, publish: (changes: EntryChanges) => publish(changes) };
}

const titlesOf = (entries: ListEntry[]) => entries.map(({ displayString }) => displayString);

test('a large map keeps only entries with a card, and still lists all of them in order', async () => {
  const { entries, publish } = await openMap();
  expect(await entries.showCards(new Set([uuidOf(1), uuidOf(10)]))).toBe(false);
  await vi.waitFor(() => expect(entries.find(uuidOf(2))).toBeUndefined());
  expect(entries.find(uuidOf(1))).toEqual(makeNode(1));
  expect(titlesOf(entries.list()).slice(0, 12)).toEqual(
    [300, 291, 292, 293, 294, 295, 296, 297, 298, 299, 290, 281].map((id) => `Entry "${id}"`),
  );

  publish({ changed: [makeNode(2, { displayString: 'Renamed' })], removed: [makeNode(300)], added: [makeNode(310)] });
  expect(titlesOf(entries.list()).slice(0, 2)).toEqual(['Entry "310"', 'Entry "290"']);
  expect(titlesOf(entries.list())).toContain('Renamed');
  expect(entries.tree$.getValue().get(uuidOf(2))?.ancestors).toEqual([uuidOf(10)]);

  expect(await entries.showCards(new Set([uuidOf(3)]))).toBe(true);
  expect(entries.find(uuidOf(3))).toEqual(makeNode(3));
  await entries.completeAll();
  expect(entries.getAllWhole()).toHaveLength(300);
});

test('a change that arrives before the entry of a card is not reverted', async () => {
  const { entries, loadViaUUID, publish } = await openMap();
  await entries.showCards(new Set());
  await vi.waitFor(() => expect(entries.find(uuidOf(2))).toBeUndefined());
  let respond = (_entries: ListEntry[]) => {};
  loadViaUUID.mockReturnValueOnce(new Promise((resolve) => (respond = resolve)));
  const shown = entries.showCards(new Set([uuidOf(2), uuidOf(3)]));
  publish({ changed: [makeNode(2, { displayString: 'Newer' })], removed: [makeNode(3)] });
  respond([makeNode(2), makeNode(3)]);
  expect(await shown).toBe(false);
  expect([entries.find(uuidOf(2))?.displayString, entries.find(uuidOf(3))]).toEqual(['Newer', undefined]);
});

test.each([
  ['the worker has no copy', { isAvailableOffline: false }],
  ['a filter reads all fields', { needsAll: true }],
])('all entries stay whole while %s', async (_reason, options) => {
  vi.useFakeTimers();
  try {
    const { entries } = await openMap(options);
    await entries.showCards(new Set());
    await vi.advanceTimersByTimeAsync(5000);
    expect(entries.getAllWhole()).toHaveLength(300);
  } finally {
    vi.useRealTimers();
  }
});
