import { X509Certificate } from 'node:crypto';
import { omit, partition, uniq } from 'lodash-es';
import {
  type Access,
  type AppType,
  CODES,
  type Organization,
  type OrganizationDetails,
  type OrganizationResources,
  type OrganizationRoleId,
  type OrganizationUser,
} from '../../src/shared/records';
import { isOfEdition } from '../../src/shared/utils/isOfEdition';
import { recordActivity } from '../activity/activities';
import { createUser, endSessions, findRecipient, isOwnSession, mailMembership, normalizeEmail } from '../auth/accounts';
import { lastSeen } from '../auth/lastSeen';
import { toUser } from '../auth/people';
import { unseal } from '../auth/secrets';
import { now } from '../db/database';
import {
  accesses,
  emails,
  groups,
  lists,
  organizations,
  restrictions,
  type StoredAccess,
  type StoredOrganization,
  type StoredUser,
  users,
  workspaces,
} from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { syncAccesses, syncMe, syncOrganization } from '../http/pushes';
import { endFormMails } from '../lists/formRecipients';
import { toAccess, toGroup } from './accesses';
import { addToGroup, groupsOf, memberIdsOfOrganization, refreshGroupOfAll } from './groups';
import { changePerson } from './renamedPeople';
import { accessesOf, type Grant, grantOf, holderIdsOf, isOpenTo, limitsHolder, may, ownerOfOrganization } from './rights';
import { inheritList, revokeAccess, transferTo } from './sharing';
import { addAccess, endAccess, keepHidden, updateAccess } from './store';

const { activityTypes } = CODES;

/** An organization as its members see it. Sign-in settings are visible only to those who manage it. */
export function toOrganization(organization: StoredOrganization): Organization {
  const { id, uuid, shortId, name, description, iconClassNames, iconColor, iconBackgroundColor, imageId, coverImageId } = organization;
  const { canUsersChangeTheirEmails, canUsersChangeTheirNames, canUsersChangeTheirUsernames, canUsersDeleteThemselves } = organization;
  const { showAsOrganization, allowManualProvisioning, settings, created_at, updated_at } = organization;
  return {
    ...{ id, uuid, shortId, name, description, iconClassNames, iconColor, iconBackgroundColor, imageId, coverImageId },
    ...{ showAsOrganization, allowManualProvisioning },
    ...{ canUsersChangeTheirEmails, canUsersChangeTheirNames, canUsersChangeTheirUsernames, canUsersDeleteThemselves },
    ...{ settings, volumeDetails: { userIds: [...memberIdsOfOrganization(id)] }, created_at, updated_at },
  };
}

/** Returns the organizations in which the user has a role, and those whose lists or workspaces the user can open, oldest first. */
export function organizationsOf(userId: number): Organization[] {
  const held = accessesOf(userId);
  const memberIn = new Set(held.flatMap(({ organizationId }) => organizationId ?? []));
  const workspaceIds = held.flatMap(({ workspaceId, listId }) => workspaceId ?? lists.get(listId)?.workspaceId ?? []);
  const guestIn = workspaces.where({ id: [...new Set(workspaceIds)] }).flatMap(({ organizationId }) => organizationId ?? []);
  return organizations.where({ id: [...new Set([...memberIn, ...guestIn])] }).map((organization) => {
    const shown = toOrganization(organization);
    // guests see which organization the lists belong to, but not its members
    return memberIn.has(organization.id)
      ? shown
      : { ...shown, settings: omit(shown.settings, 'ipAddressRestrictions'), volumeDetails: { userIds: [] } };
  });
}

export const resourcesOf = (organizationId: number) => {
  const held = workspaces.where({ organizationId, deprecated_at: null });
  return { workspaces: held, lists: lists.where({ workspaceId: held.map(({ id }) => id), deprecated_at: null }) };
};

