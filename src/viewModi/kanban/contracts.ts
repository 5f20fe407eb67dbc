/**
 * Terms: a column is one combination of values of the X field, a section is one combination of values of the optional Y field, and a
 * cell is where a column and a section meet.
 */
import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { CardImagePosition } from '../../entries/contracts';
import type { BoardData, FilterTree, List, ListElement, ListEntry, OrderTerm, User } from '../../shared/records';
import type { EntryChanges } from '../../shell/contracts';
import type { DialogHandle, Drake, ItemPosition, VirtualScrollerApi } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';

type Observable<Value> = ReadOnlyObservableValue<Value>;

/** Category or user IDs in ascending order. The empty one stands for entries without a value. */
export type Combination = number[];
export type Axis = 'x' | 'y';
export type AddItemPosition = 'top' | 'bottom';

export interface CellValues {
  valuesX: Combination;
  /** Absent on a board without sections. */
  valuesY?: Combination;
}

export interface CellPosition {
  rowIndex: number;
  columnIndex: number;
}

export interface CountData {
  total: number;
  filteredTotal: number;
}

export interface AggregationData {
  aggregation: number;
  filteredAggregation: number;
}

export interface KanbanViewSettings {
  /** Short IDs of the column field and the section field. */
  sortByX?: string | null;
  sortByY?: string | null;
  /** Absent for the manual order. */
  orderBy?: OrderTerm[] | null;
  /** "COUNT", or the short ID of the field to sum up. */
  aggregateBy?: string | null;
  maxNumberOfElementsInBadge?: number | 'MAX';
  badgeImagePosition?: CardImagePosition;
}

export interface KanbanApiParameters {
  elementIdX: number;
  elementIdY: number | null;
  filter: FilterTree | null;
  aggregateParams: { elementId: number; aggregateModus: string; identifier: string } | null;
  orderBy: OrderTerm[] | null;
}

/** One category or person in the name of a column or section. */
export interface HeaderObject {
  identifier: number;
  name: string;
  colorHex?: string;
  user?: User;
}

export interface HeaderObjectsHandler {
  /** Called when categories or users have changed. */
  onChange(callback: () => void): Unsubscribe;
  getElementForAxis(axis: Axis): ListElement | undefined;
  getSortOrderForAxis(axis: Axis): Combination[];
  getSortOrderForListElement(element: ListElement): Combination[];
  getAllHeaderObjectsForAxis(axis: Axis): HeaderObject[][];
  getHeaderObjectsForElementWithIdentifiers(element: ListElement, identifiers: Combination): HeaderObject[];
  getHeaderObjectsForAxisWithListEntry(axis: Axis, listEntry: ListEntry): HeaderObject[];
  makeGetJoinedNameForHeaderObjects(element: ListElement): (objects: HeaderObject[]) => string;
  getCountDataForHeaderObjects(x: HeaderObject[], y: HeaderObject[] | undefined): CountData;
  getListEntryAtIndexForHeaderObjects(x: HeaderObject[], y: HeaderObject[] | undefined, index: number): Promise<ListEntry | undefined>;
  findIndexOfListEntryForHeaderObjects(x: HeaderObject[], y: HeaderObject[] | undefined, listEntry: ListEntry): number;
}

export interface BadgeConfig {
  list: List;
  splitElementsFilter(listElement: ListElement): boolean;
  maxListElements: number | 'MAX';
  imagePosition: CardImagePosition;
}

export interface ViewSettingsHandler {
  badgeConfig$: Observable<BadgeConfig>;
  sortingDirection$: Observable<'ASC' | 'DESC'>;
  /** Null for the manual order. */
  sortingListElement$: Observable<ListElement | null>;
  selectKanbanListElement(shortId: string | null | undefined, axis: Axis): unknown;
  selectKanbanSortingListElement(element: ListElement | null): unknown;
  selectSortingDirection(direction: 'ASC' | 'DESC'): unknown;
  selectAggregationListElement(aggregateBy: string | null | undefined): unknown;
}

