import { partition } from 'lodash-es';
import { CODES, type List, type RoleId, type Workspace } from '../../src/shared/records';
import { deleteUser } from '../auth/accounts';
import { accesses, lists, type StoredAccess, type StoredUser, users, workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure } from '../http/errors';
import { pushListAccess, pushWorkspaceAccess, syncAccesses, syncOrganization } from '../http/pushes';
import { deleteList, moveList } from '../lists/lists';
import { deleteWorkspace, makeWorkspace } from '../lists/workspaces';
import { toAccess } from './accesses';
import { announcePerson } from './renamedPeople';
import { allMemberIdsOf, grantOf } from './rights';
import { takeAlong, transferTo } from './sharing';

type StoredWorkspace = Omit<Workspace, 'lists'>;

/**
 * Deletes an account. What others use gets another owner first: the user's organization, workspaces with other members, and lists in
 * workspaces that stay. All other workspaces and lists of the user are permanently deleted, also for guests.
 */
export function deleteAccount(user: StoredUser): void {
  // guests of lists that end know the name too
  announcePerson(user);
  handOverOrganizations(user);
  const owned = accesses.where({ userId: user.id });
  const passedOn: [StoredWorkspace, StoredUser][] = [];
  for (const workspace of workspaces.where({ id: owned.flatMap((own) => (own.roleId === 'workspaceOwner' ? own.workspaceId! : [])) })) {
    const heir = findHeirOfWorkspace(workspace, user.id);
    if (heir) {
      transferTo({ workspaceId: workspace.id }, heir);
      passedOn.push([workspace, heir]);
    } else {
      moveListsOfOthers(workspace, user.id);
      deleteWorkspace(workspace.id);
    }
  }
  for (const list of lists.where({ id: owned.flatMap((own) => (own.roleId === 'listOwner' ? own.listId! : [])) })) {
    const heir = findHeirOfList(list, user.id);
    if (!heir) {
      deleteList(list);
      continue;
    }
    const place = { listId: list.id };
    // an access of their own spares the heir a notification for each list
    if (!accesses.first({ ...place, userId: heir.id })) accesses.insert({ ...place, userId: heir.id, roleId: 'listAdmin' });
    transferTo(place, heir);
  }
  // the user's private organization has no owner any more
  for (const [workspace, heir] of passedOn) {
    const isMember = workspace.organizationId && grantOf({ userId: heir.id }, 'organization', workspace.organizationId);
    if (!isMember) takeAlong(workspace, heir);
  }
  tellMembers(user.id);
  deleteUser(user);
}

/** Tells the other members that the user's accesses end. An activity would keep the name of the deleted person. */
function tellMembers(userId: number): void {
  for (const access of accesses.where({ userId })) {
    const change = { access: toAccess(access), users: [], groups: [] };
    if (access.listId) pushListAccess('delete', access.listId, change);
    if (access.workspaceId) pushWorkspaceAccess('delete', access.workspaceId, change);
  }
}

type Held = readonly StoredAccess[];
const withRole = (held: Held, wanted: RoleId) => held.filter(({ roleId }) => roleId === wanted);

/** Returns the registered users among the holders of these accesses, also those with deactivated accounts. */
const peopleAmong = (held: Held, exceptId: number) =>
  users
    .where({ id: [...new Set(held.flatMap(({ userId, groupId }) => (groupId ? allMemberIdsOf(groupId) : (userId ?? []))))] })
    .filter(({ id, registered_at, deprecated_at }) => id !== exceptId && registered_at && !deprecated_at);

const isActive = ({ deactivated_at }: StoredUser) => !deactivated_at;

/** Returns the people who may inherit, those who are named first and have an active account first. Others may return. */
function heirsAmong(leaverId: number, ...held: Held[]): StoredUser[] {
  const heirs = held.flatMap((some) => peopleAmong(some, leaverId));
  return partition(heirs, isActive).flat();
}

/**
 * Picks the new owner of a leaving user's workspace: the owner of its organization, else a member. Somebody who was invited to single
 * lists never gets the others too.
 */
function findHeirOfWorkspace({ id: workspaceId, organizationId }: StoredWorkspace, leaverId: number): StoredUser | undefined {
  const members = accesses.where({ workspaceId });
  const guests = accesses.where({ listId: lists.where({ workspaceId, deprecated_at: null }).map(({ id }) => id) });
  if (!peopleAmong([...members, ...guests], leaverId).length) return undefined;
  const roles = organizationId ? accesses.where({ organizationId }) : [];
  return heirsAmong(leaverId, withRole(roles, 'organizationOwner'), withRole(members, 'workspaceAdmin'), members)[0];
}

/** Picks the new owner of a leaving user's list. Returns undefined if nobody else can open all of it. */
function findHeirOfList({ id: listId, workspaceId, visibility }: List, leaverId: number): StoredUser | undefined {
  const members = accesses.where({ listId });
  const isOpenToWorkspace = visibility === CODES.listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS;
  const owner = isOpenToWorkspace ? withRole(accesses.where({ workspaceId }), 'workspaceOwner') : [];
  return heirsAmong(leaverId, owner, withRole(members, 'listAdmin'), members).find(({ id }) => {
    // an owner sees everything, so nobody from whom something is hidden can become one
    const grant = grantOf({ userId: id, mayReturn: true }, 'list', listId);
    return grant && !grant.elementRestrictions && !grant.entryRestrictions;
  });
}

/**
 * Saves lists that the leaving user has handed over, archived ones included, from a workspace that is deleted: each owner gets a workspace
 * with theirs.
 */
export function moveListsOfOthers({ id: workspaceId, name, resourceTags }: StoredWorkspace, leaverId: number): void {
  const homes = new Map<number, number>();
  for (const list of lists.where({ workspaceId })) {
    const [owner] = peopleAmong(withRole(accesses.where({ listId: list.id }), 'listOwner'), leaverId);
    if (!owner) continue;
    const home = homes.get(owner.id) ?? makeWorkspace(owner, { name, organizationId: owner.organizationId, resourceTags }).id;
    homes.set(owner.id, home);
    moveList(list, home);
  }
}

/**
 * Makes an administrator the new owner, since nobody could manage an organization without one. `asksFirst`: only another user's request
 * may decide this for an organization without administrators.
 */
export function handOverOrganizations({ id }: StoredUser, { asksFirst = caller().user?.id === id } = {}): void {
  for (const own of accesses.where({ userId: id }).filter(({ roleId }) => roleId === 'organizationOwner')) {
    const organizationId = own.organizationId!;
    const roles = accesses.where({ organizationId });
    const members = peopleAmong(roles, id).filter(isActive);
    if (!members.length) continue;
    const administrator = peopleAmong(withRole(roles, 'organizationAdmin'), id).find(isActive);
    if (!administrator && asksFirst) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.ORGANIZATION_NEEDS_OWNER');
    const heir = administrator ?? members[0];
    const role = accesses.first({ organizationId, userId: heir.id });
    accesses.update(own.id, { roleId: 'organizationUser' });
    if (role) accesses.update(role.id, { roleId: 'organizationOwner' });
    else accesses.insert({ organizationId, userId: heir.id, roleId: 'organizationOwner' });
    syncAccesses(heir.id);
    syncOrganization(organizationId, [heir.id]);
  }
}
