import { difference, uniq } from 'lodash-es';
import { CODES, type List, type ListRoleId } from '../../src/shared/records';
import { recordActivity } from '../activity/activities';
import { accesses } from '../db/tables';
import { pushListAccess, syncListRights } from '../http/pushes';
import { changeList } from '../lists/lists';
import { elementsReferringTo } from '../lists/references';
import { toAccess } from './accesses';

/** Roles that a public list can give to everybody. */
export const publicRoles = ['listUser', 'listContributor', 'writeOnlyListUser', 'readOnlyListUser'] as const satisfies ListRoleId[];

const { PUBLIC } = CODES.accessProviders;

/** Call this when people gain or lose lists: entries of others show the names of those to which they refer, or that there is no access. */
export function syncReferringLists(listIds: readonly number[], isAffected: () => boolean): void {
  const referring = listIds.flatMap(elementsReferringTo).map(({ listId }) => listId);
  for (const listId of difference(uniq(referring), listIds)) syncListRights(listId, isAffected);
}

/** Opens a list to everybody, or changes what everybody may do. */
export function publishList(list: List, roleId: ListRoleId): List {
  const former = accesses.first({ listId: list.id, provider: PUBLIC });
  const access = former ? accesses.update(former.id, { roleId }) : accesses.insert({ listId: list.id, provider: PUBLIC, roleId });
  pushListAccess(former ? 'update' : 'create', list.id, { access: toAccess(access), users: [], groups: [] });
  if (!list.isPublic) recordActivity({ type: CODES.activityTypes.PUBLISHED_LIST, list });
  syncReferringLists([list.id], () => true);
  return changeList(list, { isPublic: true, publicAccess: { provider: PUBLIC, roleId } });
}

export function unpublishList(list: List): List {
  const access = accesses.first({ listId: list.id, provider: PUBLIC });
  if (access) {
    accesses.remove(access.id);
    pushListAccess('delete', list.id, { access: toAccess(access), users: [], groups: [] });
  }
  if (list.isPublic) recordActivity({ type: CODES.activityTypes.UNPUBLISHED_LIST, list });
  syncReferringLists([list.id], () => true);
  return changeList(list, { isPublic: false, publicAccess: null });
}
