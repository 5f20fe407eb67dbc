import { sortBy, uniq } from 'lodash-es';
import { findListRights, hideBoth, showsMore } from '../../src/shared/listRights';
import {
  type AccessLimit,
  CODES,
  type ElementRestrictions,
  type EntryRestrictions,
  type List,
  type RoleId,
  type Workspace,
} from '../../src/shared/records';
import { getVisitorPermissions, type Permission, roles } from '../../src/shared/roles';
import { isAmong } from '../auth/ipAddresses';
import {
  accesses,
  elements,
  groups,
  lists,
  organizations,
  restrictions,
  type StoredAccess,
  type StoredGroup,
  type StoredUser,
  templates,
  users,
  views,
  workspaces,
} from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure, failure } from '../http/errors';
import { findAskedFields, formsOf, hasHadForm } from '../lists/publishedForms';
import { elementsReferringTo } from '../lists/references';

/** The rights of one holder in a list, workspace or organization. */
export interface Grant {
  /** Null if a visitor sees the workspace only because of a public list in it. */
  roleId: RoleId | null;
  permissions: readonly Permission[];
  elementRestrictions?: ElementRestrictions | null;
  entryRestrictions?: EntryRestrictions | null;
  /** The holder has no access of their own: the resource is public. */
  isPublic?: true;
}

/** A user, a visitor (null), or the bearer of a token for a password-protected access. */
export interface Holder {
  userId: number | null;
  accessId?: number | null;
  /** The lists whose links the request names. A published list opens only by its link, since anybody can guess the number of a list. */
  linkedListIds?: readonly number[];
  /** An API key or an OAuth client. They get no secrets that would outlast them. */
  isDelegated?: boolean;
  /** The holder's IP address. Organizations may restrict access to some IP addresses. */
  ip?: string;
  /** Whether a deactivated account counts like an active one, because the user may return. */
  mayReturn?: boolean;
}

type Resource = 'list' | 'workspace' | 'organization';

/** A deactivated account keeps its accesses, but nothing acts for it. */
export function isActive(userId: number | null | undefined): boolean {
  const user = users.get(userId);
  return user !== undefined && !user.deprecated_at && !user.deactivated_at;
}

/** Returns the owner of a list, or the owner of its workspace if the list has none any more. */
export const ownerOf = ({ created_by, workspaceId }: List): StoredUser | undefined =>
  users.where({ id: [created_by] }).find(({ deprecated_at }) => !deprecated_at) ?? users.get(workspaces.get(workspaceId)?.created_by);

export const ownerOfOrganization = (organizationId: number): StoredUser | undefined =>
  users.get(accesses.where({ organizationId }).find(({ roleId }) => roleId === 'organizationOwner')?.userId);

const groupsHolding = (key: 'userIds' | 'subgroupIds', id: number): StoredGroup[] =>
  groups.select(`"deprecated_at" IS NULL AND EXISTS (SELECT 1 FROM json_each(data, '$.${key}') WHERE value = ?)`, id);

/** Returns the ids of these groups and of all that hold one of them. */
function withHolders(groupIds: readonly number[]): number[] {
  const ids = new Set(groupIds);
  for (const id of ids) for (const group of groupsHolding('subgroupIds', id)) ids.add(group.id);
  return [...ids];
}

/** The groups of a user: those that name the user, and all that hold one of these. None while the account is deactivated. */
export function groupIdsOf(userId: number, { mayReturn = false } = {}): number[] {
  if (users.get(userId)?.deactivated_at && !mayReturn) return [];
  return withHolders(groupsHolding('userIds', userId).map(({ id }) => id));
}

const grant = ({ roleId, elementRestrictions, entryRestrictions }: Omit<Grant, 'permissions'> & { roleId: RoleId }): Grant => ({
  roleId,
  permissions: roles[roleId].permissions,
  elementRestrictions,
  entryRestrictions,
});

export function isOpen(access: StoredAccess | undefined) {
  const end = access?.providerData?.expires_at;
  return access != null && !(end && Date.parse(end) < Date.now());
}

/** The holder's own access alone counts. Without one, those of groups and the one opened by a password do, with the most rights first. */
export function accessesFor(holder: Holder, resource: Resource, id: number): StoredAccess[] {
  const own = holder.userId && accesses.first({ [`${resource}Id`]: id, userId: holder.userId });
  return own ? [own] : otherAccessesFor(holder, resource, id);
}

const firstOf = ([access]: StoredAccess[]): Grant | null => (access ? grant(access) : null);

/** What is archived stays there for its members, who may restore it, but not for visitors and links with a password. */
function isArchived(resource: Resource, id: number): boolean {
  if (resource === 'organization') return false;
  const list = resource === 'list' ? lists.get(id) : undefined;
  return Boolean(list?.deprecated_at || workspaces.get(list ? list.workspaceId : id)?.deprecated_at);
}

