import { intersection, partition, sortBy } from 'lodash-es';
import { CODES, type List, type RoleId, type Workspace } from '../../src/shared/records';
import { roles } from '../../src/shared/roles';
import { deleteUser } from '../auth/accounts';
import { accesses, lists, type StoredAccess, type StoredUser, users, workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure } from '../http/errors';
import { pushAccess, syncAccesses, syncOrganization } from '../http/pushes';
import { deleteList, moveList } from '../lists/lists';
import { deleteWorkspace, makeWorkspace } from '../lists/workspaces';
import { toAccess } from './accesses';
import { isManaged } from './organizations';
import { announcePerson } from './renamedPeople';
import { hideFromNewMember } from './restrictions';
import { allMemberIdsOf, type Grant, grantOf, may, seesAll } from './rights';
import { takeAlong, transferTo } from './sharing';

/** What somebody else can edit does not end with the account of its owner, and nobody sees more afterwards. */

type StoredWorkspace = Omit<Workspace, 'lists'>;

/** What becomes of a workspace or list. If it does not end and has no heir, it stays where it is without an owner. */
export interface Bequest<Resource> {
  resource: Resource;
  heir: StoredUser | undefined;
  ends: boolean;
}

/** Works out what becomes of the user's workspaces and lists when the account is deleted. */
export function planSuccession({ id: leaverId }: StoredUser): { workspaces: Bequest<StoredWorkspace>[]; lists: Bequest<List>[] } {
  const owned = accesses.where({ userId: leaverId });
  const ofWorkspaces = workspaces
    .where({ id: withRole(owned, 'workspaceOwner').map(({ workspaceId }) => workspaceId!) })
    .map((resource): Bequest<StoredWorkspace> => {
      const heir = findHeirOfWorkspace(resource, leaverId);
      return { resource, heir, ends: !heir };
    });
  const around = new Map(ofWorkspaces.map((bequest) => [bequest.resource.id, bequest]));
  const ofLists = lists
    .where({ id: withRole(owned, 'listOwner').map(({ listId }) => listId!) })
    .map((list) => planForList(list, leaverId, around.get(list.workspaceId)));
  return { workspaces: ofWorkspaces, lists: ofLists };
}

/** Deletes an account, and does with its workspaces and lists what `planSuccession` says. */
export function deleteAccount(user: StoredUser): void {
  const plan = planSuccession(user);
  // guests of lists that end know the name too
  announcePerson(user);
  handOverOrganizations(user);
  for (const { resource, heir } of plan.workspaces) {
    if (!heir) continue;
    // an own access would take precedence over that of a group, and show what is hidden from the group
    hideFromNewMember(resource.id, { userId: heir.id }, { userId: heir.id });
    transferTo({ workspaceId: resource.id }, heir);
  }
  for (const { resource, heir, ends } of plan.lists) {
    const place = { listId: resource.id };
    if (ends) deleteList(resource);
    if (!heir) continue;
    // an access of their own spares the heir a notification for each list
    if (!accesses.first({ ...place, userId: heir.id })) accesses.insert({ ...place, userId: heir.id, roleId: 'listAdmin' });
    transferTo(place, heir);
  }
  for (const { resource, heir } of plan.workspaces) {
    if (!heir) {
      moveListsOfOthers(resource, user.id);
      deleteWorkspace(resource.id);
    } else if (!isManaged(heir)) takeAlong(resource, heir);
  }
  tellMembers(user.id);
  deleteUser(user);
}

/** Tells the other members that the user's accesses end. An activity would keep the name of the deleted person. */
function tellMembers(userId: number): void {
  for (const access of accesses.where({ userId })) pushAccess('delete', access, { access: toAccess(access), users: [], groups: [] });
}

type Held = readonly StoredAccess[];
const withRole = (held: Held, wanted: RoleId) => held.filter(({ roleId }) => roleId === wanted);

/** Returns the registered users among the holders of these accesses, also those with deactivated accounts. */
const peopleAmong = (held: Held, exceptId: number) =>
  users
    .where({ id: [...new Set(held.flatMap(({ userId, groupId }) => (groupId ? allMemberIdsOf(groupId) : (userId ?? []))))] })
    .filter(({ id, registered_at, deprecated_at }) => id !== exceptId && registered_at && !deprecated_at);

const isActive = ({ deactivated_at }: StoredUser) => !deactivated_at;

const mayEdit = ({ permissions }: Pick<Grant, 'permissions'>) =>
  permissions.includes('getListEntries') && permissions.includes('updateListEntries');

/**
 * Returns everybody whom one of these accesses lets edit, with the role: the most rights first, and people with deactivated accounts last,
 * who may return.
 */
