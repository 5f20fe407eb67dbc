import { isEqual, sortBy, uniqBy } from 'lodash-es';
import { accessProviders } from '../../shared/constants/access';
import type { Access, RoleId } from '../../shared/records';
import { type Role, type RoleScope, roles } from '../../shared/roles';
import type { TextId } from '../../shared/textIds';
import { getRoleSortOrder } from '../../shared/utils/roleSorting';

export const findRole = (roleId: string | null | undefined): Role | undefined =>
  roleId && Object.hasOwn(roles, roleId) ? roles[roleId as RoleId] : undefined;

export const isOwnerRole = (roleId: RoleId | undefined) => roleId === 'listOwner' || roleId === 'workspaceOwner';

export const rolesOfScope = (scope: RoleScope, ...without: RoleId[]): Role[] =>
  sortBy(Object.values(roles), 'sortOrder').filter((role) => role.scope === scope && !without.includes(role.id));

/** The list roles available to each kind of member. */
export const listRolesFor = {
  user: rolesOfScope('list', 'writeOnlyListUser'),
  group: rolesOfScope('list', 'listOwner', 'writeOnlyListUser'),
  public: rolesOfScope('list', 'listOwner', 'listAdmin', 'commentOnlyListUser'),
  password: rolesOfScope('list', 'listOwner', 'listAdmin', 'commentOnlyListUser', 'writeOnlyListUser'),
};

export const isPublicAccess = ({ provider }: Access) => provider === accessProviders.PUBLIC;

export function holderKindOf(access: Access): keyof typeof listRolesFor {
  if (access.provider) return isPublicAccess(access) ? 'public' : 'password';
  return access.userId ? 'user' : 'group';
}

/** Returns whether the role can be restricted. Users who may share a list can see all of it. */
export const canCarryRestrictions = (roleId: string | null | undefined): boolean =>
  findRole(roleId)?.permissions.includes('createListAccesses') === false;

/** Returns one access for each user and group. An access to the list takes precedence over that to its workspace. */
export function mergeMemberAccesses(listAccesses: readonly Access[], workspaceAccesses: readonly Access[]): Access[] {
  const held = [...listAccesses, ...workspaceAccesses].filter(({ userId, groupId }) => userId || groupId);
  return uniqBy(held, ({ userId, groupId }) => (groupId ? `group--${groupId}` : `user--${userId}`));
}

/** Everybody may leave, except the owner. */
export const canRemove = (access: Access | undefined, currentUserId: number | null | undefined, mayRemoveOthers: boolean): boolean =>
  access !== undefined && !isOwnerRole(access.roleId) && (mayRemoveOthers || (Boolean(access.userId) && access.userId === currentUserId));

/** The values with which the dialog for a separate access to the list starts. What is hidden stays so unless the user shows it. */
export const valuesOfNarrowed = ({ roleId, elementRestrictions, entryRestrictions }: Access) =>
  elementRestrictions || entryRestrictions ? { roleId, elementRestrictions, entryRestrictions } : {};

export type AccessValues = Pick<Access, 'roleId' | 'elementRestrictions' | 'entryRestrictions'>;

/** Returns only the changed values. A missing restriction counts as null. */
export function diffAccess(access: AccessValues, chosen: AccessValues): Partial<AccessValues> {
  const keys = (['roleId', 'elementRestrictions', 'entryRestrictions'] as const).filter(
    (key) => !isEqual(access[key] ?? null, chosen[key] ?? null),
  );
  return Object.fromEntries(keys.map((key) => [key, chosen[key] ?? null]));
}

export const passwordAccessesOf = (accesses: readonly Access[]): Access[] =>
  sortBy(
    accesses.filter(({ provider }) => provider === accessProviders.PASSWORD),
    [getRoleSortOrder, ({ providerData }) => providerData?.name.toLowerCase(), 'uuid'],
  );

const DAY = 24 * 60 * 60 * 1000;

export function getExpirationState(expiresAt: string | null | undefined, now: number): 'never' | 'expired' | 'soon' | 'later' {
  if (!expiresAt) return 'never';
  const remaining = Date.parse(expiresAt) - now;
  if (remaining < 0) return 'expired';
  return remaining < DAY ? 'soon' : 'later';
}

/** Escapes the link with the URL parser, which percent-encodes characters that would end an attribute. */
export function buildIFrameSnippet(link: string): string {
  const { href } = new URL(link);
  const style = 'width: 100%; min-height: 500px;background: transparent; border: 1px solid #ccc;';
  const fallback = `<a href="${href}" target="_blank">Your browser doesn't support iframes. Click here to open the content in a new tab.</a>`;
  return `<iframe src="${href}" style="${style}" allowfullscreen>${fallback}</iframe>`;
}

/** The ids of the texts that say to which part of a list an access is restricted. */
export const restrictionsOf = ({ entryRestrictions, elementRestrictions }: Partial<AccessValues>): TextId[] => [
  ...(entryRestrictions ? (['ENTRY_RESTRICTIONS'] as const) : []),
  ...(elementRestrictions ? (['ELEMENT_RESTRICTIONS'] as const) : []),
];