/** The editions of the tags that are set on workspaces and lists of the organization. */
function appsOf(organizationId: number): OrganizationDetails['apps'] {
  const apps: OrganizationDetails['apps'] = {};
  for (const [key, resources] of Object.entries(resourcesOf(organizationId))) {
    for (const type of resources.flatMap(({ resourceTags }) => uniq(resourceTags.map(({ appType }) => appType)))) {
      const usage = (apps[type]?.usage ?? { workspaces: 0, lists: 0 }) as Record<string, number>;
      apps[type] = { type, usage: { ...usage, [key]: usage[key] + 1 } };
    }
  }
  return apps;
}

/** Returns all details of an organization. Users who do not manage it get no secrets. */
export function toDetails(stored: StoredOrganization): OrganizationDetails {
  const manages = grantOf(caller().holder, 'organization', stored.id)?.permissions.includes('getOrganizationDetails');
  return {
    ...toOrganization(stored),
    canUsersLoginWithPassword: stored.canUsersLoginWithPassword ?? true,
    canUsersLoginWithGoogle: stored.canUsersLoginWithGoogle ?? true,
    canUsersLoginWithFacebook: stored.canUsersLoginWithFacebook ?? true,
    canUsersLoginWithMicrosoft: stored.canUsersLoginWithMicrosoft ?? true,
    canUsersLoginWithTrello: stored.canUsersLoginWithTrello ?? true,
    samlIsEnabled: stored.samlIsEnabled ?? false,
    samlProvisionUsers: stored.samlProvisionUsers ?? false,
    samlLoginUrl: stored.samlLoginUrl ?? null,
    samlEntityId: stored.samlEntityId ?? null,
    samlCertificate: stored.samlCertificate ?? null,
    scimIsEnabled: stored.scimIsEnabled ?? false,
    // it outlives the consent to an OAuth client, and a new API key
    scimSecret: manages && isOwnSession() && stored.sealedScimSecret ? unseal(stored.sealedScimSecret) : null,
    apps: appsOf(stored.id),
  };
}

/** Changes an organization and notifies its members. */
export function changeOrganization(organization: StoredOrganization, changes: Partial<StoredOrganization>): StoredOrganization {
  const changed = organizations.update(organization.id, changes);
  syncOrganization(organization.id);
  return changed;
}

/** Accepts certificates with or without their first and last line. */
export function isCertificate(text: string): boolean {
  const body = text.includes('-----BEGIN') ? text : `-----BEGIN CERTIFICATE-----\n${text.trim()}\n-----END CERTIFICATE-----`;
  try {
    return Boolean(new X509Certificate(body));
  } catch {
    return false;
  }
}

/* ---------------------------------------------------------------------- people */

export function toOrganizationUser(user: StoredUser, organizationId: number): OrganizationUser {
  const roleId = accesses.first({ organizationId, userId: user.id })?.roleId as OrganizationRoleId | undefined;
  // Anybody can be added to an organization, but only a managed user has agreed to it.
  const showsAll = user.organizationId === organizationId && may(caller().holder, 'getOrganizationUsers', 'organization', organizationId);
  const shown = emails.where({ userId: user.id }).filter(({ isPrimary }) => isPrimary || showsAll);
  return {
    ...toUser(user),
    emails: shown.map(({ email, isPrimary }) => ({ email, isPrimary })),
    appInstances: user.appInstances.map(({ appType }) => ({ appType })),
    ...(showsAll ? { last_seen: lastSeen(user.id), deactivated_at: user.deactivated_at } : {}),
    ...(roleId ? { roleId } : {}),
  };
}

export const organizationUsers = (organizationId: number): OrganizationUser[] =>
  users
    .where({ id: [...memberIdsOfOrganization(organizationId)] })
    .filter(({ deprecated_at }) => !deprecated_at)
    .map((user) => toOrganizationUser(user, organizationId));

