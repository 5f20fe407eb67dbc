/*
 * Runs a first `reload` against a stubbed store and compares the entries passed to `add` with the
 * stored ones. The stub serves slices of an array, so the paging of `makeTreeLoading` decides how
 * many requests are made.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import type { ListEntry } from '../../shared/records';
import { ecMap } from '../../shared/testing/ecMap';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import { makeTreeLoading } from './treeLoading';

// Pages are requested with one entry to spare. For 1000 entries, the request for 1001 returns
// 1000, so the load ends after one call. For 1250 with an early start, 251 are requested at 0,
// then 1001 at 250, which returns the remaining 1000.
test.each([
  { count: 0, beginsEarly: false, pages: [0] },
  { count: 1000, beginsEarly: false, pages: [1000] },
  { count: 1001, beginsEarly: false, pages: [1000, 1] },
  { count: 250, beginsEarly: true, pages: [250] },
  { count: 1250, beginsEarly: true, pages: [250, 1000] },
])('$count entries come in pages of $pages, each once, and nobody waits for an empty page', async ({ count, beginsEarly, pages }) => {
  const stored = Array.from({ length: count }, (_, index) => makeEntry(index + 1));
  // Each load returns new objects, hence the comparison by uuid below.
  const load = vi.fn(async ({ skip, limit }: { skip: number; limit: number }) => structuredClone(stored.slice(skip, skip + limit)));
  const model = { load, subscribe: () => () => {}, onReloadNeeded: () => () => {} };
  const $injector = testInjector({ provide: { TavrinStore: { entries: () => model, getEcMap: () => ecMap } } });
  const field = makeElement('Subentries');
  const added: ListEntry[][] = [];
  const { reload, state$ } = makeTreeLoading({
    $injector,
    scope: $injector.get('$rootScope').$new(),
    listId: 1,
    selectedElement$: ObservableValue(field),
    listElements$: ObservableValue([field]),
    connected: true,
    beginsEarly: () => beginsEarly,
    beginLoad: () => ({ add: (entries) => void added.push(entries), show: () => {} }),
    onChange: () => {},
  });
  await reload();
  expect(state$.getValue()).toBe('loaded');
  expect(added.map(({ length }) => length)).toEqual(pages);
  expect(added.flat().map(({ uuid }) => uuid)).toEqual(stored.map(({ uuid }) => uuid));
  expect(load).toHaveBeenCalledTimes(pages.length);
});
