/** Contracts for values in the cells of a grid, in the lazy module "tavrin.controls.grid". */
import type { Unsubscribe } from '../../binding/contracts';
import type { List, ListElement, ListEntry, PredefinedCategory, ReferencedEntry, User, Uuid } from '../../shared/records';
import type { VirtualScrollerApi } from '../../ui/contracts';

export interface CellMove {
  x: number;
  y: number;
  /** Continues in the next or previous row at the end of a row. */
  tabBehavior?: boolean;
}

/** The value to edit in a dialog, and the cell that the dialog covers. */
export interface ValueTarget {
  list: List;
  listElement: ListElement;
  listEntry: ListEntry;
  domElement: Element | JQLite;
  /** Defaults to the field's name. */
  title?: string;
  /** Selects the cell to which the key leads that has closed the dialog. */
  goOn(by: CellMove): PromiseLike<unknown>;
  /** For cells that show the values before they are stored. */
  save?(values: Record<string, unknown>, formerValues?: Record<string, unknown>): PromiseLike<unknown>;
}

/** A cell in which a text is typed or pasted. */
export type CellTarget = Pick<ValueTarget, 'list' | 'listElement' | 'listEntry' | 'save'>;
type CellPlace = Pick<CellTarget, 'listElement' | 'listEntry'>;

/** Reads and changes the cells of all grids by keyboard and clipboard. */
export interface CellTexts {
  /** Returns the stored value as an input and the clipboard contain it. */
  getText(cell: CellPlace): string;
  isReadable(cell: CellPlace, text: string): boolean;
  /** Ticks a checkbox, or unticks it. Other fields ignore this. */
  tick(cell: CellTarget): void;
  /**
   * Saves a text that was typed or pasted, or a value that was copied from the same field. If the field cannot read the text, such as "1:30" in a
   * number, the cell keeps it, marked as not saved. Names are looked up in the background: until then, the cell shows the text. They are added to
   * those that the entry has by then, or replace the former one in a field for one. An empty text changes no names.
   *
   * `former` is the entry as the user saw it before typing. If somebody else has changed the text since, both versions are kept.
   */
  write(cell: CellTarget, written: string | Record<string, unknown>, former?: ListEntry): PromiseLike<unknown> | undefined;
  /** The same for a clipboard that was read for the field. */
  paste(cell: CellTarget, pasted: string | Record<string, unknown>): void;
  /** Removes a value that is written. Returns false for values that are chosen: their editor opens instead. */
  empty(cell: CellTarget): boolean;
  copy(event: ClipboardEvent, cell: CellPlace): void;
  /**
   * Returns the text that stands in the cell instead of its value, because it could not be read. It is forgotten when the value changes. Names
   * stand behind the stored ones, also those that are still being looked up.
   */
  getUnsaved(cell: CellPlace): string | undefined;
  /** Whether all of that text is still being looked up, and not marked as unsaved. */
  isPending(cell: CellPlace): boolean;
  /** Keeps a text without reading it, for an editor that is opened with it. */
  keepUnsaved(cell: CellTarget, text: string): void;
  /** Names that are still being looked up stay. */
  forgetUnsaved(cell: CellTarget): void;
  /** Returns the name that `write` would take for this text, or several, as soon as it is known. Undefined if there is none, or a newer call. */
  complete(cell: CellPlace, text: string): PromiseLike<string | undefined>;
  /** Adds a name to those that the entry has by now, or replaces the former one in a field for one. */
  addName(cell: CellTarget, named: User | ReferencedEntry | PredefinedCategory): void;
  /** Returns the first name that was not found, for the search line of a dialog. */
  getMissingName(cell: CellPlace): string | undefined;
  /**
   * Call this when the user has chosen or created something for that name, and the dialog saves it. Other cells of the field with the same
   * name take it as well.
   */
  resolveMissingName(cell: CellTarget, name: string, chosen: User | ReferencedEntry | PredefinedCategory): void;
}

/** The cell of a grid that an input covers. */
export interface InputCell {
  node: Element;
  getTarget(): CellTarget;
  /** Called when the input becomes the cell's editor. */
  onStart(): void;
  /** Called when the edit ends and the cell stays selected. Calls `leave`. */
  onEnd(): void;
  /** Calls `leave`, and selects another cell. */
  goOn(by: CellMove): void;
  /** Opens the dialog for the value. It starts with the text if there is one, which was typed when the entry was like this. */
  openDialog(typed: (Pick<CellTarget, 'listEntry'> & { text: string }) | undefined): void;
}

