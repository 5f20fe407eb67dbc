import { debounce, isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { CollectionService } from '../../collection/contracts';
import type { FilterTree } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';

interface Options {
  baseFilterTree$: ReadOnlyObservableValue<FilterTree>;
  count(filter: FilterTree): PromiseLike<{ total: number; filteredTotal: number }>;
  /** Displays the numbers. */
  page: Pick<CollectionService, 'setCollectionLoadingTo' | 'setEntriesCount' | 'setFilteredEntriesCount' | 'countEntries'>;
  /** In milliseconds. Prevents a new count for every letter while the user types a filter. */
  delay: number;
}

/** Counts the entries now and after each change of the filter. Returns a function that ends this. */
export function followEntryCounts({ baseFilterTree$, count, page, delay }: Options): () => void {
  let isEnded = false;

  async function countEntries() {
    const filter = baseFilterTree$.getValue();
    page.setCollectionLoadingTo(true);
    try {
      const { total, filteredTotal } = await count(filter);
      if (isEnded) return;
      page.setEntriesCount(total);
      // the filter may have changed meanwhile, which makes this response outdated
      const current = baseFilterTree$.getValue();
      if (isEqual(filter, current)) page.setFilteredEntriesCount(filteredTotal);
      else if (isFilterEmpty(current)) page.setFilteredEntriesCount(total);
    } catch {
      // keep the previous numbers
    } finally {
      if (!isEnded) page.setCollectionLoadingTo(false);
    }
  }
  const recount = debounce(() => {
    if (isFilterEmpty(baseFilterTree$.getValue())) page.setFilteredEntriesCount(page.countEntries());
    else void countEntries();
  }, delay);

  const stop = baseFilterTree$.onChange(recount);
  void countEntries();
  return () => {
    isEnded = true;
    recount.cancel();
    stop();
  };
}
