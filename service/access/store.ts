import { intersection, pick, union } from 'lodash-es';
import { hideBoth, showsMore } from '../../src/shared/listRights';
import type { List, ListElement } from '../../src/shared/records';
import { roles } from '../../src/shared/roles';
import { accesses, lists, restrictions, type StoredAccess } from '../db/tables';
import { caller } from '../http/caller';
import { pushAccess, syncListRights } from '../http/pushes';
import { isVisible } from '../lists/elements';
import { accessesOf, type Grant, grantOf, groupIdsOf, type Holder, holderIdsOf, isOpen, memberGrantOf, seesAll } from './rights';

/**
 * Only this file writes accesses. What was hidden in a list stays hidden after the access that hid it has ended, and from everybody who gets
 * the workspace from somebody who does not see it either. Only those who manage the list can show it again, by giving, changing or taking an
 * access to it.
 */

/** Who has decided on a change. Nobody sees more by a change that is only a consequence of something else. */
export type Reason = Holder | 'consequence';

type Restricted = Pick<StoredAccess, 'userId' | 'groupId'>;

/** Matches no entry, since there is no such field. */
const nothing = { filter: { AND: { TERMS: [{ elementId: 0 }] } } };

const hiddenBy = ({ permissions, elementRestrictions, entryRestrictions }: Grant) => ({
  elementRestrictions,
  entryRestrictions: permissions.includes('getListEntries') ? entryRestrictions : nothing,
});

/** Hides from a person or group what a grant hides, instead of what was hidden before. */
function hide(listId: number, from: Restricted, grant: Grant): void {
  if (seesAll(grant)) return;
  for (const { id } of restrictions.where({ listId, ...from })) restrictions.remove(id);
  restrictions.insert({ listId, ...from, ...hiddenBy(grant) });
}

const presentGrantOf = (userId: number, list: List) => memberGrantOf({ userId, mayReturn: true }, list);

/** Hides from a person what a former grant in the list hid, unless the present one hides it too. */
export function keepLimit(list: List, userId: number, former: Grant): void {
  const present = presentGrantOf(userId, list);
  if (!present || showsMore(hiddenBy(present), hiddenBy(former))) hide(list.id, { userId }, former);
}

/**
 * Shows what was hidden, since somebody who manages the list has given, changed or taken an access there. A group's access shows only what its
 * members see by it.
 */
function showAgain(listId: number, access: StoredAccess, hasEnded = false): void {
  const { groupId, roleId } = access;
  if (groupId && (hasEnded || !seesAll({ ...access, permissions: roles[roleId].permissions }))) return;
  const userIds = holderIdsOf([access], { mayReturn: true });
  const ended = [...restrictions.where({ listId, userId: userIds }), ...(groupId ? restrictions.where({ listId, groupId }) : [])];
  for (const { id } of ended) restrictions.remove(id);
  if (ended.length) syncListRights(listId, () => userIds.includes(caller().holder.userId ?? 0));
}

/** Whether something in the list can be hidden from anybody. */
const canHide = (listId: number): boolean =>
  restrictions.first({ listId }) !== undefined ||
  accesses.where({ listId }).some((access) => !seesAll({ ...access, permissions: roles[access.roleId].permissions }));

/**
 * Runs a change of what these people have, such as the end of a group, without a decision of those who manage the lists. What was hidden from
 * them stays hidden, in all lists or only in these.
 */
export function keepHidden<Result>(userIds: readonly number[], change: () => Result, onlyListIds?: readonly number[]): Result {
  // a group can have thousands of members
  if (onlyListIds && !onlyListIds.some(canHide)) return change();
  const limited = userIds.flatMap((userId) => {
    const ofLists = accessesOf(userId, { mayReturn: true }).flatMap(({ listId }) => listId ?? []);
    // a group can also hide something from those to whom it gives only the workspace
    const ofWorkspaces = restrictions.where({ groupId: groupIdsOf(userId, { mayReturn: true }) }).map(({ listId }) => listId);
    const listIds = union(ofLists, ofWorkspaces);
    return lists.where({ id: onlyListIds ? intersection(listIds, onlyListIds) : listIds }).flatMap((list) => {
      const grant = presentGrantOf(userId, list);
      return grant && !seesAll(grant) ? { userId, list, grant, isMember: ofLists.includes(list.id) } : [];
    });
  });
  const result = change();
  for (const { userId, list, grant, isMember } of limited) {
    // who loses the workspace sees as much of it later as whoever gives it again
    if (isMember || presentGrantOf(userId, list)) keepLimit(list, userId, grant);
  }
  return result;
}

/** Returns the lists of a workspace about which nobody has decided, or only somebody who does not see all of them. */
function findUndecided(workspaceId: number, reason: Reason): number[] {
  const listIds = lists.where({ workspaceId }).map(({ id }) => id);
  return reason === 'consequence' ? listIds : listIds.filter((id) => !seesAll(grantOf(reason, 'list', id) ?? roles.listOwner));
}

