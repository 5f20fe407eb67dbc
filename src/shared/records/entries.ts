import type { CODES, TextType, ValueOf } from './codes';
import type { Timestamps } from './common';
import type { ListElement, PredefinedCategory } from './elements';
import type { FileRecord } from './files';
import type { FilterTree, OrderTerm } from './filters';
import type { Day, Duration, ShortId, Stamp, Uuid } from './scalars';
import type { User } from './users';
import type { List, Workspace } from './workspacesAndLists';

/** The values of each category. The key in the entry is `${element.uuid}_${suffix}`. */
export interface EntryValues {
  Textfield: { text: string | null; textType: TextType; searchText: string | null };
  Number: { number: number | null };
  Link: { link: string | null };
  /** A Stamp if it has a time, otherwise a Day. Either endDate or duration can be set. */
  Date: { date: Stamp | Day | null; endDate: Stamp | Day | null; hasTime: boolean | null; duration: Duration | null };
  Checkbox: { checked: boolean | null };
  /** The ids of the categories, and their records in the same order. */
  Categories: { categories: number[]; categories_sort: PredefinedCategory[] };
  Persons: { persons: number[]; persons_sort: User[] };
  Files: { files: number[]; filesData: FileRecord[] };
  References: { references: Uuid[]; references_sort: ReferencedEntry[] };
  Formula: { value: number | null; valueErrorMessage: string | null };
  Subentries: {
    /** The children in their order. */
    references: Uuid[];
    references_sort: ReferencedEntry[];
    /** The ancestors, starting at the top level. [] at the top level. */
    parents: Uuid[];
    /** The position in the tree, for example "000002.000001". */
    path: string;
    /** Inherited from the parent. Defaults to false. */
    connected: boolean;
    /** The order at the top level. Null below it. */
    sortOrder: number | null;
  };
  Dependencies: {
    /** Entries that this one depends on. */
    references: Uuid[];
    references_sort: ReferencedEntry[];
    milestone: boolean | null;
    /** Keyed by uuid. The default is sf without a lag. */
    tags: Record<Uuid, DependencyTag>;
  };
  /** "root.segment.segment" or null. */
  Hierarchy: { hierarchy: string | null };
}

export interface DependencyTag {
  /** The point of this entry, then that of the other one: s for start, f for finish. */
  type: 'fs' | 'ss' | 'sf' | 'ff';
  lag: Duration;
  text: string;
}

/** The short form of an entry inside another one. */
export interface ReferencedEntry {
  id?: number;
  uuid: Uuid;
  shortId?: ShortId;
  listId: number;
  displayString?: string;
  deprecated_at?: Stamp | null;
  /** Set if the caller may not see the entry. Only listId and uuid are sent then. */
  ACCESS_DENIED?: true;
}

export interface Checklist {
  uuid: Uuid;
  name: string;
  items: { uuid?: Uuid; text: string; checked: boolean }[];
  shouldCheckedItemsBeHidden: boolean;
}

/** Links an entry to its recurrence rule. */
export interface Occurrence {
  ruleId: number;
  /** 0, 1, 2 ... */
  sequence: number;
  /** Missing if the occurrence is only computed, and not stored as an entry yet. */
  id?: number;
  state?: 'taskDone';
}

/** The origin of a moved or copied entry. */
interface EntryOrigin {
  id?: number;
  uuid?: Uuid;
  shortId?: ShortId;
  listId?: number;
  displayString?: string;
  listShortId?: ShortId;
  listName?: string;
  listEntryShortId?: ShortId;
  listEntryDisplayString?: string;
  /** True if it was moved, false if it was copied. */
  isListEntryDeprecated?: boolean;
}

/** Where an entry is that was moved to another list. */
export interface MovedEntry {
  listShortId: ShortId;
  listName: string;
  entryAllId: ShortId;
}

