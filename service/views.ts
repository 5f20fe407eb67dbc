import type { View } from '../src/shared/records';
import { table } from './database';

export const views = table<View>('views', { columns: ['uuid', 'shortId', 'listId', 'workspaceId', 'userId', 'deprecated_at'] });

/** Views over many lists belong to their user alone. */
export const viewsOfUser = (userId: number) =>
  views
    .where({ userId, listId: null, workspaceId: null, deprecated_at: null })
    .sort((one, other) => one.sortOrder - other.sortOrder || one.id - other.id);
