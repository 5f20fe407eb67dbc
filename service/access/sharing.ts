import { uniq } from 'lodash-es';
import {
  type Access,
  type AccessChange,
  type ActivityType,
  CODES,
  type List,
  type RoleId,
  type User,
  type Workspace,
} from '../../src/shared/records';
import { roles } from '../../src/shared/roles';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { recordActivity } from '../activity/activities';
import { notify } from '../activity/notifications';
import { createUser, findRecipient, mailInvitation, normalizeEmail } from '../auth/accounts';
import { toUser } from '../auth/people';
import { hashPassword } from '../auth/secrets';
import { stopAutomationsOfMoved } from '../automations/movedLists';
import { accesses, groups, lists, organizations, type StoredAccess, type StoredUser, sessions, users, workspaces } from '../db/tables';
import { listsReading } from '../entries/formulaValues';
import { entriesOf, writeEntry } from '../entries/store';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { pushAccess, pushWorkspace, syncAccesses, syncListRights } from '../http/pushes';
import { elementsOf, isOfCategory } from '../lists/elements';
import { changeList } from '../lists/lists';
import { holderIdsOf, toAccess, withPeople } from './accesses';
import { findPerson } from './acquaintances';
import { publicRoles, publishList, syncReferringLists, unpublishList } from './publishing';
import { hideFromNewMember, keepHidden, showAgain } from './restrictions';
import { demand, grantOf, type Holder, limitsHolder, may, seesWholeWorkspace } from './rights';

/**
 * Grants, changes and revokes access to lists and workspaces. Everybody who may see the accesses is notified, and users who gain or
 * lose one reload their own accesses.
 */
export type Shared = { listId: number } | { workspaceId: number };

const { activityTypes, accessProviders, notificationTypes } = CODES;
type Action = 'create' | 'update' | 'delete';

const isOwner = (roleId: RoleId) => roleId.endsWith('Owner');
const maySharePermissions = ['createListAccesses', 'createWorkspaceAccesses'] as const;
const mayShare = (roleId: RoleId) => maySharePermissions.some((permission) => roles[roleId].permissions.includes(permission));

const workspaceOf = (place: Shared) =>
  found(workspaces.get('listId' in place ? found(lists.get(place.listId)).workspaceId : place.workspaceId));

/* --------------------------------------------------------------- who hears of it */

/** [added user, removed user, added group, removed group] */
const activities = {
  list: ['ADDED_USER_TO_LIST', 'REMOVED_USER_FROM_LIST', 'ADDED_GROUP_TO_LIST', 'REMOVED_GROUP_FROM_LIST'],
  workspace: ['ADDED_USER_TO_WORKSPACE', 'REMOVED_USER_FROM_WORKSPACE', 'ADDED_GROUP_TO_WORKSPACE', 'REMOVED_GROUP_FROM_WORKSPACE'],
} as const;

function record(action: Action, place: Shared, access: StoredAccess): void {
  const { userId, groupId } = access;
  const [user, group] = [users.get(userId), groups.get(groupId)];
  if (action === 'update' || !(user || group)) return;
  const names = activities['listId' in place ? 'list' : 'workspace'];
  if (action === 'create') {
    const news = { type: 'listId' in place ? notificationTypes.LIST_SHARE : notificationTypes.WORKSPACE_SHARE, ...place };
    for (const id of holderIdsOf(access)) if (id !== caller().user?.id) notify(id, news);
  }
  const type: ActivityType = activityTypes[names[(group ? 2 : 0) + (action === 'delete' ? 1 : 0)]];
  const changedData = group
    ? { group: { name: group.name, isAllUsers: group.isAllUsers } }
    : { user: { id: user!.id, fullname: user!.fullname } };
  recordActivity({ type, changedData, ...('listId' in place ? { list: lists.get(place.listId) } : { workspace: workspaceOf(place) }) });
}

function publishChange(action: Action, place: Shared, access: StoredAccess): AccessChange {
  const { users, groups } = withPeople([access]);
  const change = { access: toAccess(access), users, groups };
  pushAccess(action, place, change);
  const holders = holderIdsOf(access);
  if (holders.length) syncAccesses(...holders);
  const holdsIt = ({ userId, accessId }: Holder) => accessId === access.id || (userId !== null && holders.includes(userId));
  const seeMore = 'listId' in place && showAgain(place.listId, access);
  const mayChangeView = seeMore || action === 'update' || access.elementRestrictions || access.entryRestrictions;
  if ('listId' in place && mayChangeView) syncListRights(place.listId, () => holdsIt(caller().holder));
  // formulas show an error instead of values that the owner of their list may not read
  const changed = 'listId' in place ? [place.listId] : lists.where(place).map(({ id }) => id);
  for (const listId of uniq(changed.flatMap((id) => listsReading(id, holders)))) syncListRights(listId, () => true);
  syncReferringLists(changed, () => holdsIt(caller().holder));
  record(action, place, access);
  return change;
}

/* ----------------------------------------------------------------------- giving */

