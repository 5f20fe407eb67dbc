import { isEqual } from 'lodash-es';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { normalizeStringForLink } from '../../shared/utils/text';
import type { ViewModel } from '../../workspaces/contracts';
import { fromTree } from './initialFilter';
import type { ListPage, ListPageContent } from './listPage';

/** What the head of the page says. */
export function showInHead({ list, workspace, $injector }: ListPage, view: ViewModel) {
  $injector.get('NavigationBarParameterService').setParams({ title: list.name, selectedList: list, workspace: workspace as any, view });
}

/** Tells the rest of the client what the page shows. */
export function publishPage(page: ListPage, { view, elements, filter }: ListPageContent) {
  const { list, workspace, $injector } = page;
  const CollectionService = $injector.get('CollectionService');

  showInHead(page, view);
  $injector.get('TavrinTitleService').setTitle(list.name);
  $injector.get('SelectedOrganizationService').setSelectedOrganizationIdIfNeeded((workspace as any).organizationId);

  CollectionService.setList(list);
  CollectionService.setView(view);
  CollectionService.setElements(elements);
  const lastFilter = CollectionService.getFilterFor({ listId: list.id });
  CollectionService.setFilter(filter);

  const lastTree = lastFilter?.buildFilterCriteria();
  if (lastFilter && !isFilterEmpty(lastTree) && !isEqual(lastTree, filter.buildFilterCriteria())) {
    const { instant } = $injector.get('$translate');
    const ToastService = $injector.get('ToastService');
    ToastService.create({
      type: ToastService.SUCCESS,
      title: instant('ACTIVATED_DEFAULT_FILTER'),
      message: instant('ACTIVATED_DEFAULT_FILTER_DESCRIPTION'),
      showOkayButton: true,
      showCustomButton: true,
      customButtonText: instant('RICH_TEXT_EDITOR.BUTTON_BAR.UNDO'),
      // the filter as a whole: its terms in a saved one would stand under that one's name
      onCustomButtonClicked: () => CollectionService.getFilterFor({ listId: list.id }) && CollectionService.setFilter(lastFilter),
      timeout: 10_000,
    });
  }

  // the filter of a view stays with it; one that the user has made goes with him to the next view
  page.onEnd(() => {
    const current = CollectionService.getFilterFor({ listId: list.id });
    // another page may have begun
    if (!current || CollectionService.getView() !== view) return;
    const tree = current.buildFilterCriteria();
    const settings = view.getSettings();
    const isOfView =
      (Number.isFinite(settings.filterId) && settings.filterId === current.id) ||
      (settings.filter && isEqual(fromTree(page, settings.filter, elements).buildFilterCriteria(), tree));
    if (isFilterEmpty(tree) || !isOfView) return;
    const { currentUser } = $injector.get('AuthenticationService');
    CollectionService.setFilter($injector.get('DefaultListFilter')(currentUser, list, CollectionService.getElements()));
  });
}

/** Marks the transition by which a page completes its own address: nobody goes anywhere. */
export const adjustment = { adjustsAddressOfListPage: true, keepsDialogsOpen: true };

/** The address names the view and the list that are shown; on a public page also what is hidden and docked. */
export async function adjustAddress({ list, transition, $injector, awaitRest, hasEnded }: ListPage, { view }: ListPageContent) {
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const $state = $injector.get('$state');
  await awaitRest();
  // with another view in the address, its page is about to begin
  if (hasEnded() || $state.params.v !== transition.params().v) return;
  const params: Record<string, any> = { v: view.shortId, listName: normalizeStringForLink(list.name) };

  const isFirstPage = !transition.from().name;
  if (!isFirstPage && (TavrinUrlService.isPublicSubdomain() || $injector.get('tavrinIsInsideAnIframe'))) {
    const hide = $injector.get('UiVisibilityService').getHiddenUiElements().join(',');
    const docked = TavrinUrlService.reduceToRelevantDockingForPublicListUrl(
      $injector.get('TavrinUiDialogService').dockSettings$.getValue(),
    );
    const [dockLeft, dockRight] = [docked.dockLeft.join(','), docked.dockRight.join(',')];
    const isInAddress = ['hide', 'dockLeft', 'dockRight'].some((name) => $state.params[name]);
    const onlyHides = hide && !dockLeft && !dockRight;
    if (!isInAddress && !onlyHides) Object.assign(params, { hide, dockLeft, dockRight });
  }
  // whoever navigates meanwhile goes first
  await Promise.resolve($state.go('.', params, { location: 'replace', custom: adjustment })).catch(() => {});
}
