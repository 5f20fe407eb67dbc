/** The door of activity, comments, notifications and reminders: what other areas may use. */
import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../binding/contracts';
import type {
  Activity,
  Duration,
  Enrichment,
  List,
  ListElement,
  ListEntry,
  Organization,
  Subscription,
  User,
  Workspace,
} from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

export interface NotificationFilter {
  isMuted?: boolean;
  listId?: number;
  listEntryId?: number;
  workspaceId?: number;
}

export interface NotificationService {
  getNewNotificationsCount(filter?: NotificationFilter): number;
  markAsRead(filter?: NotificationFilter): angular.IPromise<any>;
  onChange(callback: () => void): Unsubscribe;
}

/** What the current user follows. Failures are shown as toasts. */
export interface SubscriptionService {
  isUserSubscribedToList(listId: number): angular.IPromise<boolean>;
  subscribeMeToList(listId: number): angular.IPromise<any>;
  unsubscribeMeFromList(listId: number): angular.IPromise<any>;
  isUserSubscribedToEntry(listId: number, entryId: number): angular.IPromise<boolean>;
  subscribeMeToEntry(listId: number, entryId: number): angular.IPromise<any>;
  unsubscribeMeFromEntry(listId: number, entryId: number): angular.IPromise<any>;
  isUserSubscribedToFilter(listId: number, filterId: number): angular.IPromise<boolean>;
  subscribeMeToFilter(listId: number, filterId: number): angular.IPromise<any>;
  unsubscribeMeFromFilter(listId: number, filterId: number): angular.IPromise<any>;
  /** Everything that the user follows. */
  getSubscriptionsForMe(): PromiseLike<Subscription[]>;
  setUserIsSubscribedToList(parameters: { listId: number; isSubscribed: boolean; triggerChange?: boolean }): void;
  onChange(callback: () => void): Unsubscribe;
  triggerChange(value?: any): any;
  UnsubscribeFromEntryDialog(parameters: { entry: ListEntry }): DialogHandle;
}

/** A reminder with the instant at which it rings. */
export type ReminderOnPage = Record<string, any> & { uuid: string };

export interface ReminderService {
  init(): void;
  getReminders(filter?: { listId?: number; entryIds?: readonly number[]; elementId?: number | null }): ReminderOnPage[];
  onChange(callback: () => void): Unsubscribe;
  /** Null when nothing has changed. */
  buildActionForReminderUpdate(parameters: {
    oldReminder: ReminderOnPage | null | undefined;
    updatedReminder: { offset: Duration; uuid?: string } | null | undefined;
    listId: number;
    elementId: number;
    entryId: number;
  }): any;
  ReminderModal(parameters: {
    mode: 'add' | 'change';
    listElement?: ListElement;
    listEntry?: ListEntry;
    listId: number;
    reminder?: ReminderOnPage;
    initialDateForAbsoluteReminder?: any;
  }): DialogHandle;
}

export interface ReminderTemplateService {
  init(): void;
  getReminderTemplate(parameters: { listId: number; elementId: number }): any;
  onChange(callback: () => void): Unsubscribe;
  openReminderTemplateModal(parameters: {
    mode: 'add' | 'change';
    listElement: ListElement;
    listId: number;
    reminderTemplate?: any;
  }): angular.IPromise<any>;
}

export interface TavrinActivityService {
  getActivityUser(activity: Activity): User | null | undefined;
  getActivityProviderForResourceIcon(activity: Activity): any;
  /** True also without an organization. */
  areSystemActivitiesHiddenInModeForOrganization(parameters: { organization: Organization | null | undefined; mode: string }): boolean;
  isActivityTimestampHiddenForOrganization(parameters: { organization: Organization | null | undefined }): boolean;
  getActivityFilterSettingsKey(mode: string): string;
  updateActivityFilterSettings(parameters: { filter: any; mode: string }): angular.IPromise<any>;
}

type Observable<Value> = ReadOnlyObservableValue<Value | null | undefined>;

/** The state of a comment input. */
export interface ChatInput {
  /** Where the comments belong. */
  list$: Observable<List>;
  listEntry$: Observable<ListEntry>;
  workspace$: Observable<Workspace>;
  message$: ObservableValue<string>;
  /** Until the comments so far are there. */
  disabled$: ObservableValue<boolean>;
  create(): unknown;
  replyTo$: ObservableValue<Activity | null>;
  enrichments$: ObservableValue<Enrichment[]>;
  audioRecorder$: ObservableValue<any>;
  onCommentCreated(callback: (comment: Activity) => void): Unsubscribe;
}

declare module '../framework/injectables' {
  interface Injectables {
    NotificationService: NotificationService;
    SubscriptionService: SubscriptionService;
    ReminderService: ReminderService;
    ReminderToastService: { init(): void };
    ReminderTemplateService: ReminderTemplateService;
    ListEntryRemindersLogic: (parameters: { listEntry$: Observable<ListEntry>; list$: Observable<List> }) => {
      absoluteReminders$: ReadOnlyObservableValue<ReminderOnPage[]>;
      CreateAbsoluteReminderDialog(parameters?: { initialDateForAbsoluteReminder?: any }): DialogHandle;
      destroy(): void;
    };
    TavrinActivityService: TavrinActivityService;
    ChatInputLogic: (parameters: {
      list$?: Observable<List>;
      listEntry$?: Observable<ListEntry>;
      workspace$?: Observable<Workspace>;
    }) => ChatInput;
    SharedChatService: { getEnrichmentSummaryDisplayString(enrichments: readonly Enrichment[]): string };

    // of the lazy module "tavrin.dialogs"
    NotificationSettingsDialog: () => DialogHandle;
    /** What has happened in everything that the user can see. */
    UserActivitiesDialog: () => DialogHandle;
    ListActivitiesDialog: (parameters: { list: List }) => DialogHandle;
    NotificationDialog: (parameters?: { listId?: number }) => DialogHandle;
  }
}
