/*
 * Registers the dialog that lists an organization's members and guests, filters them by a typed
 * text, and adds users one by one or by email domain. A second dialog finds a single user by email
 * and transfers that user. Both dialogs transfer through the inner `moveUser`, and
 * `addEmailDomain` works alike: confirm, send the request, then store the returned organization in
 * the caller's `organization$`, from which `rows$` is computed again. These inner functions let
 * errors pass, and `operation` catches them where they are exposed.
 */
import { sortBy } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { AdminMember, AdminOrganization, CurrentUser } from '../../shared/records';
import { roles } from '../../shared/roles';
import { joinEmails, operation } from './shared';

/** Returns members and guests that match the search. Sorts them by role, with primary members first, and then by name. */
function findMembers({ id, users, externalUsers }: AdminOrganization, query: string): AdminMember[] {
  // The query must already be in lower case, because only the member's texts are converted here.
  // An empty query matches everyone, since every text includes it.
  const matches = ({ fullname, username, emails }: AdminMember) =>
    [fullname, username, ...emails.map(({ email }) => email)].some((text) => text.toLowerCase().includes(query));
  // Guests without a role and roles missing in `roles` get infinity and come last. `false` sorts
  // before `true`, which puts primary members first, and the id settles equal names, so the order
  // does not depend on the response.
  return sortBy([...users, ...externalUsers].filter(matches), [
    ({ roleId }) => (roleId && roles[roleId]?.sortOrder) ?? Number.POSITIVE_INFINITY,
    ({ organizationId }) => organizationId !== id,
    ({ fullname }) => fullname.toLowerCase(),
    'id',
  ]);
}

lazyModule('tavrin.admin').factory(
  'AdminOrganizationUsersDialog',
  inject(
    ['$filter', '$translate', 'AdminOrganizationService', 'TavrinConfirmService', 'TavrinUiDialogService', 'ToastService'],
    ($filter, $translate, service, TavrinConfirmService, { createDialog }, ToastService) => {
      const highlight = $filter<(text: string, terms: string[]) => string>('highlightMultiple');
      // A member with an unknown role is shown with the raw role id, and one without a role as a
      // guest.
      const roleNameOf = ({ roleId }: AdminMember) =>
        roleId ? (roles[roleId] ? $translate.instant(roles[roleId].translateId) : roleId) : 'Guest';

      async function moveUser(organization$: Observable<AdminOrganization>, user: Pick<AdminMember, 'id' | 'fullname' | 'organizationId'>) {
        const { id: organizationId, name } = organization$.getValue();
        // Throws before the confirmation, so that the operator is not asked about a transfer that
        // would change nothing.
        if (user.organizationId === organizationId) throw new Error('User is already primary organization user.');
        await TavrinConfirmService.confirmDelete({
          title: 'Transfer User?',
          text: `Do you want to transfer the user "${user.fullname}" to the organization "${name}" as a primary member? THIS CAN NOT BE UNDONE!`,
          okButtonText: 'Transfer',
        });
        organization$.setValue(await service.transferUserToOrganization({ organizationId, userId: user.id }));
      }

      async function addEmailDomain(organization$: Observable<AdminOrganization>) {
        const typed = await TavrinConfirmService.prompt({
          title: 'Email Domain',
          text: 'Enter the email domain for which to add all users to the organization.',
          inputPlaceholder: 'example.com',
          okButtonText: 'Continue',
        });
        // The second `trim` removes blanks that stood after the @, so `@ example.com` becomes
        // `example.com`.
        const domain = typed.trim().replace(/^@+/, '').trim();
        // Requires at least two parts separated by single dots, without blanks or @. `example.com`
        // passes, while `example` and `a..b` end here with a toast, before the confirmation and
        // the request.
        if (!/^[^\s@.]+(\.[^\s@.]+)+$/.test(domain))
          return void ToastService.create({ type: 'error', message: 'That is not an email domain.', timeout: 3000 });
        await TavrinConfirmService.confirm({
          title: 'Add Users to Organization',
          text: `Do you want to add all users with a @${domain} email to this organization?`,
          okButtonText: 'Add Users',
        });
        organization$.setValue(await service.addUsersFromEmailDomain({ organizationId: organization$.getValue().id, domain }));
      }

      const TransferUsersDialog = (organization$: Observable<AdminOrganization>) =>
        createDialog({
          title: 'Transfer users to this organization',
          templateUrl: '/lazy-modules/tavrin.admin/admin-transfer-users-dialog',
          controller: inject(['$scope'], ($scope) => {
            const email$ = ObservableValue('');
            const user$ = ObservableValue<CurrentUser | null>(null);
            const search = operation(async () => {
              const email = email$.getValue().trim();
              if (!email) return;
              // Cleared first, so that a failed lookup does not leave the previous user on
              // display.
              user$.setValue(null);
              user$.setValue(await service.getUserByEmail(email));
            });
            expose($scope, {
              email$,
              user$,
              organization$,
              search,
              moveUser: operation(async () => {
                await moveUser(organization$, user$.getValue()!);
                // The user in `user$` still has the old `organizationId`, and searching again gets
                // the current one. If the transfer throws, this line is not reached.
                await search();
              }),
            });
          }),
        });

      return ({ organization$ }) =>
        createDialog({
          title: 'Organization Members',
          templateUrl: '/lazy-modules/tavrin.admin/admin-organization-users-dialog',
          controller: inject(['$scope'], ($scope) => {
            const query$ = ObservableValue('');
            expose($scope, {
              organization$,
              query$,
              rows$: computed($scope, [organization$, query$], (organization, typed) => {
                const query = typed.trim().toLowerCase();
                const terms = query ? [query] : [];
                return findMembers(organization, query).map((user) => ({
                  user,
                  nameHtml: highlight(user.fullname, terms),
                  emailsHtml: highlight(joinEmails(user), terms),
                  roleName: roleNameOf(user),
                  isPrimary: user.organizationId === organization.id,
                }));
              }),
              moveUser: operation((user: AdminMember) => moveUser(organization$, user)),
              addEmailDomain: operation(() => addEmailDomain(organization$)),
              getTransferDialog: () => TransferUsersDialog(organization$),
            });
          }),
        });
    },
  ),
);
