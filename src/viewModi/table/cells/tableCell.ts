import { isEqual, pickBy } from 'lodash-es';
import { drawElement, redraw } from '../../../binding/utils/drawElement';
import type { CellTarget, OpenValueDialog, TableCellControlScope, ValueTarget } from '../../../controls/contracts';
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

/** A value in the table. Changes of other users do not disturb an edit. */
export class TableCell implements TableCellControlScope {
  readonly root: HTMLElement;
  isDestroyed = false;
  input: HTMLInputElement | undefined;
  #dialog: OpenValueDialog | undefined;
  /** What the input has shown before the user typed. */
  #shown = '';
  /** The entry as the table last passed it. */
  #published: ListEntry;
  /** The same entry, including saves that the store has not published yet. */
  listEntry: ListEntry;
  /** The values that the root element shows. */
  #drawn: { listEntry: ListEntry; highlights: readonly string[] | undefined; unsaved: string | undefined } | undefined;

  constructor(
    readonly context: CellContext,
    readonly editor: CellEditor,
    public element: ListElement,
    listEntry: ListEntry,
    /** A destroyed cell of the same kind, whose root element is reused. */
    former?: TableCell,
  ) {
    this.#published = listEntry;
    this.listEntry = this.#complete(listEntry);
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
    const isMarkedAlike = drawn.unsaved === this.#texts.getUnsaved(this.getTarget());
    return isMarkedAlike && drawn.highlights === context.getHighlights(element) && editor.shownParts.every(isSame);
  }

  /** Adds the field's default values, and saves that the store has not published yet. */
  #complete(entry: ListEntry): ListEntry {
    const lacksKey = Object.keys(this.element.businessData ?? {}).some((part) => !(`${this.element.uuid}_${part}` in entry));
    const saves = this.context.saves.get(entry.uuid);
    if (!lacksKey && !saves) return entry;
    return Object.assign({ ...(lacksKey && getEntryDefaultsForElement(this.element)), ...entry }, ...(saves ?? []));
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
    const unsaved = this.#texts.getUnsaved(this.getTarget());
    this.#drawn = { listEntry, highlights, unsaved };
    const value = context.drawCellValue({ list: context.list, listElement, listEntry, highlights, unsaved });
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
    if (listEntry !== this.#published) this.listEntry = this.#complete(listEntry);
    this.#published = listEntry;
    this.#followInInput();
    this.compileControl();
  }

  get #texts() {
    return this.context.$injector.get('CellTexts');
  }

  getTarget(): CellTarget {
    const { context, element: listElement, listEntry } = this;
    return { list: context.list, listElement, listEntry, save: (values, formerValues) => this.#store(values, formerValues) };
  }

  /** Returns the text in the input if the user has changed it. */
  getTyped() {
    return this.input && this.input.value !== this.#shown ? this.input.value : undefined;
  }

  /** Shows the value of another user in an input in which nothing was typed. */
  #followInInput() {
    if (!this.input || this.getTyped() !== undefined) return;
    if (!this.#texts.isOneLine(this.getTarget())) return void this.context.navigation.setToRead(this);
    this.#shown = this.#getText();
    if (this.input.value === this.#shown) return;
    const isSelected = this.input.selectionStart !== this.input.selectionEnd;
    this.input.value = this.#shown;
    if (isSelected) this.input.select();
  }

  #getText() {
    return this.#texts.getUnsaved(this.getTarget()) ?? this.#texts.getText(this.getTarget());
  }

  save(parts: Parameters<typeof toEntryValues>[1]) {
    // The store reports a change that is rejected.
    this.#store(toEntryValues(this.element, parts)).then(undefined, () => {});
  }

  /** Shows the values immediately and saves them. The next edit starts from them. */
  async #store(values: Values, formerValues?: Values) {
    this.listEntry = { ...this.listEntry, ...values };
    this.compileControl();
    const { $injector, navigation, list, saves } = this.context;
    const TavrinStore = $injector.get('TavrinStore');
    const { uuid } = this.listEntry;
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
      this.listEntry = this.#complete(this.#published);
      this.compileControl();
      throw error;
    }
  }

  /** Called on Escape. Ctrl+Z pressed next continues the edit with what was typed. */
  reset() {
    const typed = this.getTyped();
    this.#dialog?.cancel();
    this.#texts.forgetUnsaved(this.getTarget());
    this.endInput();
    if (typed !== undefined) this.context.$injector.get('TextEditing').onUndo(() => this.#editWith(typed));
  }

  /* ---------------------------------------------------------------- drafts */

  get #drafts() {
    return this.context.$injector.get('TextDrafts');
  }

  #getDraftKey = () => textPlaceIn(this.listEntry, `${this.element.uuid}_cell`);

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

  setToRead() {
    if (this.editor.submitsDialog) this.#dialog?.submit();
    const typed = this.getTyped();
    this.endInput();
    return typed === undefined ? undefined : this.#texts.write(this.getTarget(), typed);
  }

  /** Shows the stored value again. */
  endInput() {
    if (!this.input) return;
    if (this.getTyped() !== undefined) this.#drafts.remove(this.#getDraftKey());
    if (this.input === document.activeElement) this.focusMe();
    this.input = undefined;
    this.compileControl();
  }

  focusMe() {
    this.root.parentElement?.focus({ preventScroll: true });
  }

  /** Replaces the value by an input, with the caret at its end. */
  showInput() {
    const value = this.#getText();
    this.#shown = value;
    const input = Object.assign(drawElement('input', 'tavrin-collection-control-input'), { type: 'text', value, autocomplete: 'off' });
    input.ariaLabel = this.element.name;
    const check = () => {
      input.ariaInvalid = String(!this.#texts.isReadable(this.getTarget(), input.value));
    };
    check();
    input.addEventListener('input', () => {
      check();
      this.#drafts.set(this.#getDraftKey(), { text: input.value, former: { text: this.#shown, textType: textTypes.PLAIN } });
    });
    input.addEventListener('paste', (event) => {
      if (!this.#texts.pasteLines(this.getTarget(), event)) return;
      this.endInput();
      this.context.navigation.setToRead(this);
    });
    this.input = input;
    this.#drawn = undefined;
    this.root.replaceChildren(input);
    input.focus({ preventScroll: true });
    input.setSelectionRange(value.length, value.length);
    input.scrollLeft = input.scrollWidth;
    return input;
  }

  /** Opens a dialog that edits and saves the value itself. */
  showDialog(open: (target: ValueTarget) => OpenValueDialog) {
    const { navigation, openDialogs } = this.context;
    if (this.#dialog) return;
    const dialog = open({ ...this.getTarget(), domElement: this.root.parentElement ?? this.root, goOn: navigation.goOn });
    this.endInput();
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

  /** Called when the cell is removed from the page. Saves an edit. */
  destroy() {
    this.isDestroyed = true;
    this.context.navigation.setToRead(this);
  }
}
