import { CODES } from '../../src/shared/records';
import { roles } from '../../src/shared/roles';
import { accesses, lists, restrictions, type StoredAccess } from '../db/tables';
import { accessesFor, accessesOf, type Grant, grantOf, type Holder, holderIdsOf, memberGrantOf, replaceWorkspace, seesAll } from './rights';

/**
 * What was hidden in a list stays hidden after the access that hid it has ended, and from everybody who gets the workspace from somebody
 * who does not see it either. Only those who manage the list can show it again, by giving, changing or taking an access to it.
 */
type Restricted = Pick<StoredAccess, 'userId' | 'groupId'>;

/** Matches no entry, since there is no such field. */
const nothing = { filter: { AND: { TERMS: [{ elementId: 0 }] } } };

/** Hides from a person or group what a grant hides, instead of what was hidden before. */
function hide(listId: number, from: Restricted, grant: Grant): void {
  if (seesAll(grant)) return;
  for (const { id } of restrictions.where({ listId, ...from })) restrictions.remove(id);
  const { permissions, elementRestrictions, entryRestrictions } = grant;
  restrictions.insert({
    ...{ listId, ...from, elementRestrictions },
    entryRestrictions: permissions.includes('getListEntries') ? entryRestrictions : nothing,
  });
}

/**
 * Call this after somebody who manages the list has given, changed or taken an access. A group's access shows only what its members see by
 * it. Returns whether its holders see more now.
 */
export function showAgain(listId: number, access: StoredAccess, hasEnded: boolean): boolean {
  const { groupId, roleId } = access;
  if (groupId && (hasEnded || !seesAll({ ...access, permissions: roles[roleId].permissions }))) return false;
  const userIds = holderIdsOf([access], { mayReturn: true });
  const ended = [...restrictions.where({ listId, userId: userIds }), ...(groupId ? restrictions.where({ listId, groupId }) : [])];
  for (const { id } of ended) restrictions.remove(id);
  return ended.length > 0;
}

/** Runs a change that ends accesses of these people without a decision of those who manage the lists. What was hidden stays hidden. */
export function keepHidden<Result>(userIds: readonly number[], change: () => Result): Result {
  const accessesIn = (userId: number, listId: number) => accessesFor({ userId, mayReturn: true }, 'list', listId);
  const held = userIds.flatMap((userId) => {
    const listIds = new Set(accessesOf(userId, { mayReturn: true }).flatMap(({ listId }) => listId ?? []));
    return lists.where({ id: [...listIds] }).map((list) => {
      const former = accessesIn(userId, list.id);
      return { userId, listId: list.id, former, grant: memberGrantOf({ userId, mayReturn: true }, list, former)! };
    });
  });
  const result = change();
  for (const { userId, listId, former, grant } of held) {
    const remaining = accessesIn(userId, listId);
    if (!remaining.length || (replaceWorkspace(former) && !replaceWorkspace(remaining))) hide(listId, { userId }, grant);
  }
  return result;
}

/** Call this before a person or group gets a workspace. They see no more of its lists than the giver, unless they do already. */
export function hideFromNewMember(workspaceId: number, member: Restricted, giver: Holder): void {
  for (const { id: listId } of lists.where({ workspaceId })) {
    const ofGiver = grantOf(giver, 'list', listId);
    if (!ofGiver || seesAll(ofGiver) || restrictions.first({ listId, ...member })) continue;
    const present = member.userId ? grantOf({ userId: member.userId }, 'list', listId) : null;
    hide(listId, member, present && !present.isPublic ? present : ofGiver);
  }
}

const { ADDED_USER_TO_LIST, ...types } = CODES.activityTypes;
const departures = [
  types.REMOVED_USER_FROM_GROUP,
  types.REMOVED_SUBGROUP_FROM_GROUP,
  types.DEPRECATED_ORGANIZATION_GROUP,
  types.REMOVED_USER_FROM_ORGANIZATION,
];

/**
 * An earlier version gave an access of their own to those who left a group, to keep what it had hidden. Nobody gave it, so it ends. Its
 * timestamp is that of the departure. Accesses that somebody has changed since, and those of former owners, are real ones.
 */
export function endKeptAccesses(): void {
  const atTheTime = `"created_at" = accesses.data ->> 'created_at'`;
  const kept = accesses.select(
    `"userId" IS NOT NULL AND "listId" IS NOT NULL AND data ->> 'updated_at' = data ->> 'created_at'
      AND EXISTS (SELECT 1 FROM activities WHERE ${atTheTime} AND "type" IN (${departures.join()}))
      AND NOT EXISTS (SELECT 1 FROM activities WHERE ${atTheTime} AND "type" = ${ADDED_USER_TO_LIST} AND "listId" = accesses."listId")`,
  );
  for (const { id, userId } of kept) keepHidden([userId!], () => accesses.remove(id));
}