function editorsAmong(held: Held, leaverId: number) {
  const editing = sortBy(
    held.filter(({ roleId }) => mayEdit(roles[roleId])),
    ({ roleId }) => -intersection(roles[roleId].permissions, roles.listOwner.permissions).length,
    ({ roleId }) => -roles[roleId].permissions.length,
  );
  const editors = editing.flatMap((access) => peopleAmong([access], leaverId).map((person) => ({ person, roleId: access.roleId })));
  return partition(editors, ({ person }) => isActive(person)).flat();
}

const grantFor = ({ id }: StoredUser, resource: 'list' | 'workspace', resourceId: number) =>
  grantOf({ userId: id, mayReturn: true }, resource, resourceId);

/** Returns the first editor who sees everything. An access counts only if no other one of the same person takes precedence. */
const findHeir = (editors: ReturnType<typeof editorsAmong>, resource: 'list' | 'workspace', id: number) =>
  editors.find(({ person, roleId }) => {
    const grant = grantFor(person, resource, id);
    return grant?.roleId === roleId && seesAll(grant);
  })?.person;

/**
 * A workspace passes to the owner of its organization, else to the member with the most rights who can edit. Guests of single lists never
 * get the others too.
 */
function findHeirOfWorkspace({ id: workspaceId, organizationId }: StoredWorkspace, leaverId: number): StoredUser | undefined {
  const members = accesses.where({ workspaceId });
  const guests = accesses.where({ listId: lists.where({ workspaceId, deprecated_at: null }).map(({ id }) => id) });
  const isUsed = peopleAmong([...members, ...guests], leaverId).length > 0;
  const owner = isUsed && organizationId ? nextOwnerOf(organizationId, leaverId) : undefined;
  return owner ?? findHeir(editorsAmong(members, leaverId), 'workspace', workspaceId);
}

/** A list passes to the person with the most rights who can edit it and sees all of it. The new owner of its workspace comes last. */
function planForList(list: List, leaverId: number, around: Bequest<StoredWorkspace> | undefined): Bequest<List> {
  const { id: listId, workspaceId, visibility } = list;
  const isOpen = visibility === CODES.listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS;
  const editors = editorsAmong([...accesses.where({ listId }), ...(isOpen ? accesses.where({ workspaceId }) : [])], leaverId);
  const newOwner = isOpen ? around?.heir : undefined;
  // who has no access yet will see everything as the owner of the workspace
  const isHidden = newOwner && !seesAll(grantFor(newOwner, 'list', listId) ?? roles.listOwner);
  const heir = findHeir(editors, 'list', listId) ?? (isHidden ? undefined : newOwner);
  const isEdited = () => editors.some(({ person }) => mayEdit(grantFor(person, 'list', listId)!));
  return { resource: list, heir, ends: !heir && (Boolean(around?.ends) || !isEdited()) };
}

/**
 * Saves lists that the leaving user has handed over, archived ones included, from a workspace that is deleted: each owner gets a workspace
 * with theirs.
 */
export function moveListsOfOthers({ id: workspaceId, name, organizationId, resourceTags }: StoredWorkspace, leaverId: number): void {
  const homes = new Map<number, number>();
  for (const list of lists.where({ workspaceId })) {
    const [owner] = peopleAmong(withRole(accesses.where({ listId: list.id }), 'listOwner'), leaverId);
    if (!owner) continue;
    // an organization that manages the owner's account does not get the list
    const home = { name, organizationId: isManaged(owner) ? organizationId : owner.organizationId, resourceTags };
    homes.set(owner.id, homes.get(owner.id) ?? makeWorkspace(owner, home).id);
    moveList(list, homes.get(owner.id)!);
  }
}

/** Returns the owner of an organization, and after the leaver the first administrator, or the first member if there is none. */
function nextOwnerOf(organizationId: number, leaverId: number): StoredUser | undefined {
  const held = accesses.where({ organizationId });
  const candidates = [withRole(held, 'organizationOwner'), withRole(held, 'organizationAdmin'), held];
  return candidates.flatMap((some) => peopleAmong(some, leaverId)).find(isActive);
}

/** Gives organizations their next owner. Without an administrator, only another user's request may decide who that is. */
function handOverOrganizations({ id }: StoredUser): void {
  for (const own of withRole(accesses.where({ userId: id }), 'organizationOwner')) {
    const organizationId = own.organizationId!;
    const heir = nextOwnerOf(organizationId, id);
    if (!heir) continue;
    const isAdministrator = may({ userId: heir.id }, 'updateOrganization', 'organization', organizationId);
    if (!isAdministrator && caller().user?.id === id) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.ORGANIZATION_NEEDS_OWNER');
    const role = accesses.first({ organizationId, userId: heir.id });
    accesses.update(own.id, { roleId: 'organizationUser' });
    if (role) accesses.update(role.id, { roleId: 'organizationOwner' });
    else accesses.insert({ organizationId, userId: heir.id, roleId: 'organizationOwner' });
    syncAccesses(heir.id);
    syncOrganization(organizationId, [heir.id]);
  }
}