export function otherAccessesFor({ userId, accessId, mayReturn }: Holder, resource: Resource, id: number): StoredAccess[] {
  const column = `${resource}Id` as const;
  const opened = accesses.get(accessId);
  const byPassword = opened?.[column] === id && isOpen(opened) && !isArchived(resource, id) ? [opened] : [];
  const groupIds = userId ? groupIdsOf(userId, { mayReturn }) : [];
  const byGroups = groupIds.length ? accesses.where({ [column]: id, groupId: groupIds }) : [];
  return sortBy([...byPassword, ...byGroups], ({ roleId }) => -roles[roleId].permissions.length);
}

/** Whether nothing in the list is hidden from the holder. */
export const seesAll = ({ permissions, elementRestrictions, entryRestrictions }: Omit<Grant, 'roleId'>): boolean =>
  permissions.includes('getListEntries') && !elementRestrictions && !entryRestrictions;

/** What stays hidden in a list from a user, and from groups that have its workspace. */
const limitsIn = (listId: number, userId: number | null, ofWorkspace: readonly StoredAccess[]): AccessLimit[] => [
  ...(userId ? restrictions.where({ listId, userId }) : []),
  ...(ofWorkspace.length ? restrictions.where({ listId, groupId: ofWorkspace.flatMap(({ groupId }) => groupId ?? []) }) : []),
];

const isGroupOfAll = (groupId: number): boolean => Boolean(groups.get(groupId)?.isAllUsers);

function toGrant(list: List, userId: number | null, ofList: readonly StoredAccess[], ofWorkspace: readonly StoredAccess[]): Grant | null {
  const limits = limitsIn(list.id, userId, ofWorkspace);
  const rights = findListRights({ ofList, ofWorkspace, limits, isGroupOfAll });
  return rights && grant(rights);
}

/** Returns what a member may do in a list, by these accesses to the list and by those to its workspace. */
export function memberGrantOf(holder: Holder, list: List, ofList = accessesFor(holder, 'list', list.id)): Grant | null {
  const [first] = ofList;
  // it counts alone
  if (first?.userId) return grant(first);
  const ofWorkspace = list.visibility === 1 ? accessesFor(holder, 'workspace', list.workspaceId) : [];
  return toGrant(list, holder.userId, ofList, ofWorkspace);
}

/** Returns what the members of a group may do in a list, unless other groups or accesses of their own give them something else. */
export function groupGrantOf(groupId: number, list: List): Grant | null {
  const { id: listId, workspaceId, visibility } = list;
  const ofAll = groups
    .where({ organizationId: groups.get(groupId)?.organizationId, deprecated_at: null })
    .filter(({ isAllUsers }) => isAllUsers);
  const held = { groupId: withHolders([groupId, ...ofAll.map(({ id }) => id)]) };
  return toGrant(list, null, accesses.where({ listId, ...held }), visibility === 1 ? accesses.where({ workspaceId, ...held }) : []);
}

/** Whether anything in the list is hidden from a person or a group who can open it. Limits of those who have left do not count. */
export function isPartlyHidden(list: List): boolean {
  const isLimited = ({ userId, groupId }: AccessLimit) => {
    const given = userId ? memberGrantOf({ userId, mayReturn: true }, list) : groupId ? groupGrantOf(groupId, list) : null;
    return given !== null && !seesAll(given);
  };
  const held = accesses.where({ listId: list.id });
  return (
    held.some((access) => (access.userId || access.groupId) && !seesAll(grant(access))) ||
    restrictions.where({ listId: list.id }).some(isLimited)
  );
}

/** Everybody may look at the templates that the gallery offers. */
export const isTemplate = ({ id, workspaceId }: List): boolean =>
  Boolean(templates.first({ listId: id }) ?? templates.first({ workspaceId }));

/** Whether the holder has opened the link of a published list, or does not need it. */
export const isOpened = ({ linkedListIds }: Holder, list: List): boolean => Boolean(linkedListIds?.includes(list.id)) || isTemplate(list);

/** Like `isVisible` for a field without a formula. That function needs the rights, and would close an import cycle. */
const isHidden = ({ elementRestrictions }: Grant, elementId: number): boolean => {
  const { mode, elementIds = [], deniedIds = [] } = elementRestrictions ?? {};
  return mode === CODES.elementRestrictionModes.ALLOW_LIST
    ? !elementIds.includes(elementId) || deniedIds.includes(elementId)
    : elementIds.includes(elementId);
};

/** Whoever sees a field with references has the link of the list to which it refers, if that is published. */
function isReferredTo(holder: Holder, listId: number): boolean {
  return elementsReferringTo(listId).some((field) => {
    const list = lists.get(field.listId);
    if (!list) return false;
    const isLinked = holder.linkedListIds?.includes(list.id);
    const held = withAsked(memberGrantOf(holder, list) ?? (isLinked ? publicGrantOf(holder, list) : null), list.id);
    return held !== null && !isHidden(held, field.id);
  });
}

