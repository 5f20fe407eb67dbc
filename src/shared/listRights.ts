import { difference, intersection, isEqual, maxBy, union } from 'lodash-es';
import type { Access, ElementRestrictions, RoleId } from './records';
import { roles } from './roles';
import { combineFilterTrees } from './utils/filters/filterTrees';

type Holder = Pick<Access, 'userId' | 'groupId'>;
type Hidden = Pick<Access, 'elementRestrictions' | 'entryRestrictions'>;
export type ListRights = Pick<Access, 'roleId'> & Hidden;

/** What somebody has in a list, directly and through groups. */
export interface HeldInList {
  ofList: readonly (Holder & ListRights)[];
  /** Empty if the list is not open to its workspace. */
  ofWorkspace: readonly (Holder & Pick<Access, 'roleId'>)[];
  /** What stays hidden in the list from the person or these groups, whatever the workspace gives. */
  limits: readonly (Holder & Hidden)[];
  isGroupOfAll(groupId: number): boolean;
}

/** Who may share a list sees all of it, so these are the roles from which something can be hidden. */
const restrictableRoles = ['listUser', 'listContributor', 'commentOnlyListUser', 'readOnlyListUser'] as const;

const findGiven = (offered: readonly RoleId[], roleId: RoleId): RoleId =>
  offered.find((id) => roles[id].permissions.every((permission) => roles[roleId].permissions.includes(permission)))!;

/** Returns the role in a list that gives there what a role in its workspace does. */
export const toListRole = (roleId: RoleId): RoleId =>
  roles[roleId].scope === 'list' ? roleId : findGiven(['listAdmin', ...restrictableRoles], roleId);

const countPermissions = ({ roleId }: ListRights) => intersection(roles[roleId].permissions, roles.listOwner.permissions).length;
const mayRead = ({ roleId }: ListRights) => roles[roleId].permissions.includes('getListEntries');
const mayShare = ({ roleId }: ListRights) => roles[roleId].permissions.includes('createListAccesses');

function hideFields(one: ElementRestrictions | null | undefined, other: ElementRestrictions | null | undefined) {
  if (!one || !other) return one ?? other;
  const allowed = [one, other].flatMap(({ mode, elementIds }) => (mode === 'ALLOW_LIST' ? [elementIds] : []));
  const denied = union(...[one, other].map(({ mode, elementIds, deniedIds }) => (mode === 'ALLOW_LIST' ? (deniedIds ?? []) : elementIds)));
  if (!allowed.length) return { mode: 'DENY_LIST' as const, elementIds: denied };
  const elementIds = difference(intersection(...allowed), denied);
  return { mode: 'ALLOW_LIST' as const, elementIds, ...(denied.length && { deniedIds: denied }) };
}

/** Hides what either of them hides. */
export function hideBoth(one: Hidden, other: Hidden): Hidden {
  const [filter, otherFilter] = [one, other].map(({ entryRestrictions }) => entryRestrictions?.filter);
  const isSame = JSON.stringify(filter) === JSON.stringify(otherFilter);
  return {
    elementRestrictions: hideFields(one.elementRestrictions, other.elementRestrictions),
    entryRestrictions:
      filter && otherFilter && !isSame
        ? { filter: combineFilterTrees(filter, otherFilter) ?? {} }
        : (one.entryRestrictions ?? other.entryRestrictions),
  };
}

/** Whether one of them shows anything that the other one hides. */
export function showsMore(one: Hidden, other: Hidden): boolean {
  const both = hideBoth(one, other);
  return (['elementRestrictions', 'entryRestrictions'] as const).some((key) => !isEqual(both[key] ?? null, one[key] ?? null));
}

/**
 * Returns what a person may do in a list, and what is hidden from them there. An access of one's own to the list counts alone, and that of a
 * group replaces what the same group has in the workspace. Of all others, the strongest role counts. Who may share the list sees all of it.
 *
 * What is hidden follows from the groups in the list, then from the person's own limit and the workspace, then from "Everybody" in the list.
 * It adds up until one of them shows the whole list. So a group hides something from its members although the workspace shows it to everybody,
 * but not if another of their groups in the list shows it.
 */
export function findListRights({ ofList, ofWorkspace, limits, isGroupOfAll }: HeldInList): ListRights | null {
  const own = ofList.find(({ userId }) => userId);
  if (own) return own;

  const ownLimit = limits.find(({ userId }) => userId);
  const ownInWorkspace = ofWorkspace.find(({ userId }) => userId);
  const given = (ownInWorkspace ? [ownInWorkspace] : ofWorkspace)
    .filter(({ groupId }) => !groupId || !ofList.some((access) => access.groupId === groupId))
    .map(({ roleId, groupId }): ListRights => {
      const limit = limits.find((each) => groupId && each.groupId === groupId);
      return { ...limit, roleId: limit || ownLimit ? findGiven(restrictableRoles, roleId) : roleId };
    });

  const strongest = maxBy([...ofList, ...given], countPermissions);
  if (!strongest) return null;
  if (mayShare(strongest)) return { roleId: strongest.roleId };

  // a role that only adds entries hides nothing from those who read them in another way
  const counting = mayRead(strongest) ? ofList.filter(mayRead) : ofList;
  const isForSome = ({ groupId }: Holder) => Boolean(groupId && !isGroupOfAll(groupId));
  const showsAll = ({ elementRestrictions, entryRestrictions }: Hidden) => !elementRestrictions && !entryRestrictions;
  // with a limit of one's own, the workspace does not show the whole list
  const around = ownLimit ? [ownLimit, ...(given.some(showsAll) ? [] : given)] : given;
  let hidden: Hidden = {};
  for (const source of [counting.filter(isForSome), around, counting.filter((access) => !isForSome(access))]) {
    if (source.some(showsAll)) break;
    hidden = source.reduce(hideBoth, hidden);
  }
  return { roleId: strongest.roleId, ...hidden };
}