/** The input in a selected cell. It waits, invisibly, until something is typed or the stored value is edited. */
export interface CellInput {
  readonly element: HTMLInputElement;
  readonly isInUse: boolean;
  focus(): void;
  /** Shows the stored value. */
  edit(): void;
  /** Continues an edit that was not saved. `shown` is what the input has shown before, and `former` the entry at that time. */
  resume(text: string, shown: string, former?: ListEntry): void;
  /** Called when the cell has received another value. */
  follow(): void;
  /** Returns the text if the user has changed it. */
  getTyped(): string | undefined;
  /** Saves what was typed, and waits again. */
  leave(): PromiseLike<unknown> | undefined;
  /** Waits again without saving. */
  discard(): void;
}

export interface CellInputs {
  /** Whether a text can be typed into the selected cell. */
  isTypedInto(cell: Pick<CellTarget, 'listElement'>): boolean;
  /** Whether the input is in the selected cell before the first key. On phones, it would open the on-screen keyboard. */
  isReadyForTyping(cell: Pick<CellTarget, 'listElement'>): boolean;
  /** Whether the stored value is edited in the input, and not in a dialog. */
  isEditedInLine(cell: CellPlace): boolean;
  /** Puts an input into the cell, and focuses it. */
  make(cell: InputCell): CellInput;
}

/** A dialog that saves its result to the entry for which it was opened. */
export interface OpenValueDialog {
  /** Resolves when the dialog has closed, even if it was cancelled or has failed. */
  closed: PromiseLike<void>;
  submit(): void;
  /** Called when the dialog's cell or view is removed. Saves a text, and cancels all other dialogs. */
  abandon(): void;
}

export interface ValueDialogs {
  /** `text` is what the user has already typed. */
  text(target: ValueTarget & { text?: string; isFullScreen?: boolean }): OpenValueDialog;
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
  /** Shown instead of the value, or behind names: see `CellTexts`. */
  unsaved?: string;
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
  /** Moves the DOM focus to the cell, so that the user can type. */
  focusMe(options?: { isTyping?: boolean }): void;
  setToEdit(): void;
  /** Ends the edit, and saves what was typed. */
  setToRead(): PromiseLike<unknown> | undefined;
  getTarget(): CellTarget;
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
  /** Selects another cell after a dialog has ended the edit. */
  goOn(by: CellMove): Promise<void>;
  /** Called when the user types into the selected cell. */
  startEdit(scope: TableCellControlScope): void;
  isEditing(): boolean;
  /** Returns the cell at the cursor if it is rendered. */
  getSelected(): TableCellControlScope | undefined;
  /** Called when rows were removed or reordered, with the former indices of the removed ones. */
  onRowsRemoved(indices: readonly number[]): void;
  getCurrentFakeListEntry(): ListEntry | undefined;
  /** Whether entries can be hidden from the user, also new ones. */
  hidesEntries(): boolean;
  /** Returns the entry of a new row that is not created yet, also if its row was dropped before a dialog could save the value. */
  findNewEntry(uuid: Uuid): ListEntry | undefined;
  /** Creates the entry of a new row. Returns undefined if the row waits for a value, since an empty entry could be hidden from the user. */
  startEntry(listEntry: ListEntry): PromiseLike<ListEntry> | undefined;
  /** Creates the entry of the new-entry row, only once per UUID. */
  createConfirmedEntry(listEntry: ListEntry): PromiseLike<ListEntry>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ValueDialogs: ValueDialogs;
    CellInputs: CellInputs;
    CellTexts: CellTexts;
    drawCellValue: DrawCellValue;
    ControlServiceArrowNavigation: ControlServiceArrowNavigation;
    /** Opens the editor for the field's type over a cell, if there is one. Resolves with false if the user may not edit the value. */
    enterControlEditMode: (target: Omit<ValueTarget, 'title'>) => PromiseLike<boolean>;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-collection-fakerow-added': [entry: ListEntry];
    'tavrin-collection-fakerow-removed': [entry: ListEntry];
    /** A cell of this field contains a text that is not saved, or no longer does. */
    'tavrin-unsaved-cell-text-changed': [elementUuid: Uuid];
  }
}
