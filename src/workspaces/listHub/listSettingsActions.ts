import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import { ignoreCancel, isCancel } from '../../binding/ignoreCancel';
import { computed, expose, followResource } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { List, Workspace } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { DialogPage } from '../../ui/contracts';
import { getOwnerAppType, isOwnedByApp } from './listApps';

/** Provides the rows of the list settings with actions for the whole list. */
export function exposeListActions(scope: angular.IScope, $injector: Injector, list$: ReadOnlyObservableValue<List>, $dialog: DialogPage) {
  const $translate = $injector.get('$translate');
  const CollectionService = $injector.get('CollectionService');
  const ListActionsService = $injector.get('ListActionsService');
  const TavrinStore = $injector.get('TavrinStore');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const liveCache = $injector.get('WorkspacesAndListsLiveCache');
  const { makeDialog } = $injector.get('tavrinLazyLoad');
  const listId = list$.getValue().id;

  const getFilter = () => CollectionService.getFilterFor({ listId });
  const closeAfter = (action: angular.IPromise<unknown>) => ignoreCancel(action.then(() => $dialog.cancel()));

  const workspace$ = computed(scope, [list$, liveCache.allWorkspacesById$], (list, workspaces) => workspaces[list.workspaceId]);
  const moveTargets$ = computed(scope, [list$, liveCache.allWorkspaces$], (list) =>
    liveCache.getWorkspacesInWhichWeCanCreateLists().filter(({ id }) => id !== list.workspaceId),
  );
  const isOwnedByCurrentApp$ = computed(scope, [list$], (list) => isOwnedByApp(list, $injector.get('globals').appType));

  // Setting values uses the state of the list page, so it is only offered while that page shows this list.
  const isOnListPage = () => CollectionService.getList()?.id === listId;
  const canSetValues$ = followResource<void, boolean>(
    scope,
    { subscribe: CollectionService.onSelectedListChanged },
    isOnListPage(),
    isOnListPage,
  );

  async function setValues() {
    const elementcategories = await TavrinStore.elementcategories().load();
    if (!isOnListPage()) return;
    await $injector.get('BulkOperationService').openModalAndSetValues({
      listEntriesFilteredTotal: CollectionService.countFilteredEntries(),
      filter: CollectionService.getFilter()!,
      availableListElementsInDialog: CollectionService.getElements(),
      list: CollectionService.getList()!,
      elementcategories,
    });
  }

  async function moveListToWorkspace(workspace: Workspace) {
    const values = { list: list$.getValue().name, workspace: workspace.name };
    await $injector.get('TavrinConfirmService').confirm({
      title: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.TITLE', values),
      text: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.MESSAGE', values),
      okButtonText: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.MOVE'),
      okButtonClass: 'tavrin-button-primary tavrin-button-small',
    });
    await TavrinStore.dispatch(TavrinStore.list({ id: listId }).moveToWorkspace({ workspaceId: workspace.id }));
  }

  async function exportSimply(action: 'sendAsEmail' | 'print') {
    const tree = getFilter()?.buildFilterCriteria();
    const tellFailure = startAttempt($injector, { textId: 'EXPORT_FAILED' });
    try {
      await ListActionsService[action]({
        list: list$.getValue(),
        filterTree: tree && !isFilterEmpty(tree) ? tree : null,
      });
    } catch (error) {
      if (isCancel(error)) return;
      tellFailure(error);
    }
  }

  expose(scope, {
    workspace$,
    organization$: computed(scope, [workspace$, $injector.get('TavrinOrganizationService').organizationsById$], (workspace, byId) =>
      Object.keys(byId).length > 1 ? (byId[workspace?.organizationId ?? -1] ?? null) : null,
    ),
    getWorkspaceDialog: () => makeDialog('tavrin.dialogs', 'WorkspaceDialog')({ workspace: workspace$.getValue() }),

    moveTargets$,
    MoveToWorkspaceDialog() {
      const options = moveTargets$.getValue();
      if (options.length === 0) return null;
      const titleTranslateId = 'LIST_SETTINGS_DIALOG.ACTIONS.MOVE_TO_WORKSPACE';
      const SelectDialog = makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
      // without a preselection, because a second click on the row must not move the list
      return SelectDialog({ options, key: 'id', displayKey: 'name', titleTranslateId });
    },
    moveListToWorkspace: (workspace: Workspace) => ignoreCancel(moveListToWorkspace(workspace)),

    shareListLink() {
      const { shortId, name } = list$.getValue();
      const link = TavrinUrlService.getListHref({ listShortId: shortId, listName: name, includeView: false, absolute: true });
      return $injector.get('TavrinShareService').shareLink({ link, text: name });
    },
    createListExportDialog(mode: 'CSV' | 'PDF' | 'JSON') {
      if (!$injector.get('AuthenticationService').isGuest()) {
        return makeDialog('tavrin.dialogs', 'ListExportDialog')({ mode, list: list$.getValue(), filter: getFilter() });
      }
      TavrinUrlService.openInNewTab($injector.get('$state').href('register')!);
      return null;
    },
    getExportFilesDialog: () => makeDialog('tavrin.dialogs', 'ListExportFilesDialog')({ list: list$.getValue() }),
    getImportDialog: () => makeDialog('tavrin.dialogs', 'CSVEntriesImportDialog')({ listId }),
    sendAsEmail: () => exportSimply('sendAsEmail'),
    printList: () => exportSimply('print'),

    isListToMoveToAvailable$: computed(scope, [liveCache.lists$], (lists) => lists.some(({ id }) => id !== listId)),
    getMoveEntriesDialog: (copyEntries = false) =>
      makeDialog(
        'tavrin.dialogs',
        'MoveEntriesDialog',
      )({ list: list$.getValue(), filter: getFilter(), shouldMoveAll: true, listEntryUuids: [], copyEntries }),
    canSetValues$,
    setValues: () => ignoreCancel(setValues()),

    cloneList: () =>
      closeAfter(makeDialog('tavrin.dialogs', 'CloneListDialog')({ list: list$.getValue() }).then((dialog) => dialog.open())),
    isOwnedByCurrentApp$,
    ownerAppName$: computed(scope, [list$], (list) => {
      const type = getOwnerAppType(list);
      return type && $injector.get('SharedAppLogic').getAppName(type);
    }),
    deprecateList: () => isOwnedByCurrentApp$.getValue() && closeAfter(ListActionsService.deprecateList(list$.getValue())),
    deleteList: () => isOwnedByCurrentApp$.getValue() && closeAfter(ListActionsService.deleteList(list$.getValue())),
  });
}
