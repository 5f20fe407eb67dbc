import { createHash } from 'node:crypto';
import type { Stamp, UserTimestamps } from '../../src/shared/records';
import { effectiveAccesses } from '../access/accesses';
import type { Holder } from '../access/rights';
import { notifications } from '../activity/notificationStore';
import { userTags } from '../db/tables';
import { tagAssignments } from '../entries/tags';
import { viewsOfUser } from '../lists/views';
import { workspacesWithLists } from '../lists/workspaces';

/**
 * A stamp that is another one as soon as any of these records came, changed or went. It is no moment: clients only look whether
 * it is still the same. So it moves for everybody concerned, whoever gave or took something.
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
  return {
    accesses: markOf(effectiveAccesses(holder)),
    workspaces: markOf(seen),
    lists: markOf(seen.flatMap(({ lists }) => lists)),
    userViews: markOf(viewsOfUser(userId)),
    userTags: markOf(userTags.where({ userId })),
    userTagAssignments: markOf(tagAssignments.where({ userId })),
    notifications: markOf(notifications.where({ receiverId: userId, isNew: true })),
  };
}
