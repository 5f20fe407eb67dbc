import { keyBy } from 'lodash-es';
import { filterAndPage } from '../src/shared/compute/filterAndPage';
import { filterTermModi } from '../src/shared/constants/filters';
import { ELEMENT_CATEGORIES, type FilterTree, type ListEntry } from '../src/shared/records';
import { makeElement, makeEntry } from '../src/shared/testing/listFixture';

export const environment = 'node';

const count = 100_000;
const rounds = 41;

const [text, number, categories] = (['Textfield', 'Number', 'Categories'] as const).map((name) => makeElement(name));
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

/** What somebody would write who needed this one filter and this one order. */
function filterByHand(entries: Record<string, any>[]) {
  const found = entries.filter(
    (entry) =>
      !entry.deprecated_at &&
      (entry[numberKey] ?? 0) >= 20 &&
      entry[categoriesKey]?.some((id: number) => id === 1 || id === 2) &&
      entry[textKey]?.toLowerCase().includes('an'),
  );
  return found.sort((one, other) => other[numberKey] - one[numberKey] || one.id - other.id);
}

/** Filters and sorts 100,000 entries by a tree of three terms, beside a loop written for that one filter. */
export default async () => {
  const entries: ListEntry[] = Array.from({ length: count }, (_, id) =>
    makeEntry(id, {
      Textfield_text: `${words[id % words.length]} ${id}`,
      Number_number: (id * 7919) % 101,
      Categories_categories: id % 3 === 0 ? [id % 4, 4] : [id % 4],
    }),
  );
  const data = {
    listEntries: entries,
    listElementsByUuid: keyBy([text, number, categories], 'uuid'),
    elementcategories: ELEMENT_CATEGORIES,
    currentUser: null,
  };
  const orderBy = { elementId: number.id, direction: 'desc' as const };
  const ours = () => filterAndPage({ ...data, filter, orderBy, limit: count });
  const theirs = () => filterByHand(entries);

  const ids = (found: { id?: number }[]) => found.map(({ id }) => id).join();
  if (ids(ours()) !== ids(theirs())) throw new Error('The two do not find the same entries.');

  // in turns, so that a busy machine slows both
  const times: Record<'ours' | 'theirs', number[]> = { ours: [], theirs: [] };
  for (let round = 0; round < rounds; round++) {
    for (const [name, run] of Object.entries({ ours, theirs }) as ['ours' | 'theirs', () => unknown][]) {
      const started = performance.now();
      run();
      times[name].push(performance.now() - started);
    }
  }
  const median = (values: number[]) => values.sort((a, b) => a - b)[rounds >> 1];
  return {
    'filter and sort 100,000 entries, ms': median(times.ours),
    'beside a loop written for that one filter': median(times.ours) / median(times.theirs),
    'entries found': ours().length,
  };
};
