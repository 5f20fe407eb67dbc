/** Values in the cells of a grid. All of it is in the lazy module "tavrin.controls.grid". */
import type { Unsubscribe, VirtualScrollerApi } from '../../binding/contracts';
import type { List, ListElement, ListEntry, TextType, Uuid } from '../../shared/records';

/** The value that a dialog edits, and the cell that it covers. */
export interface ValueTarget {
  list: List;
  listElement: ListElement;
  listEntry: ListEntry;
  domElement: Element | JQLite;
  /** The field's name by default. */
  title?: string;
  /** For a cell that shows the values before the store has them. */
  save?(values: Record<string, unknown>): PromiseLike<unknown>;
}

/** A dialog that saves its result to the entry for which it was opened. */
export interface OpenValueDialog {
  /** Resolves when the dialog has closed, also after a cancel or a failure. */
  closed: PromiseLike<void>;
  submit(): void;
  cancel(): void;
  /** Its cell or view goes away: a text is kept, every other dialog is cancelled. */
  abandon(): void;
}

export interface ValueDialogs {
  /** `isQuickEdit` leaves the header out for one line of plain text. */
  text(target: ValueTarget & { text: string; textType: TextType; isFullScreen?: boolean; isQuickEdit?: boolean }): OpenValueDialog;
  link(target: ValueTarget & { link: string }): OpenValueDialog;
  number(target: ValueTarget & { number: number | null }): OpenValueDialog;
  date(target: ValueTarget): OpenValueDialog;
  categories(target: ValueTarget): OpenValueDialog;
  /** For persons, files, references, subentries and dependencies: their value control saves each change itself. */
  control(target: ValueTarget & { addsIfEmpty: boolean }): OpenValueDialog;
}

export interface CellValue {
  list: List;
  listElement: ListElement;
  listEntry: ListEntry;
  /** Search terms to mark. */
  highlights?: readonly string[];
}

/** The read-only content of a cell. It is built by hand, without bindings: a grid draws hundreds of cells per frame. */
export type DrawCellValue = (value: CellValue) => HTMLElement;

/** One rendered cell of the table view, as the navigation drives it. */
export interface TableCellControlScope {
  readonly element: ListElement;
  readonly listEntry: ListEntry;
  readonly isDestroyed: boolean;
  /** An input or a dialog is open. Without one, a focused cell leaves most keys to the table. */
  readonly isEdit: boolean;
  getTableViewDataRowIndex(): number;
  getTableViewDataColumnIndex(): number;
  /** Puts the DOM focus on the cell. */
  focusMe(): void;
  setToEdit(): void;
  setToRead(): void;
  /** Whether the user has typed something that is not saved yet. */
  hasChanges(): boolean;
  /** Saves those changes. */
  update(): PromiseLike<unknown>;
  /** Drops them; the text editor asks first. */
  reset(): unknown;
  /** Takes a typed character, or with `replace` a pasted text; null is Backspace. True starts the edit. */
  pipeInput(input: string | null, replace: boolean): boolean;
  /** Undefined leaves copying to the browser. */
  getCopyText(): string | undefined;
}

export interface TableNavigationParameters {
  virtualScroller: VirtualScrollerApi;
  domBuilder: {
    getContainer(): JQLite;
    getStaticRowCount(): number;
    /** Renders now what a scroll would render with the next frame. */
    render(): void;
    getScrollerRowIndexForDataRowIndex(index: number): number;
    getScrollerColumnIndexForDataColumnIndex(index: number): number;
    /** The rendered cell at these data indices. */
    getScopeAt(cell: { rowIndex: number; columnIndex: number }): TableCellControlScope | undefined;
    getScopeOf(target: Element): TableCellControlScope | undefined;
  };
  list: List;
  rowHeight: number;
  /** The fields of the columns, in their order. */
  getColumns(): readonly ListElement[];
  /** The data row of a loaded entry; -1 for any other. */
  findRowIndex(uuid: Uuid): number;
  /** Both ends belong to the range. */
  loadRange(range: { start: number; end: number }): PromiseLike<ListEntry[]>;
  /** The record of a new-entry row: an entry that is not created yet. */
  getFakeListEntry(): PromiseLike<ListEntry>;
}

/** Which cell of the table view is selected or edited, and its keys. It drives one table at a time. */
export interface ControlServiceArrowNavigation {
  /** Stops the previous table. Returns what stops this one. */
  start(parameters: TableNavigationParameters): Unsubscribe;
  /** For dialogs that need outside clicks of their own. Each pause needs its own end. */
  setPauseOutsideClickHandler(isPaused: boolean): void;
  /** Selects a cell that need not be rendered. */
  selectCellAt(cell: { rowIndex: number; columnIndex: number }): Promise<void>;
  /** Ends the edit if it is that cell's, and saves. The cell stays selected. */
  setToRead(scope: TableCellControlScope): void;
  isEditing(): boolean;
  /** The cell at the cursor, if it is rendered. */
  getSelected(): TableCellControlScope | undefined;
  onScopeScrolledOutOfView(scope: TableCellControlScope): void;
  getCurrentFakeListEntry(): ListEntry | undefined;
  /** Creates the entry of the new-entry row, once per uuid. */
  createConfirmedEntry(listEntry: ListEntry): PromiseLike<ListEntry>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ValueDialogs: ValueDialogs;
    drawCellValue: DrawCellValue;
    ControlServiceArrowNavigation: ControlServiceArrowNavigation;
    /** Opens the editor of the field's category over a cell. Categories without an editor do nothing. */
    enterControlEditMode: (parameters: Omit<ValueTarget, 'title'> & { initialInput?: string | null }) => void;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-collection-fakerow-added': [entry: ListEntry];
    'tavrin-collection-fakerow-removed': [entry: ListEntry];
  }
}
