import type { AccessesAnswer } from '../../src/shared/records';
import { effectiveAccesses, toAccess, toOwnAccess } from '../accesses';
import { caller } from '../caller';
import { toUsers } from '../people';
import { accessesOf, memberIdsOf } from '../rights';
import { route } from '../route';
import { accesses, groups } from '../tables';

/** The accesses to a list or workspace, with the people and groups that they name. */
function accessesTo(place: { listId: number } | { workspaceId: number }): AccessesAnswer {
  const held = accesses.where(place);
  const groupIds = new Set(held.flatMap(({ groupId }) => groupId ?? []));
  for (const id of groupIds) for (const inner of groups.get(id)?.subgroupIds ?? []) groupIds.add(inner);
  return {
    accesses: held.map(toAccess),
    users: toUsers(held.flatMap(({ userId, groupId }) => (groupId ? memberIdsOf(groupId) : (userId ?? [])))),
    groups: [...groupIds].flatMap((id) => groups.get(id) ?? []),
  };
}

export default [
  route('GET /api/v1/users/me/accesses', 'user', { handle: ({ user }) => accessesOf(user.id).map(toOwnAccess) }),
  route('GET /api/v1/users/me/sync-accesses', 'user', { handle: () => effectiveAccesses(caller().holder) }),
  route('GET /api/v1/lists/:listAllId/accesses', 'list: getListAccesses', { handle: ({ list }) => accessesTo({ listId: list.id }) }),
  route('GET /api/v1/workspaces/:workspaceAllId/accesses', 'workspace: getWorkspaceAccesses', {
    handle: ({ workspace }) => accessesTo({ workspaceId: workspace.id }),
  }),
];
