import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { FilterTree, ListElement } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { ViewModel } from '../../workspaces/contracts';
import type { ListFilter } from '../contracts';
import type { ListPage } from './listPage';

/** Creates a filter that exists only on the page. */
export const fromTree = ({ list, $injector }: ListPage, filterTree: FilterTree, listElements: readonly ListElement[]) =>
  $injector.get('ListFilter').deserializeFromJSON({
    filterAsJSON: { listId: list.id, userId: $injector.get('AuthenticationService').currentUser?.id, filterTree },
    listElements,
  }) as ListFilter;

/** The copy on the device may be older than the view, so the server is asked for a filter that it lacks. */
async function loadSavedFilter({ list, $injector }: ListPage, filterId: number) {
  const store = $injector.get('TavrinStore');
  const saved = await store.listFilters({ listId: list.id }).load();
  return saved.find(({ id }) => id === filterId) ?? store.listFilter({ listId: list.id, uuid: String(filterId) }).load();
}

/** Tells the user that the view shows more than its filter would, since the next change of all entries would affect these too. */
function reportMissingFilter({ $injector, hasEnded, onEnd }: ListPage, error: unknown) {
  if (hasEnded()) return;
  const code = errorOf(error)?.code;
  const reason =
    code === TavrinErrorCodes.NOT_FOUND.code ? 'DELETED' : code === TavrinErrorCodes.FORBIDDEN.code ? 'NOT_SHARED' : 'NOT_LOADED';
  const { instant } = $injector.get('$translate');
  const [title, message] = [instant('VIEW_FILTER_MISSING.TITLE'), instant(`VIEW_FILTER_MISSING.${reason}`)];
  const toast = $injector
    .get('ToastService')
    .create({ type: 'warning', title, message, showReloadButton: reason === 'NOT_LOADED', showOkayButton: reason !== 'NOT_LOADED' });
  onEnd(() => toast.dismiss());
}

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
      const filterAsJSON = await loadSavedFilter(page, filterId);
      return ListFilterClass.deserializeFromJSON({ filterAsJSON, listElements }) as ListFilter;
    } catch (error) {
      reportMissingFilter(page, error);
      return getDefault();
    }
  }
  const { filter: given } = transition.params();
  return given && !isFilterEmpty(given) ? fromTree(page, given, listElements) : getDefault();
}
