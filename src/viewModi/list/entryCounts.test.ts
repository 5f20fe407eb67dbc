/*
 * Checks that followEntryCounts keeps the counts in step with a filter that changes while answers
 * are outstanding. The start function replaces the server by a list of open answers and the page
 * by a plain object. A test can thus change the filter, answer in any order it likes and look at
 * the resulting numbers.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import type { FilterTree } from '../../shared/records';
import { followEntryCounts } from './entryCounts';

const filterBy = (elementId: number) => ({ AND: { TERMS: [{ elementId, modus: 'empty' }] } }) as unknown as FilterTree;
const none = {} as FilterTree;

function start(delay = 0) {
  const baseFilterTree$ = ObservableValue<FilterTree>(none);
  // Each call of count leaves its resolver here, so the length of the array is also the number of
  // counts made.
  const answers: ((filteredTotal: number) => void)[] = [];
  const numbers = { total: 0, filtered: 0, isLoading: false };
  const end = followEntryCounts({
    baseFilterTree$,
    count: () => new Promise((resolve) => answers.push((filteredTotal) => resolve({ total: 10, filteredTotal }))),
    page: {
      setCollectionLoadingTo: (isLoading) => void Object.assign(numbers, { isLoading }),
      setEntriesCount: (total) => void Object.assign(numbers, { total }),
      setFilteredEntriesCount: (filtered) => void Object.assign(numbers, { filtered }),
      countEntries: () => numbers.total,
    },
    delay,
  });
  return { baseFilterTree$, answers, numbers, end };
}

test('an answer that comes after the filter has changed does not stand for the new one', async () => {
  const { baseFilterTree$, answers, numbers } = start();
  // The first count is requested at the start, before any change of the filter.
  answers[0](10);
  await vi.waitFor(() => expect(numbers).toEqual({ total: 10, filtered: 10, isLoading: false }));
  baseFilterTree$.setValue(filterBy(1));
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  baseFilterTree$.setValue(filterBy(2));
  await vi.waitFor(() => expect(answers).toHaveLength(3));
  answers[2](2);
  await vi.waitFor(() => expect(numbers.filtered).toBe(2));
  answers[1](7);
  // The answer for the first filter arrives late. Returning to the empty filter then shows 10, the
  // known total, without a fourth count.
  baseFilterTree$.setValue(none);
  await vi.waitFor(() => expect(numbers.filtered).toBe(10));
  expect(answers).toHaveLength(3);
});

test('a filter that changes twice is counted once, and not any more after the end', async () => {
  const { baseFilterTree$, answers, end } = start(30);
  baseFilterTree$.setValue(filterBy(1));
  baseFilterTree$.setValue(filterBy(2));
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  baseFilterTree$.setValue(filterBy(3));
  end();
  // 60 ms is twice the delay, so a count that survived the end would have been made by now.
  await new Promise((resolve) => setTimeout(resolve, 60));
  expect(answers).toHaveLength(2);
});