/** Returns what a published list gives to everybody who has its link. */
function publicGrantOf(holder: Holder, list: List): Grant | null {
  const { id, isPublic, publicAccess } = list;
  if (!isPublic || !publicAccess || isArchived('list', id) || !(isOpened(holder, list) || isReferredTo(holder, id))) return null;
  const { roleId } = publicAccess;
  const permissions = getVisitorPermissions(roleId);
  // who may only fill in a form sees no entries, and is also asked for hidden fields
  const hiding = permissions.includes('getListEntries') ? accesses.first({ listId: id, provider: CODES.accessProviders.PUBLIC }) : null;
  return { ...grant({ ...hiding, roleId }), permissions, isPublic: true };
}

/**
 * Who may not read entries sees only the fields for which a form asks. Without any form, they add entries in the other views. Visitors learn
 * nothing more when the form is removed.
 */
function withAsked(held: Grant | null, listId: number): Grant | null {
  if (!held || held.permissions.includes('getListEntries')) return held;
  if (!(held.isPublic ? hasHadForm(listId) : formsOf(listId).length)) return held;
  return { ...held, ...hideBoth(held, { elementRestrictions: { mode: 'ALLOW_LIST', elementIds: findAskedFields(listId) } }) };
}

function workOut(holder: Holder, resource: Resource, id: number): Grant | null {
  if (resource === 'list') {
    const list = lists.get(id);
    return list ? withAsked(memberGrantOf(holder, list) ?? publicGrantOf(holder, list), id) : null;
  }
  const direct = firstOf(accessesFor(holder, resource, id));
  if (!direct && resource === 'workspace') {
    // a user who can see a single list also sees the workspace around it, but nothing else in it
    const around = lists.where({ workspaceId: id, deprecated_at: null });
    const holdsAList = around.some((list) => accessesFor(holder, 'list', list.id).length > 0);
    if (!holdsAList && !around.some((list) => publicGrantOf(holder, list))) return null;
    return { roleId: null, permissions: ['getWorkspace'], ...(holdsAList ? {} : { isPublic: true }) };
  }
  return direct;
}

const known = new Map<string, Grant | null>();
let knownFor = '';

/** An organization may restrict its workspaces and lists to some IP addresses. */
function isBarred(ip: string | undefined, resource: Resource, id: number): boolean {
  if (ip === undefined || resource === 'organization') return false;
  const workspace = workspaces.get(resource === 'list' ? lists.get(id)?.workspaceId : id);
  const allowed = (organizations.get(workspace?.organizationId)?.settings.ipAddressRestrictions ?? []).flatMap(
    ({ addresses }) => addresses,
  );
  return allowed.length > 0 && !isAmong(ip, allowed);
}

/** Returns the holder's rights to the resource, or null when the resource does not exist for them. */
export function grantOf(holder: Holder, resource: Resource, id: number): Grant | null {
  const tables = [accesses, elements, groups, lists, organizations, restrictions, users, views, workspaces];
  const state = tables.map((table) => table.version()).join();
  if (state !== knownFor) known.clear();
  knownFor = state;
  const key = `${holder.userId}/${holder.accessId}/${holder.linkedListIds}/${holder.ip}/${holder.mayReturn}/${resource}/${id}`;
  const hasEnd = holder.accessId != null;
  if (hasEnd || !known.has(key)) known.set(key, isBarred(holder.ip, resource, id) ? null : workOut(holder, resource, id));
  return known.get(key)!;
}

/** Whether one grant gives more than another in any respect. A role in a workspace also has permissions that do not concern lists. */
const givesMore = (one: Grant, other: Grant, resource: Resource): boolean =>
  one.permissions.some(
    (permission) => (resource !== 'list' || roles.listOwner.permissions.includes(permission)) && !other.permissions.includes(permission),
  ) || showsMore(one, other);

/**
 * Whether a user would gain rights by giving up an access of their own, because it hides a wider one of a group or the workspace. What
 * a public list gives to everybody does not count.
 */
export function limitsHolder(access: StoredAccess): boolean {
  const { userId, listId, workspaceId } = access;
  const [resource, id] = listId ? (['list', listId] as const) : (['workspace', workspaceId] as const);
  if (!userId || !id) return false;
  const list = lists.get(listId);
  const others = otherAccessesFor({ userId }, resource, id);
  const remaining = list ? memberGrantOf({ userId }, list, others) : firstOf(others);
  return remaining !== null && givesMore(remaining, grant(access), resource);
}

export const may = (holder: Holder, permission: Permission, resource: Resource, id: number) =>
  grantOf(holder, resource, id)?.permissions.includes(permission) ?? false;

