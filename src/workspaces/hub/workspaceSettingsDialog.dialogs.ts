/*
 * Creates the settings dialog of a workspace, where it can be described, exported, cloned, moved
 * to another organization, disconnected from the current app or deleted. Observable values derived
 * from the workspace, the live cache and the user's accesses tell which actions are possible.
 * Cloning, moving, disconnecting and deleting share one order: check the precondition, ask for
 * confirmation, change the store, and only then navigate where the action calls for it. The part
 * about organizations is added to the same scope by a function of its own.
 */
import { sortBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import { followMissingRight, followRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { accessTypes, resourceTypes } from '../../shared/constants/access';
import type { Access, AccessType, Organization, Workspace } from '../../shared/records';
import { type Permission, roles } from '../../shared/roles';
import { isOwnedByApp } from '../listHub/listApps';

/**
 * Looks for one access that matches type, id and permission together; a permission on another
 * resource does not count. Accesses that are not loaded and roles that are not in the table both
 * give false, so a right is withheld until it is proven.
 */
const holds = (accesses: readonly Access[] | undefined, permission: Permission, type: AccessType, id: number | null | undefined) =>
  accesses?.some(
    ({ resourceType, resourceId, roleId }) => resourceType === type && resourceId === id && roles[roleId]?.permissions.includes(permission),
  ) ?? false;

/**
 * Returns whether the user may move the workspace to another organization. This takes its owner, or an administrator of both workspace
 * and organization.
 */
const mayMove = (accesses: readonly Access[] | undefined, { id, organizationId }: Workspace) =>
  holds(accesses, 'transferOwnershipOfWorkspace', accessTypes.WORKSPACE, id) ||
  (holds(accesses, 'transferWorkspaceToOrganization', accessTypes.WORKSPACE, id) &&
    holds(accesses, 'transferOwnershipOfOrganizationResource', accessTypes.ORGANIZATION, organizationId));

/** Shows the workspace's organization, and lets the user move the workspace to another one. */
function exposeOrganization(scope: angular.IScope, $injector: Injector, workspace$: ReadOnlyObservableValue<Workspace>) {
  const $translate = $injector.get('$translate');
  const TavrinStore = $injector.get('TavrinStore');
  const { organizationsById$ } = $injector.get('TavrinOrganizationService');
  const model = TavrinStore.accesses();
  // One load of the user's accesses serves both the check for moving and the disabled options in
  // the selection.
  const accesses$ = loadResource(scope, model, () => model.load()).value$;
  // With a single organization there is nowhere to move the workspace, so the value is null. With
  // two or more, it is the workspace's organization, or null if the map lacks it.
  const organization$ = computed(scope, [workspace$, organizationsById$], ({ organizationId }, byId) =>
    Object.keys(byId).length > 1 ? (byId[organizationId ?? -1] ?? null) : null,
  );

  async function transfer(organization: Organization | null) {
    const workspace = workspace$.getValue();
    // Choosing nothing or the present organization ends here, before any question is asked.
    if (!organization || organization.id === workspace.organizationId) return;
    // A rejected confirmation leaves the function here, so the transfer below is not dispatched.
    // The exposed method wraps the promise in ignoreCancel.
    await $injector.get('TavrinConfirmService').confirmDelete({
      title: $translate.instant('TRANSFER_TO_ORGANIZATION'),
      text: $translate.instant('TRANSFER_WORKSPACE_TO_ORGANIZATION', {
        ...$injector.get('SharedAppLogic').getWorkspaceInterpolateParams(workspace),
        workspace: workspace.name,
        organization: organization.name,
      }),
      okButtonText: $translate.instant('BUTTONS.TRANSFER'),
    });
    await TavrinStore.dispatch(TavrinStore.workspace({ id: workspace.id }).transferToOrganization({ organizationId: organization.id }));
  }

  expose(scope, {
    organization$,
    canTransferWorkspaceToAnotherOrganization$: computed(scope, [accesses$, workspace$], mayMove),
    // The options are a snapshot taken when the dialog is made, sorted by name without regard to
    // case, with the id settling equal names.
    SelectOrganizationDialog: () =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')({
        key: 'id',
        displayKey: 'name',
        titleTranslateId: 'TRANSFER_TO_ORGANIZATION',
        initialOption: organization$.getValue(),
        options: sortBy(Object.values(organizationsById$.getValue()), ({ name }) => name.toLowerCase(), 'id'),
        // Moving takes a right on the target organization too, not just on the workspace. While
        // the accesses are not loaded, holds returns false and the options are disabled.
        isOptionDisabled: ({ id }: Organization) =>
          !holds(accesses$.getValue(), 'transferWorkspaceToOrganization', accessTypes.ORGANIZATION, id),
      }),
    transferWorkspaceToOrganization: (organization: Organization | null) => ignoreCancel(transfer(organization)),
  });
}

