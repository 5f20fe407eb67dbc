import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { ListFilterTerm, ListFilterTermModus } from '../../collection/contracts';
import type { Moment } from '../../shared/dateTime';
import type { Duration, ElementCategory, FileRecord, FilterTree, List, ListElement, ListEntry, TextType, Uuid } from '../../shared/records';
import type { DialogHandle, DialogSubject, TextDraft, TextEdit, TextValue } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { DateEditResult, LateText } from './values';

export interface DateEditParameters {
  title: string;
  date?: Moment | null;
  minDate?: Moment | null;
  endDate?: Moment | null;
  duration?: Duration | null;
  /** Defaults to true. */
  hasTime?: boolean | null;
  reminder?: { offset: Duration } | null;
  showHasTime?: boolean;
  showEndDate?: boolean;
  showDuration?: boolean;
  showReminder?: boolean;
  showClearDate?: boolean;
  /** Shown instead of the date, for a text that is no date. */
  text?: string;
  /** Called with such a text when the dialog is submitted. Without it, the dialog stays open. */
  onUnreadable?: (text: string) => void;
}

export interface RichTextParameters {
  title: string;
  /** The entry or other record that the text belongs to. */
  about?: DialogSubject;
  /**
   * Starts to edit a stored text (`TextEditing`) when the dialog opens. The dialog saves the text itself, and shows the changes of others
   * with the given function.
   */
  startEdit: (scope: angular.IScope, show: (text: TextValue) => void) => TextEdit;
  /** Opens the dialog again with the discarded text, if the next key is Ctrl+Z. */
  reopen?: (draft: TextDraft) => void;
  defaultTextType: TextType;
  allowSwitchingTextType?: boolean;
  uploadFile?: (parameters: { file: File }) => PromiseLike<Partial<FileRecord> | undefined>;
  /** Adds what arrives after the dialog has returned its text. */
  addText?: (late: LateText) => void;
  /** Whether to show the formatting buttons. Defaults to true. */
  showButtons?: boolean;
  /** Replaces the class names of the full-size window. */
  dialogClassNames?: string[];
}

export type { TextValue };

/** A link to a list, entry or file in this app. */
export interface InlineLink {
  linkName: string;
  linkUrl: string;
  isImage: boolean;
}

export interface SelectReferenceParameters {
  childList: List;
  childListElements?: readonly ListElement[];
  dialogTitle?: string;
  allowCreation?: boolean;
  excludedUUIDs?: readonly Uuid[];
  hiddenListElementUuids?: readonly Uuid[];
  filter?: FilterTree | null;
  /** What the search line contains at first. */
  search?: string;
  createEntry?: (parameters: { listElements: readonly ListElement[]; listEntryPrototype: Partial<ListEntry> }) => PromiseLike<ListEntry>;
  onUntitledCreated?: (entry: ListEntry) => void;
  /** Called with the entry that Enter takes in the search, which then stays open for the next one, unless `takesOne` is set. */
  addEntry?: (entry: ListEntry) => PromiseLike<unknown>;
  takesOne?: boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    // In the lazy module "tavrin.dialogs".
    DateEditDialog: (parameters: DateEditParameters) => DialogHandle<DateEditResult>;
    /** Selects a day without a time. The user can only remove it with `showClearDate`. */
    SelectDayDialog: (
      parameters: Pick<DateEditParameters, 'title' | 'minDate' | 'showClearDate'> & { date?: Moment | Date | string | null },
    ) => DialogHandle<DateEditResult>;
    RichTextEditorDialog: (parameters: RichTextParameters) => DialogHandle<{ text: string; textType: TextType; defaultTextType: TextType }>;
    /** Resolves to true if the user's own text replaces the current one. If the dialog is cancelled, both are kept. */
    ChangedTextDialog: (parameters: { own: TextValue; present: TextValue }) => DialogHandle<boolean>;
    /** Defaults to the list and entry of the route. */
    RichTextAddTavrinInlineDialog: (parameters?: { initialText?: string; list?: List; listEntry?: ListEntry }) => DialogHandle<InlineLink>;
    RichTextChooseFileDialog: (parameters: { list: List; listEntry: ListEntry }) => DialogHandle<FileRecord>;
    SelectReferenceDialog: (parameters: SelectReferenceParameters) => DialogHandle<ListEntry>;
    CreateListElementDialog: (parameters: {
      list: List;
      elements: readonly ListElement[];
      selectableElementcategories?: readonly ElementCategory[];
      initialElementcategoryName?: string;
    }) => DialogHandle<ListElement>;
    ElementDetailsDialog: (parameters: {
      list: List;
      elements: readonly ListElement[];
      element: ListElement;
      /** The entry from whose details the dialog is opened. */
      entry?: ListEntry;
      onlyShowMinimalElementSettings?: boolean;
    }) => DialogHandle<ListElement>;
    ListElementsDialog: (parameters: { list$: ReadOnlyObservableValue<List> }) => DialogHandle;
    /** Lets the user restore or permanently delete removed fields. */
    DeprecatedListElementsDialog: (parameters: { list$: ReadOnlyObservableValue<List> }) => DialogHandle;
    /** Converts a field into one of another type. Loads the module "tavrin.controls.settings". */
    MigrateListElementDialog: (parameters: {
      list: List;
      listElement: ListElement;
      listElements: readonly ListElement[];
      elementCategory: ElementCategory;
    }) => DialogHandle;
    ListElementHeaderDialog: (parameters: {
      list: List;
      view: ViewModel;
      listElement: ListElement;
      listElements: readonly ListElement[];
      filterTree?: FilterTree | null;
      listEntriesFilteredTotal?: number;
    }) => DialogHandle;
    SwitchVisibleElementsDialog: (parameters: { elements: readonly ListElement[]; view: ViewModel; title?: string }) => DialogHandle;
    DependencySettingsDialog: (parameters: {
      list: List;
      listElement: ListElement;
      sourceListEntry: ListEntry;
      targetListEntry: ListEntry;
    }) => DialogHandle;

    // In the lazy module "tavrin.controls.filter".
    AddFilterTermDialog: (parameters: {
      elements: readonly ListElement[];
      includeTermToFilterAllElements?: boolean;
    }) => DialogHandle<{ key: string; name: string; element: ListElement }>;
    SelectFilterModusDialog: (parameters: {
      filterTerm: ListFilterTerm;
    }) => DialogHandle<{ key: string; negated: boolean; modus: ListFilterTermModus }>;
  }
}
