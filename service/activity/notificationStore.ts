import { type AppType, CODES, type MinimalNotification, type NotificationType, type Stamp } from '../../src/shared/records';
import { table } from '../db/database';

const { notificationTypes } = CODES;

/** A notification as it is stored. Names are looked up when it is sent to a client. */
export interface StoredNotification extends MinimalNotification {
  receiverId: number;
  senderId: number | null;
  notificationType: NotificationType;
  appType: AppType;
  appTypes: AppType[];
  /** The field that the receiver was assigned in. */
  elementId: number | null;
  reminderUuid: string | null;
  /** The emoji of a reaction. */
  message: string | null;
  read_at: Stamp | null;
  created_at: Stamp;
  updated_at: Stamp;
}

export const notifications = table<StoredNotification>('notifications', {
  columns: ['uuid', 'receiverId', 'isNew', 'isRead', 'listId', 'workspaceId', 'listEntryId', 'activityId', 'reminderUuid'],
});

export const isOfChat = ({ notificationType }: StoredNotification) =>
  notificationType === notificationTypes.PRIVATE_CHAT || notificationType === notificationTypes.GROUP_CHAT;

/** Returns who received a chat message, and when they read it. */
export function readReceipts(activityId: number) {
  const sent = notifications.where({ activityId }).filter(isOfChat);
  return sent.length ? { receivers: sent.map(({ receiverId, read_at }) => ({ userId: receiverId, read_at })) } : {};
}