export interface EntryColumns extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  listId: number;
  /** The text of the title field. */
  displayString: string;
  /** The manual position in the list. It increases from top to bottom, and can be a fraction. */
  sortOrder: number;
  created_by: number | null;
  updated_by: number | null;
  deprecated_by: number | null;
  created_by_displayname: string | null;
  updated_by_displayname: string | null;
  deprecated_by_displayname?: string | null;
  /** True for an archived entry that has been moved to another list, where it has a new uuid. */
  isMoved?: boolean;
  /** True if such an entry was deleted for good. Only its title is left, for those that refer to it, and the archive does not show it. */
  isErased?: boolean;
  /** In the response to a change of such an entry: where the change was also made. */
  changedIn?: MovedEntry;
  /** True in the response to a new entry that its creator cannot see, because the access to the list is restricted. */
  isWithheld?: boolean;
  checklists: Checklist[];
  comment_count: number;
  occurrence: Occurrence | null;
  /** For imported, moved or copied entries: who has done that, and the original timestamps. */
  originProvider?: string | null;
  originData?: EntryOrigin | null;
  origin_created_at?: Stamp | null;
  origin_updated_at?: Stamp | null;
}

type PartsOf<Values> = Values extends unknown ? keyof Values : never;
/** For example "text", "date", "categories" or "references_sort". */
export type ValuePart = PartsOf<EntryValues[keyof EntryValues]>;
export type ValueOfPart<Part extends ValuePart> = Extract<EntryValues[keyof EntryValues], Record<Part, unknown>>[Part];
/** The values of an entry by their keys. All of them are optional. */
export type ValuesByKey = { [Part in ValuePart as `${string}_${Part}`]: ValueOfPart<Part> | null | undefined };

/** The fixed columns and the values of an entry. For the keys of the values, see EntryValues. */
export type ListEntry = Pick<EntryColumns, keyof EntryColumns> & { [valueKey: `${string}_${string}`]: unknown };

/** A new entry as sent by the client: its uuid and the values that the user has entered. */
export type NewEntry = Partial<Pick<EntryColumns, 'created_at' | 'checklists'>> & {
  uuid: Uuid;
  /** A number, or one end of the list. Defaults to the user's setting, or else to "lowest". */
  sortOrder?: number | 'highest' | 'lowest';
} & { [valueKey: `${string}_${string}`]: unknown };

/**
 * By the uuid of an entry, or the id of a list or workspace, the values of texts with both versions of a paragraph: before and after the
 * caller's change. An undo restores the version of the other user.
 */
export type TextsOfBoth = Record<Uuid, Record<'before' | 'saved', Record<string, unknown>>>;

/** The response to changes with ?include=entries. */
export interface EntryChange {
  /** Null if the entry no longer exists. */
  entry: ListEntry | null;
  /** All other entries that have changed. Null means that the client must reload the list. */
  entries: ListEntry[] | null;
  /** Somebody else has changed the same paragraph of a text. Both versions are stored, one below the other. */
  textsOfBoth?: TextsOfBoth;
  /** Entries that the caller can no longer see because of the change, since the access to the list is restricted. */
  withheldUuids?: Uuid[];
}

/** The response to the undo of a step that the server remembers. */
export interface UndoneStep {
  /** All entries that the undo has changed, also in other lists. */
  entries: ListEntry[];
  /** Entries that the undo has spared, because somebody has changed them since the step. */
  kept?: { uuids: Uuid[]; listName: string };
}

export interface Totals {
  /** All live entries. */
  total: number;
  /** The live entries that match the filter. */
  filteredTotal: number;
}

export interface ListViewData {
  listEntries: ListEntry[];
  countData: Totals;
  /** Only for task lists. */
  countDataPerGroup?: { todo: Totals; done: Totals };
}

/** Contains the ids of its column and section under `${uuid}_categories` or `${uuid}_persons`. */
export type BoardCount = Totals & { [valueKey: `${string}_categories` | `${string}_persons`]: number[] };
export type BoardSum = { aggregation: number; filteredAggregation: number } & {
  [valueKey: `${string}_categories` | `${string}_persons`]: number[];
};

