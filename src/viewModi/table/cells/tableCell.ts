import { isEqual, pickBy } from 'lodash-es';
import { drawElement, redraw } from '../../../binding/utils/drawElement';
import type { OpenValueDialog, TableCellControlScope, ValueTarget } from '../../../controls/contracts';
import type { Injectables, Injector } from '../../../framework/injectables';
import { textTypes } from '../../../shared/constants/texts';
import type { List, ListElement, ListEntry, Uuid } from '../../../shared/records';
import { getEntryDefaultsForElement } from '../../../shared/utils/entries/entryDefaults';
import { getEntryValue, toEntryValues, type ValuePart } from '../../../shared/utils/entries/entryValue';
import { textPlaceIn } from '../../../shared/utils/texts/textPlace';

/** Defines how the cells of a field type behave. An editor has no state, so one serves all cells. */
export interface CellEditor {
  /** The name of the cell's root element. */
  tag: string;
  rootClass?: string;
  /** The parts of the value that the cell shows. While scrolling, a cell that already shows equal values is not redrawn. */
  shownParts?: readonly ValuePart[];
  /** Draws content after the value, such as a button. */
  drawExtra?(cell: TableCell): Node | undefined;
  setToEdit?(cell: TableCell): void;
  /** True if ending the edit submits an open dialog. Other dialogs stay open until the user closes them. */
  submitsDialog?: boolean;
  /** Opens the editor if the user has typed a text here and has not saved it. */
  resumeDraft?(cell: TableCell): boolean;
  pipeInput?(cell: TableCell, input: string | null, replace: boolean): boolean;
  getCopyText?(cell: TableCell): string;
  onClick?(cell: TableCell, event: MouseEvent): void;
}

/** Shared by all cells of a table. */
export interface CellContext {
  $injector: Injector;
  list: List;
  navigation: Injectables['ControlServiceArrowNavigation'];
  drawCellValue: Injectables['drawCellValue'];
  mayEdit(): boolean;
  getHighlights(element: ListElement): readonly string[] | undefined;
  getDataIndexOf(node: Element): { rowIndex: number; columnIndex: number };
  /** Dialogs stay open when their cell is scrolled away, but close with the table. */
  openDialogs: Set<OpenValueDialog>;
  /** Values that are being saved, by entry. After an earlier change, the store may still publish the entry without them. */
  saves: Map<Uuid, Values[]>;
}

type Values = Record<string, unknown>;
const orNull = (value: unknown) => (value === undefined || value === '' ? null : value);

/**
 * A value in the table. Shows the stored entry with the user's unsaved changes on top, so that changes by other users are neither
 * lost nor disturb an edit.
 */
export class TableCell implements TableCellControlScope {
  readonly root: HTMLElement;
  isDestroyed = false;
  input: HTMLInputElement | undefined;
  /** The characters typed on the selected cell so far, for editors that cannot read them back from the value. */
  typed = '';
  #dialog: OpenValueDialog | undefined;
  /** What the input has shown before the user typed, and a function that reads the present value for it. */
  #shown: { text: string; read: () => string | null } | undefined;
  /** The entry as the table last passed it. */
  #published: ListEntry;
  /** The same entry, including saves that the store has not published yet. */
  #stored: ListEntry;
  /** The entry as the user saw it when the changes began. */
  #snapshot: ListEntry | undefined;
  #changes: Values | undefined;
  /** The values that the root element shows. */
  #drawn: { listEntry: ListEntry; highlights: readonly string[] | undefined } | undefined;

  constructor(
    readonly context: CellContext,
    readonly editor: CellEditor,
    public element: ListElement,
    listEntry: ListEntry,
    /** A destroyed cell of the same kind, whose root element is reused. */
    former?: TableCell,
  ) {
    this.#published = listEntry;
    this.#stored = this.#complete(listEntry);
    this.root = former?.root ?? drawElement(editor.tag as 'div', `tavrin-collection-control ${editor.rootClass ?? ''}`);
    if (former && this.#isDrawnBy(former)) this.#drawn = former.#drawn;
    else this.compileControl();
  }

  #isDrawnBy(former: TableCell) {
    const { editor, element, context, listEntry } = this;
    const drawn = former.#drawn;
    // an entry without a title shows its id
    if (!drawn || !editor.shownParts || former.element !== element || element.isPrimary) return false;
    const isSame = (part: ValuePart) => isEqual(getEntryValue(drawn.listEntry, element, part), getEntryValue(listEntry, element, part));
    return drawn.highlights === context.getHighlights(element) && editor.shownParts.every(isSame);
  }