/** Users who manage the organization see all its resources. Everybody else sees only those that they could see anyway. */
export function organizationResources({ id: organizationId }: StoredOrganization, { permissions }: Grant): OrganizationResources {
  const { holder } = caller();
  const seesAll = permissions.includes('getOrganizationDetails');
  const all = resourcesOf(organizationId);
  const isShown = (resource: 'workspace' | 'list', right: 'getWorkspaceAccesses' | 'getListAccesses') => (thing: { id: number }) => {
    const grant = grantOf(holder, resource, thing.id);
    return seesAll || (grant !== null && !grant.isPublic && grant.permissions.includes(right));
  };
  const shownWorkspaces = all.workspaces.filter(isShown('workspace', 'getWorkspaceAccesses'));
  const shownLists = all.lists.filter(isShown('list', 'getListAccesses'));
  const held = [
    ...accesses
      .where({ workspaceId: shownWorkspaces.map(({ id }) => id) })
      .map((access): Access => ({ ...toAccess(access), accessType: 'WORKSPACE' })),
    ...accesses.where({ listId: shownLists.map(({ id }) => id) }).map((access): Access => ({ ...toAccess(access), accessType: 'LIST' })),
  ];
  const members = organizationUsers(organizationId);
  const inside = new Set(members.map(({ id }) => id));
  return {
    users: members,
    externalUsers: users
      .where({ id: holderIdsOf(held).filter((id) => !inside.has(id)) })
      .map((user) => toOrganizationUser(user, organizationId)),
    groups: groupsOf(organizationId).map(toGroup),
    accesses: held,
    limits: restrictions.where({ listId: shownLists.map(({ id }) => id) }),
    workspaces: shownWorkspaces,
    lists: shownLists,
  };
}

/** Finds a user whom the organization manages. It may change no other accounts. */
export function findManaged({ id: organizationId }: StoredOrganization, userId: string): StoredUser {
  const user = found(users.find(userId));
  if (user.organizationId !== organizationId || user.deprecated_at) throw failure('NOT_FOUND');
  return user;
}

/** Everybody else owns their private organization. */
export const isManaged = ({ id: userId, organizationId }: StoredUser): boolean =>
  organizationId !== null && accesses.first({ organizationId, userId })?.roleId !== 'organizationOwner';

export function changeManaged(organization: StoredOrganization, user: StoredUser, changes: Partial<StoredUser>): StoredUser {
  if (!isManaged(user) && caller().user?.id !== user.id) throw failure('NOT_ELIGIBLE', 'The owner decides on their own name.');
  const changed = changePerson(user, changes);
  syncMe(user.id);
  syncOrganization(organization.id);
  return changed;
}

/* ----------------------------------------------------------------------- roles */

/** Refreshes the group of all members and notifies clients after somebody joined, left or got another role. */
function afterChange(organizationId: number, access: Pick<StoredAccess, 'userId' | 'groupId'>): void {
  refreshGroupOfAll(organizationId);
  const concerned = holderIdsOf([access]);
  if (concerned.length) syncAccesses(...concerned);
  syncOrganization(organizationId, concerned);
}

const record = (type: 'ADDED_USER_TO_ORGANIZATION' | 'REMOVED_USER_FROM_ORGANIZATION', organizationId: number, userId?: number | null) => {
  const user = users.get(userId);
  if (user) recordActivity({ type: activityTypes[type], organizationId, changedData: { userDisplayname: user.fullname } });
};

export function giveRole(organizationId: number, userId: number, roleId: OrganizationRoleId, uuid?: string): StoredAccess {
  if (accesses.first({ organizationId, userId })) throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.HAS_ACCESS');
  const access = addAccess({ ...(uuid ? { uuid } : {}), organizationId, userId, roleId });
  const isDeactivated = Boolean(users.first({ id: userId, organizationId })?.deactivated_at);
  // nobody else can activate the account while provisioning is off
  if (isDeactivated && !organizations.get(organizationId)?.scimIsEnabled) users.update(userId, { deactivated_at: null });
  record('ADDED_USER_TO_ORGANIZATION', organizationId, userId);
  afterChange(organizationId, access);
  return access;
}

