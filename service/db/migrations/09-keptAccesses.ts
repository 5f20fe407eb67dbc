import { intersection } from 'lodash-es';
import { CODES } from '../../../src/shared/records';
import { roles } from '../../../src/shared/roles';
import { holderIdsOf, memberGrantOf, seesAll } from '../../access/rights';
import { endAccess, keepLimit } from '../../access/store';
import type { Step } from '../database';
import { accesses, lists } from '../tables';

const { ADDED_USER_TO_LIST, ...types } = CODES.activityTypes;
const departures = [
  types.REMOVED_USER_FROM_GROUP,
  types.REMOVED_SUBGROUP_FROM_GROUP,
  types.DEPRECATED_ORGANIZATION_GROUP,
  types.REMOVED_USER_FROM_ORGANIZATION,
];

/**
 * Those who left a group got an access of their own, to keep what the group had hidden. Nobody gave it, so it ends. Its timestamp is that of
 * the departure. Accesses that somebody has changed since, and those of former owners, are real ones.
 */
function endAccessesOfLeavers(): void {
  const atTheTime = `"created_at" = accesses.data ->> 'created_at'`;
  const kept = accesses.select(
    `"userId" IS NOT NULL AND "listId" IS NOT NULL AND data ->> 'updated_at' = data ->> 'created_at'
      AND EXISTS (SELECT 1 FROM activities WHERE ${atTheTime} AND "type" IN (${departures.join()}))
      AND NOT EXISTS (SELECT 1 FROM activities WHERE ${atTheTime} AND "type" = ${ADDED_USER_TO_LIST} AND "listId" = accesses."listId")`,
  );
  for (const access of kept) endAccess(access);
}

/**
 * A group's access to a list replaced everything that the workspace gives there, unless it had `addsToWorkspace`. What it hid stays hidden from
 * its present members, also if they have the workspace in another way.
 */
function keepHiddenFromMembers(): void {
  const hiding = accesses
    .select(`"groupId" IS NOT NULL AND "listId" IS NOT NULL AND data ->> 'addsToWorkspace' IS NULL`)
    .filter((access) => !seesAll({ ...access, permissions: roles[access.roleId].permissions }));
  for (const list of lists.where({ id: hiding.map(({ listId }) => listId!) })) {
    const ofList = hiding.filter(({ listId }) => listId === list.id);
    const otherWays = accesses
      .where({ workspaceId: list.workspaceId })
      .filter(({ groupId }) => !groupId || !ofList.some((access) => access.groupId === groupId));
    for (const userId of intersection(holderIdsOf(ofList, { mayReturn: true }), holderIdsOf(otherWays, { mayReturn: true }))) {
      const withoutWorkspace = memberGrantOf({ userId, mayReturn: true }, { ...list, visibility: 0 });
      if (withoutWorkspace) keepLimit(list, userId, withoutWorkspace);
    }
  }
}

export const endKeptAccesses: Step = () => {
  endAccessesOfLeavers();
  keepHiddenFromMembers();
};
