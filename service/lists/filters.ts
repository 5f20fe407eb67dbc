import type { ListFilter } from '../../src/shared/records';
import { table } from '../db/database';

/** Saved filters of lists. */
export const filters = table<ListFilter>('filters', {
  columns: ['uuid', 'shortId', 'listId', 'userId', 'deprecated_at'],
  dated: ['listId'],
});
