/*
 * Collects the people who will get access once a list or workspace exists, without saving anything
 * itself. The result is the users$ array owned by the caller, which addMember and removeUser
 * change and the caller can read afterwards. Existing users and invited people share that array;
 * an entry with an invite is a person still to be invited. The current user is not added to it,
 * but is exposed separately and treated as the owner.
 */
import { uniqueId } from 'lodash-es';
import type { ObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import { buildInitialsFromFullname } from '../../shared/utils/names';
import type { AddMemberResult, PreparedAccessUser } from '../contracts';

const { roles } = TavrinControlsShared;

interface Bindings {
  users$: ObservableValue<PreparedAccessUser[]>;
  resource?: string;
}

/** Selects who will have access to a list or workspace that is being created. */
lazyModule('tavrin.dialogs').component('tavrinPrepareAccesses', {
  templateUrl: '/templates/AccessManagement/tavrin-prepare-accesses',
  controller: inject(
    ['$attrs', '$scope', '$translate', 'AuthenticationService', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $scope, $translate, AuthenticationService, tavgularComponentBindings, tavrinLazyLoad) => {
      const { users$, resource } = tavgularComponentBindings<Bindings>($scope, $attrs, { users$: '=', resource: '@' });
      // Any other value, even a missing one, means a workspace.
      const isForList = resource === 'LIST';
      // This is only logged. The component goes on, and adding somebody would then fail on the
      // missing array methods.
      if (!Array.isArray(users$.getValue())) console.error('tavrinPrepareAccesses: Expected users$ to contain an array.');

      const { currentUser$ } = AuthenticationService;
      const ownerRole = isForList ? roles.listOwner : roles.workspaceOwner;
      const adminRole = isForList ? roles.listAdmin : roles.workspaceAdmin;
      const makeAddDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'AddMemberDialog');

      function addMember({ user, invite }: AddMemberResult) {
        // The callback edits the existing array in place and returns nothing.
        users$.modify((users: PreparedAccessUser[]) => {
          if (user) {
            // Users are told apart by id, so picking the same one twice has no effect.
            if (!users.some(({ id }) => id === user.id)) users.push(user);
            return;
          }
          const fullname = invite!.name.trim();
          const changes = { invite: invite!, fullname, initials: buildInitialsFromFullname(fullname) };
          // Invited people have no user id yet, so the email address identifies them. It is
          // compared exactly, including upper and lower case.
          const invited = users.find((other) => other.invite?.email === invite!.email);
          // The generated id, such as "invite_1", gives the entry something for removeUser to
          // find. When the address is already there, the entry keeps its id and takes over the new
          // invite, name and initials, but only if the trimmed name differs.
          if (!invited) users.push({ id: uniqueId('invite_'), isImagePreferred: false, ...changes });
          else if (invited.fullname !== fullname) Object.assign(invited, changes);
        });
      }

      expose($scope, {
        users$,
        currentUser$,
        resource,
        // Roles are derived from the id and not stored on the entries: the current user becomes
        // the owner and everybody else an admin.
        getUserRole: (user?: Pick<PreparedAccessUser, 'id'> | null) => (user?.id === currentUser$.getValue()?.id ? ownerRole : adminRole),
        // Works for invited people too, thanks to their generated ids. It sets a new array, unlike
        // addMember.
        removeUser: (user: PreparedAccessUser) => users$.setValue(users$.getValue().filter(({ id }) => id !== user.id)),
        // there is no list yet, and so no members or owner to check against
        AddMemberDialog: () =>
          makeAddDialog({
            listId: -1,
            disabledUsers: [currentUser$.getValue(), ...users$.getValue().filter(({ invite }) => !invite)].filter((user) => user !== null),
            ...(isForList ? {} : { title: $translate.instant('SHARE_DIALOG.ACTIONS.ADD_MEMBER_TO_WORKSPACE_TITLE') }),
          }),
        addMember,
      });
    },
  ),
});
