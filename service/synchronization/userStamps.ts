import { createHash } from 'node:crypto';
import type { Stamp, UserTimestamps } from '../../src/shared/records';
import { effectiveAccesses } from '../access/accesses';
import { newestRenaming } from '../access/renamedPeople';
import { grantOf, type Holder } from '../access/rights';
import { notifications, type StoredNotification } from '../activity/notificationStore';
import { startedAt } from '../db/database';
import { userTags } from '../db/tables';
import { tagAssignments } from '../entries/tags';
import { viewsOfUser } from '../lists/views';
import { workspacesWithLists } from '../lists/workspaces';

/**
 * A timestamp that changes whenever one of these records is added, changed or removed. It is not a real time: clients only check
 * whether it is still the same. So it changes for all users concerned, no matter who made the change.
 */
function markOf(records: object[]): Stamp | null {
  if (!records.length) return null;
  const state = records.map((record) => Object.entries(record).filter(([key]) => ['id', 'updated_at', 'roleId'].includes(key)));
  const hash = createHash('sha256').update(JSON.stringify(state)).digest();
  return new Date(hash.readUIntBE(0, 5)).toISOString();
}

export function userStamps(holder: Holder): UserTimestamps {
  const userId = holder.userId!;
  const seen = workspacesWithLists(holder);
  // An organization can refuse the IP address. Clients load its notifications once the user is back at an allowed one.
  const isShown = ({ listId, workspaceId }: StoredNotification) =>
    listId ? grantOf(holder, 'list', listId) : workspaceId && grantOf(holder, 'workspace', workspaceId);
  return {
    accesses: markOf(effectiveAccesses(holder)),
    workspaces: markOf(seen),
    lists: markOf(seen.flatMap(({ lists }) => lists)),
    userViews: markOf(viewsOfUser(userId)),
    userTags: markOf(userTags.where({ userId })),
    userTagAssignments: markOf(tagAssignments.where({ userId })),
    notifications: markOf(notifications.where({ receiverId: userId, isNew: true }).filter(isShown)),
    people: newestRenaming(),
    startedAt: startedAt(),
  };
}
