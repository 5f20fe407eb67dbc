import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { MinimalNotification, Notification, NotificationTriggerId, User } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle } from '../../ui/contracts';

/** Matches notifications with the same values in all given properties. */
type NotificationFilter = Partial<MinimalNotification>;

interface NotificationSelection {
  notificationId?: number;
  workspaceId?: number;
  listId?: number;
  listEntryId?: number;
  activityType?: number;
}

/** A comment on an entry, or on the list itself. */
export interface CommentToShow {
  listId?: number | null;
  listEntryId: number | null;
  activityId: number;
}

export interface NotificationService {
  minimalNewNotifications$: ReadOnlyObservableValue<MinimalNotification[]>;
  minimalNewNotificationsAreLoading$: ReadOnlyObservableValue<boolean>;
  /** Called when the list of new notifications has changed. */
  onChange(callback: () => void): Unsubscribe;
  /** Called when the server has pushed a notification for this user and edition, unless its list is muted. */
  onNewNotification(callback: (notification: Notification) => void): Unsubscribe;
  getNewNotifications(filter?: NotificationFilter): MinimalNotification[];
  getNewNotificationsCount(filter?: NotificationFilter): number;
  /** The comment of the notification that was opened last, until the details of its entry or the page of its list show it. */
  commentToShow$: ObservableValue<CommentToShow | null>;
  /** Throws if nothing is selected. Never rejects: if the request fails, the change is reverted without a message. */
  markAsRead(selection: NotificationSelection): angular.IPromise<unknown>;
  /** Opens the notification without marking it as read. */
  openNotification(
    notification: Pick<Notification, 'workspaceShortId' | 'listShortId' | 'listEntryShortId'> &
      Partial<Pick<Notification, 'listId' | 'listEntryId' | 'activityId' | 'activityType'>>,
  ): unknown;
  /** Returns plain text. Only comments have a title. */
  formatNotification(notification: Notification): { title?: string; message: string };
  /** Returns markup in which all values are escaped. */
  getNotificationHtml(notification: Notification): string;
  /** Returns the sender, or the provider as a user with the id -1. */
  getNotificationUser(notification: Notification): Partial<User>;
}

export interface NotificationTrigger {
  id: NotificationTriggerId;
  translateId: TextId;
}

declare module '../../framework/injectables' {
  interface Injectables {
    NotificationService: NotificationService;

    // In the lazy module "tavrin.dialogs".
    NotificationDialog: (parameters?: { listId?: number }) => DialogHandle;
    NotificationSettingsDialog: () => DialogHandle;
    NotificationTriggerDetailsDialog: (parameters: { trigger: NotificationTrigger }) => DialogHandle;
    ManageSubscriptionsDialog: () => DialogHandle;
  }
}
