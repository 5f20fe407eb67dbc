import type { MinimalNotification, Notification } from '../src/shared/records';
import { table } from './database';

export const notifications = table<Notification>('notifications', { columns: ['uuid', 'receiverId', 'isNew', 'listId', 'activityId'] });

export const toMinimalNotification = (notification: Notification): MinimalNotification => {
  const { id, uuid, isNew, isRead, isMuted, workspaceId, listId, listEntryId, activityId, activityType } = notification;
  return { id, uuid, isNew, isRead, isMuted, workspaceId, listId, listEntryId, activityId, activityType };
};
