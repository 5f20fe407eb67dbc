import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import type { FilterTree } from '../../shared/records';
import { followEntryCounts } from './entryCounts';

const filterBy = (elementId: number) => ({ AND: { TERMS: [{ elementId, modus: 'empty' }] } }) as unknown as FilterTree;
const none = {} as FilterTree;

function start(delay = 0) {
  const baseFilterTree$ = ObservableValue<FilterTree>(none);
  const responses: ((filteredTotal: number) => void)[] = [];
  const numbers = { total: 0, filtered: 0, isLoading: false };
  const end = followEntryCounts({
    baseFilterTree$,
    count: () => new Promise((resolve) => responses.push((filteredTotal) => resolve({ total: 10, filteredTotal }))),
    page: {
      setCollectionLoadingTo: (isLoading) => void Object.assign(numbers, { isLoading }),
      setEntriesCount: (total) => void Object.assign(numbers, { total }),
      setFilteredEntriesCount: (filtered) => void Object.assign(numbers, { filtered }),
      countEntries: () => numbers.total,
    },
    delay,
  });
  return { baseFilterTree$, responses, numbers, end };
}

test('a response that arrives after the filter has changed is not used for the new filter', async () => {
  const { baseFilterTree$, responses, numbers } = start();
  responses[0](10);
  await vi.waitFor(() => expect(numbers).toEqual({ total: 10, filtered: 10, isLoading: false }));
  baseFilterTree$.setValue(filterBy(1));
  await vi.waitFor(() => expect(responses).toHaveLength(2));
  baseFilterTree$.setValue(filterBy(2));
  await vi.waitFor(() => expect(responses).toHaveLength(3));
  responses[2](2);
  await vi.waitFor(() => expect(numbers.filtered).toBe(2));
  responses[1](7);
  baseFilterTree$.setValue(none);
  await vi.waitFor(() => expect(numbers.filtered).toBe(10));
  expect(responses).toHaveLength(3);
});

test('two quick changes of the filter cause one count, and none after the end', async () => {
  const { baseFilterTree$, responses, end } = start(30);
  baseFilterTree$.setValue(filterBy(1));
  baseFilterTree$.setValue(filterBy(2));
  await vi.waitFor(() => expect(responses).toHaveLength(2));
  baseFilterTree$.setValue(filterBy(3));
  end();
  await new Promise((resolve) => setTimeout(resolve, 60));
  expect(responses).toHaveLength(2);
});
