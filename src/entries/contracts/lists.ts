import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { List, ListElement, ListEntry } from '../../shared/records';

type Observable<Value> = ReadOnlyObservableValue<Value>;

/** What the host of `tavrin-grouped-list-entries` can do with it: see its `api` attribute. */
export interface GroupedListEntriesApi {
  listsById$: Observable<Readonly<Record<number, List>>>;
  listElementsPerList$: Observable<Readonly<Record<number, ListElement[]>> | null>;
  /** Those that are loaded, in order. */
  listEntries$: Observable<ListEntry[]>;
  forceRerender(): void;
}

/** How `tavrin-grouped-list-entries` adds entries; everything may be left out. */
export interface AddItemControlConfig {
  initialList?: List;
  createListEntryPrototype?: (parameters: { list: List; text: string; indexInBuffer: number }) => unknown;
  getFilter?: (parameters: { list: List }) => unknown;
  getRecentLists?: (parameters: { listsById: Readonly<Record<number, List>> }) => readonly List[];
  onListSelected?: (parameters: { list: List; listsById: Readonly<Record<number, List>> }) => void;
  showListSelection?: boolean;
  selectListDialog?: unknown;
  workspaces?: ObservableValue<any> | readonly any[];
}

/** Names by which hosts find the line in which entries are added. */
export interface TavrinAddItemControlInterface {
  readonly classes: {
    readonly editMode: 'tavrin-add-item-control-edit-mode';
    readonly listEntryCreationInProgress: 'tavrin-add-item-control-listentry-creation-in-progress';
  };
  readonly events: { readonly namespace: 'tavrin-add-item-control' };
  /** Under this key its element holds an object with `setSelectedList`. */
  readonly data: { readonly api: 'tavrin-add-item-control-api' };
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinAddItemControlInterface: TavrinAddItemControlInterface;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-list-entries-dnd:drag': [scrollerId: unknown, item: Element, source: Element];
    'tavrin-list-entries-dnd:dragend': [scrollerId: unknown, item: Element];
    'tavrin-move-entry-to-list:drag': [];
    'tavrin-move-entry-to-list:dragend': [];
  }
}
