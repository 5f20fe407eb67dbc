/*
 * Keeps a filter for a single field in step with the filter selected on the list page. Terms are
 * copied from the page filter when the column filter is made and whenever another page filter is
 * selected; changes in the column filter are written back to the page. The variable `pageFilter`
 * records which filter is currently followed, and `destroy` has to be called to end both
 * subscriptions.
 */
import type { ListFilter } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement } from '../../shared/records';

/** Copies the terms of a field to another filter. Both filters then share the same term objects, so changes apply to both. */
function copyTerms(source: ListFilter, destination: ListFilter, element: ListElement, removesInactive = false) {
  const sourceTerms = source.findTerms(element);
  const destinationTerms = destination.findTerms(element);
  const activeTerms = sourceTerms.filter(({ active }) => active);

  // Without active terms nothing is copied. Since terms are shared, one that was switched off in
  // the source is inactive in the destination too, and `removesInactive` drops it there.
  if (activeTerms.length === 0) {
    if (removesInactive) destination.removeTerms(destinationTerms.filter(({ active }) => !active));
    return removesInactive;
  }
  // Order does not matter here. Equal terms return false, so the follower of the page does not
  // announce a change on a column filter that already matches.
  const areEqual =
    sourceTerms.length === destinationTerms.length && sourceTerms.every((term) => destinationTerms.some((other) => other.equals(term)));
  if (areEqual) return false;

  destination.removeTerms(destinationTerms);
  destination.termTree.terms.push(...activeTerms);
  destination.termCount = destination.termTree.terms.length;
  return true;
}

/** Creates a filter with the terms of one field. It is synchronized with the filter of the list page. */
export function makeColumnFilter($injector: Injector, list: List, element: ListElement) {
  const CollectionService = $injector.get('CollectionService');
  const createDefaultFilter = () => $injector.get('FilterDialogService').createDefaultFilter();
  const ListFilter = $injector.get('ListFilter');
  const filter = new ListFilter(list.id, $injector.get('AuthenticationService').currentUser?.id, 'Element filter', null, true);

  let pageFilter = CollectionService.getFilter();
  if (pageFilter) copyTerms(pageFilter, filter, element);
  if (filter.findTerms().length === 0) filter.addTerm(element);

  const stopFollowingPage = CollectionService.onSelectedFilterChanged((selected) => {
    if (selected === pageFilter) return;
    pageFilter = selected;
    if (selected && copyTerms(selected, filter, element)) filter.filterCriteriaChanged();
  });
  const stopFollowingColumn = filter.onChange(() => {
    // Without a page filter, the terms go into a new default filter, which `setFilter` selects
    // below.
    const destination = pageFilter ?? createDefaultFilter();
    if (!destination) return;
    copyTerms(filter, destination, element, true);
    if (destination.findTerms().length === 0) CollectionService.setFilter(createDefaultFilter());
    else if (destination === pageFilter) destination.filterCriteriaChanged();
    else CollectionService.setFilter(destination);
  });

  return {
    filter,
    destroy() {
      stopFollowingPage();
      stopFollowingColumn();
    },
  };
}
