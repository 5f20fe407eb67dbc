/*
 * Registers the dialog for an organization's general data. It shows the owner's name and emails,
 * can mark the organization as shown as one, and opens a second dialog that finds a user's
 * workspaces by email and transfers them. Both dialogs use the `organization$` that the caller
 * passes in, so a new value set here reaches the caller's views too. In the second dialog,
 * `search` fills the observables behind `rows$`, and the two transfer operations take one of the
 * workspaces. Each operation that changes data asks for confirmation before it sends a request.
 */
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { AdminOrganization, CurrentUser, Workspace } from '../../shared/records';
import { joinEmails, operation, ownerOf } from './shared';

lazyModule('tavrin.admin').factory(
  'AdminOrganizationGeneralDialog',
  inject(
    ['AdminOrganizationService', 'TavrinConfirmService', 'TavrinStore', 'TavrinUiDialogService'],
    (service, TavrinConfirmService, TavrinStore, { createDialog }) => {
      const TransferWorkspacesDialog = (organization$: Observable<AdminOrganization>) =>
        createDialog({
          title: 'Transfer workspaces to this organization',
          templateUrl: '/lazy-modules/tavrin.admin/admin-transfer-workspaces-dialog',
          controller: inject(['$scope'], ($scope) => {
            const email$ = ObservableValue('');
            const user$ = ObservableValue<CurrentUser | null>(null);
            const workspaces$ = ObservableValue<Workspace[]>([]);
            const otherOwners$ = ObservableValue<CurrentUser[]>([]);
            // Number of the latest search. Each search compares its own number with it after the
            // requests, to notice that another one has started.
            let newestSearch = 0;

            expose($scope, {
              email$,
              user$,
              rows$: computed($scope, [workspaces$, organization$, user$, otherOwners$], (workspaces, organization, user, otherOwners) =>
                workspaces.map((workspace) => {
                  // The searched user is null until a search succeeds, hence `person?.id`. An
                  // owner who is in none of the three lists gets a name made from the id, such as
                  // `User 12`.
                  const owner = [user, ...organization.users, ...otherOwners].find((person) => person?.id === workspace.created_by);
                  // Without an organization owner, `created_by` is compared with itself, so
                  // `canTransferOwnership` is false. With owner 7, it is true for a workspace
                  // created by 9 and false for one created by 7.
                  return {
                    workspace,
                    ownerName: owner?.fullname ?? `User ${workspace.created_by}`,
                    isInOrganization: workspace.organizationId === organization.id,
                    canTransferOwnership: workspace.created_by !== (ownerOf(organization)?.id ?? workspace.created_by),
                  };
                }),
              ),
              search: operation(async () => {
                const [email, search] = [email$.getValue().trim(), ++newestSearch];
                user$.setValue(null);
                workspaces$.setValue([]);
                if (!email) return;
                const user = await service.getUserByEmail(email);
                const workspaces = await service.getWorkspacesForUser(user.id);
                // Owners whose names the rows can already find need no request. If the workspaces
                // were created by 5, 5 and 8, and 8 is a member, only user 5 is requested, and
                // only once.
                const known = new Set([user, ...organization$.getValue().users].map(({ id }) => id));
                const ownerIds = new Set(workspaces.map(({ created_by }) => created_by).filter((id) => !known.has(id)));
                // without the owner's name, the row is still usable
                const otherOwners = await Promise.all([...ownerIds].map((id) => service.getUser(id).catch(() => null)));
                // Checked after the last request: if search 1 finishes when search 2 has started,
                // 1 !== 2 and its results are dropped instead of replacing newer ones.
                if (search !== newestSearch) return;
                otherOwners$.setValue(otherOwners.filter((owner) => owner !== null));
                user$.setValue(user);
                workspaces$.setValue(workspaces);
              }),
              moveWorkspace: operation(async ({ id: workspaceId, name }: Workspace) => {
                const organization = organization$.getValue();
                // The request is sent only after the confirmation resolves. If it rejects,
                // `operation` ends the run, without a warning for a cancellation.
                await TavrinConfirmService.confirmDelete({
                  title: 'Transfer Workspace?',
                  text: `Do you want to transfer the responsibility to pay for the workspace "${name}" to the organization "${organization.name}", without transferring the ownership?`,
                  okButtonText: 'Transfer',
                });
                const moved = await service.transferWorkspaceToOrganization({ workspaceId, organizationId: organization.id });
                workspaces$.setValue(workspaces$.getValue().map((workspace) => (workspace.id === moved.id ? moved : workspace)));
              }),
              transferOwnership: operation(async ({ id, name, organizationId }: Workspace) => {
                const [organization, user] = [organization$.getValue(), user$.getValue()!];
                // `canTransferOwnership` is false without an owner, so this operation must only be
                // offered for rows where it is true.
                const owner = ownerOf(organization)!;
                await TavrinConfirmService.confirmDelete({
                  title: 'Transfer Ownership?',
                  text: `Do you want to transfer the ownership of the workspace "${name}" to ${owner.fullname}? This will also transfer the payment responsibility to the organization ${organization.name}.`,
                  okButtonText: 'Transfer',
                });
                await TavrinStore.dispatch(TavrinStore.workspace({ id }).transferOwnership({ userId: owner.id }), {
                  waitForServerResponse: true,
                });
                // The ownership has already changed here. `finally` reloads the workspaces even if
                // the payment transfer fails, so the rows don't keep the old owner, and the error
                // still reaches `operation`.
                try {
                  // The server does not change the paying organization when an operator changes the owner.
                  if (organizationId !== organization.id)
                    await service.transferWorkspaceToOrganization({ workspaceId: id, organizationId: organization.id });
                } finally {
                  workspaces$.setValue(await service.getWorkspacesForUser(user.id));
                }
              }),
            });
          }),
        });

      return ({ organization$ }) =>
        createDialog({
          title: 'General',
          templateUrl: '/lazy-modules/tavrin.admin/admin-organization-general-dialog',
          controller: inject(['$scope'], ($scope) => {
            expose($scope, {
              organization$,
              owner$: computed($scope, [organization$], (organization) => ({
                name: ownerOf(organization)?.fullname,
                emails: joinEmails(ownerOf(organization)),
              })),
              getTransferDialog: () => TransferWorkspacesDialog(organization$),
              showAsOrganization: operation(async () => {
                const { id: organizationId, name } = organization$.getValue();
                await TavrinConfirmService.confirmDelete({
                  title: 'Show as Organization',
                  text: `Are you sure you want to upgrade "${name}" to be shown as an organization? This action cannot be undone!`,
                  okButtonText: 'Upgrade',
                });
                organization$.setValue(await service.updateOrganization({ organizationId, organization: { showAsOrganization: true } }));
              }),
            });
          }),
        });
    },
  ),
);
