import type { CODES, TextType, ValueOf } from './codes';
import type { Timestamps } from './common';
import type { ListElement, PredefinedCategory } from './elements';
import type { FileRecord } from './files';
import type { FilterTree, OrderTerm } from './filters';
import type { Day, Duration, ShortId, Stamp, Uuid } from './scalars';
import type { User } from './users';
import type { List, Workspace } from './workspacesAndLists';

/** Values by category. The key in the entry is `${element.uuid}_${suffix}`. */
export interface EntryValues {
  Textfield: { text: string | null; textType: TextType; searchText: string | null };
  Number: { number: number | null };
  Link: { link: string | null };
  /** Stamp with time, Day without. At most one of endDate and duration. */
  Date: { date: Stamp | Day | null; endDate: Stamp | Day | null; hasTime: boolean | null; duration: Duration | null };
  Checkbox: { checked: boolean | null };
  /** Category ids, and their records in the same order. */
  Categories: { categories: number[]; categories_sort: PredefinedCategory[] };
  Persons: { persons: number[]; persons_sort: User[] };
  Files: { files: number[]; filesData: FileRecord[] };
  References: { references: Uuid[]; references_sort: ReferencedEntry[] };
  Formula: { value: number | null; valueErrorMessage: string | null };
  Subentries: {
    /** Children in order. */
    references: Uuid[];
    references_sort: ReferencedEntry[];
    /** Ancestors from the top down; [] at the top. */
    parents: Uuid[];
    /** Place in the tree: "000002.000001". */
    path: string;
    /** Taken from the parent; false unless said otherwise. */
    connected: boolean;
    /** Order at the top level; null below it. */
    sortOrder: number | null;
  };
  Dependencies: {
    /** Entries that this one depends on. */
    references: Uuid[];
    references_sort: ReferencedEntry[];
    milestone: boolean | null;
    /** Per referenced uuid; none means sf without lag. */
    tags: Record<Uuid, DependencyTag>;
  };
  /** "root.segment.segment", or null. */
  Hierarchy: { hierarchy: string | null };
}

export interface DependencyTag {
  /** Point of this entry, then of the other one: s start, f finish. */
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
  /** The caller may not see that entry; nothing but listId and uuid is sent. */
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
  /** Absent: computed, not stored as an entry yet. */
  id?: number;
  state?: 'taskDone';
}

/** Where a moved or copied entry comes from. */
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
  /** True: moved; false: copied. */
  isListEntryDeprecated?: boolean;
}

export interface EntryColumns extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  listId: number;
  /** Text of the primary element. */
  displayString: string;
  /** Manual place in the list, fractions allowed; rises from top to bottom. */
  sortOrder: number;
  created_by: number | null;
  updated_by: number | null;
  deprecated_by: number | null;
  created_by_displayname: string | null;
  updated_by_displayname: string | null;
  deprecated_by_displayname?: string | null;
  checklists: Checklist[];
  comment_count: number;
  occurrence: Occurrence | null;
  /** Import, move or copy: who brought it, and the times at the origin. */
  originProvider?: string | null;
  originData?: EntryOrigin | null;
  origin_created_at?: Stamp | null;
  origin_updated_at?: Stamp | null;
}

type PartsOf<Values> = Values extends unknown ? keyof Values : never;
/** "text", "date", "categories", "references_sort" and so on. */
export type ValuePart = PartsOf<EntryValues[keyof EntryValues]>;
export type ValueOfPart<Part extends ValuePart> = Extract<EntryValues[keyof EntryValues], Record<Part, unknown>>[Part];
/** The values of an entry under their keys. It may lack any of them. */
export type ValuesByKey = { [Part in ValuePart as `${string}_${Part}`]: ValueOfPart<Part> | null | undefined };

/** Fixed columns, then one key per value: see EntryValues. */
export type ListEntry = Pick<EntryColumns, keyof EntryColumns> & { [valueKey: `${string}_${string}`]: unknown };

