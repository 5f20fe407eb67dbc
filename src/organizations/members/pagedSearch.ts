import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import { isFoundBy } from '../../shared/utils/foldText';

const PAGE_SIZE = 25;

/** Filters items by a search text, ignoring case, and shows them page by page. */
export function makePagedSearch<Item>(
  scope: angular.IScope,
  items$: ReadOnlyObservableValue<readonly Item[] | undefined>,
  getTexts: (item: Item) => (string | null | undefined)[],
) {
  const query$ = ObservableValue('');
  const limit$ = ObservableValue(PAGE_SIZE);
  const matches$ = computed(scope, [items$, query$], (items = [], query) => {
    return items.filter((item) => !query.trim() || getTexts(item).some((text) => isFoundBy(query.trim(), text)));
  });
  return {
    query$,
    shown$: computed(scope, [matches$, limit$], (matches, limit) => matches.slice(0, limit)),
    hasMore$: computed(scope, [matches$, limit$], ({ length }, limit) => length > limit),
    showMore: () => limit$.setValue(limit$.getValue() + PAGE_SIZE),
  };
}
