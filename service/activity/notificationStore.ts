import { type AppType, CODES, type MinimalNotification, type NotificationType, type Stamp } from '../../src/shared/records';
import { table } from '../db/database';

const { notificationTypes } = CODES;

/** What somebody is told, as it is stored. Names are looked up when it is answered. */
export interface StoredNotification extends MinimalNotification {
  receiverId: number;
  senderId: number | null;
  notificationType: NotificationType;
  appType: AppType;
  appTypes: AppType[];
  /** The field into which somebody was put. */
  elementId: number | null;
  reminderUuid: string | null;
  /** Of a reaction: the emoji. */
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

/** Who has got a message of a chat, and who has read it. */
export function readReceipts(activityId: number) {
  const sent = notifications.where({ activityId }).filter(isOfChat);
  return sent.length ? { receivers: sent.map(({ receiverId, read_at }) => ({ userId: receiverId, read_at })) } : {};
}