/** A new entry as sent: its uuid, what the user entered, nothing computed. */
export type NewEntry = Partial<Pick<EntryColumns, 'created_at' | 'checklists'>> & {
  uuid: Uuid;
  /** A number, or which end of the list; absent: the user's setting, else "lowest". */
  sortOrder?: number | 'highest' | 'lowest';
} & { [valueKey: `${string}_${string}`]: unknown };

/** Answer with ?include=entries. */
export interface EntryChange {
  /** Null: it no longer exists. */
  entry: ListEntry | null;
  /** Every other entry that the change touched; null: read the list again. */
  entries: ListEntry[] | null;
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
  /** Task lists only. */
  countDataPerGroup?: { todo: Totals; done: Totals };
}

/** Tagged with the ids of its column (and section) under `${uuid}_categories` or `${uuid}_persons`. */
export type BoardCount = Totals & { [valueKey: `${string}_categories` | `${string}_persons`]: number[] };
export type BoardSum = { aggregation: number; filteredAggregation: number } & {
  [valueKey: `${string}_categories` | `${string}_persons`]: number[];
};

export interface BoardTotals {
  kanbanCountData: Totals & { totalPerCell: BoardCount[]; totalPerColumn: BoardCount[]; totalPerSection: BoardCount[] };
  /** Empty arrays when no sum was asked. */
  kanbanAggregationData: { aggregationsPerCell: BoardSum[]; aggregationsPerColumn: BoardSum[]; aggregationsPerSection: BoardSum[] };
}

export interface BoardData extends BoardTotals {
  /** The first entries of every cell, in board order. */
  kanbanData: ListEntry[];
  elementX: ListElement;
  elementY: ListElement | null;
  /** Stored order first, then single values, then combinations that occur. */
  kanbanSortedCategoryIdsX: number[][];
  kanbanSortedCategoryIdsY: number[][];
}

/** Keys: `${uuid}_number_agg` for Number and Formula, `${uuid}_agg` for others. */
export interface TableAggregations extends Totals {
  aggregateBefore: Record<string, number>;
  aggregateAfter: Record<string, number>;
  /** after / before * 100, two decimals; 100 when before is 0. */
  aggregatePercent: Record<string, number>;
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
  /** The values that are read of the entries. Where every source names them, the response holds columns in place of entries. */
  valueKeys?: string[] | null;
}

/**
 * Some values of the entries of one list, each in the order of the entries. Written out entry by entry, with the long keys of the
 * fields in each, they take several times the room, and the time to send and to read it.
 */
export interface ValueColumns {
  listId: number;
  /** "uuid", "sortOrder" and the keys of the values. What an entry lacks is null. */
  columns: Record<string, unknown[]>;
}

export interface CalendarSource {
  listId: number;
  dateElementId: number;
  filter?: FilterTree | null;
}

/** Keys of the totals: Day. Empty objects will do. */
export interface CalendarTotals {
  listEntriesTotalPerDay: Record<Day, number>;
  listEntriesFilteredTotalPerDay: Record<Day, number>;
}

export interface CalendarData extends CalendarTotals {
  /** Every entry that touches the range. */
  listEntries: ListEntry[];
  /** Occurrences in the range that are not stored yet: the entry with its dates moved, no id in occurrence. */
  virtualOccurrences: ListEntry[];
}

export interface SearchResult {
  /** Best first. */
  listEntries: ListEntry[];
  thereAreMoreResults: boolean;
  lists?: List[];
  /** All elements of every list named. */
  listElements?: ListElement[];
  workspaces?: Workspace[];
}

export interface RecurrenceRule extends Timestamps {
  id: number;
  listId: number;
  elementId: number;
  /** auto: counted from the start; task: from the current occurrence. */
  type: 'auto' | 'task';
  dateTimeStart: Stamp | null;
  frequency: ValueOf<typeof CODES.recurrence.frequencies>;
  interval: number;
  /** nth 1 or -1: first or last such weekday of the month. */
  byDay?: { weekday: 'MO' | 'TU' | 'WE' | 'TH' | 'FR' | 'SA' | 'SU'; nth?: 1 | -1 }[];
  byMonthDay?: number[];
  /** Inclusive. At most one of until and count. */
  until?: Day;
  count?: number;
  timezone: string;
}
