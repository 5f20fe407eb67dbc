/*
 * Opens the table of tag assignments, with four columns declared.
 */
import type { TagAssignment } from '../../src/shared/records';
import { table } from '../db/database';

export const tagAssignments = table<TagAssignment>('tagAssignments', { columns: ['uuid', 'userId', 'listId', 'listEntryId'] });
