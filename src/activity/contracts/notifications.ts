import type { Unsubscribe } from '../../binding/contracts';
import type { MinimalNotification } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

export interface NotificationFilter {
  isMuted?: boolean;
  listId?: number;
  listEntryId?: number;
  workspaceId?: number;
}

export interface NotificationService {
  getNewNotificationsCount(filter?: NotificationFilter): number;
  getNewNotifications(filter?: NotificationFilter): MinimalNotification[];
  markAsRead(filter?: NotificationFilter): angular.IPromise<any>;
  onChange(callback: () => void): Unsubscribe;
}

declare module '../../framework/injectables' {
  interface Injectables {
    NotificationService: NotificationService;

    // of the lazy module "tavrin.dialogs"
    NotificationSettingsDialog: () => DialogHandle;
    NotificationDialog: (parameters?: { listId?: number }) => DialogHandle;
  }
}
