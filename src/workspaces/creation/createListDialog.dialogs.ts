/*
 * Creates an empty list in a chosen workspace and sets it up. The form keeps its state in
 * observables, from which the disabled button and the visibility of the workspace selection are
 * computed. On confirmation the close handler creates the list, then subscribes the user, shares
 * the list, updates the selected organization and resolves the dialog with the list. A failed
 * creation ends this sequence, while subscribing and sharing go through `attempt` and cannot stop
 * it.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { PreparedAccessUser } from '../../organizations/contracts';
import type { List, Workspace } from '../../shared/records';

/** Runs a step after the list was created. A failure must not keep the dialog open, and the store has already reported it. */
async function attempt(run: () => PromiseLike<unknown>) {
  try {
    // The await has to be inside the try, or a rejected promise would escape the catch.
    await run();
  } catch (error) {
    console.warn('The list was created, but not fully set up.', error);
  }
}

lazyModule('tavrin.dialogs').factory(
  'CreateListDialog',
  inject(
    ['$injector', '$translate', 'TavrinUiDialogService'],
    ($injector, $translate, TavrinUiDialogService) =>
      ({ workspace, initialListName = '', showWorkspaces = false } = {}) => {
        // Only a warning, because the dialog still works: it preselects the first permitted
        // workspace and shows the selection, as no id matches the missing workspace.
        if (!showWorkspaces && !workspace) console.warn('Workspace selection is hidden without passing a workspace');

        return TavrinUiDialogService.createDialog<List>({
          title: $translate.instant('CREATE_LIST_DIALOG.HEADING'),
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          templateUrl: '/lazy-modules/tavrin.dialogs/create-list-dialog',
          controller: inject(
            [
              '$dialog',
              '$scope',
              'appConfig',
              'CreatePreparedAccessesForList',
              'SelectedOrganizationService',
              'SubscriptionService',
              'tavrinIsOnMobile',
              'TavrinStore',
            ],
            (
              $dialog,
              $scope,
              appConfig,
              CreatePreparedAccessesForList,
              SelectedOrganizationService,
              SubscriptionService,
              tavrinIsOnMobile,
              TavrinStore,
            ) => {
              const getWorkspaces = SelectedOrganizationService.getWorkspacesInWhichWeCanCreateLists;
              const permitted = getWorkspaces();
              // Only an explicit false turns subscriptions off. An edition without this setting
              // keeps them, with the option preselected.
              const supportsSubscriptions = appConfig.get('supportsListSubscriptions') !== false;
              const listName$ = ObservableValue<string>(initialListName);
              // Takes the given workspace if the user may create lists there, otherwise the first
              // permitted one. Given 9 with 1 and 2 permitted, it picks 1, and `showWorkspaces$`
              // turns true because 1 is not 9. Null, if nothing is permitted, keeps the button
              // disabled.
              const workspace$ = ObservableValue<Workspace | null>(
                permitted.find(({ id }) => id === workspace?.id) ?? permitted[0] ?? null,
              );
              const subscribe$ = ObservableValue<boolean>(supportsSubscriptions);
              const users$ = ObservableValue<PreparedAccessUser[]>([]);

              expose($scope, {
                listName$,
                placeholder: tavrinIsOnMobile ? 'NAME' : 'CREATE_LIST_DIALOG.LIST_NAME_EXPLANATION',
                workspace$,
                // always show where the new list will go
                showWorkspaces$: computed($scope, [workspace$], (selected) => showWorkspaces || !selected || selected.id !== workspace?.id),
                isDisabled$: computed($scope, [listName$, workspace$], (name, selected) => !name || !selected),
                users$,
                supportsSubscriptions,
                subscribe$,
                toggleSubscribe: () => subscribe$.setValue(!subscribe$.getValue()),
                // Asks for the workspaces again, since `permitted` only served the initial choice.
                getWorkspaceDialog: () =>
                  $injector.get('SelectWorkspaceDialog')({
                    initialWorkspace: workspace$.getValue() ?? undefined,
                    workspaces: getWorkspaces(),
                  }),
                selectWorkspace: (selected: Workspace) => workspace$.setValue(selected),
              });

              // The dialog settles through `resolve` or `reject`. Returning undefined calls
              // neither.
              $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
                if (isCancel) return reject();
                const name = listName$.getValue();
                const target = workspace$.getValue();
                // The same condition as `isDisabled$`, checked again here because the handler does
                // not depend on the state of the button.
                if (!name || !target) return undefined;
                // Deliberately outside `attempt`: the later steps need the list, so a rejection
                // must leave the handler before them and before `resolve`.
                const list = await TavrinStore.dispatch<List>(TavrinStore.workspace({ id: target.id }).createList({ name }));
                if (supportsSubscriptions && subscribe$.getValue()) await attempt(() => SubscriptionService.subscribeMeToList(list.id));
                const users = users$.getValue();
                if (users.length > 0) await attempt(() => CreatePreparedAccessesForList({ list, users }));
                // Uses the organization of the chosen workspace, which can differ from that of the
                // workspace passed in.
                SelectedOrganizationService.setSelectedOrganizationIdIfNeeded(target.organizationId);
                return resolve(list);
              });
            },
          ),
        });
      },
  ),
);