  /** Adds the field's default values, and saves that the store has not published yet. */
  #complete(entry: ListEntry): ListEntry {
    const lacksKey = Object.keys(this.element.businessData ?? {}).some((part) => !(`${this.element.uuid}_${part}` in entry));
    const saves = this.context.saves.get(entry.uuid);
    if (!lacksKey && !saves) return entry;
    return Object.assign({ ...(lacksKey && getEntryDefaultsForElement(this.element)), ...entry }, ...(saves ?? []));
  }

  get listEntry(): ListEntry {
    return this.#changes ? { ...this.#stored, ...this.#changes } : this.#stored;
  }

  get isEdit() {
    return Boolean(this.input || this.#dialog);
  }

  read<Part extends ValuePart>(part: Part) {
    return getEntryValue(this.listEntry, this.element, part);
  }

  getTableViewDataRowIndex() {
    return this.context.getDataIndexOf(this.root).rowIndex;
  }

  getTableViewDataColumnIndex() {
    return this.context.getDataIndexOf(this.root).columnIndex;
  }

  /** Draws the value. Parts that have not changed stay in the page. */
  compileControl() {
    if (this.input || this.isDestroyed) return;
    const { root, element: listElement, listEntry, context } = this;
    const highlights = context.getHighlights(listElement);
    this.#drawn = { listEntry, highlights };
    const value = context.drawCellValue({ list: context.list, listElement, listEntry, highlights });
    const extra = this.editor.drawExtra?.(this);
    if (extra) value.appendChild(extra);
    if (listElement.isPrimary !== root.classList.contains('tavrin-collection-control-primary')) {
      root.classList.toggle('tavrin-collection-control-primary');
    }
    if (root.firstChild) redraw(root.firstChild, value);
    else root.appendChild(value);
  }

  /** Updates the cell to a newer version of the same entry and field. */
  take(listEntry: ListEntry, element: ListElement) {
    if (listEntry === this.#published && element === this.element) return;
    this.element = element;
    if (listEntry !== this.#published) this.#stored = this.#complete(listEntry);
    this.#published = listEntry;
    this.#followInInput();
    this.compileControl();
  }

  #isTouched() {
    return this.hasChanges() || (this.input && this.input.value !== this.#shown?.text);
  }

  /** Shows the value of another user in an input in which nothing was typed. */
  #followInInput() {
    if (!this.input || !this.#shown || this.#isTouched()) return;
    this.#changes = undefined;
    this.#snapshot = this.#stored;
    const text = this.#shown.read();
    if (text === null) this.context.navigation.setToRead(this);
    else if (text !== this.#shown.text) {
      this.#shown.text = text;
      this.input.value = text;
    }
  }

  /* ---------------------------------------------------------------- changes */

  change(parts: Parameters<typeof toEntryValues>[1]) {
    this.#snapshot ??= this.#stored;
    this.#changes = { ...this.#changes, ...toEntryValues(this.element, parts) };
    const text = this.#getTyped();
    if (text !== undefined) {
      this.#drafts.set(this.#getDraftKey(), { text, former: { text: this.#shown?.text ?? '', textType: textTypes.PLAIN } });
    }
    this.compileControl();
  }

  /** Changes and saves in one step. */
  save(parts: Parameters<typeof toEntryValues>[1]) {
    this.change(parts);
    // The store reports a change that is rejected.
    this.update().then(undefined, () => {});
  }

  hasChanges() {
    const before = this.#snapshot as Values | undefined;
    return Object.entries(this.#changes ?? {}).some(([key, value]) => !isEqual(orNull(value), orNull(before?.[key])));
  }

  dropChanges() {
    if (this.#changes) this.#drafts.remove(this.#getDraftKey());
    this.#changes = undefined;
    this.#snapshot = undefined;
    this.typed = '';
  }

  async update() {
    const values = this.hasChanges() ? this.#changes : undefined;
    this.dropChanges();
    if (values) await this.#store(values);
    else this.compileControl();
  }

  /** Shows the values immediately and saves them. The next edit starts from them. */
  async #store(values: Values, formerValues?: Values) {
    this.#stored = { ...this.#stored, ...values };
    this.compileControl();
    const { $injector, navigation, list, saves } = this.context;
    const TavrinStore = $injector.get('TavrinStore');
    const { uuid } = this.#stored;
    saves.set(uuid, [...(saves.get(uuid) ?? []), values]);
    const end = () => {
      const others = (saves.get(uuid) ?? []).filter((other) => other !== values);
      if (others.length > 0) saves.set(uuid, others);
      else saves.delete(uuid);
    };
    const fakeListEntry = navigation.getCurrentFakeListEntry();
    // The server itself derives the records that belong to a list of ids.
    const stored = pickBy(values, (_value, key) => !key.endsWith('_sort'));
    try {
      if (fakeListEntry?.uuid === uuid) await navigation.createConfirmedEntry({ ...fakeListEntry, ...stored });
      else await TavrinStore.dispatch(TavrinStore.entry({ listId: list.id, uuid }).update(stored), { formerValues });
      end();
    } catch (error) {
      end();
      this.#stored = this.#complete(this.#published);
      this.compileControl();
      throw error;
    }
  }

  /** Called on Escape. Ctrl+Z pressed next continues the edit with what was typed. */
  async reset() {
    const typed = this.#isTouched() ? this.#getTyped() : undefined;
    this.dropChanges();
    this.#dialog?.cancel();
    if (typed === undefined) return;
    this.context.$injector.get('TextEditing').onUndo(() => this.#editWith(typed));
  }

  /* ---------------------------------------------------------------- drafts */

  get #drafts() {
    return this.context.$injector.get('TextDrafts');
  }

  #getDraftKey = () => textPlaceIn(this.#stored, `${this.element.uuid}_cell`);
  #getTyped = () => this.typed || this.input?.value;

  async #editWith(typed: string) {
    await this.context.navigation.edit(this);
    if (!this.input) return;
    this.input.value = typed;
    this.input.dispatchEvent(new Event('input'));
  }

  /** Continues an edit that was not saved when the page ended. Returns false if there is none. */
  resumeDraft(): boolean {
    const draft = this.#drafts.get(this.#getDraftKey());
    if (!draft) return this.editor.resumeDraft?.(this) ?? false;
    void this.#editWith(draft.text);
    return true;
  }

  /* ---------------------------------------------------------------- edit mode */

  setToEdit() {
    if (!this.isEdit) this.editor.setToEdit?.(this);
  }

  /** Does not draw the value, because `update` is called afterwards. */
  setToRead() {
    if (this.editor.submitsDialog) this.#dialog?.submit();
    if (this.input === document.activeElement) this.focusMe();
    this.input = undefined;
  }

  focusMe() {
    this.root.parentElement?.focus({ preventScroll: true });
  }

  /**
   * Replaces the value by an input, with the caret at its end. `read` returns the stored value as the input shows it, or null if it needs
   * another editor by now.
   */
  showInput(value: string, onInput: (text: string) => void, read: () => string | null) {
    this.#snapshot ??= this.#stored;
    this.#shown = { text: value, read };
    const input = Object.assign(drawElement('input', 'tavrin-collection-control-input'), { type: 'text', value, autocomplete: 'off' });
    input.ariaLabel = this.element.name;
    input.addEventListener('input', () => onInput(input.value));
    this.input = input;
    this.#drawn = undefined;
    this.root.replaceChildren(input);
    input.focus({ preventScroll: true });
    input.setSelectionRange(value.length, value.length);
    input.scrollLeft = input.scrollWidth;
    return input;
  }

  /** Opens a dialog that edits and saves the value itself. The cell's unsaved changes are dropped. */
  showDialog(open: (target: ValueTarget) => OpenValueDialog) {
    const { list, navigation, openDialogs } = this.context;
    if (this.#dialog) return;
    const dialog = open({
      list,
      listElement: this.element,
      listEntry: this.#stored,
      domElement: this.root.parentElement ?? this.root,
      save: (values, formerValues) => this.#store(values, formerValues),
    });
    this.setToRead();
    this.dropChanges();
    this.compileControl();
    this.#dialog = dialog;
    openDialogs.add(dialog);
    navigation.setPauseOutsideClickHandler(true);
    void dialog.closed.then(() => {
      this.#dialog = undefined;
      openDialogs.delete(dialog);
      navigation.setPauseOutsideClickHandler(false);
      navigation.setToRead(this);
    });
  }

  pipeInput(input: string | null, replace: boolean) {
    if (!this.input) return this.editor.pipeInput?.(this, input, replace) ?? false;
    // The key was pressed before the input was shown.
    this.input.value = input === null ? this.input.value.slice(0, -1) : this.input.value + input;
    this.input.dispatchEvent(new Event('input'));
    return false;
  }

  getCopyText() {
    return this.editor.getCopyText?.(this);
  }

  /** Called when the cell is removed from the page. Saves an edit. */
  destroy() {
    this.isDestroyed = true;
    this.context.navigation.onScopeScrolledOutOfView(this);
  }
}
