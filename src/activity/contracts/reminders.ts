/*
 * Declares how reminders and their templates are read, changed and shown, and adds these types to
 * `Injectables`, so that asking the injector by name gives a typed result. Lookups such as
 * `getReminders` answer at once, while loading and changing go through promises. Listeners learn
 * of changes through `onChange`, whose argument is optional, so they must also cope with a call
 * that does not say what changed.
 */
import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { Moment, MomentInput } from '../../shared/dateTime';
import type { Duration, List, ListElement, ListEntry, Reminder, ReminderTemplate, Uuid } from '../../shared/records';
import type { ActionParams } from '../../shell/contracts';
import type { DialogHandle, Toast } from '../../ui/contracts';

type Observable<Value> = ReadOnlyObservableValue<Value>;

/**
 * A plain alias: the compiler treats both names as the same type.
 */
export type ReminderOnPage = Reminder;

export interface ReminderModalParameters {
  /**
   * The compiler does not tie this to `reminder`, so 'change' without a reminder also passes the
   * type check.
   */
  mode: 'add' | 'change';
  /** Without a date field, the reminder has a fixed date. */
  listElement?: Partial<ListElement>;
  /**
   * The id is enough, so a caller can pass `{ id: 5 }` without having loaded the entry.
   */
  listEntry: Pick<ListEntry, 'id'>;
  listId: number;
  reminder?: Reminder | null;
  initialDateForAbsoluteReminder?: MomentInput;
}

/** All reminders of the current user, in memory. */
export interface ReminderService {
  init(): void;
  /** Called only when alarm dates, offsets or done marks have changed. */
  onChange(callback: (change?: { oldReminders: Reminder[]; newReminders: Reminder[]; changedReminders: Reminder[] }) => void): Unsubscribe;
  /** `listId` and `entryIds` must be used together. */
  getReminders(filter?: { listId?: number; entryIds?: readonly number[]; elementId?: number }): Reminder[];
  loadReminders(): Promise<Reminder[]>;
  getOverdueReminders(page?: { skip?: number; limit?: number }): PromiseLike<{ reminders: Reminder[]; remainingReminderCount: number }>;
  /** Returns null if nothing has changed. */
  buildActionForReminderUpdate(parameters: {
    /**
     * Null or undefined is accepted on both sides, which lets a caller describe a reminder that
     * did not exist before or is gone afterwards.
     */
    oldReminder: Reminder | null | undefined;
    updatedReminder: { offset: Duration; uuid?: string } | null | undefined;
    listId: number;
    elementId: number;
    entryId: number;
  }): ActionParams | null;
  /**
   * The handle arrives through a promise here, while the injectable `ReminderDialog` returns it
   * directly for the same parameters.
   */
  ReminderModal(parameters: ReminderModalParameters): angular.IPromise<DialogHandle>;
  /** `timeToPostpone` is a duration or "forever". */
  postponeReminder(uuid: Uuid, options: { timeToPostpone: string }): PromiseLike<unknown>;
  markReminderAsDone(reminder: Reminder): PromiseLike<unknown>;
  markReminderAsNotDone(reminder: Reminder): PromiseLike<unknown>;
  markAllRemindersAsDone(): PromiseLike<unknown>;
}

/** Shows due reminders: at most five toasts, and one with the number of all others. */
export interface ReminderToastService {
  init(): void;
  getReminders(): Reminder[];
  areThereMoreResults(): boolean;
  /**
   * The toast is optional, so a reminder can be deleted without having one at hand.
   */
  deleteReminder(reminder: Reminder, toast?: Toast): Promise<void>;
  loadMore(): Promise<Reminder[]>;
  renderReminder(reminder: Reminder): void;
  /** Adds to the count, or replaces it. */
  renderReminderAggregation(count: number, replacesCount?: boolean): void;
}

export interface ReminderTemplateModalParameters {
  mode: 'add' | 'change';
  /**
   * Required and complete, unlike in `ReminderModalParameters`, because a template always belongs
   * to a date field.
   */
  listElement: ListElement;
  listId: number;
  reminderTemplate?: ReminderTemplate | null;
}

/**
 * Both states travel together, so that a listener can compare them without keeping its own copy of
 * the old one.
 */
type TemplateChange = { oldTemplates: ReminderTemplate[]; newTemplates: ReminderTemplate[] };

/** The current user's default reminders for date fields. */
export interface ReminderTemplateService {
  init(): void;
  onChange(callback: (change?: TemplateChange) => void): Unsubscribe;
  triggerChange(change: TemplateChange): void;
  loadReminderTemplates(): Promise<ReminderTemplate[]>;
  getReminderTemplate(filter: { listId?: number; elementId?: number }): ReminderTemplate | undefined;
  addReminderAsTemplate(reminder: Reminder): PromiseLike<unknown>;
  openReminderTemplateModal(parameters: ReminderTemplateModalParameters): angular.IPromise<unknown>;
}

/**
 * The one part of an event that the methods below ask for, so native events, jQuery events and
 * plain objects all fit.
 */
type Preventable = { preventDefault(): void };

/** The reminders of an entry that have a fixed date. */
export interface ListEntryReminders {
  /** Updated every second. */
  now$: Observable<Moment>;
  absoluteReminders$: Observable<Reminder[]>;
  /**
   * `getCheckboxClassNames` and `isUpdateInProgress` take this list as a parameter, so the caller
   * has to pass the current value each time.
   */
  reminderUuidsWithPendingUpdate$: Observable<Uuid[]>;
  reminderUuidsWithPendingDeletion$: Observable<Uuid[]>;
  /**
   * The time is a parameter: a caller that passes each new value of `now$` gets class names that
   * fit the present second.
   */
  getReminderClassNames(parameters: { reminder: Reminder; now: Moment }): string[];
  getCheckboxClassNames(parameters: { reminder: Reminder; reminderUuidsWithPendingUpdate: Uuid[] }): string;
  isUpdateInProgress(parameters: { reminder: Reminder; reminderUuidsWithPendingUpdate: Uuid[] }): boolean;
  /**
   * The reminder may be missing here, unlike in `isUpdateInProgress`.
   */
  isDeletionInProgress(parameters: { reminder?: Reminder; reminderUuidsWithPendingDeletion: Uuid[] }): boolean;
  getTitleForReminder(reminder: Reminder): string;
  CreateAbsoluteReminderDialog(parameters?: { initialDateForAbsoluteReminder?: MomentInput }): angular.IPromise<DialogHandle>;
  EditAbsoluteReminderDialog(reminder: Reminder): angular.IPromise<DialogHandle>;
  toggleReminderChecked(event: Preventable, reminder: Reminder): Promise<void>;
  deleteReminder(parameters: { event?: Preventable; reminder: Reminder }): Promise<void>;
  /**
   * The owner has to call this at its end, because the logic is created without a scope from which
   * it could learn that.
   */
  destroy(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ReminderService: ReminderService;
    ReminderToastService: ReminderToastService;
    ReminderTemplateService: ReminderTemplateService;
    ReminderDialog: (parameters: ReminderModalParameters) => DialogHandle;
    ReminderTemplateDialog: (parameters: ReminderTemplateModalParameters) => DialogHandle;
    /**
     * Takes observables instead of values, so one instance can follow a change of the entry or the
     * list.
     */
    ListEntryRemindersLogic: (parameters: { listEntry$: Observable<ListEntry>; list$: Observable<List> }) => ListEntryReminders;
  }
}
