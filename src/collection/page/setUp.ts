import { isEqual } from 'lodash-es';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { normalizeStringForLink } from '../../shared/utils/text';
import type { ViewModel } from '../../workspaces/contracts';
import { fromTree } from './initialFilter';
import { isSuperseded, type ListPage, type ListPageContent } from './listPage';

/** Shows the list and the view in the header of the page. */
export function showInHead({ list, workspace, $injector }: ListPage, view: ViewModel) {
  $injector.get('NavigationBarParameterService').setParams({ title: list.name, selectedList: list, workspace, view });
}

/** Publishes the state of the page to the rest of the client. */
export function publishPage(page: ListPage, { view, elements, filter }: ListPageContent) {
  const { list, workspace, $injector } = page;
  const CollectionService = $injector.get('CollectionService');

  showInHead(page, view);
  $injector.get('TavrinTitleService').setTitle(list.name);
  $injector.get('SelectedOrganizationService').setSelectedOrganizationIdIfNeeded(workspace.organizationId);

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
      // remove the whole filter: changing the terms of a saved filter would leave other terms under its name
      onCustomButtonClicked: () => CollectionService.getFilterFor({ listId: list.id }) && CollectionService.setFilter(lastFilter),
      timeout: 10_000,
    });
  }

  // the view's own filter is removed with the view, but a filter that the user has set is kept for the next view
  page.onEnd(() => {
    const current = CollectionService.getFilterFor({ listId: list.id });
    // another page may have started already
    if (!current || CollectionService.getView() !== view) return;
    const tree = current.buildFilterCriteria();
    const settings = view.getSettings();
    const isOfView =
      (Number.isFinite(settings.filterId) && settings.filterId === current.id) ||
      (settings.filter && isEqual(fromTree(page, settings.filter, CollectionService.getElements()).buildFilterCriteria(), tree));
    if (isFilterEmpty(tree) || !isOfView) return;
    const { currentUser } = $injector.get('AuthenticationService');
    CollectionService.setFilter($injector.get('DefaultListFilter')(currentUser, list, CollectionService.getElements()));
  });
}

/** Options of the transition that completes the URL of the current page. It is not a navigation by the user. */
export const adjustment = { adjustsUrlOfListPage: true, keepsDialogsOpen: true };

/** Adds the view and the name of the list to the URL, and on public pages also the hidden elements and docked dialogs. */
export async function completeUrl(page: ListPage, content: ListPageContent): Promise<void> {
  const { list, transition, $injector, awaitNavigation, hasEnded } = page;
  const { view } = content;
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const $state = $injector.get('$state');
  await awaitNavigation();
  const { listShortId, v } = transition.params();
  // if the URL selects another list or view, its page is about to load
  if (hasEnded() || $state.params.listShortId !== listShortId || $state.params.v !== v) return;
  const params: Record<string, string> = { v: view.shortId, listName: normalizeStringForLink(list.name) };

  const isFirstPage = !transition.from().name;
  if (!isFirstPage && (TavrinUrlService.isPublicSubdomain() || $injector.get('tavrinIsInsideAnIframe'))) {
    const hide = $injector.get('UiVisibilityService').getHiddenUiElements().join(',');
    const docked = TavrinUrlService.reduceToRelevantDockingForPublicListUrl(
      $injector.get('TavrinUiDialogService').dockSettings$.getValue(),
    );
    const [dockLeft, dockRight] = [docked.dockLeft.join(','), docked.dockRight.join(',')];
    const isInUrl = ['hide', 'dockLeft', 'dockRight'].some((name) => $state.params[name]);
    const onlyHides = hide && !dockLeft && !dockRight;
    if (!isInUrl && !onlyHides) Object.assign(params, { hide, dockLeft, dockRight });
  }
  // a navigation by the user takes precedence, and may stay on this page
  if (await isSuperseded($state.go('.', params, { location: 'replace', custom: adjustment }))) await completeUrl(page, content);
}
