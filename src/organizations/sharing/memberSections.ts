/*
 * Builds what the member template needs for a list or workspace: observable rows and rights, plus
 * the handlers for removing people and groups, resending invitations, adding a group and opening
 * role dialogs. Shown accesses pass through followMembers, which joins them with their users and
 * groups, so each row carries its own access and the handlers need no lookup. The accesses of the
 * resource itself serve only to mark the groups that already have one. The observables end with
 * the scope that is passed in.
 */
import { v4 as createUuid } from 'uuid';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { Access, Organization, OrganizationGroup, User, Uuid } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { TavrinStore } from '../../shell/contracts';
import { canRemove } from './accessRules';
import { alreadyReported, followLimitingAccesses, followMembers, type Member, withoutAccess } from './memberRows';

interface Options {
  resource: 'list' | 'workspace';
  organization: Organization | null;
  model: ReturnType<TavrinStore['listAccesses']> | ReturnType<TavrinStore['workspaceAccesses']>;
  may(permission: Permission): ReadOnlyObservableValue<boolean>;
  /** The accesses to the resource itself. */
  ownAccesses$: ReadOnlyObservableValue<readonly Access[]>;
  /** The same accesses, plus inherited ones. */
  shownAccesses$: ReadOnlyObservableValue<readonly Access[]>;
  /**
   * The user with this id is left in place by removeUser. With null or undefined nobody matches,
   * so every user goes through the normal removal.
   */
  getCreatorId(): number | null | undefined;
  /** Returns null if the user may not assign roles. */
  getRoleDialog(access: Access, holder: { user?: User; group?: OrganizationGroup }): unknown;
}

const permissions = {
  list: { create: 'createListAccesses', remove: 'deprecateListAccesses', assign: 'assignRolesInList' },
  workspace: { create: 'createWorkspaceAccesses', remove: 'deprecateWorkspaceAccesses', assign: 'assignRolesInWorkspace' },
} as const;

/**
 * Provides the members and groups of a list or workspace for the template "member-sections". The texts and the buttons for adding people
 * are different in each dialog, and are not included.
 */
export function makeMemberSections(scope: angular.IScope, $injector: Injector, options: Options) {
  const { resource, organization, model, may, ownAccesses$, shownAccesses$, getCreatorId, getRoleDialog } = options;
  const organizations = $injector.get('TavrinOrganizationService');
  const TavrinStore = $injector.get('TavrinStore');
  // Without an organization the groups stay an empty array and no groups are requested.
  const { users$, groups$ } = followMembers(scope, TavrinStore, shownAccesses$, { withGroups: organization !== null });
  // Uses the own accesses, not the shown ones, so a group that has only an inherited access can
  // still be added directly. Accesses without a group drop out through the empty array.
  const ownGroupIds$ = computed(scope, [ownAccesses$], (held) => held.flatMap(({ groupId }) => groupId ?? []));
  // In a list, an access without a listId comes from elsewhere and cannot be removed here. A
  // missing access counts as inherited too. In a workspace nothing does.
  const isInherited = (access?: Access) => resource === 'list' && !access?.listId;

  const remove = (name: string, access: Access) => $injector.get('removeMember')(access, name).then(undefined, alreadyReported);

  return {
    organization,
    usersToShow$: users$,
    groupsToShow$: groups$,
    canCreateAccesses$: may(permissions[resource].create),
    canRemoveAccesses$: may(permissions[resource].remove),
    canAssignRoles$: may(permissions[resource].assign),
    limitingAccesses$: followLimitingAccesses(scope, TavrinStore),
    // The rights and limiting accesses arrive as plain values, not observables, so the caller has
    // to pass the current ones. Inherited and limiting accesses are ruled out before canRemove is
    // asked.
    canAccessBeRemoved: (access: Access | undefined, canRemoveAccesses: boolean, limitingAccesses: readonly Uuid[] = []) =>
      !isInherited(access) &&
      !limitingAccesses.includes(access?.uuid ?? '') &&
      canRemove(access, $injector.get('AuthenticationService').currentUser?.id, canRemoveAccesses),

    getGroupName: organizations.getGroupName,
    getGroupMembershipSummary: organizations.getGroupMembershipSummary,
    getOrganizationGroupDialog: organizations.getOrganizationGroupDialog,
    // The access goes in separately, and the holder is passed without it, as a plain user record.
    UserRoleAssignmentDialog: (user: Member<User>) => getRoleDialog(user.access, { user: withoutAccess(user) }),
    GroupRoleAssignmentDialog: (group: Member<OrganizationGroup>) => getRoleDialog(group.access, { group: withoutAccess(group) }),
    AddGroupDialog: () =>
      organization &&
      $injector.get('SelectOrganizationGroupDialog')({ organization$: ObservableValue(organization), disabledGroupIds$: ownGroupIds$ }),

    resendInvitationEmail: (user: User) => $injector.get('ShareDialogService').resendInvitationEmail(user).catch(alreadyReported),
    addGroup: ({ uuid }: OrganizationGroup) =>
      TavrinStore.dispatch(model.create({ uuid: createUuid(), groupUUID: uuid })).catch(alreadyReported),
    // For the creator this yields true at once and asks for no removal. Otherwise it returns the
    // promise of remove, which also resolves after a cancelled confirmation.
    removeUser: ({ id, fullname, access }: Member<User>) => id === getCreatorId() || remove(fullname, access),
    removeGroup: (group: Member<OrganizationGroup>) => remove(organizations.getGroupName(group), group.access),
  };
}