/** An organization can restrict its resources to its own members. */
function demandInsider(place: Shared, userId: number | null, groupId?: number): void {
  const organization = organizations.get(workspaceOf(place).organizationId);
  if (!organization?.settings.preventExternalUserAccesses) return;
  const isInside = groupId
    ? groups.get(groupId)?.organizationId === organization.id
    : users.get(userId)?.organizationId === organization.id || grantOf({ userId }, 'organization', organization.id) !== null;
  if (!isInside) throw describedFailure('FORBIDDEN_BY_ORGANIZATION', 'ERRORS.ONLY_MEMBERS');
}

function demandRole(roleId: RoleId, { elementRestrictions, entryRestrictions, provider }: Partial<Access>): void {
  if (isOwner(roleId)) throw failure('API_VALIDATION_FAILED', 'There is one owner, who changes by a transfer alone.');
  if (!mayShare(roleId)) return;
  if (elementRestrictions || entryRestrictions) throw failure('API_VALIDATION_FAILED', 'Who may share something sees all of it.');
  if (provider) throw failure('API_VALIDATION_FAILED', 'A password opens nothing for which a member is needed.');
}

type Given = Pick<Access, 'roleId'> & Partial<Pick<StoredAccess, 'uuid' | 'elementRestrictions' | 'entryRestrictions'>>;

function give(place: Shared, holder: Partial<StoredAccess>, given: Given): AccessChange {
  demandRole(given.roleId, { ...holder, ...given });
  if ('workspaceId' in place) hideFromNewMember(place.workspaceId, holder, caller().holder);
  return publishChange('create', place, accesses.insert({ ...given, ...holder, ...place }));
}

export function giveToUser(place: Shared, user: StoredUser, given: Given): AccessChange {
  demandInsider(place, user.id);
  if (accesses.first({ ...place, userId: user.id })) throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.HAS_ACCESS');
  return give(place, { userId: user.id }, given);
}

/** Gives access to a group. The caller must be in the group's organization. */
export function giveToGroup(place: Shared, groupUuid: string, given: Given): AccessChange {
  const group = found(groups.first({ uuid: groupUuid, deprecated_at: null }));
  demand('getOrganizationAccesses', 'organization', group.organizationId);
  demandInsider(place, null, group.id);
  if (accesses.first({ ...place, groupId: group.id })) throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.HAS_ACCESS');
  return give(place, { groupId: group.id }, given);
}

export function giveByPassword(
  place: Shared,
  { password, ...providerData }: { name: string; password: string; expires_at: string | null },
  given: Given,
): AccessChange {
  return give(place, { provider: accessProviders.PASSWORD, providerData, passwordHash: hashPassword(password) }, given);
}

/** Gives access to the user who has confirmed the e-mail address. Anybody else is invited by mail. */
export function invite(place: Shared, { email, name, roleId }: { email: string; name: string; roleId: RoleId }): User {
  const address = normalizeEmail(email);
  const known = findRecipient(address);
  demandInsider(place, known?.userId ?? null);
  const user = known ? found(users.get(known.userId)) : createUser({ fullname: name, email: address });
  if (!known) mailInvitation(findRecipient(address)!.id);
  if (!accesses.first({ ...place, userId: user.id })) giveToUser(place, user, { roleId });
  return toUser(user);
}

/* ------------------------------------------------------------- changing, taking */

function findAccess(place: Shared, allId: string | number): StoredAccess {
  const access = found(accesses.find(allId));
  const isHere = 'listId' in place ? access.listId === place.listId : access.workspaceId === place.workspaceId;
  if (!isHere) throw failure('NOT_FOUND');
  return access;
}

