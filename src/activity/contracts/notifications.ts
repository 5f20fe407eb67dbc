import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { MinimalNotification, Notification, User } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

/** Matches the notifications that equal it in every given field. */
type NotificationFilter = Partial<MinimalNotification>;

interface NotificationSelection {
  notificationId?: number;
  workspaceId?: number;
  listId?: number;
  listEntryId?: number;
  activityType?: number;
}

export interface NotificationService {
  minimalNewNotifications$: ReadOnlyObservableValue<MinimalNotification[]>;
  minimalNewNotificationsAreLoading$: ReadOnlyObservableValue<boolean>;
  /** The list of new notifications has changed. */
  onChange(callback: () => void): Unsubscribe;
  /** The server has pushed an unmuted notification for this user and edition. */
  onNewNotification(callback: (notification: Notification) => void): Unsubscribe;
  getNewNotifications(filter?: NotificationFilter): MinimalNotification[];
  getNewNotificationsCount(filter?: NotificationFilter): number;
  /** Throws when nothing is selected. Never rejects: a failed mark is reverted without a message. */
  markAsRead(selection: NotificationSelection): angular.IPromise<unknown>;
  /** Does not mark it as read. */
  openNotification(notification: Pick<Notification, 'workspaceShortId' | 'listShortId' | 'listEntryShortId'>): unknown;
  /** Plain text. Only comments have a title. */
  formatNotification(notification: Notification): { title?: string; message: string };
  /** Escaped values within our own markup. */
  getNotificationHtml(notification: Notification): string;
  /** The sender, or the provider as a user with the id -1. */
  getNotificationUser(notification: Notification): Partial<User>;
}

export interface NotificationTrigger {
  id: string;
  translateId: string;
}

declare module '../../framework/injectables' {
  interface Injectables {
    NotificationService: NotificationService;

    // of the lazy module "tavrin.dialogs"
    NotificationDialog: (parameters?: { listId?: number }) => DialogHandle;
    NotificationSettingsDialog: () => DialogHandle;
    NotificationTriggerDetailsDialog: (parameters: { trigger: NotificationTrigger }) => DialogHandle;
    ManageSubscriptionsDialog: () => DialogHandle;
  }
}