/** Holds back changes from other users while a card, a column or a section is dragged. */
export interface DragGate {
  follow(drake: Drake): void;
  isDragging(): boolean;
  /** Runs the function at once or, during a drag, after it. Functions run in the order of the calls. */
  whenIdle(run: () => void): void;
}

export interface SnappingState {
  /** Includes the column with the button that adds columns. */
  columnCount: number;
  columnCountWithoutAddColumn: number;
  activeIndex: number;
  userHasPermissionsToAddColumn: boolean;
}

export interface BoardOptions {
  /** The scope of the board. Destroying it removes the board. */
  scope: angular.IScope;
  scrollContainer: JQLite;
  list$: Observable<List>;
  listElements$: Observable<ListElement[]>;
  view: ViewModel;
  viewSettingsHandler: ViewSettingsHandler;
  /** The parameters with which `loaded` was requested. */
  parameters: KanbanApiParameters;
  loaded: BoardData;
  /** Changes that arrived while the board was loading. */
  missedChanges: EntryChanges[];
  buildKanbanApiParameters(): KanbanApiParameters;
  cardDrake: Drake;
  dragGate: DragGate;
  autofocusFirstAddItemControlIfKanbanListIsEmpty: boolean;
  hasPermissionsToAddCategories$: ReadOnlyObservableValue<boolean>;
  hasPermissionsToAddListUsers$: ReadOnlyObservableValue<boolean>;
  onLoadFailed(): void;
  updateMobileScrollSnappingState(state: Partial<SnappingState>): void;
}

/** The interface of a cell for keyboard control. */
export interface KanbanListApi extends CellValues {
  count(): number;
  /** Loads both positions and everything between them. They can be in either order. */
  loadRange(one: number, other: number): Promise<ListEntry[]>;
  indexOf(uuid: string): number;
  countVisibleCards(): number;
  /** Scrolls the board to the cell, and the cell to the card. */
  reveal(rowIndex: number): void;
  selectAddItemControl(): void;
}

export interface KanbanApi {
  listId: number;
  workspaceId: number;
  kanbanListScroller: VirtualScrollerApi;
  getSortOrderForElementX(): Combination[];
  getSortOrderForElementY(): Combination[];
  getElementX(): ListElement;
  getElementY(): ListElement | undefined;
  offersAddItemControls(): boolean;
  getValuesOfFocusedAddItemControl(): CellValues | null;
  getValuesXYForListEntryUuid(uuid: string): Promise<CellValues>;
  /** Returns the position of a loaded card in its cell. */
  locate(uuid: string): ItemPosition | undefined;
  deselectAllItemControls(): void;
  /** Lets the user go on typing a new card that was begun in this cell of an earlier board. */
  continueNewCard(begunIn: CellValues): void;
  listApi(values: CellValues): KanbanListApi;
}

export interface KanbanListHeaderDialogParameters {
  list: List;
  /** The field of the axis for which the menu was opened, and the values of the cell on that axis. */
  element$: Observable<ListElement>;
  identifiers: Combination;
  joinedName$: Observable<string>;
  headerObjects$: Observable<HeaderObject[]>;
  headerObjectsHandler: HeaderObjectsHandler;
  openAddItemControl(position: AddItemPosition): void;
  filter: FilterTree;
  filteredTotal: number;
}

declare module '../../framework/injectables' {
  interface Injectables {
    KanbanVirtualScroller: (options: BoardOptions) => KanbanApi;
    /** `getBoard` returns undefined while the board is being built. */
    KanbanShortcutsFactory: (getBoard: () => KanbanApi | undefined) => { destroy(): void };
    KanbanListHeaderDialog: (parameters: KanbanListHeaderDialogParameters) => DialogHandle;
    /** Resolves with a field, with a placeholder whose short ID is "COUNT", or with null. */
    KanbanAggregationSelectDialog: (parameters: {
      list: List;
      elements: readonly ListElement[];
      aggregateBy?: string | null;
      nullable?: boolean;
    }) => DialogHandle<ListElement | null>;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-kanban-view-aggregations-or-count-changed': [];
    'tavrin-kanban-list-header--hide-column-or-section': [element: ListElement, identifiers: Combination];
  }
}
