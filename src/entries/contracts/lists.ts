import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { List, ListElement, ListEntry, Workspace } from '../../shared/records';
import type { CardImagePosition } from './card';

type Observable<Value> = ReadOnlyObservableValue<Value>;

/** Functions for the host of `tavrin-grouped-list-entries`, passed through its `api` attribute. */
export interface GroupedListEntriesApi {
  listsById$: Observable<Readonly<Record<number, List>>>;
  listElementsPerList$: Observable<Readonly<Record<number, ListElement[]>> | null>;
  /** The loaded entries, in order. */
  listEntries$: Observable<ListEntry[]>;
  forceRerender(): void;
  /** Exports all entries of the view, including those that are not loaded yet. */
  exportAsPDF(options: {
    title: string;
    filterListElements(parameters: { list: List; listElements: ListElement[] }): readonly ListElement[];
  }): Promise<Blob>;
}

/** Settings for adding entries in `tavrin-grouped-list-entries`. All are optional. */
export interface AddItemControlConfig {
  initialList?: List;
  createListEntryPrototype?: (parameters: { list: List; text: string; indexInBuffer: number }) => unknown;
  getFilter?: (parameters: { list: List }) => unknown;
  getRecentLists?: (parameters: { listsById: Readonly<Record<number, List>> }) => readonly List[];
  onListSelected?: (parameters: { list: List; listsById: Readonly<Record<number, List>> }) => void;
  showListSelection?: boolean;
  selectListDialog?: unknown;
  workspaces?: ObservableValue<readonly Workspace[]> | readonly Workspace[];
}

/** Class names and keys by which hosts find the row for adding entries. */
export interface TavrinAddItemControlInterface {
  readonly classes: {
    readonly editMode: 'tavrin-add-item-control-edit-mode';
    readonly listEntryCreationInProgress: 'tavrin-add-item-control-listentry-creation-in-progress';
  };
  readonly events: { readonly namespace: 'tavrin-add-item-control' };
  /** The element's data has an object with `setSelectedList` under this key. */
  readonly data: { readonly api: 'tavrin-add-item-control-api' };
}

/**
 * The `child-config` of `tavrin-scrollable-badges`, a virtually scrolled column of cards that follows the store's events. The host
 * gives the element a height. Callbacks get their values by name, and also as `args`.
 *
 * | attribute                     | meaning                                                                              |
 * |-------------------------------|--------------------------------------------------------------------------------------|
 * | list-entries-filtered-total   | required: the number of rows                                                         |
 * | load-list-entries             | required: `skip`, `limit` -> a promise of those entries                              |
 * | is-list-entry-valid           | required: `listEntry` -> whether it belongs to the host's set at all                 |
 * | find-index-of-list-entry      | required: `listEntries`, `listEntry` -> its position; -1 is the end                  |
 * | list-entries                  | the array of loaded entries, changed in place; read again on the rerender event      |
 * | on-list-entries-total-changed | `amount`, `matchesFilter`: the host must update its totals at once                   |
 * | filter                        | a `ListFilter`, or a function that gives one                                         |
 * | list-id, on-reload-needed     | called after a very large change, and when archived entries are deleted for good     |
 * | deprecated-list-entries       | the column shows the archive                                                         |
 * | drag-instance                 | its drags move rows within, out of and into the column                               |
 * | lazy-init                     | an empty column waits for the pointer; with "parent", for the pointer on its parent  |
 */
export interface ScrollableBadgesChildConfig {
  tavrinBadge$: Observable<{
    list?: List;
    getListForEntry?: (listEntry: ListEntry) => List;
    splitElementsFilter?: (parameters: { listElement: ListElement }) => boolean;
    checkboxPosition?: 'fixed' | 'hover' | 'none';
    maxListElements?: number | 'MAX';
    /** Defaults to "right". */
    imagePosition?: CardImagePosition;
    oneLine?: boolean;
    openAsModal?: boolean;
  }>;
  /** Estimated height of rows that have not been measured, in pixels. */
  itemHeight?: number;
}

export interface TavrinScrollableBadgesInterface {
  readonly classes: { readonly scrollableBadges: string; readonly scrollContainer: string };
  /** Trigger `rerender` on the column's element after replacing the array or the totals. */
  readonly events: { readonly namespace: string; readonly rerender: 'command:tavrin-scrollable-badges-rerender' };
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinAddItemControlInterface: TavrinAddItemControlInterface;
    TavrinScrollableBadgesInterface: TavrinScrollableBadgesInterface;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-list-entries-dnd:drag': [scrollerId: string | undefined, item: Element, source: Element];
    'tavrin-list-entries-dnd:dragend': [scrollerId: string | undefined, item: Element];
    'tavrin-move-entry-to-list:drag': [];
    'tavrin-move-entry-to-list:dragend': [];
  }
}
