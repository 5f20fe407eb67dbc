/*
 * Checks whether a list and its view can be shown in this app, before the page goes on opening.
 * Both functions return if nothing stands in the way and throw if the page must not continue,
 * after telling the user or redirecting where needed. The edition check may also wait for the user
 * and for new data, and then replaces `page.list`, so the list has to be read from the page again
 * afterwards.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { listViewModi, mobileViewTypes } from '../../shared/constants/views';
import type { List, ViewType } from '../../shared/records';
import { isOfEdition } from '../../shared/utils/isOfEdition';
import type { ViewModel } from '../../workspaces/contracts';
import type { ListPage } from './listPage';
import { showInHead } from './setUp';

const { LIST, KANBAN, TABLE, MINDMAP, HIERARCHY, MINDMAP_V2, GANTT, WIKI, OUTLINE, FORM } = listViewModi;
const offlineViewTypes: readonly ViewType[] = [LIST, KANBAN, TABLE, MINDMAP, HIERARCHY, MINDMAP_V2, GANTT, WIKI, OUTLINE, FORM];

/** Lists of other editions are shown only after the user has agreed to use them in this one. */
export async function ensureListBelongsToEdition(page: ListPage) {
  const { list, $injector } = page;
  const { appType } = $injector.get('globals');
  const belongs = (candidate: List | undefined) => isOfEdition(candidate, appType);
  if (belongs(list)) return;

  try {
    const dialog = await $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'IntegrateListIntoAppDialog')({ list });
    await dialog.open();
  } catch (reason) {
    // if the user is navigating elsewhere already, do not interfere
    if (!page.hasEnded() && reason !== reasonsToCloseDialog.stateChange) $injector.get('$state').go('index');
    // Reached whether the dialog was closed or could not be loaded: without the user's agreement,
    // the page must not continue.
    throw new Error('Abort resolving the current state. Redirecting to home...');
  }

  const { listsById$ } = $injector.get('WorkspacesAndListsLiveCache');
  page.list = await new Promise<List>((resolve, reject) => {
    const stop = ObservableValue.when(
      listsById$,
      (lists) => belongs(lists[list.id]),
      (lists) => resolve(lists[list.id]),
    );
    // If the page ends first, the rejection keeps the caller from waiting forever. Once the list
    // has arrived, rejecting has no effect, since a promise settles only once.
    page.onEnd(() => {
      stop();
      reject(new Error('Scope was destroyed before the updated list arrived.'));
    });
    // Runs after the subscription above, so that an update caused by the synchronization is not
    // missed. If the synchronization fails, the wait fails with it.
    if (!belongs(listsById$.getValue()[list.id])) $injector.get('TavrinStore').syncWorkspacesWithLists().catch(reject);
  });
}

/** Some views need a connection or a large screen. */
export function ensureViewIsSupported(page: ListPage, view: ViewModel) {
  const { $injector } = page;
  // If both obstacles apply, being offline takes precedence in the text, the retry and the error.
  const isOffline = !$injector.get('TavrinStore').isOnline() && !offlineViewTypes.includes(view.type);
  const isTooWide = $injector.get('tavrinIsOnMobile') && !mobileViewTypes.includes(view.type);
  if (!isOffline && !isTooWide) return;

  const { instant } = $injector.get('$translate');
  const CollectionService = $injector.get('CollectionService');
  CollectionService.setCollectionLoadingTo(false);
  // no view is selected, so that the user can choose any of them, including the last one
  CollectionService.setView(null);
  showInHead(page, view);
  const alert = $injector.get('TavrinConfirmService').getAlertDialog({
    title: instant('VIEW_NOT_SUPPORED_MESSAGES.VIEW_NOT_SUPPORED'),
    text: instant(isOffline ? 'VIEW_NOT_SUPPORED_MESSAGES.OFFLINE' : 'VIEW_NOT_SUPPORED_MESSAGES.ON_MOBILE', { viewName: view.name }),
  });
  // Not awaited, because the error below has to stop the view while the alert is still open.
  void ignoreCancel(alert.open());
  if (isOffline) {
    page.retryLater();
    page.onEnd(() => alert.cancel());
  }
  throw new Error(isOffline ? 'View is not supported offline' : 'View is not supported on mobile');
}
