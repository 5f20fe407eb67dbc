/*
 * Works out which entries of the map a filter rejects and hands their ids to `markFilteredOut`. A
 * change of the page's filter goes into `filterTree$`, which triggers a throttled run of `mark`;
 * the returned function triggers one on request. The same tree also feeds `followEntryCounts`.
 */
import { throttle } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import type { FilterTree, ListEntry, Uuid } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { followEntryCounts } from '../entryData/entryCounts';

const FILTER_DELAY_MS = 500;

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  listId: number;
  filter: ListFilter | null | undefined;
  getListEntries(): ListEntry[];
  markFilteredOut(uuids: Uuid[]): void;
}

/** Marks the nodes that the page's filter rejects. All nodes stay on the map. Returns a function that updates the marks. */
export function followFilter({ $injector, scope, listId, filter, getListEntries, markFilteredOut }: Options) {
  const page = $injector.get('CollectionService');
  const model = $injector.get('TavrinStore').entries({ listId });
  const toTree = (listFilter: ListFilter | null | undefined) => listFilter?.buildFilterCriteria() ?? {};
  const filterTree$ = ObservableValue.withOptions<FilterTree>(toTree(page.getFilter() ?? filter), { distinctUntilChanged: true });
  // Answers can arrive out of order, so only the run with the highest number may set marks.
  let latestRequest = 0;

  async function mark() {
    const [request, listEntries, filter] = [++latestRequest, getListEntries(), filterTree$.getValue()];
    // An empty filter needs no request. Every entry matches, and `markFilteredOut` receives an
    // empty list.
    const matches = isFilterEmpty(filter) ? listEntries : await model.applyFilter({ listEntries, filter });
    if (request !== latestRequest) return;
    const matching = new Set(matches.map(({ uuid }) => uuid));
    markFilteredOut(listEntries.map(({ uuid }) => uuid).filter((uuid) => !matching.has(uuid)));
  }
  // The first call runs at once. Further calls within 500 ms lead to one more run at the end of
  // that time.
  const markSoon = throttle(() => mark().catch((error) => console.warn('The filter could not be applied.', error)), FILTER_DELAY_MS);

  onScopeEnd(
    scope,
    page.onSelectedFilterChanged((changed) => filterTree$.setValue(toTree(changed))),
    filterTree$.onChange(markSoon),
    markSoon.cancel,
    followEntryCounts({ baseFilterTree$: filterTree$, count: (tree) => model.count({ filter: tree }), page, delay: FILTER_DELAY_MS }),
  );
  return () => {
    // An empty filter rejects nothing, so entries that were added since need no marks.
    if (!isFilterEmpty(filterTree$.getValue())) void markSoon();
  };
}
