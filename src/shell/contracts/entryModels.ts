/*
 * Types the models for the entries of a list, for a single entry and for entries across lists.
 * Loading methods return promises of data. Methods typed with `Builds` change nothing themselves:
 * they return a description that takes effect only when it is passed to `dispatch`. Subscriptions
 * report changes and return a function that ends them, which the subscriber must keep and call.
 */
import type { LoaderParameters } from '../../sdk/contracts';
import type {
  ActivityPage,
  BoardData,
  BoardTotals,
  CalendarData,
  CalendarTotals,
  CurrentUser,
  ElementCategory,
  FilterTree,
  ListElement,
  ListEntry,
  ListViewData,
  SearchResult,
  TableAggregations,
  TagAssignment,
  Totals,
  User,
  ValueColumns,
} from '../../shared/records';
import type { Renumbering } from '../../shared/utils/entries/renumbering';
import type { Broadcasts, Builds, Changes, Load, Subscribe } from './modelParts';
import type { ActionParams } from './sdkClient';

/**
 * Archived or moved entries arrive in the inherited `removed`, permanently deleted ones in
 * `deleted`. A page that drops vanished entries must handle both. Each array can be missing or
 * null, so check before iterating.
 */
export interface EntryChanges extends Changes<ListEntry> {
  /** Permanently deleted items. */
  deleted?: ListEntry[] | null;
  /** Only for pages that observe the tree with `followTree`. See `withRenumbered`. */
  renumbered?: Renumbering;
}

export interface EntriesModel {
  load: Load<ListEntry[], LoaderParameters['LIST_ENTRIES.load']>;
  count: Load<Totals, LoaderParameters['LIST_ENTRIES.count']>;
  loadViaUUID: Load<ListEntry[], LoaderParameters['LIST_ENTRIES.loadViaUUID']>;
  /**
   * The result is typed as unknown, so callers must narrow it before reading members.
   */
  search: Load<unknown, LoaderParameters['LIST_ENTRIES.search']>;
  luceneSearch: Load<unknown, LoaderParameters['LIST_ENTRIES.luceneSearch']>;
  luceneSearchSubentries: Load<
    { entries: ListEntry[]; matchedEntries: Record<string, ListEntry[]> },
    LoaderParameters['LIST_ENTRIES.luceneSearchSubentries']
  >;
  /**
   * Resolves with one entry, although the other plain loads here resolve with arrays.
   */
  loadEntryUsingAllId: Load<ListEntry, LoaderParameters['LIST_ENTRIES.loadEntryUsingAllId']>;
  loadAggregationsForTableView: Load<TableAggregations, LoaderParameters['LIST_ENTRIES.loadAggregationsForTableView']>;
  loadAggregationsForKanbanView: Load<BoardTotals, LoaderParameters['LIST_ENTRIES.loadAggregationsForKanbanView']>;
  loadForListView: Load<ListViewData, LoaderParameters['LIST_ENTRIES.loadForListView']>;
  loadForKanbanView: Load<BoardData, LoaderParameters['LIST_ENTRIES.loadForKanbanView']>;
  /**
   * Takes its parameters from the SDK's loader and answers with a promise; `applyFilterSync` gets
   * all its data from the caller instead.
   */
  applyFilter: Load<ListEntry[], LoaderParameters['LIST_ENTRIES.applyFilter']>;
  /** Returns a copy of the entry with values that match the filter, if possible. */
  tryToMatchFilter: Load<ListEntry, LoaderParameters['LIST_ENTRIES.tryToMatchFilter']>;
  /** Returns the matching entries synchronously, without the SDK. */
  applyFilterSync(params: {
    /**
     * Read-only, like the returned array, so neither may be sorted or changed in place.
     */
    listEntries: readonly ListEntry[];
    /**
     * Null is accepted, so callers without a filter need no special case.
     */
    filter: FilterTree | null;
    listElements: readonly ListElement[];
    elementcategories: readonly ElementCategory[];
    /** Null for visitors. */
    currentUser: CurrentUser | null;
    userTagAssignments?: readonly TagAssignment[] | null;
  }): readonly ListEntry[];
  /**
   * The callback receives a set of changes, not the full list, so a page must merge them into the
   * entries it already holds. When `onReloadNeeded` fires, merging is not enough.
   */
  subscribe: Subscribe<EntryChanges>;
  /** Called when too much has changed to report single changes. Load the entries again. */
  onReloadNeeded: Subscribe<User | undefined>;
  copy: Builds<'COPY_LIST_ENTRIES'>;
  moveListEntriesToList: Builds<'MOVE_LIST_ENTRIES_TO_LIST'>;
  bulkAction: Builds<'BULK_ACTION_LIST_ENTRIES'>;
  adjustDatesForDependencies: Builds<'ADJUST_DATES_FOR_DEPENDENCIES'>;
  /** Pass the activity whose change is undone as `undone` to `dispatch`. */
  undoStep: Builds<'UNDO_LIST_ENTRIES_STEP'>;
  /**
   * No key is filled in by the model here, unlike in `EntryModel.deprecate`, so the caller must
   * supply every required key of the payload.
   */
  deprecate: Builds<'DEPRECATE_LIST_ENTRIES'>;
  delete: Builds<'DELETE_LIST_ENTRIES'>;
  restore: Builds<'RESTORE_LIST_ENTRIES'>;
  saveVolatileSortOrder: Builds<'SAVE_VOLATILE_LIST_SORT_ORDER'>;
  /**
   * Not typed with `Builds`: any objects are accepted, so the compiler does not check the fields
   * of the new entries. The result still has to be dispatched.
   */
  create(entries: readonly object[]): ActionParams;
}

