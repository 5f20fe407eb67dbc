import { startSdk } from '../src/sdk/testing';
import { filterTermModi } from '../src/shared/constants/filters';
import { ELEMENT_CATEGORIES, type FilterTree } from '../src/shared/records';
import { makeElement, makeUuid } from '../src/shared/testing/listFixture';
import { median, time } from './support/timing';

export const environment = 'node';

const COUNT = 100_000;
const ROUNDS = 21;
const listId = 1;

const types = ['Textfield', 'Number', 'Categories', 'Date', 'Persons', 'Checkbox', 'Link', 'Files', 'References', 'Formula'] as const;
const elements = types.map((name) => makeElement(name));
const [text, number, categories] = elements;
const [textKey, numberKey, categoriesKey] = [`${text.uuid}_text`, `${number.uuid}_number`, `${categories.uuid}_categories`];
const words = ['Buy oat milk', 'Call Anna', 'Plan the fair', 'Answer mail', 'Paint the fence', 'Clean windows'];

const filter: FilterTree = {
  AND: {
    TERMS: [
      { elementId: text.id, modus: filterTermModi.CONTAINS, text: 'an' },
      { elementId: number.id, modus: filterTermModi.GREATER_OR_EQUAL, numberFrom: 20 },
      { elementId: categories.id, modus: filterTermModi.CONTAINS, filterCategories: [1, 2] },
    ],
  },
};

type Entry = { id: number; uuid: string; deprecated_at: null } & Record<string, never>;

const emptyValues = Object.fromEntries(
  elements.flatMap(({ uuid, elementcategory }) => {
    const { businessDataDefinition = {} } = ELEMENT_CATEGORIES.find(({ id }) => id === elementcategory) ?? {};
    return Object.keys(businessDataDefinition).map((suffix) => [`${uuid}_${suffix}`, null]);
  }),
);
/** Creates the entry by parsing JSON, as the client does, because this affects how fast its keys can be read. */
const makeEntry = (id: number): Entry =>
  JSON.parse(
    JSON.stringify({
      ...{ id, uuid: makeUuid(id), listId, sortOrder: id, deprecated_at: null },
      ...emptyValues,
      [textKey]: `${words[id % words.length]} ${id}`,
      [numberKey]: (id * 7919) % 101,
      [categoriesKey]: id % 3 === 0 ? [id % 4, 4] : [id % 4],
    }),
  );

/** Implements the same filter and order by hand, for comparison. */
function filterByHand(entries: Entry[]) {
  const found = entries.filter(
    (entry) =>
      !entry.deprecated_at &&
      (entry[numberKey] ?? 0) >= 20 &&
      (entry[categoriesKey] as number[])?.some((id) => id === 1 || id === 2) &&
      (entry[textKey] as string)?.toLowerCase().includes('an'),
  );
  return found.sort((one, other) => other[numberKey] - one[numberKey] || one.id - other.id).slice(0, 100);
}

/** Runs the loader of the list view over 100,000 entries with ten fields, and compares it with a loop written for the same filter. */
export default async () => {
  // Hide messages of the SDK about its store and its socket, which has no server here.
  console.info = () => {};
  // Without IndexedDB, the SDK only keeps the list in memory.
  const sdk = startSdk({ store: {} as IDBFactory, fetch: async () => Response.json(ELEMENT_CATEGORIES) });
  const { inMemoryDb, loaders } = sdk.components;
  const entries = Array.from({ length: COUNT }, (_, index) => makeEntry(index + 1));
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, [
    { id: 1, lists: [{ id: listId, workspaceId: 1, settings: {}, resourceTags: [] }] },
  ]);
  await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: true });
  await inMemoryDb.update('LIST_ELEMENTS', { listId }, elements);
  await inMemoryDb.update('LIST_ENTRIES', { listId }, entries);

  const sources = [{ listId, filter, orderBy: [{ elementId: number.id, direction: 'desc' as const }] }];
  const loadPage = (skip = 0) => loaders.GLOBAL_ENTRIES.load({}, { sources, skip, limit: 100 }) as Promise<{ listEntries: Entry[] }>;
  const ids = (found: Entry[]) => found.map(({ id }) => id).join();
  if (ids((await loadPage()).listEntries) !== ids(filterByHand(entries))) throw new Error('The two do not find the same entries.');

  // Take turns, so that a busy machine affects all results equally.
  const times: Record<'afterChange' | 'nextPage' | 'byHand', number[]> = { afterChange: [], nextPage: [], byHand: [] };
  for (let round = 0; round < ROUNDS; round++) {
    await inMemoryDb.update('LIST_ENTRY', { listId, uuid: entries[round].uuid }, makeEntry(entries[round].id));
    times.afterChange.push(await time(loadPage));
    times.nextPage.push(await time(() => loadPage(100)));
    times.byHand.push(await time(() => filterByHand(entries)));
  }
  sdk.close();
  return {
    'filter and sort 100,000 entries after a change, ms': median(times.afterChange),
    '  beside a loop written for that one filter (budget 1.3)': median(times.afterChange) / median(times.byHand),
    'the next page, ms': median(times.nextPage),
  };
};
