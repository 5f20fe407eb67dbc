import { isEqual, pickBy } from 'lodash-es';
import { holdKeysDuring } from '../../../binding/keys/typeAhead';
import { drawElement, redraw } from '../../../binding/utils/drawElement';
import type { CellInput, CellTarget, OpenValueDialog, TableCellControlScope, ValueTarget } from '../../../controls/contracts';
import type { Injectables, Injector } from '../../../framework/injectables';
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
  /** Opens the editor of a value that is not edited in the cell's input. */
  openDialog?(cell: TableCell): void;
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
  #input: CellInput | undefined;
  #dialog: OpenValueDialog | undefined;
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
    return Boolean(this.#input?.isInUse || this.#dialog);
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
    if (this.isDestroyed) return;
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
    this.compileControl();
    this.#input?.follow();
  }

  get #texts() {
    return this.context.$injector.get('CellTexts');
  }

  getTarget(): CellTarget {
    const { context, element: listElement, listEntry } = this;
    return { list: context.list, listElement, listEntry, save: (values, formerValues) => this.#store(values, formerValues) };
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
    const newEntry = navigation.findNewEntry(uuid);
    // The server itself derives the records that belong to a list of ids.
    const stored = pickBy(values, (_value, key) => !key.endsWith('_sort'));
    try {
      if (newEntry) await navigation.createConfirmedEntry({ ...newEntry, ...stored });
      else await TavrinStore.dispatch(TavrinStore.entry({ listId: list.id, uuid }).update(stored), { formerValues });
      end();
    } catch (error) {
      end();
      this.listEntry = this.#complete(this.#published);
      this.compileControl();
      throw error;
    }
  }

  /* ---------------------------------------------------------------- drafts */

  /** Continues an edit that was not saved when the page ended. Returns false if there is none. */
  resumeDraft(): boolean {
    const draft = this.context.$injector.get('TextDrafts').get(textPlaceIn(this.listEntry, `${this.element.uuid}_cell`));
    if (!draft) return this.editor.resumeDraft?.(this) ?? false;
    const { navigation, getDataIndexOf } = this.context;
    void navigation.selectCellAt(getDataIndexOf(this.root)).then(() => {
      const former = draft.stored && { ...this.listEntry, ...toEntryValues(this.element, draft.stored) };
      this.#getInput().resume(draft.text, draft.former?.text ?? '', former);
    });
    return true;
  }

  /* ---------------------------------------------------------------- edit mode */

  setToEdit() {
    if (this.isEdit || this.editor.resumeDraft?.(this)) return;
    if (this.#inputs.isEditedInLine(this.getTarget())) this.#getInput().edit();
    else this.editor.openDialog?.(this);
  }

  setToRead() {
    if (this.editor.submitsDialog) this.#dialog?.submit();
    return this.#input?.leave();
  }

  /** Returns the text in the input if the user has changed it. */
  getTyped() {
    return this.#input?.getTyped();
  }

  /** Shows the stored value again. */
  endInput() {
    this.#input?.discard();
  }

  get #inputs() {
    return this.context.$injector.get('CellInputs');
  }

  focusMe({ isTyping = false } = {}) {
    if (this.context.mayEdit() && (isTyping || this.#inputs.isReadyForTyping(this.getTarget()))) this.#getInput();
    else this.root.parentElement?.focus({ preventScroll: true });
  }

  #getInput(): CellInput {
    const { navigation, $injector } = this.context;
    if (!this.#input?.element.isConnected) {
      this.#input = this.#inputs.make({
        node: this.root.parentElement!,
        getTarget: () => this.getTarget(),
        onStart: () => navigation.startEdit(this),
        onEnd: () => navigation.setToRead(this),
        goOn: (by) => holdKeysDuring(() => navigation.goOn(by)),
        openDialog: (typed) =>
          typed ? this.showDialog((target) => $injector.get('ValueDialogs').text({ ...target, ...typed })) : this.setToEdit(),
      });
    }
    this.#input.focus();
    return this.#input;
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
    this.#input?.element.remove();
  }
}
