/*
 * Combines a search text with pagination: items$ and query$ yield the matches, and these are split
 * into pages for the template.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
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
  const matches$ = computed(scope, [items$, query$], (items = [], query) => {
    // A blank query keeps every item. Otherwise one matching text is enough, and spaces around the
    // query are ignored, so " ida " searches for "ida".
    return items.filter((item) => !query.trim() || getTexts(item).some((text) => isFoundBy(query.trim(), text)));
  });
  return {
    query$,
    ...paginate(scope, matches$, PAGE_SIZE),
  };
}
