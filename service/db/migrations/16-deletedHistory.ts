import { CODES } from '../../../src/shared/records';
import { eraseActivities } from '../../activity/comments';
import type { Step } from '../database';

const { DELETED_AT, DELETED_ENTRIES } = CODES.activityTypes;
const { LIST, LIST_ELEMENT } = CODES.activityCreatedIn;

/** Permanently deleted entries and fields had left their history, comments and titles behind. */
export const eraseDeletedHistory: Step = (database) => {
  const isGone = (column: string, table: string) => `"${column}" IS NOT NULL AND "${column}" NOT IN (SELECT id FROM "${table}")`;
  database.exec(`UPDATE activities SET data = json_set(data, '$.type', ${DELETED_ENTRIES}, '$.bulk_rowcount', 1, '$.created_in', ${LIST},
      '$.listEntryId', NULL, '$.entry', NULL)
    WHERE "type" IN (${DELETED_AT}, ${DELETED_ENTRIES}) AND "listEntryId" IS NOT NULL`);
  eraseActivities(`${isGone('listEntryId', 'entries')} OR "created_in" <> ${LIST_ELEMENT} AND ${isGone('elementId', 'elements')}`);
};