/** Runs a change of an access to a workspace. Groups can give its holders more after it. */
function changeInWorkspace<Result>(access: StoredAccess, reason: Reason, change: () => Result): Result {
  const listIds = findUndecided(access.workspaceId!, reason);
  return keepHidden(listIds.length ? holderIdsOf([access], { mayReturn: true }) : [], change, listIds);
}

/**
 * Who gets a workspace sees no more of its lists than the giver, unless they do already. If nobody has decided on it, they see no more than
 * before.
 */
function hideFromMember(workspaceId: number, { userId, groupId }: Restricted, reason: Reason): void {
  const member = groupId ? { groupId } : { userId };
  for (const listId of findUndecided(workspaceId, reason)) {
    const ofGiver = grantOf(reason === 'consequence' ? caller().holder : reason, 'list', listId);
    const present = userId ? grantOf({ userId }, 'list', listId) : null;
    const former = restrictions.first({ listId, ...member });
    // who could only add entries gets to see them, but no more of them than the giver
    const hasSeen = reason === 'consequence' || present?.permissions.includes('getListEntries');
    if (present && !present.isPublic && hasSeen) hide(listId, member, present);
    else if (ofGiver) hide(listId, member, former ? { ...ofGiver, ...hideBoth(former, hiddenBy(ofGiver)) } : ofGiver);
  }
}

export function addAccess(access: Parameters<typeof accesses.insert>[0], reason: Reason = 'consequence'): StoredAccess {
  if (access.workspaceId) hideFromMember(access.workspaceId, access, reason);
  const added = accesses.insert(access);
  if (added.listId && reason !== 'consequence') showAgain(added.listId, added);
  return added;
}

export function updateAccess(former: StoredAccess, changes: Partial<StoredAccess>, reason: Reason = 'consequence'): StoredAccess {
  const { listId, workspaceId } = former;
  if (workspaceId && (changes.userId || reason === 'consequence')) hideFromMember(workspaceId, { ...former, ...changes }, reason);
  const change = () => accesses.update(former.id, changes);
  const changed = workspaceId ? changeInWorkspace(former, reason, change) : change();
  if (listId && reason !== 'consequence') showAgain(listId, changed);
  return changed;
}

export function endAccess(access: StoredAccess, reason: Reason = 'consequence'): void {
  const { id, listId, workspaceId } = access;
  const end = () => accesses.remove(id);
  if (workspaceId) changeInWorkspace(access, reason, end);
  else if (listId && reason === 'consequence') keepHidden(holderIdsOf([access], { mayReturn: true }), end, [listId]);
  else end();
  if (listId && reason !== 'consequence') showAgain(listId, access, true);
}

/** Keeps what a published list hid from everybody with its link, so that it is still hidden when the list is published again. */
export function keepHiddenFromVisitors({ listId, elementRestrictions, entryRestrictions }: StoredAccess): void {
  if (elementRestrictions || entryRestrictions) restrictions.insert({ listId: listId!, elementRestrictions, entryRestrictions });
}

/** Returns what was hidden from everybody when the list was last published. From now on, the new access hides it. */
export function takeHiddenFromVisitors(listId: number): Pick<StoredAccess, 'elementRestrictions' | 'entryRestrictions'> {
  const kept = restrictions.first({ listId, userId: null, groupId: null });
  if (kept) restrictions.remove(kept.id);
  return pick(kept, 'elementRestrictions', 'entryRestrictions');
}

/** Whether a field is hidden from somebody, or was hidden from visitors when the list was last published. */
export const isHidden = (element: ListElement): boolean =>
  [...accesses.where({ listId: element.listId }).filter(isOpen), ...restrictions.where({ listId: element.listId })].some(
    (held) => !isVisible(element, held),
  );

/**
 * Hides a new field from the same people as the one that it was made from, also if that is a formula over a hidden one. Nobody has decided
 * on their accesses, which keep their timestamps.
 */
export function hideLike(source: ListElement, { id, listId }: ListElement): void {
  function changesOf(held: Pick<StoredAccess, 'elementRestrictions' | 'updated_at'>) {
    const { elementRestrictions: former, updated_at } = held;
    if (!former || isVisible(source, held) !== (former.mode === 'ALLOW_LIST')) return null;
    return { elementRestrictions: { ...former, elementIds: [...former.elementIds, id] }, updated_at };
  }
  for (const limit of restrictions.where({ listId })) {
    const changes = changesOf(limit);
    if (changes) restrictions.update(limit.id, changes);
  }
  for (const access of accesses.where({ listId })) {
    const changes = changesOf(access);
    if (changes) pushAccess('update', accesses.update(access.id, changes));
  }
}