export interface BoardTotals {
  kanbanCountData: Totals & { totalPerCell: BoardCount[]; totalPerColumn: BoardCount[]; totalPerSection: BoardCount[] };
  /** The arrays are empty if no sum was requested. */
  kanbanAggregationData: { aggregationsPerCell: BoardSum[]; aggregationsPerColumn: BoardSum[]; aggregationsPerSection: BoardSum[] };
}

export interface BoardData extends BoardTotals {
  /** The first entries of every cell, in board order. */
  kanbanData: ListEntry[];
  elementX: ListElement;
  elementY: ListElement | null;
  /** The stored order comes first, then single values, then existing combinations. */
  kanbanSortedCategoryIdsX: number[][];
  kanbanSortedCategoryIdsY: number[][];
}

/** The keys are `${uuid}_number_agg` for Number and Formula, and `${uuid}_agg` for others. */
export interface TableAggregations extends Totals {
  aggregateBefore: Record<string, number>;
  aggregateAfter: Record<string, number>;
  /** after / before * 100 with two decimals, or 100 if before is 0. */
  aggregatePercent: Record<string, number>;
  /** The matching entries. Only if archived entries were requested. */
  archivedUuids?: Uuid[];
  /** Those of them that were moved to another list. */
  movedUuids?: Uuid[];
}

export interface GraphData extends Totals {
  list: List;
  graphData: { date?: string; groupName?: string; [identifier: string]: number | string | undefined }[];
  minAndMaxValues: { min: Stamp | null; max: Stamp | null };
}

export interface EntrySource {
  listId: number;
  filter?: FilterTree | Record<string, never> | null;
  orderBy?: OrderTerm[] | OrderTerm | null;
  /** The values that are needed. If every source names them, the response contains columns instead of entries. */
  valueKeys?: string[] | null;
}

/**
 * Some values of the entries in a list, as one array per key. Separate entries would repeat the long keys, which makes the response
 * several times as large and slow.
 */
export interface ValueColumns {
  listId: number;
  /** Contains "uuid", "sortOrder" and the keys of the values. Missing values are null. */
  columns: Record<string, unknown[]>;
}

export interface CalendarSource {
  listId: number;
  dateElementId: number;
  filter?: FilterTree | null;
}

/** The keys of the totals are days. The objects may be empty. */
export interface CalendarTotals {
  listEntriesTotalPerDay: Record<Day, number>;
  listEntriesFilteredTotalPerDay: Record<Day, number>;
}

export interface CalendarData extends CalendarTotals {
  /** All entries that overlap the range. */
  listEntries: ListEntry[];
  /**
   * The occurrences in the range that are not stored yet. They are copies of the entry with other dates, and without an id in
   * occurrence.
   */
  virtualOccurrences: ListEntry[];
}

export interface SearchResult {
  /** Sorted by relevance. */
  listEntries: ListEntry[];
  thereAreMoreResults: boolean;
  lists?: List[];
  /** The fields of all lists that the entries belong to. */
  listElements?: ListElement[];
  workspaces?: Workspace[];
}

export interface RecurrenceRule extends Timestamps {
  id: number;
  listId: number;
  elementId: number;
  /** auto: computed from the start date. task: computed from the current occurrence. */
  type: 'auto' | 'task';
  dateTimeStart: Stamp | null;
  frequency: ValueOf<typeof CODES.recurrence.frequencies>;
  interval: number;
  /** nth is 1 for the first and -1 for the last such weekday of the month. */
  byDay?: { weekday: 'MO' | 'TU' | 'WE' | 'TH' | 'FR' | 'SA' | 'SU'; nth?: 1 | -1 }[];
  byMonthDay?: number[];
  /**
   * The day of the month, if not every month has it: shorter ones have the occurrence on their last day. Rules that were made before this
   * was added leave these months out.
   */
  dayOrLast?: number;
  /** Inclusive. Either until or count can be set. */
  until?: Day;
  count?: number;
  timezone: string;
}