/** The workspace as its holder sees it. Strangers who have opened one of its lists learn only its name and look. */
export function asSeenBy<Seen extends Omit<Workspace, 'lists'>>(holder: Holder, workspace: Seen): Seen {
  const grant = grantOf(holder, 'workspace', workspace.id);
  const isStranger = grant?.roleId === null && (grant.isPublic || !holder.userId);
  return isStranger ? { ...workspace, description: null, settings: {} } : workspace;
}

/** Whether the holder is a member of the list or workspace of this access, and nothing in it is hidden from them. */
export function isOpenTo(holder: Holder, { listId, workspaceId }: Partial<Pick<StoredAccess, 'listId' | 'workspaceId'>>): boolean {
  const held = listId ? grantOf(holder, 'list', listId) : grantOf(holder, 'workspace', workspaceId!);
  return held !== null && !held.isPublic && seesAll(held);
}

/** Whether nothing in the workspace is hidden from the holder: no list, no field and no entry. */
export const seesWholeWorkspace = (holder: Holder, workspaceId: number): boolean =>
  lists.where({ workspaceId }).every(({ id }) => {
    const held = grantOf(holder, 'list', id);
    return held !== null && seesAll(held);
  });

/** Throws if an organization refuses the caller only because of their IP address. Clients send the change again from another one. */
export function demandAddress(resource: Resource, id: number): void {
  const { holder } = caller();
  if (grantOf(holder, resource, id) || !grantOf({ ...holder, ip: undefined }, resource, id)) return;
  throw describedFailure('FORBIDDEN', 'ERRORS.IP_ADDRESS_NOT_ALLOWED');
}

/** Throws unless the caller has the right. The error is NOT_FOUND if the caller may not know that the resource exists. */
export function demand(permission: Permission, resource: Resource, id: number): Grant {
  demandAddress(resource, id);
  const found = grantOf(caller().holder, resource, id);
  if (!found) throw failure('NOT_FOUND');
  if (!found.permissions.includes(permission)) throw failure('MISSING_PERMISSIONS', `The right "${permission}" is missing.`);
  return found;
}

/** For actions that the role of a published list allows, but that only members may do. */
export function refuseVisitors({ isPublic }: Grant): void {
  if (isPublic) throw failure('MISSING_PERMISSIONS', 'Only members of the list may do this.');
}

/** Returns the ids of these groups and of all their subgroups. */
export function withSubgroups(groupIds: Iterable<number>): number[] {
  const ids = new Set(groupIds);
  for (const id of ids) for (const subgroupId of groups.get(id)?.subgroupIds ?? []) ids.add(subgroupId);
  return [...ids];
}

/** Returns the members of a group and of its subgroups. Deactivated accounts count only if their users may return. */
export const memberIdsOf = (groupId: number, { mayReturn = false } = {}): number[] =>
  withSubgroups([groupId])
    .flatMap((id) => groups.get(id)?.userIds ?? [])
    .filter((id) => mayReturn || !users.get(id)?.deactivated_at);

/** Returns the users who hold one of these accesses, directly or as members of its group. */
export const holderIdsOf = (held: readonly Pick<StoredAccess, 'userId' | 'groupId'>[], options?: Pick<Holder, 'mayReturn'>): number[] =>
  uniq(held.flatMap(({ userId, groupId }) => (groupId ? memberIdsOf(groupId, options) : (userId ?? []))));

/** The accesses of a user: own ones, and those of the user's groups. */
export const accessesOf = (userId: number, options?: Pick<Holder, 'mayReturn'>) => [
  ...accesses.where({ userId }),
  ...accesses.where({ groupId: groupIdsOf(userId, options) }),
];

/** The people whom a user sees as members of a list, a workspace or an organization. Whoever may only fill in a form sees nobody. */
export function collaboratorIdsOf(userId: number): Set<number> {
  const shared = accessesOf(userId).flatMap(({ listId, workspaceId, organizationId }) => {
    if (listId) return may({ userId }, 'getListAccesses', 'list', listId) ? accesses.where({ listId }) : [];
    return accesses.where(workspaceId ? { workspaceId } : { organizationId });
  });
  return new Set(holderIdsOf(shared));
}

/** For a route's `alsoFor`: administrators act on the workspaces and lists of their organization, whatever their own accesses are. */
export const holdsInOrganization =
  (permission: Permission) =>
  (_user: unknown, { listAllId, workspaceAllId }: Record<string, string>): boolean => {
    const { holder } = caller();
    const workspace = listAllId ? workspaces.get(lists.find(listAllId)?.workspaceId) : workspaces.find(workspaceAllId);
    if (!workspace?.organizationId || isBarred(holder.ip, 'workspace', workspace.id)) return false;
    return may(holder, permission, 'organization', workspace.organizationId);
  };
