/*
 * Checks the search over single entries and the search over pages with their blocks, on lists
 * written directly into an SDK's in-memory database. The four lists differ in tag and
 * synchronization state, so the expected ids show which lists are searched as well as which
 * entries match. The last part runs the block search through the loader for one list.
 */
import { expect, test, vi } from 'vitest';
import { ELEMENT_CATEGORIES } from '../../../shared/records';
import { makeEntry, makeUuid, oneElementOfEachType } from '../../../shared/testing/listFixture';
import { startSdk } from '../../testing';
import { makeEntriesUtils } from './entriesUtils';

const tagged = { resourceTags: [{ appType: 'fendra', tag: 'list' }] };
const term = (text: string) => ({ field: '<implicit>', term: text });
const both = { operator: 'AND', left: term('milk'), right: term('honey') };
const stamp = (day: number) => `2024-03-0${day}T00:00:00.000Z`;
/**
 * Must give the same UUID that `makeEntry` assigns to the id, since parents and results are
 * matched by it.
 */
const uuidOf = (id: number) => makeUuid(1000 + id);

test('searches entries, and pages with all their blocks, in offline copies', async () => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const sdk = startSdk({
    fetch: async (url) => Response.json(String(url).endsWith('elementcategories') ? ELEMENT_CATEGORIES : [1]),
  });
  const { inMemoryDb } = sdk.components;
  const entry = (id: number, text: string, day: number, parents: number[] = [], changes = {}) =>
    makeEntry(id, { Textfield_searchText: text, Subentries_parents: parents.map(uuidOf), updated_at: stamp(day), ...changes });
  // Entry 2 is a block of page 1, entry 4 a deprecated block of it, and entry 5 names a parent
  // that does not exist.
  const entriesByList: Record<number, object[]> = {
    1: [
      entry(1, 'Milk', 1),
      entry(2, 'honey', 3, [1]),
      entry(3, 'milk and honey', 2),
      entry(4, 'honey', 9, [1], { deprecated_at: stamp(9) }),
      entry(5, 'milk', 1, [99]),
    ],
    2: [entry(6, 'milk, honey', 4)],
    3: [entry(7, 'milk, honey', 5)],
    4: [entry(8, 'milk, honey', 6)],
  };
  // Spreading `false` adds nothing, so list 3 simply has no tags.
  const lists = [1, 2, 3, 4].map((id) => ({ id, workspaceId: 1, ...(id !== 3 && tagged) }));
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists }]);
  for (const { id: listId } of lists) {
    await inMemoryDb.update('LIST_ELEMENTS', { listId }, oneElementOfEachType);
    await inMemoryDb.update('LIST_ENTRIES', { listId }, entriesByList[listId]);
    // List 4 never finished a synchronization, which makes it the one that is unavailable offline.
    await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: listId !== 4 });
  }
  const { luceneSearch, luceneSearchSubentries } = makeEntriesUtils(sdk.components);
  const idsOf = (records: { id: number }[]) => records.map(({ id }) => id);

  // With a limit of 2, list 1 already supplies entries 1 and 3, so list 2 is not reported. In the
  // last case results follow the order of the named lists, 3 before 1, while 4 and the unknown 404
  // drop out.
  const cases: [search: object, entries: number[], lists: number[]][] = [
    [{}, [3, 6], [1, 2]],
    [{ query: term('milk'), limit: 2 }, [1, 3], [1]],
    [{ restrictToListIds: [] }, [], []],
    // lists of other editions are included if they are named, lists that are not available offline never are
    [{ restrictToListIds: [4, 3, 404, 1] }, [7, 3], [3, 1]],
  ];
  for (const [search, entries, found] of cases) {
    const result = await luceneSearch({ query: both, ...search });
    expect([idsOf(result.entries), idsOf(result.lists)], JSON.stringify(search)).toEqual([entries, found]);
  }
  await expect(luceneSearch({ query: { operator: 'XOR' } })).rejects.toThrow('Invalid operator: XOR');

  // the words can be in different blocks of a page, and changing a block also changes its page
  const pages = await luceneSearchSubentries({ query: both });
  // Newest change first: entry 6 on day 4, page 1 through its block on day 3, entry 3 on day 2. If
  // the deprecated block of day 9 counted, page 1 would lead.
  expect([idsOf(pages.entries), idsOf(pages.lists), Object.keys(pages.elements)]).toEqual([
    [6, 1, 3],
    [2, 1],
    ['1', '2'],
  ]);
  // Keyed by list and then by page; it holds the page itself for `milk` and its block for `honey`.
  expect(idsOf(pages.matchedEntries[1][uuidOf(1)])).toEqual([1, 2]);
  expect(idsOf((await luceneSearchSubentries({ query: both, limit: 2 })).entries)).toEqual([6, 1]);

  const inList = (params: object) => sdk.load('LIST_ENTRIES', { listId: 1 }, params, 'luceneSearchSubentries');
  const ofBlock = await inList({ query: term('honey'), restrictToEntryUUIDs: [uuidOf(2)] });
  // Restricting to a block still returns its page, and within one list the matches are keyed by
  // page alone.
  expect([idsOf(ofBlock.entries), Object.keys(ofBlock.matchedEntries)]).toEqual([[1], [uuidOf(1)]]);
  expect(await inList({ query: term('sugar') })).toEqual({ entries: [], matchedEntries: {} });
  sdk.close();
  vi.restoreAllMocks();
});
