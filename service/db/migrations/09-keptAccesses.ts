import { CODES } from '../../../src/shared/records';
import { endAccess } from '../../access/store';
import type { Step } from '../database';
import { accesses } from '../tables';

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
export const endKeptAccesses: Step = () => {
  const atTheTime = `"created_at" = accesses.data ->> 'created_at'`;
  const kept = accesses.select(
    `"userId" IS NOT NULL AND "listId" IS NOT NULL AND data ->> 'updated_at' = data ->> 'created_at'
      AND EXISTS (SELECT 1 FROM activities WHERE ${atTheTime} AND "type" IN (${departures.join()}))
      AND NOT EXISTS (SELECT 1 FROM activities WHERE ${atTheTime} AND "type" = ${ADDED_USER_TO_LIST} AND "listId" = accesses."listId")`,
  );
  for (const access of kept) endAccess(access);
};
