import type { FilterTree, ListElement } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { ViewModel } from '../../workspaces/contracts';
import type { ListFilter } from '../contracts';
import type { ListPage } from './listPage';

/** Creates a filter that exists only on the page. */
export const fromTree = ({ list, $injector }: ListPage, filterTree: FilterTree, listElements: ListElement[]) =>
  $injector.get('ListFilter').deserializeFromJSON({
    filterAsJSON: { listId: list.id, userId: $injector.get('AuthenticationService').currentUser?.id, filterTree },
    listElements,
  }) as ListFilter;

/** Returns the initial filter of a view: its own, the one requested by the link or caller, or the current filter of the list. */
export async function findInitialFilter(page: ListPage, view: ViewModel, listElements: ListElement[]) {
  const { list, transition, $injector } = page;
  const CollectionService = $injector.get('CollectionService');
  const ListFilterClass = $injector.get('ListFilter');
  const { currentUser } = $injector.get('AuthenticationService');
  const listId = list.id;

  const getDefault = () =>
    CollectionService.getFilterFor({ listId }) ?? $injector.get('DefaultListFilter')(currentUser, list, listElements);

  const { filter: tree, filterId } = view.getSettings();
  if (tree) return fromTree(page, tree, listElements);
  if (filterId) {
    const current = CollectionService.getFilterFor({ listId });
    // an empty filter may have lost its terms while their fields were inaccessible or archived
    if (current && current.id === filterId && !isFilterEmpty(current.buildFilterCriteria())) return current;
    try {
      const saved = await $injector.get('TavrinStore').listFilters({ listId }).load();
      const filterAsJSON = saved.find(({ id }) => id === filterId);
      if (!filterAsJSON) throw new Error(`Filter not found: ${filterId}`);
      return ListFilterClass.deserializeFromJSON({ filterAsJSON, listElements }) as ListFilter;
    } catch (error) {
      // the saved filter no longer exists: open the view without it
      console.info(error);
      return getDefault();
    }
  }
  const { filter: given } = transition.params();
  return given && !isFilterEmpty(given) ? fromTree(page, given, listElements) : getDefault();
}