export function findRole(organizationId: number, accessAllId: string | number): StoredAccess {
  const access = found(accesses.find(accessAllId));
  if (access.organizationId !== organizationId) throw failure('NOT_FOUND');
  if (access.roleId === 'organizationOwner') throw describedFailure('NOT_ELIGIBLE', 'ERRORS.NOT_FOR_OWNER');
  return access;
}

export function changeRole(access: StoredAccess, roleId: OrganizationRoleId): StoredAccess {
  const changed = updateAccess(access, { roleId });
  afterChange(access.organizationId!, changed);
  return changed;
}

export function takeRole(access: StoredAccess): StoredAccess {
  if (!access.userId) throw failure('NOT_ELIGIBLE', 'A group keeps its role as long as it is there.');
  removeMember(access.organizationId!, access.userId);
  return access;
}

/** Removes the member from all groups too, since groups give rights. */
export function removeMember(organizationId: number, userId: number): void {
  const access = accesses.first({ organizationId, userId });
  const joined = groupsOf(organizationId).filter((group) => !group.isAllUsers && group.userIds.includes(userId));
  if (!access && !joined.length) throw failure('NOT_FOUND');
  const role = access && findRole(organizationId, access.id);
  const leave = () => {
    for (const group of joined) groups.update(group.id, { userIds: group.userIds.filter((id) => id !== userId) });
    if (role) {
      endAccess(role);
      record('REMOVED_USER_FROM_ORGANIZATION', organizationId, userId);
    }
    afterChange(organizationId, { userId });
  };
  endFormMails(accessesOf(userId, { mayReturn: true }), () => keepHidden([userId], leave));
}

/** A deactivated account keeps its role, groups, accesses and what it owns, for its return. Until then, nobody can use it. */
export function setActive(organizationId: number, user: StoredUser, isActive: boolean): StoredUser {
  const role = accesses.first({ organizationId, userId: user.id });
  if (isActive && !role) giveRole(organizationId, user.id, 'organizationUser');
  if (isActive === !user.deactivated_at) return user;
  if (!isActive && role?.roleId === 'organizationOwner') throw describedFailure('NOT_ELIGIBLE', 'ERRORS.NOT_FOR_OWNER');
  const changed = users.update(user.id, { deactivated_at: isActive ? null : now() });
  if (!isActive) endSessions(user.id);
  if (role) record(isActive ? 'ADDED_USER_TO_ORGANIZATION' : 'REMOVED_USER_FROM_ORGANIZATION', organizationId, user.id);
  syncAccesses(user.id);
  syncOrganization(organizationId);
  return changed;
}

/** Transfers the roles and groups of an invited person to the user who has turned out to be that person. */
export function handOverMemberships(invited: StoredUser, userId: number): void {
  for (const { organizationId, roleId } of accesses.where({ userId: invited.id })) {
    // The only organization that an invited person owns is the private one.
    if (!organizationId || roleId === 'organizationOwner') continue;
    if (!accesses.first({ organizationId, userId })) giveRole(organizationId, userId, roleId as OrganizationRoleId);
    for (const group of groupsOf(organizationId)) if (!group.isAllUsers && group.userIds.includes(invited.id)) addToGroup(group, userId);
  }
}

/** Makes the owner of the organization the owner of everything that these accesses make somebody else own. */
function passToOwner(organizationId: number, held: readonly StoredAccess[]): void {
  const heir = found(ownerOfOrganization(organizationId));
  for (const { roleId, listId, workspaceId } of held) {
    if (roleId === 'listOwner') inheritList(listId!, heir);
    if (roleId === 'workspaceOwner') transferTo({ workspaceId: workspaceId! }, heir);
  }
}

/**
 * Removes a user from all workspaces and lists of the organization, archived ones included, or only from those of one edition. Who leaves them
 * keeps the accesses that cannot be given up one by one either, because a group would give more. What a former member owned passes to the
 * owner of the organization, but in a private account only what its owner could open anyway. Members, and people who leave, go on owning it.
 * Returns what the user still owns.
 */
