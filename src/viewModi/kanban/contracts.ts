/**
 * The board's vocabulary. A column is one combination of values of the X field, a section one combination of the optional Y field,
 * and a cell is where the two meet.
 */
import type { ReadOnlyObservableValue, Unsubscribe, VirtualScrollerApi } from '../../binding/contracts';
import type { CardImagePosition } from '../../entries/contracts';
import type { BoardData, FilterTree, List, ListElement, ListEntry, OrderTerm, User } from '../../shared/records';
import type { EntryChanges } from '../../shell/contracts';
import type { DialogHandle, Drake } from '../../ui/contracts';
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
  /** Categories or users have changed. */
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

/** Keeps changes from outside away from the board while a card, a column or a section is dragged. */
export interface DragGate {
  follow(drake: Drake): void;
  isDragging(): boolean;
  /** At once, or after the running drag in the order of the calls. */
  whenIdle(run: () => void): void;
}

export interface SnappingState {
  /** With the column that adds columns. */
  columnCount: number;
  columnCountWithoutAddColumn: number;
  activeIndex: number;
  userHasPermissionsToAddColumn: boolean;
}

export interface BoardOptions {
  /** The board ends with it. */
  scope: angular.IScope;
  scrollContainer: JQLite;
  list$: Observable<List>;
  listElements$: Observable<ListElement[]>;
  view: ViewModel;
  viewSettingsHandler: ViewSettingsHandler;
  /** What `loaded` was asked for. */
  parameters: KanbanApiParameters;
  loaded: BoardData;
  /** Those that arrived while the board was loading. */
  missedChanges: EntryChanges[];
  buildKanbanApiParameters(): KanbanApiParameters;
  cardDrake: Drake;
  dragGate: DragGate;
  autofocusFirstAddItemControlIfKanbanListIsEmpty: boolean;
  hasPermissionsToAddCategories: boolean;
  hasPermissionsToAddListUsers: boolean;
  onLoadFailed(): void;
  updateMobileScrollSnappingState(state: Partial<SnappingState>): void;
}

/** One cell, for the keyboard. */
export interface KanbanListApi extends CellValues {
  count(): number;
  /** Both positions belong to the range, in either order. */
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
  deselectAllItemControls(): void;
  listApi(values: CellValues): KanbanListApi;
}

export interface KanbanListHeaderDialogParameters {
  list: List;
  /** The field of the axis that the menu is for, and the cell's values on that axis. */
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
    /** `getBoard` gives nothing while the board is being built. */
    KanbanShortcutsFactory: (getBoard: () => KanbanApi | undefined) => { destroy(): void };
    KanbanListHeaderDialog: (parameters: KanbanListHeaderDialogParameters) => DialogHandle;
    /** Resolves with a field, with a stand-in whose short ID is "COUNT", or with null. */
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
