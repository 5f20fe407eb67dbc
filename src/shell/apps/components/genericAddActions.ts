/*
 * Supplies the rows for creating entries, lists and workspaces, importing lists and opening
 * templates. Whether templates and importers are offered is decided once, when the controller
 * starts, whereas lists, workspaces and the organization are passed on as observables. Most
 * actions only open a dialog or a page; creating a list also waits for the result and navigates to
 * it.
 */
import { followListWithRight } from '../../../binding/followRight';
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

/** Rows for everything that can be created from any screen. */
module('kelbro').component('tavrinGenericAddActions', {
  templateUrl: '/templates/shared/tavrin-generic-add-actions',
  controller: inject(
    [
      '$injector',
      '$scope',
      '$state',
      'TavrinOrganizationService',
      'TavrinStore',
      'TavrinUrlService',
      'WorkspacesAndListsLiveCache',
      'appConfig',
      'tavrinLazyLoad',
    ],
    (
      $injector,
      $scope,
      $state,
      TavrinOrganizationService,
      TavrinStore,
      TavrinUrlService,
      { lists$, workspaces$ },
      appConfig,
      tavrinLazyLoad,
    ) => {
      // Only the factory is kept here. `createList` calls it for each new dialog.
      const makeCreateListDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'CreateListDialog');

      // `hasTemplates` depends on whether the router knows a state of that name.
      // `supportsListImporter` is a flag whose value is a function, which is why it is called with
      // an importer after being read.
      expose($scope, {
        listToFill$: followListWithRight($scope, TavrinStore, lists$, 'createListEntries'),
        workspaces$,
        organization$: TavrinOrganizationService.organizationOfCurrentUser$,
        hasTemplates: Boolean($state.get('templates')),
        // an edition with importers has at least this one
        hasImporters: appConfig.get('supportsListImporter')({ id: 'csv' }),
        ListImportDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListImportDialog'),
        TavrinUserAddonsDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUserAddonsDialog'),

        // The service is fetched on click instead of being injected above, so showing the rows
        // does not create it. The next action does the same.
        addEntry: () => $injector.get('GlobalAddEntryService').openDialog(),
        createWorkspace: () => $injector.get('WorkspaceService').openCreateWorkspaceModal(),
        openTemplates: () => $state.go('templates'),

        async createList() {
          // The user chooses a workspace for the list in the dialog, so without one it is not
          // opened.
          if (workspaces$.getValue().length === 0) return undefined;
          const dialog = await makeCreateListDialog({ showWorkspaces: true });
          // Closing the dialog without a result rejects, which becomes undefined here and skips
          // the navigation. A failure while the dialog is being prepared is not caught and reaches
          // the caller.
          const list = await dialog.open().catch(() => undefined);
          // a list that is still being imported has nothing to show
          if (list && !list.isBuilding) TavrinUrlService.goToListState({ listShortId: list.shortId });
          // The caller also receives a list that is still being built, although the page does not
          // change for it.
          return list;
        },
      });
    },
  ),
});