function findChangeable(place: Shared, allId: string | number): StoredAccess {
  const access = findAccess(place, allId);
  if (isOwner(access.roleId)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.OWNER_CHANGES_BY_TRANSFER');
  return access;
}

export function changeAccess(place: Shared, allId: string, changes: Partial<Given>): { access: Access } {
  const former = findChangeable(place, allId);
  const { roleId, elementRestrictions, entryRestrictions } = { ...former, ...changes };
  if (former.provider === accessProviders.PUBLIC) {
    const role = publicRoles.find((offered) => offered === roleId);
    if (!role) throw failure('API_VALIDATION_FAILED', `"roleId" must be one of ${publicRoles.join(', ')}.`);
    publishList(found(lists.get(former.listId)), role);
    return { access: toAccess(found(accesses.get(former.id))) };
  }
  demandRole(roleId, { elementRestrictions, entryRestrictions, provider: former.provider });
  return { access: publishChange('update', place, accesses.update(former.id, changes)).access };
}

export function takeAccess(place: Shared, allId: string | number): { access: Access } {
  const access = findChangeable(place, allId);
  if (access.provider === accessProviders.PUBLIC) {
    unpublishList(found(lists.get(access.listId)));
    return { access: toAccess(access) };
  }
  accesses.remove(access.id);
  for (const { id } of sessions.where({ accessId: access.id })) sessions.remove(id);
  return { access: publishChange('delete', place, access).access };
}

/**
 * Removes an access for the caller. Users cannot give up an access that keeps something from them, unless they administer the
 * organization and could take over the list or workspace anyway.
 */
export function removeAccess(place: Shared, allId: string | number): { access: Access } {
  const access = findAccess(place, allId);
  const { holder } = caller();
  const { organizationId } = workspaceOf(place);
  const isAdministrator = organizationId && may(holder, 'deprecateOrganizationResourceAccess', 'organization', organizationId);
  if (access.userId !== holder.userId || isAdministrator) return takeAccess(place, access.id);
  if (limitsHolder(access)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.LEAVING_SHOWS_MORE');
  return keepHidden([access.userId!], () => takeAccess(place, access.id));
}

/** Transfers a list or workspace to another owner. The former owner stays as an administrator. */
export function transfer(place: Shared, userAllId: string): StoredUser {
  const heir = findPerson(userAllId);
  demandInsider(place, heir.id);
  transferTo(place, heir);
  return heir;
}

export function transferTo(place: Shared, heir: StoredUser): void {
  const [owner, administrator] =
    'listId' in place ? (['listOwner', 'listAdmin'] as const) : (['workspaceOwner', 'workspaceAdmin'] as const);
  for (const former of accesses.where(place)) {
    if (former.roleId === owner && former.userId !== heir.id)
      publishChange('update', place, accesses.update(former.id, { roleId: administrator }));
  }
  const own = accesses.first({ ...place, userId: heir.id });
  const ownership = { roleId: owner, elementRestrictions: null, entryRestrictions: null };
  if (!own) {
    if ('workspaceId' in place) hideFromNewMember(place.workspaceId, { userId: heir.id }, caller().holder);
    publishChange('create', place, accesses.insert({ ...ownership, ...place, userId: heir.id }));
  } else if (own.roleId !== owner) publishChange('update', place, accesses.update(own.id, ownership));
  if ('listId' in place) changeList(found(lists.get(place.listId)), { created_by: heir.id });
  else pushWorkspace('update', workspaces.update(place.workspaceId, { created_by: heir.id }));
}

/**
 * Moves a workspace into the organization of its new owner, if the owner is not in the present one. It stays if it contains lists that the
 * owner cannot see, because administrators could take them over.
 */
export function takeAlong({ id, organizationId }: Pick<Workspace, 'id' | 'organizationId'>, owner: StoredUser): void {
  const holder = { userId: owner.id };
  if (organizationId === owner.organizationId || (organizationId && grantOf(holder, 'organization', organizationId))) return;
  if (!seesWholeWorkspace(holder, id)) return;
  pushWorkspace('update', workspaces.update(id, { organizationId: owner.organizationId }));
  stopAutomationsOfMoved({ workspaceId: id });
}

/** People who hold an access but have not signed up yet. */
export function invitationsTo(place: Shared) {
  return accesses.where(place).flatMap((access) => {
    const user = users.get(access.userId);
    const { fullname, email = '' } = user ? toUser(user) : { fullname: '' };
    return user && !user.registered_at
      ? [{ uuid: access.uuid, email, name: fullname, userId: user.id, created_at: access.created_at }]
      : [];
  });
}

/** Replaces a member who never signed up, in their access and in all fields that name people. */
export function replaceMember(list: List, userId: number, replacementId: number): void {
  const [former, next] = [found(users.get(userId)), findPerson(replacementId)];
  const access = found(accesses.first({ listId: list.id, userId }));
  if (former.registered_at || isOwner(access.roleId)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.HAS_SIGNED_UP');
  const place = { listId: list.id };
  takeAccess(place, access.id);
  const { roleId, elementRestrictions, entryRestrictions } = access;
  if (!accesses.first({ ...place, userId: next.id })) giveToUser(place, next, { roleId, elementRestrictions, entryRestrictions });
  replaceInPersonFields(list.id, userId, next.id);
}

/** Transfers the accesses and assignments of an invited person to the user who has turned out to be that person. */
export function handOverAccesses(invitedId: number, userId: number): void {
  for (const access of accesses.where({ userId: invitedId })) {
    const { listId, workspaceId } = access;
    const place = listId ? { listId } : workspaceId ? { workspaceId } : null;
    if (!place) continue;
    if (workspaceId) hideFromNewMember(workspaceId, { userId }, { userId: invitedId });
    if (isOwner(access.roleId)) transferTo(place, found(users.get(userId)));
    if (accesses.first({ ...place, userId }) || limitsHolder({ ...access, userId })) takeAccess(place, access.id);
    else publishChange('update', place, accesses.update(access.id, { userId }));
    const listIds = listId ? [listId] : lists.where({ workspaceId: workspaceId! }).map(({ id }) => id);
    for (const id of listIds) replaceInPersonFields(id, invitedId, userId);
  }
}

function replaceInPersonFields(listId: number, userId: number, nextId: number): void {
  const keys = elementsOf(listId)
    .filter(isOfCategory('Persons'))
    .map((element) => entryValueKey(element, 'persons'));
  for (const entry of entriesOf(listId).values()) {
    const named = keys.filter((key) => entry[key]?.includes(userId));
    const replaced = named.map((key) => [key, uniq(entry[key]?.map((id) => (id === userId ? nextId : id)))]);
    if (named.length) writeEntry(entry.id, Object.fromEntries(replaced));
  }
}
