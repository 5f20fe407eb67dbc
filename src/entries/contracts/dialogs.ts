import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { MomentInput } from '../../shared/dateTime';
import type { Activity, Checklist, List, ListElement, ListEntry, RecurrenceRule, Uuid } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { FilterOrTree, ListsOfWorkspace, SetValueResult } from '../../workspaces/contracts';
import type { OpenedEntry } from './entries';

/** A date as picked by the user: date objects, strings or Moment.js values. */
export interface EntryDate {
  date: MomentInput;
  hasTime: boolean;
  endDate?: MomentInput;
  /** A number and a unit, separated by a space. */
  duration?: string | null;
}

/** A file on the phone to attach to a new entry. */
export interface EntryFile {
  uri: string;
  fileName: string;
  mimetype: string;
}

type MaybePromise<Value> = Value | PromiseLike<Value>;

export interface GlobalAddEntryParameters {
  /** By default, it contains the list's own name for an entry. */
  title?: string;
  selectedList?: List | null;
  showListSelection?: boolean;
  recentLists?: readonly List[] | ReadOnlyObservableValue<readonly List[]>;
  getWorkspacesWithLists?: () => readonly ListsOfWorkspace[];
  /** Observables are used directly, so the caller sees what the user enters. */
  text$?: string | ObservableValue<string>;
  date$?: EntryDate | ObservableValue<EntryDate>;
  files$?: EntryFile[] | ObservableValue<EntryFile[]>;
  getListEntryDefaults?: (parameters: { list: List }) => MaybePromise<Partial<ListEntry>>;
  getDateElementForList?: (list: List) => MaybePromise<ListElement | null | undefined>;
  getFilterForList?: (parameters: { listId: number }) => MaybePromise<FilterOrTree | null | undefined>;
  closeOnEscape?: boolean;
  closeOnClickOutside?: boolean;
  closeOnStateChange?: boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Asks how to duplicate a field. */
    CopyElementDialog: (parameters: { listElement: ListElement }) => DialogHandle<{
      newElementParams: { name: string };
      copyEntryValues: boolean;
    }>;

    // In the lazy module "tavrin.dialogs".
    EntryDetailsDialog: (parameters: {
      list: List;
      listEntry: OpenedEntry;
      reloadListEntry?: boolean;
      replyToActivity?: Activity | null;
      editTitle?: boolean;
      closeOnStateChange?: boolean;
      collapsed?: boolean;
      scrollDownInitially?: boolean;
    }) => DialogHandle;
    /** The entry details in editions that show entries as tasks. */
    TaskDetailsDialog: Injectables['EntryDetailsDialog'];
    GlobalAddEntryDialog: (parameters?: GlobalAddEntryParameters) => DialogHandle<ListEntry>;
    MoveEntriesDialog: (parameters: {
      list: List;
      listEntryUuids?: readonly Uuid[];
      filter?: FilterOrTree | null;
      shouldMoveAll?: boolean;
      copyEntries?: boolean;
      /** The list that is chosen at first. By default, it is the last one that entries were moved to. */
      targetList?: List;
    }) => DialogHandle;
    PrintEntriesDialog: (parameters: { list: List; listEntries: readonly ListEntry[] }) => DialogHandle;
    PrintEntryDialog: (parameters: { list: List; listEntry: ListEntry }) => DialogHandle;
    SetValueDialog: (parameters: {
      list?: List;
      listElements: readonly ListElement[];
      selectedListElement?: ListElement;
      numberOfSelectedListEntries: number;
      filteredItemCount: number;
    }) => DialogHandle<SetValueResult>;
    RecurrenceRuleDialog: (parameters: { list: List; rule: RecurrenceRule; entry: ListEntry }) => DialogHandle;
    CreateRecurrenceRuleDialog: (parameters: {
      list: List;
      elements: readonly ListElement[];
      entry: ListEntry;
      dateElement?: ListElement;
    }) => DialogHandle | undefined;
    ChecklistOptionsDialog: (parameters: {
      checklist: Checklist;
      list: List;
      listEntry: ListEntry;
      updateChecklist: (modify: (checklist: Checklist) => Checklist) => unknown;
      deleteChecklist: () => unknown;
    }) => DialogHandle;
  }
}
