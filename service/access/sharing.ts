import { difference, uniq } from 'lodash-es';
import {
  type Access,
  type AccessChange,
  type ActivityType,
  CODES,
  type List,
  type ListRoleId,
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
import { caller, isOAuthClient } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { pushAccess, pushWorkspace, syncAccesses, syncListRights } from '../http/pushes';
import { elementsOf, isOfCategory } from '../lists/elements';
import { endFormMails } from '../lists/formRecipients';
import { changeList } from '../lists/lists';
import { elementsReferringTo } from '../lists/references';
import { managedInLists, toAccess, withPeople } from './accesses';
import { findPerson } from './acquaintances';
import { memberIdsOfOrganization } from './groups';
import { demand, grantOf, holderIdsOf, isOpenTo, limitsHolder, may, seesWholeWorkspace } from './rights';
import { addAccess, endAccess, keepHiddenFromVisitors, type Reason, takeHiddenFromVisitors, updateAccess } from './store';

/**
 * Grants, changes and revokes access to lists and workspaces. Everybody who may see the accesses is notified, and users who gain or
 * lose one reload their own accesses.
 */
export type Shared = { listId: number } | { workspaceId: number };

const { activityTypes, accessProviders, notificationTypes } = CODES;
type Action = 'create' | 'update' | 'delete';

/** Roles that a public list can give to everybody. */
export const publicRoles = ['listUser', 'listContributor', 'writeOnlyListUser', 'readOnlyListUser'] as const satisfies ListRoleId[];

const isOwner = (roleId: RoleId) => roleId.endsWith('Owner');
const maySharePermissions = ['createListAccesses', 'createWorkspaceAccesses'] as const;
const mayShare = (roleId: RoleId) => maySharePermissions.some((permission) => roles[roleId].permissions.includes(permission));

const workspaceOf = ({ listId, workspaceId }: Partial<StoredAccess>) =>
  found(workspaces.get(workspaceId ?? lists.get(listId)?.workspaceId));

/* --------------------------------------------------------------- who hears of it */

/** [added user, removed user, added group, removed group] */
const activities = {
  list: ['ADDED_USER_TO_LIST', 'REMOVED_USER_FROM_LIST', 'ADDED_GROUP_TO_LIST', 'REMOVED_GROUP_FROM_LIST'],
  workspace: ['ADDED_USER_TO_WORKSPACE', 'REMOVED_USER_FROM_WORKSPACE', 'ADDED_GROUP_TO_WORKSPACE', 'REMOVED_GROUP_FROM_WORKSPACE'],
} as const;

function record(action: Action, access: StoredAccess): void {
  const { userId, groupId, listId, workspaceId } = access;
  const [user, group] = [users.get(userId), groups.get(groupId)];
  if (action === 'update' || !(user || group)) return;
  const names = activities[listId ? 'list' : 'workspace'];
  if (action === 'create') {
    const news = listId
      ? { type: notificationTypes.LIST_SHARE, listId }
      : { type: notificationTypes.WORKSPACE_SHARE, workspaceId: workspaceId! };
    for (const id of holderIdsOf([access])) if (id !== caller().user?.id) notify(id, news);
  }
  const type: ActivityType = activityTypes[names[(group ? 2 : 0) + (action === 'delete' ? 1 : 0)]];
  const changedData = group
    ? { group: { name: group.name, isAllUsers: group.isAllUsers } }
    : { user: { id: user!.id, fullname: user!.fullname } };
  recordActivity({ type, changedData, ...(listId ? { list: lists.get(listId) } : { workspace: workspaceOf(access) }) });
}

function publishChange(action: Action, access: StoredAccess): AccessChange {
  const { listId, workspaceId } = access;
  const { users, groups } = withPeople([access]);
  pushAccess(action, access, { users, groups });
  const holders = holderIdsOf([access]);
  if (holders.length) syncAccesses(...holders);
  const isHeld = () => caller().holder.accessId === access.id || holders.includes(caller().holder.userId ?? 0);
  const mayChangeView = action === 'update' || access.elementRestrictions || access.entryRestrictions;
  if (listId && mayChangeView) syncListRights(listId, isHeld);
  // formulas show an error instead of values that the owner of their list may not read
  const changed = listId ? [listId] : lists.where({ workspaceId: workspaceId! }).map(({ id }) => id);
  for (const id of uniq(changed.flatMap((changedId) => listsReading(changedId, holders)))) syncListRights(id, () => true);
  // entries of other lists show the names of those to which they refer, or that there is no access
  const referring = changed.flatMap(elementsReferringTo).map((element) => element.listId);
  const isPublic = access.provider === accessProviders.PUBLIC;
  for (const id of difference(uniq(referring), changed)) syncListRights(id, () => isPublic || isHeld());
  record(action, access);
  return { access: toAccess(access), users, groups };
}

/* ----------------------------------------------------------------------- giving */

/** Returns the organization of a list or workspace if it restricts its resources to its own members. */
function findClosedOrganization(place: Shared) {
  const organization = organizations.get(workspaceOf(place).organizationId);
  return organization?.settings.preventExternalUserAccesses ? organization : undefined;
}

/** For links, which anybody can open. */
function demandOpenOrganization(place: Shared): void {
  if (findClosedOrganization(place)) throw failure('FORBIDDEN_BY_ORGANIZATION');
}

function demandInsider(place: Shared, { userId, groupId }: Partial<StoredAccess>): void {
  const organization = findClosedOrganization(place);
  if (!organization) return;
  const isInside = groupId
    ? groups.get(groupId)?.organizationId === organization.id
    : memberIdsOfOrganization(organization.id).has(userId ?? 0);
  if (!isInside) throw describedFailure('FORBIDDEN_BY_ORGANIZATION', 'ERRORS.ONLY_MEMBERS');
}

function demandRole(roleId: RoleId, { elementRestrictions, entryRestrictions, provider }: Partial<Access>): void {
  if (!mayShare(roleId)) return;
  if (elementRestrictions || entryRestrictions) throw failure('API_VALIDATION_FAILED', 'Who may share something sees all of it.');
  if (provider) throw failure('API_VALIDATION_FAILED', 'A password opens nothing for which a member is needed.');
}

type Given = Pick<Access, 'roleId'> & Partial<Pick<StoredAccess, 'uuid' | 'elementRestrictions' | 'entryRestrictions'>>;

function give(place: Shared, holder: Partial<StoredAccess>, given: Given): AccessChange {
  demandRole(given.roleId, { ...holder, ...given });
  return publishChange('create', addAccess({ ...given, ...holder, ...place }, caller().holder));
}

function giveTo(place: Shared, holder: { userId: number } | { groupId: number }, given: Given): AccessChange {
  demandInsider(place, holder);
  if (accesses.first({ ...place, ...holder })) throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.HAS_ACCESS');
  return give(place, holder, given);
}

interface Receiver {
  userUUID?: string | null;
  groupUUID?: string | null;
}

/** Gives access to somebody whom the caller knows, or to a group of an organization in which the caller is. */
export function share(place: Shared, { userUUID, groupUUID }: Receiver, given: Given): AccessChange {
  if (userUUID) return giveTo(place, { userId: findPerson(userUUID).id }, given);
  if (!groupUUID) throw failure('MISSING_PARAMETERS', '"userUUID" or "groupUUID" is missing.');
  const group = found(groups.first({ uuid: groupUUID, deprecated_at: null }));
  demand('getOrganizationAccesses', 'organization', group.organizationId);
  return giveTo(place, { groupId: group.id }, given);
}

export function giveByPassword(
  place: Shared,
  { password, ...providerData }: { name: string; password: string; expires_at: string | null },
  given: Given,
): AccessChange {
  if (isOAuthClient()) throw failure('FORBIDDEN', 'The password would outlast the consent.');
  demandOpenOrganization(place);
  return give(place, { provider: accessProviders.PASSWORD, providerData, passwordHash: hashPassword(password) }, given);
}

/** Gives access to the user who has confirmed the e-mail address. Anybody else is invited by mail. */
export function invite(place: Shared, { email, name, roleId }: { email: string; name: string; roleId: RoleId }): User {
  const address = normalizeEmail(email);
  const known = findRecipient(address);
  demandInsider(place, { userId: known?.userId });
  const user = known ? found(users.get(known.userId)) : createUser({ fullname: name, email: address });
  if (!accesses.first({ ...place, userId: user.id })) giveTo(place, { userId: user.id }, { roleId });
  // names the place
  if (!known) mailInvitation(findRecipient(address)!.id);
  return toUser(user);
}

/* ------------------------------------------------------------- changing, taking */

/** Finds an access to this list or workspace. */
export function findAccess(place: Shared, allId: string | number): StoredAccess {
  const access = found(accesses.find(allId));
  const isHere = 'listId' in place ? access.listId === place.listId : access.workspaceId === place.workspaceId;
  if (!isHere) throw failure('NOT_FOUND');
  return access;
}

function demandNoOwner({ roleId }: StoredAccess): void {
  if (isOwner(roleId)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.OWNER_CHANGES_BY_TRANSFER');
}

export function changeAccess(former: StoredAccess, changes: Partial<Given>): { access: Access } {
  demandNoOwner(former);
  const { roleId, elementRestrictions, entryRestrictions } = { ...former, ...changes };
  if (former.provider === accessProviders.PUBLIC) {
    const role = publicRoles.find((offered) => offered === roleId);
    if (!role) throw failure('API_VALIDATION_FAILED', `"roleId" must be one of ${publicRoles.join(', ')}.`);
    publishList(found(lists.get(former.listId)), role, { elementRestrictions, entryRestrictions });
    return { access: toAccess(found(accesses.get(former.id))) };
  }
  demandRole(roleId, { elementRestrictions, entryRestrictions, provider: former.provider });
  return { access: publishChange('update', updateAccess(former, changes, caller().holder)).access };
}

export function revokeAccess(access: StoredAccess, reason: Reason = caller().holder): { access: Access } {
  demandNoOwner(access);
  if (access.provider === accessProviders.PUBLIC) {
    unpublishList(found(lists.get(access.listId)));
    return { access: toAccess(access) };
  }
  endFormMails([access], () => endAccess(access, reason));
  for (const { id } of sessions.where({ accessId: access.id })) sessions.remove(id);
  return { access: publishChange('delete', access).access };
}

/**
 * Removes an access for the caller. Users cannot give up an access that keeps something from them, unless they administer the
 * organization and could take over the list or workspace anyway.
 */
export function removeAccess(access: StoredAccess): { access: Access } {
  const { holder } = caller();
  const { organizationId } = workspaceOf(access);
  const isAdministrator = organizationId && may(holder, 'deprecateOrganizationResourceAccess', 'organization', organizationId);
  if (access.userId !== holder.userId || isAdministrator) return revokeAccess(access);
  if (limitsHolder(access)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.LEAVING_SHOWS_MORE');
  return revokeAccess(access, 'consequence');
}

/**
 * Ends a person's accesses to these lists of a workspace, except those of an owner. A group may still give the workspace, so what they hid
 * stays hidden.
 */
export function removeFromLists(workspaceId: number, userId: number, listIds: readonly number[]): void {
  const held = managedInLists(workspaceId, userId).filter(({ listId, roleId }) => listIds.includes(listId!) && !isOwner(roleId));
  for (const access of held) revokeAccess(access, 'consequence');
}

/* -------------------------------------------------------------------- publishing */

/** Opens a list to everybody, or changes what everybody may do. */
export function publishList(list: List, roleId: ListRoleId, hidden: Omit<Given, 'roleId'> = {}): List {
  const access = { listId: list.id, provider: accessProviders.PUBLIC };
  const former = accesses.first(access);
  // visitors of a form see nothing, and what is published already stays
  const isShown = former && former.roleId !== 'writeOnlyListUser';
  if (roleId !== 'writeOnlyListUser' && !isShown) demandOpenOrganization({ listId: list.id });
  const given = { ...(!former && takeHiddenFromVisitors(list.id)), roleId, ...hidden };
  publishChange(former ? 'update' : 'create', former ? updateAccess(former, given) : addAccess({ ...access, ...given }));
  if (!list.isPublic) recordActivity({ type: activityTypes.PUBLISHED_LIST, list });
  return changeList(list, { isPublic: true, publicAccess: { provider: accessProviders.PUBLIC, roleId } });
}

export function unpublishList(list: List): List {
  const access = accesses.first({ listId: list.id, provider: accessProviders.PUBLIC });
  if (access) {
    endAccess(access);
    keepHiddenFromVisitors(access);
    publishChange('delete', access);
  }
  if (list.isPublic) recordActivity({ type: activityTypes.UNPUBLISHED_LIST, list });
  return changeList(list, { isPublic: false, publicAccess: null });
}

/* -------------------------------------------------------------------- new holders */

/** Transfers a list or workspace to another owner. The former owner stays as an administrator. */
export function transfer(place: Shared, userAllId: string): StoredUser {
  const heir = findPerson(userAllId);
  demandInsider(place, { userId: heir.id });
  transferTo(place, heir);
  if ('workspaceId' in place) showLists(place.workspaceId, heir);
  return heir;
}

/** Shows the new owner of a workspace everything in its lists that the caller sees, except for lists that are not shared with them at all. */
function showLists(workspaceId: number, { id: userId }: StoredUser): void {
  const { holder } = caller();
  for (const { id: listId } of lists.where({ workspaceId })) {
    const isShared = may({ userId }, 'getList', 'list', listId);
    if (!isShared || isOpenTo({ userId }, { listId }) || !isOpenTo(holder, { listId })) continue;
    const own = accesses.first({ listId, userId });
    const open = { roleId: 'listAdmin', elementRestrictions: null, entryRestrictions: null } as const;
    if (own) publishChange('update', updateAccess(own, open, holder));
    else publishChange('create', addAccess({ ...open, listId, userId }, holder));
  }
}

export function transferTo(place: Shared, heir: StoredUser, reason: Reason = caller().holder): void {
  const [owner, administrator] =
    'listId' in place ? (['listOwner', 'listAdmin'] as const) : (['workspaceOwner', 'workspaceAdmin'] as const);
  for (const former of accesses.where(place)) {
    if (former.roleId === owner && former.userId !== heir.id)
      publishChange('update', updateAccess(former, { roleId: administrator }, reason));
  }
  const own = accesses.first({ ...place, userId: heir.id });
  const ownership = { roleId: owner, elementRestrictions: null, entryRestrictions: null };
  if (!own) publishChange('create', addAccess({ ...ownership, ...place, userId: heir.id }, reason));
  else if (own.roleId !== owner) publishChange('update', updateAccess(own, ownership, reason));
  if ('listId' in place) changeList(found(lists.get(place.listId)), { created_by: heir.id });
  else pushWorkspace('update', workspaces.update(place.workspaceId, { created_by: heir.id }));
}

/** Transfers a list that somebody leaves behind. An access of their own spares the heir a notification for each list. */
export function inheritList(listId: number, heir: StoredUser): void {
  if (!accesses.first({ listId, userId: heir.id })) addAccess({ listId, userId: heir.id, roleId: 'listAdmin' });
  transferTo({ listId }, heir);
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
  return accesses.where(place).flatMap(({ uuid, userId, created_at }) => {
    const user = users.get(userId);
    if (!user || user.registered_at) return [];
    const { email = '', fullname: name } = toUser(user);
    return [{ uuid, email, name, userId: user.id, created_at }];
  });
}

/** Replaces a member who never signed up, in their access and in all fields that name people. */
export function replaceMember(list: List, userId: number, replacementId: number): void {
  const [former, next] = [found(users.get(userId)), findPerson(replacementId)];
  const access = found(accesses.first({ listId: list.id, userId }));
  if (former.registered_at || isOwner(access.roleId)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.HAS_SIGNED_UP');
  const place = { listId: list.id };
  revokeAccess(access);
  const { roleId, elementRestrictions, entryRestrictions } = access;
  if (!accesses.first({ ...place, userId: next.id }))
    giveTo(place, { userId: next.id }, { roleId, elementRestrictions, entryRestrictions });
  replaceInPersonFields(list.id, userId, next.id);
}

/** Transfers the accesses and assignments of an invited person to the user who has turned out to be that person. */
export function handOverAccesses(invitedId: number, userId: number): void {
  const giver = { userId: invitedId };
  for (const access of accesses.where(giver)) {
    const { listId, workspaceId } = access;
    const place = listId ? { listId } : workspaceId ? { workspaceId } : null;
    if (!place) continue;
    if (isOwner(access.roleId)) {
      const owner = found(users.get(userId));
      transferTo(place, owner, giver);
      if (workspaceId) takeAlong(workspaceOf(access), owner);
    }
    if (accesses.first({ ...place, userId }) || limitsHolder({ ...access, userId })) revokeAccess(found(accesses.get(access.id)));
    else publishChange('update', updateAccess(access, { userId }, giver));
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
