import { uniqBy } from 'lodash-es';
import { listVisibilityTypes } from '../../shared/constants/lists';
import type { Access, List } from '../../shared/records';

/** Returns all accesses to a list. Users with access to both the list and its workspace count once. */
export function getEffectiveAccesses({ visibility }: Pick<List, 'visibility'>, ofList: readonly Access[], ofWorkspace: readonly Access[]) {
  if (visibility !== listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS) return ofList;
  return uniqBy([...ofList, ...ofWorkspace], ({ groupId, userId }) => (groupId ? `group-${groupId}` : `user-${userId}`));
}