/**
 * Works on one entry at a time. The inherited broadcast members exchange messages with other
 * clients showing the same resource; they are separate from `subscribe`, which reports changes of
 * the record.
 */
export interface EntryModel extends Broadcasts {
  load: Load<ListEntry, LoaderParameters['LIST_ENTRY.load']>;
  loadActivities: Load<ActivityPage, LoaderParameters['LIST_ENTRY.loadActivities']>;
  /**
   * Delivers the entry itself instead of a set of changes, so the callback can replace its copy.
   */
  subscribe: Subscribe<ListEntry>;
  create: Builds<'CREATE_LIST_ENTRY'>;
  submit: Builds<'SUBMIT_LIST_ENTRY_FORM'>;
  createSubentry: Builds<'CREATE_SUBENTRY'>;
  createSubentries: Builds<'CREATE_SUBENTRIES_BULK'>;
  update: Builds<'UPDATE_LIST_ENTRY'>;
  updatePath: Builds<'UPDATE_PATH_OF_LIST_ENTRY'>;
  /**
   * The model adds `deprecated_at` itself, so that key becomes optional for the caller. For
   * example, if a payload required only `id` and `deprecated_at`, passing `{ id: 5 }` would
   * compile, while leaving out `id` would not.
   */
  deprecate: Builds<'DEPRECATE_LIST_ENTRY', 'deprecated_at'>;
  delete: Builds<'DELETE_LIST_ENTRY'>;
  restore: Builds<'RESTORE_LIST_ENTRY'>;
  reorder: Builds<'REORDER_LIST_ENTRY'>;
  addFiles: Builds<'ADD_FILES_TO_LIST_ENTRY'>;
  updateFile: Builds<'UPDATE_LIST_ENTRY_FILE'>;
  uploadFile: Builds<'UPLOAD_FILE_FOR_LIST_ENTRY'>;
  deprecateFile: Builds<'DEPRECATE_LIST_ENTRY_FILE'>;
  updateChecklists: Builds<'UPDATE_CHECKLISTS_OF_LIST_ENTRY'>;
  convertChecklistToSubentries: Builds<'CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES'>;
}

/**
 * Contains only loading methods. It offers no subscription and builds no actions, so changes to
 * the loaded entries go through the other two models.
 */
export interface GlobalEntriesModel {
  search: Load<SearchResult, LoaderParameters['GLOBAL_ENTRIES.search']>;
  luceneSearch: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.luceneSearch']>;
  luceneSearchSubentries: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.luceneSearchSubentries']>;
  /**
   * Resolves with an object that holds the entries and a total, not with a bare array as
   * `EntriesModel.load` does.
   */
  load: Load<{ listEntries: ListEntry[]; filteredTotal: number }, LoaderParameters['GLOBAL_ENTRIES.load']>;
  loadColumns: Load<{ columns: ValueColumns[] }, LoaderParameters['GLOBAL_ENTRIES.loadColumns']>;
  loadForCalendarView: Load<CalendarData, LoaderParameters['GLOBAL_ENTRIES.loadForCalendarView']>;
  loadAggregationsForCalendarView: Load<CalendarTotals, LoaderParameters['GLOBAL_ENTRIES.loadAggregationsForCalendarView']>;
  loadForTagsView: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.loadForTagsView']>;
  loadForAssignmentsView: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.loadForAssignmentsView']>;
  /**
   * Without type arguments, `Load` has void parameters, which `Argument` turns into an empty list.
   * Passing anything is therefore a compile error, and the result is unknown.
   */
  loadStatisticsForPemmoApp: Load;
  loadDataForPemmoAppWidget: Load;
  loadStatisticsForQuilloryApp: Load;
  loadAggregationsForCorvanoDashboard: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.loadAggregationsForCorvanoDashboard']>;
  /**
   * Takes no arguments, unlike the dashboard method above, which has loader parameters.
   */
  loadAggregationsForSelvaroDashboard: Load;
  loadVirtualCategories: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.loadVirtualCategories']>;
  loadStatisticsForFormsApp: Load;
}