export function removeFromResources(organizationId: number, { id: userId, fullname }: StoredUser, appType?: AppType) {
  const allWorkspaces = workspaces.where({ organizationId });
  const allLists = lists.where({ workspaceId: allWorkspaces.map(({ id }) => id) });
  const [ofWorkspaces, ofLists] = [allWorkspaces, allLists].map(
    (places: readonly { id: number; name: string; resourceTags: { appType: AppType }[] }[]) =>
      new Map(places.filter((place) => !appType || isOfEdition(place, appType)).map(({ id, name }) => [id, name])),
  );
  // workspaces come first, because what they give no longer counts for their lists
  const findHeld = () => [
    ...accesses.where({ workspaceId: [...ofWorkspaces.keys()], userId }),
    ...accesses.where({ listId: [...ofLists.keys()], userId }),
  ];
  const isLeaving = userId === caller().user?.id;
  // API keys and OAuth clients cannot change who owns something
  if (!isLeaving && isOwnSession() && !memberIdsOfOrganization(organizationId).has(userId)) {
    const isPrivate = !found(organizations.get(organizationId)).showAsOrganization;
    const heir = { userId: ownerOfOrganization(organizationId)?.id ?? null };
    passToOwner(organizationId, isPrivate ? findHeld().filter((access) => isOpenTo(heir, access)) : findHeld());
  }
  const [owned, others] = partition(findHeld(), ({ roleId }) => roleId.endsWith('Owner'));
  for (const access of others) if (!(isLeaving && limitsHolder(access))) revokeAccess(access, 'consequence');
  syncOrganization(organizationId, [userId]);
  const names = owned.map(({ listId, workspaceId }) => (listId ? ofLists.get(listId) : ofWorkspaces.get(workspaceId!)));
  return names.length ? { fullname, owned: names } : undefined;
}

/* ------------------------------------------------------------------ new people */

/** Creates an account that the organization manages. Its holder chooses a password through the mailed link. */
export function makeManagedUser(organization: StoredOrganization, { name, email }: { name: string; email: string }): OrganizationUser {
  if (!organization.allowManualProvisioning) throw failure('FORBIDDEN_BY_ORGANIZATION', 'The organization takes its users from elsewhere.');
  return toOrganizationUser(provisionUser(organization, { name, email }), organization.id);
}

export function provisionUser(organization: StoredOrganization, { name, email }: { name: string; email: string }): StoredUser {
  const address = normalizeEmail(email);
  const user = createUser({ fullname: name.trim() || address.split('@')[0], email: address, organizationId: organization.id });
  mailMembership(user, organization);
  recordActivity({
    type: activityTypes.CREATED_ORGANIZATION_USER,
    organizationId: organization.id,
    changedData: { userDisplayname: user.fullname },
  });
  refreshGroupOfAll(organization.id);
  syncOrganization(organization.id);
  return user;
}

/** Adds the user who has confirmed the e-mail address. Creates an account if there is none. */
export function inviteMember(organization: StoredOrganization, { name, email }: { name: string; email: string }): OrganizationUser {
  const address = normalizeEmail(email);
  const known = findRecipient(address);
  const user = known ? found(users.get(known.userId)) : createUser({ fullname: name, email: address });
  if (!known) mailMembership(user, organization);
  if (!accesses.first({ organizationId: organization.id, userId: user.id })) giveRole(organization.id, user.id, 'organizationUser');
  return toOrganizationUser(user, organization.id);
}

/** Lets the organization manage the user's account from now on. */
export function acquireUser(organizationId: number, user: StoredUser): void {
  const former = user.organizationId;
  users.update(user.id, { organizationId });
  if (!accesses.first({ organizationId, userId: user.id })) giveRole(organizationId, user.id, 'organizationUser');
  syncMe(user.id);
  for (const id of [former, organizationId]) {
    if (!id) continue;
    refreshGroupOfAll(id);
    syncOrganization(id);
  }
}
