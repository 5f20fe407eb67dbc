import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { Duration, List, ListElement, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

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

declare module '../../framework/injectables' {
  interface Injectables {
    ReminderService: ReminderService;
    ReminderToastService: { init(): void };
    ReminderTemplateService: ReminderTemplateService;
    ListEntryRemindersLogic: (parameters: {
      listEntry$: ReadOnlyObservableValue<ListEntry | null | undefined>;
      list$: ReadOnlyObservableValue<List | null | undefined>;
    }) => {
      absoluteReminders$: ReadOnlyObservableValue<ReminderOnPage[]>;
      CreateAbsoluteReminderDialog(parameters?: { initialDateForAbsoluteReminder?: any }): DialogHandle;
      destroy(): void;
    };
  }
}