// An app can bring its own settings dialog through appConfig; the one below is the fallback. The
// choice is made when the factory runs, not each time a dialog is opened.
lazyModule('tavrin.dialogs').factory(
  'WorkspaceSettingsDialog',
  inject(
    [
      '$injector',
      '$state',
      '$translate',
      'appConfig',
      'AuthenticationService',
      'globals',
      'SharedAppLogic',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUiDialogService',
    ],
    (
      $injector,
      $state,
      $translate,
      appConfig,
      AuthenticationService,
      { appType },
      SharedAppLogic,
      TavrinConfirmService,
      TavrinStore,
      dialogs,
    ) =>
      appConfig.getInContext('WorkspaceSettingsDialog') ??
      (({ workspace$ }) =>
        dialogs.createDialog({
          title: $translate.instant('WORKSPACE_SETTINGS_DIALOG.TABS.SETTINGS'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-workspace-settings-dialog',
          controller: inject(['$dialog', '$scope', 'WorkspacesAndListsLiveCache'], ($dialog, $scope, liveCache) => {
            // The id is read once: the dialog stays with this workspace, while workspace$ delivers
            // its changing fields.
            const workspaceId = workspace$.getValue().id;
            const model = TavrinStore.workspace({ id: workspaceId });
            const cloningWorkspace$ = ObservableValue<boolean>(false);
            const isCreator$ = computed($scope, [workspace$], ({ created_by }) => created_by === AuthenticationService.getCurrentUserId());
            const isWorkspaceOwnedByCurrentApp$ = computed($scope, [workspace$], (workspace) => isOwnedByApp(workspace, appType));
            // One list tagged for the current app is enough to make this false, even if the other
            // lists have no such tag. A workspace without lists, or one that is not in the cache,
            // gives true.
            const canRemoveWorkspaceFromCurrentApp$ = computed(
              $scope,
              [liveCache.allWorkspacesById$],
              (byId) => !byId[workspaceId]?.lists.some(({ resourceTags }) => resourceTags?.some((tag) => tag.appType === appType)),
            );

            async function cloneWorkspace() {
              if (cloningWorkspace$.getValue()) return;
              const duplicate = $translate.instant('DETAILS_VIEW.ACTIONS.DUPLICATE');
              const { name } = workspace$.getValue();
              const text = $translate.instant('CLONE_RESOURCE_CONFIRMATION', { name });
              await TavrinConfirmService.confirm({ title: duplicate, text, okButtonText: duplicate });
              // Set only after the confirmation, so cancelling leaves no flag behind; the finally
              // block clears it after success and failure alike.
              cloningWorkspace$.setValue(true);
              try {
                const { shortId } = await TavrinStore.dispatch<Workspace>(
                  model.clone({ name: $translate.instant('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name }) }),
                );
                $state.go('workspace', { workspaceShortId: shortId });
              } finally {
                cloningWorkspace$.setValue(false);
              }
            }

            async function removeWorkspaceFromCurrentApp() {
              // Both values are also exposed to the template; checking them again here makes a
              // call that comes too late do nothing.
              if (isWorkspaceOwnedByCurrentApp$.getValue() || !canRemoveWorkspaceFromCurrentApp$.getValue()) return;
              const { name, resourceTags } = workspace$.getValue();
              const app = SharedAppLogic.getAppShortName(appType);
              await TavrinConfirmService.confirm({
                title: $translate.instant('VELMORA.DISCONNECT_WORKSPACE'),
                text: $translate.instant('VELMORA.DISCONNECT_WORKSPACE_CONFIRMATION', { workspace: name, app }),
                okButtonText: $translate.instant('BUTTONS.DISCONNECT'),
                okButtonClass: 'tavrin-button-danger',
              });
              // Only the tags of the current app are removed. If the workspace also has a tag for
              // another app, that one stays.
              const tags = resourceTags.filter((tag) => tag.appType === appType);
              const tellFailure = startAttempt($injector, { textId: 'VELMORA.DISCONNECT_FAILED' });
              // The confirmation stands outside the try, so a cancelled question is not reported
              // as a failed attempt. The dialog closes only after the removal has succeeded; if it
              // fails, the dialog stays open.
              try {
                await TavrinStore.removeResourceTags(tags.map(({ tag }) => ({ resourceType: resourceTypes.WORKSPACE, tag, workspaceId })));
                $dialog.cancel();
                $state.go('index');
              } catch (error) {
                // The SDK reports failed actions but not failed commands.
                tellFailure(error);
              }
            }

            async function deleteWorkspace() {
              if (!isCreator$.getValue()) return;
              const workspace = workspace$.getValue();
              // The question is handed the lists of other apps, looked up in the live cache; a
              // workspace that is missing there counts as having no lists.
              await TavrinConfirmService.confirmDeprecateWorkspace(workspace, {
                translationValues: SharedAppLogic.getWorkspaceInterpolateParams(workspace),
                otherLists: SharedAppLogic.nameListsOfOtherApps(liveCache.allWorkspacesById$.getValue()[workspaceId]?.lists ?? []),
              });
              // Closing and leaving wait for the store: if the action fails, the user stays in the
              // dialog.
              await TavrinStore.dispatch(model.deprecate());
              $dialog.cancel();
              $state.go('index');
            }

            const canUpdate$ = followRight($scope, TavrinStore, { workspaceId }, 'updateWorkspace');

            exposeOrganization($scope, $injector, workspace$);
            expose($scope, {
              workspace$,
              canUpdate$,
              isReadOnly$: followMissingRight($scope, TavrinStore, { workspaceId }, 'updateWorkspace'),
              hasCustomIcon: appConfig.get('canWorkspaceHaveCustomIcon')({ workspace: workspace$.getValue() }),
              updateWorkspaceDescription: (description: string, former: string) =>
                TavrinStore.dispatch(model.update({ description }), { formerValues: { description: former } }),
              supportsExport: appConfig.get('supportsWorkspaceJSONExport'),
              // The export receives the workspace as it is at the time of the call, not as it was
              // when the settings opened.
              getExportDialog: () =>
                $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'WorkspaceExportDialog')({
                  mode: 'json',
                  workspace: workspace$.getValue(),
                }),
              cloningWorkspace$,
              cloneWorkspace: () => ignoreCancel(cloneWorkspace()),
              isWorkspaceOwnedByCurrentApp$,
              canRemoveWorkspaceFromCurrentApp$,
              removeWorkspaceFromCurrentApp: () => ignoreCancel(removeWorkspaceFromCurrentApp()),
              isCreator$,
              deleteWorkspace: () => ignoreCancel(deleteWorkspace()),
            });
          }),
        })),
  ),
);
