/** Contracts for values in the cells of a grid, in the lazy module "tavrin.controls.grid". */
import type { Unsubscribe } from '../../binding/contracts';
import type { List, ListElement, ListEntry, TextType, Uuid } from '../../shared/records';
import type { VirtualScrollerApi } from '../../ui/contracts';

/** The value to edit in a dialog, and the cell that the dialog covers. */
export interface ValueTarget {
  list: List;
  listElement: ListElement;
  listEntry: ListEntry;
  domElement: Element | JQLite;
  /** Defaults to the field's name. */
  title?: string;
  /** For cells that show the values before they are stored. */
  save?(values: Record<string, unknown>, formerValues?: Record<string, unknown>): PromiseLike<unknown>;
}

/** A dialog that saves its result to the entry for which it was opened. */
export interface OpenValueDialog {
  /** Resolves when the dialog has closed, even if it was cancelled or has failed. */
  closed: PromiseLike<void>;
  submit(): void;
  cancel(): void;
  /** Called when the dialog's cell or view is removed. Saves a text, and cancels all other dialogs. */
  abandon(): void;
}

export interface ValueDialogs {
  /** With `isQuickEdit`, plain text on a single line is edited without a header. */
  text(target: ValueTarget & { text: string; textType: TextType; isFullScreen?: boolean; isQuickEdit?: boolean }): OpenValueDialog;
  link(target: ValueTarget & { link: string }): OpenValueDialog;
  /** Also takes the first character of a number. */
  number(target: ValueTarget & { number: number | string | null }): OpenValueDialog;
  date(target: ValueTarget): OpenValueDialog;
  categories(target: ValueTarget): OpenValueDialog;
  /** For persons, files, references, subentries and dependencies, whose value controls save each change themselves. */
  control(target: ValueTarget & { addsIfEmpty: boolean }): OpenValueDialog;
}

export interface CellValue {
  list: List;
  listElement: ListElement;
  listEntry: ListEntry;
  /** Search terms to highlight. */
  highlights?: readonly string[];
}

/** Draws the read-only content of a cell. Does not use bindings, because a grid draws hundreds of cells per frame. */
export type DrawCellValue = (value: CellValue) => HTMLElement;

/** A rendered cell of the table view, as seen by the navigation. */
export interface TableCellControlScope {
  readonly element: ListElement;
  readonly listEntry: ListEntry;
  readonly isDestroyed: boolean;
  /** Whether an input or dialog is open. If not, a focused cell leaves most keys to the table. */
  readonly isEdit: boolean;
  getTableViewDataRowIndex(): number;
  getTableViewDataColumnIndex(): number;
  /** Moves the DOM focus to the cell. */
  focusMe(): void;
  setToEdit(): void;
  setToRead(): void;
  /** Returns whether the user has typed something that is not saved yet. */
  hasChanges(): boolean;
  /** Saves the changes. */
  update(): PromiseLike<unknown>;
  /** Discards the changes. The text editor asks for confirmation first. */
  reset(): unknown;
  /** Handles a typed character, or with `replace` a pasted text. Null means Backspace. Returns true to start the edit. */
  pipeInput(input: string | null, replace: boolean): boolean;
  /** If undefined, the browser handles copying. */
  getCopyText(): string | undefined;
}

export interface TableNavigationParameters {
  virtualScroller: VirtualScrollerApi;
  domBuilder: {
    getContainer(): JQLite;
    getStaticRowCount(): number;
    /** Renders immediately instead of with the next frame. */
    render(): void;
    getScrollerRowIndexForDataRowIndex(index: number): number;
    getScrollerColumnIndexForDataColumnIndex(index: number): number;
    /** Returns the cell at these data indices, if it is rendered. */
    getScopeAt(cell: { rowIndex: number; columnIndex: number }): TableCellControlScope | undefined;
    getScopeOf(target: Element): TableCellControlScope | undefined;
  };
  list: List;
  rowHeight: number;
  /** Returns the fields in the order of the columns. */
  getColumns(): readonly ListElement[];
  /** Returns the data row of a loaded entry, or -1. */
  findRowIndex(uuid: Uuid): number;
  /** Both ends of the range are included. */
  loadRange(range: { start: number; end: number }): PromiseLike<ListEntry[]>;
  /** Returns the record for the new-entry row, whose entry has not been created yet. */
  getFakeListEntry(): PromiseLike<ListEntry>;
}

/** Manages the selected or edited cell of the table view, and its keys. Only one table is active at a time. */
export interface ControlServiceArrowNavigation {
  /** Stops the previous table. Returns a function that stops this one. */
  start(parameters: TableNavigationParameters): Unsubscribe;
  /** For dialogs that handle clicks outside themselves. Each call with true needs one with false. */
  setPauseOutsideClickHandler(isPaused: boolean): void;
  /** Selects a cell, even if it is not rendered. */
  selectCellAt(cell: { rowIndex: number; columnIndex: number }): Promise<void>;
  /** Ends and saves the edit if it is in this cell. The cell stays selected. */
  setToRead(scope: TableCellControlScope): void;
  /** Selects this cell and starts to edit it. */
  edit(scope: TableCellControlScope): Promise<void>;
  isEditing(): boolean;
  /** Returns the cell at the cursor if it is rendered. */
  getSelected(): TableCellControlScope | undefined;
  /** Called when rows were removed or reordered, with the former indices of the removed ones. */
  onRowsRemoved(indices: readonly number[]): void;
  onScopeScrolledOutOfView(scope: TableCellControlScope): void;
  getCurrentFakeListEntry(): ListEntry | undefined;
  /** Creates the entry of the new-entry row, only once per UUID. */
  createConfirmedEntry(listEntry: ListEntry): PromiseLike<ListEntry>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ValueDialogs: ValueDialogs;
    drawCellValue: DrawCellValue;
    ControlServiceArrowNavigation: ControlServiceArrowNavigation;
    /** Opens the editor for the field's type over a cell. Does nothing for types without an editor. */
    enterControlEditMode: (parameters: Omit<ValueTarget, 'title'> & { initialInput?: string | null }) => void;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-collection-fakerow-added': [entry: ListEntry];
    'tavrin-collection-fakerow-removed': [entry: ListEntry];
  }
}
