import type { Activity, ChangedData } from './activities';
import type { ActivityCreatedIn, ActivityType, NotificationType } from './codes';
import type { ElementData } from './elements';
import type { ListEntry } from './entries';
import type { AppType, Day, Duration, ShortId, Stamp, Uuid } from './scalars';
import type { List } from './workspacesAndLists';

/** The columns that are needed for the list of new notifications. */
export interface MinimalNotification {
  id: number;
  uuid: Uuid;
  isNew: boolean;
  isRead: boolean;
  isMuted: boolean;
  workspaceId: number | null;
  listId: number | null;
  listEntryId: number | null;
  activityId: number | null;
  activityType: ActivityType | null;
}

export interface Notification extends MinimalNotification {
  receiverId: number;
  /** The edition that it belongs to, and other editions that show it. */
  appType: AppType;
  appTypes: AppType[];
  notificationType: NotificationType;
  /** The activity type, for notifications without an activity. */
  status?: ActivityType | null;
  created_at: Stamp;
  updated_at: Stamp;
  /** null if it was caused by `provider`. */
  senderId: number | null;
  senderDisplayname?: string;
  senderFullname?: string;
  senderUsername?: string;
  senderInitials?: string;
  senderImageLink?: string | null;
  senderIsImagePreferred?: boolean;
  provider?: string | null;
  workspaceShortId?: ShortId;
  workspaceName?: string;
  listShortId?: ShortId;
  listName?: string;
  listEntryShortId?: ShortId;
  listEntryDisplayString?: string;
  elementName?: string;
  elementData?: ElementData;
  activityMessage?: string | null;
  activityParentMessage?: string | null;
  activityChangedData?: ChangedData | null;
  activityCreated_in?: ActivityCreatedIn;
  activityBulk_rowcount?: number;
  activityOriginData?: Activity['originData'];
  reminderTitle?: string;
  reminderDate?: Stamp;
  reminderChecked_at?: Stamp | null;
}

/** Subscribes the user to a list, a saved filter or an entry. */
export interface Subscription {
  id: number;
  listId: number;
  filterId: number | null;
  listEntryId: number | null;
}

/** Only included in the full list of subscriptions. `list` is missing if the user has lost access to it. */
export interface SubscriptionDetails extends Subscription {
  list?: List;
  filter?: { name: string };
  listEntry?: ListEntry;
}

export interface Reminder {
  uuid: Uuid;
  userId: number;
  listId: number;
  /** The entry's id. */
  entryId: number;
  /** For relative reminders, the date field. null for a fixed time. */
  elementId: number | null;
  /** Positive before the date, negative after it. */
  offset: Duration | null;
  /** The time at which it rings. null if it will not ring again. */
  alarmDate: Stamp | null;
  isPostponement: boolean;
  checked_at: Stamp | null;
  appTypes: AppType[];
  /** The time that the reminder is for. */
  date: Stamp | Day | null;
  title: string;
  listShortId: ShortId;
  listEntryShortId: ShortId;
}

/** The default reminder of a date field. */
export interface ReminderTemplate {
  uuid: Uuid;
  offset: Duration;
  listId: number;
  elementId: number;
  userId: number;
}
