/*
 * Creates a workspace in an organization in which the user's role permits it, and gives access to
 * the chosen users. An initial organization is looked up when the dialog is created and reaches
 * the controller as a resolved value. The controller loads the accesses itself and again whenever
 * the store reports a change. Permission, the disabled button and the visibility of the
 * organization selection are computed from them, and the close handler checks that same state
 * before it creates anything.
 */
import { keyBy, sortBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { PreparedAccessUser } from '../../organizations/contracts';
import { TavrinControlsShared } from '../../shared/constants';
import type { Access, Organization, Workspace } from '../../shared/records';

const { accessTypes, roles } = TavrinControlsShared;

/**
 * Keyed by organization id. No entry means that no access to that organization was loaded.
 */
type AccessMap = Readonly<Record<number, Access>>;

/**
 * Any gap gives false: no organization, no access to it, no role, or a role that `roles` does not
 * contain. An empty map therefore permits nothing.
 */
const mayCreateIn = (accesses: AccessMap, organization: Organization | null | undefined) => {
  const roleId = organization && accesses[organization.id]?.roleId;
  return Boolean(roleId && roles[roleId]?.permissions.includes('createWorkspaceInOrganization'));
};

lazyModule('tavrin.dialogs').factory(
  'CreateWorkspaceDialog',
  inject(
    ['$q', '$translate', 'SelectedOrganizationService', 'TavrinOrganizationService', 'TavrinStore', 'TavrinUiDialogService'],
    ($q, $translate, SelectedOrganizationService, TavrinOrganizationService, TavrinStore, TavrinUiDialogService) => {
      // The filter must come before `keyBy`: the key is the bare resource id, so an access to
      // another type of resource with the same id could replace that of the organization.
      async function loadOrganizationAccesses(): Promise<AccessMap> {
        const accesses = await TavrinStore.accesses().load();
        return keyBy(
          accesses.filter(({ resourceType }) => resourceType === accessTypes.ORGANIZATION),
          'resourceId',
        );
      }

      /** The selected organization, or the user's own when only that one lets them make a workspace: guests may not. */
      async function findInitialOrganization() {
        const selected = SelectedOrganizationService.selectedOrganization$.getValue();
        const accesses = await loadOrganizationAccesses();
        if (mayCreateIn(accesses, selected)) return selected;
        // Only looked up if the selected organization does not permit it.
        const own = await TavrinOrganizationService.getOrganizationOfCurrentUser();
        // If neither permits it, the selected one is kept and the user's own only fills in for a
        // missing selection. The dialog then opens with a disabled button and shows the
        // organization selection.
        return mayCreateIn(accesses, own) ? own : (selected ?? own);
      }

      return ({ initialWorkspaceName = '' } = {}) => {
        // The lookup starts anew for each dialog. `$q.when` wraps the native promise, so that
        // AngularJS notices when it settles.
        const resolve = { initialOrganization: $q.when(findInitialOrganization()) };
        return TavrinUiDialogService.createDialog<Workspace>({
          title: $translate.instant('CREATE_WORKSPACE_DIALOG.HEADING'),
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          templateUrl: '/templates/workspaces/create-workspace-dialog',
          resolve,
          controller: inject(
            [
              '$dialog',
              '$scope',
              'appConfig',
              'CreatePreparedAccessesForWorkspace',
              'tavrinLazyLoad',
              local(resolve, 'initialOrganization'),
            ],
            ($dialog, $scope, appConfig, CreatePreparedAccessesForWorkspace, tavrinLazyLoad, initialOrganization) => {
              const { organizationsById$ } = TavrinOrganizationService;
              const workspaceName$ = ObservableValue<string>(initialWorkspaceName);
              const selectedOrganization$ = ObservableValue<Organization | null>(initialOrganization ?? null);
              const users$ = ObservableValue<PreparedAccessUser[]>([]);
              // Empty until the first load has finished, which keeps the button disabled for that
              // time.
              const accesses$ = ObservableValue<AccessMap>({});

              // Returns the accesses as well as storing them, so that `getOrganizationDialog` can
              // wait for fresh ones.
              async function loadAccesses() {
                accesses$.setValue(await loadOrganizationAccesses());
                return accesses$.getValue();
              }
              loadAccesses().catch(console.error);
              // Tied to the scope, since the subscription would otherwise keep reloading accesses
              // for a closed dialog.
              onScopeEnd(
                $scope,
                TavrinStore.accesses().subscribe(() => loadAccesses().catch(console.error)),
              );

              // The sources are listed in the order of the parameters of `mayCreateIn`: accesses
              // first, then the organization.
              const isPermitted$ = computed($scope, [accesses$, selectedOrganization$], mayCreateIn);
              const isDisabled$ = computed($scope, [workspaceName$, isPermitted$], (name, isPermitted) => !name || !isPermitted);
              const makeSelectDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');

              // The organization selection is shown if there are several organizations, or if the
              // current one does not permit a workspace. An owner with a single organization does
              // not see it.
              expose($scope, {
                workspaceName$,
                workspaceIcon: appConfig.get('CreateWorkspaceDialog.workspaceIconClassNames') || 'tvi tvi-folder-closed',
                selectedOrganization$,
                users$,
                hasCreateWorkspacePermissionsInSelectedOrganization$: isPermitted$,
                createWorkspaceDisabled$: isDisabled$,
                showOrganizationSelection$: computed(
                  $scope,
                  [organizationsById$, isPermitted$],
                  (organizations, isPermitted) => Object.keys(organizations).length > 1 || !isPermitted,
                ),

                // Loads the accesses first, so that the disabled options match the current rights.
                // If that fails, the promise rejects and no selection is made. Options are sorted
                // by name regardless of case, and by id where names are equal.
                async getOrganizationDialog() {
                  const accesses = await loadAccesses();
                  return makeSelectDialog({
                    key: 'id',
                    displayKey: 'name',
                    title: $translate.instant('ORGANIZATIONS.ORGANIZATIONS'),
                    initialOption: selectedOrganization$.getValue(),
                    options: sortBy(Object.values(organizationsById$.getValue()), [({ name }) => name.toLowerCase(), 'id']),
                    // Organizations without permission stay in the list but cannot be chosen.
                    isOptionDisabled: (organization: Organization) => !mayCreateIn(accesses, organization),
                  });
                },
                selectOrganization: (organization: Organization) => selectedOrganization$.setValue(organization),
              });

              // This `resolve` settles the dialog and hides the outer map of the same name.
              $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
                if (isCancel) return reject();
                if (isDisabled$.getValue()) return undefined;
                // Cannot be null here: without an organization `isPermitted$` is false, and the
                // handler has already returned.
                const { id: organizationId } = selectedOrganization$.getValue()!;
                // A rejection leaves the handler here, before users are added or the dialog is
                // resolved.
                const workspace = await TavrinStore.dispatch<Workspace>(
                  TavrinStore.workspaces().create({ name: workspaceName$.getValue(), organizationId }),
                );
                const users = users$.getValue();
                // the workspace exists, even if some users could not be added
                if (users.length > 0) await CreatePreparedAccessesForWorkspace({ workspace, users }).catch(() => {});
                SelectedOrganizationService.setSelectedOrganizationIdIfNeeded(workspace.organizationId);
                return resolve(workspace);
              });
            },
          ),
        });
      };
    },
  ),
);
