import { noop } from 'lodash-es';
import { drawElement } from '../../binding/utils/drawElement';
import { isForInputMethod, isUsingKeyboard, waitingInputClass } from '../../binding/utils/focus';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { ElementCategoryName, ListElement, ListEntry } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { toTextOfType } from '../../shared/utils/texts/htmlToLines';
import { textPlaceIn } from '../../shared/utils/texts/textPlace';
import type { CellInput, CellInputs, InputCell } from '../contracts';
import { getTextType, isOneLine, isSearched, isWritten, readPastedLines } from './clipboardValues';

const blocks = 'div, p, ul, ol, li, h1, h2, h3, h4, h5, h6, blockquote, pre, table, tbody, tr, td';

/** Adds a line to the last paragraph of a text. Pasted text can have more lines. */
export function addAtEnd(text: string, textType: unknown, added: string): string {
  if (textType !== textTypes.HTML) return text + added;
  const [line, ...others] = added.split('\n');
  const { body } = new DOMParser().parseFromString(text.trim(), 'text/html');
  let last: Element = body;
  while (last.lastChild === last.lastElementChild && last.lastElementChild?.matches(blocks)) last = last.lastElementChild;
  if (last.lastElementChild?.matches('br:last-child')) last.lastElementChild.remove();
  last.append(line);
  return body.innerHTML + toTextOfType(others.join('\n'), textType);
}

/**
 * The input of a selected cell. It is there before the first key, since an input method needs a text field from the first letter of a word
 * on. Until then it is invisible, and the shortcuts of the grid apply.
 *
 *     waiting ──typing, edit──▶ in use ──leave, discard──▶ waiting ──another cell gets the focus──▶ removed
 */
class OpenCellInput implements CellInput {
  readonly element: HTMLInputElement;
  /** What the input has shown before the user typed. Undefined while it waits. */
  #shown: string | undefined;
  /** The entry at that time. */
  #former: ListEntry | undefined;
  /** Whether the text was typed into the selected cell, and not into its value. */
  #isNew = false;
  readonly #categoryName: ElementCategoryName;
  readonly #completion = drawElement('span', 'tavrin-cell-completion');

  constructor(
    readonly $injector: Injector,
    readonly cell: InputCell,
  ) {
    const { listElement } = cell.getTarget();
    this.#categoryName = getElementCategoryName(listElement, $injector.get('TavrinStore').getEcMap());
    const element = drawElement('input', `tavrin-cell-input ${waitingInputClass}`);
    this.element = Object.assign(element, { type: 'text', autocomplete: 'off', tabIndex: -1 });
    if (this.#categoryName === 'Number') element.inputMode = 'decimal';
    this.#describe();
    element.addEventListener('compositionstart', () => this.#startTyping());
    element.addEventListener('input', () => this.#onInput());
    element.addEventListener('keydown', (event) => this.#onKeyDown(event));
    element.addEventListener('paste', (event) => this.#onPaste(event));
    // If another window has the focus, the input gets it back.
    element.addEventListener('blur', () => queueMicrotask(() => document.activeElement !== element && this.#onBlur()));
    cell.node.append(element);
    this.focus();
  }

  get #texts() {
    return this.$injector.get('CellTexts');
  }
  get #drafts() {
    return this.$injector.get('TextDrafts');
  }
  #getDraftKey = () => {
    const { listEntry, listElement } = this.cell.getTarget();
    return textPlaceIn(listEntry, `${listElement.uuid}_cell`);
  };
  #getText() {
    const target = this.cell.getTarget();
    return this.#texts.getUnsaved(target) ?? this.#texts.getText(target);
  }

  get isInUse() {
    return this.#shown !== undefined;
  }

  focus() {
    if (document.activeElement !== this.element) this.element.focus({ preventScroll: true });
  }

  /** Returns the text in the input if the user has changed it. An empty one, or a space, only counts in place of the value. */
  getTyped() {
    const { value } = this.element;
    const isChanged = this.#isNew ? value.trim() !== '' : value !== this.#shown;
    return this.isInUse && isChanged ? value : undefined;
  }

  /** While the input waits, screen readers read the value with it. */
  #describe() {
    const target = this.cell.getTarget();
    const { name } = target.listElement;
    // names that were not found stand behind the stored ones
    const stored = isSearched(this.#categoryName) && this.#texts.getUnsaved(target) ? `${this.#texts.getText(target)} ` : '';
    this.element.ariaLabel = this.isInUse ? name : `${name} ${stored}${this.#getText()}`;
  }

  #start(shown: string, former = this.cell.getTarget().listEntry) {
    this.#shown = shown;
    this.#former = former;
    this.element.classList.remove(waitingInputClass);
    this.element.classList.toggle('tavrin-cell-input--added', this.#isAdded());
    this.#describe();
    this.cell.onStart();
  }

  /** A text of several lines, or with formats, is not replaced by the new line. */
  #isAdded() {
    if (!this.#isNew || !this.#former || this.#categoryName !== 'Textfield') return false;
    const { listElement } = this.cell.getTarget();
    return Boolean(getEntryValue(this.#former, listElement, 'text')) && !isOneLine({ listElement, listEntry: this.#former });
  }

  #startTyping() {
    if (this.isInUse) return;
    this.#isNew = true;
    this.#start('');
  }

  /** Shows the stored value, with the caret at its end. */
  edit(text = this.#getText()) {
    if (this.isInUse) return;
    this.#isNew = false;
    this.element.value = text;
    this.#start(text);
    this.focus();
    this.element.setSelectionRange(text.length, text.length);
    this.element.scrollLeft = this.element.scrollWidth;
    // The first click selects a number, so that typing replaces it. The second one places the caret.
    if (this.#categoryName === 'Number' && !isUsingKeyboard()) this.element.select();
    this.#check();
  }

  /** Continues an edit that was not saved. `shown` is what the input has shown before, and `former` the entry at that time. */
  resume(text: string, shown: string, former?: ListEntry) {
    this.focus();
    this.element.value = text;
    this.#isNew = shown === '';
    if (!this.isInUse) this.#start(shown, former);
    this.#onInput();
  }

  /** Shows the value of another user if nothing was typed. In an empty cell it is selected, so that typing replaces it. */
  follow() {
    if (!this.isInUse) return this.#describe();
    if (this.#isNew || this.getTyped() !== undefined) return;
    if (this.#categoryName === 'Textfield' && !isOneLine(this.cell.getTarget())) return this.cell.onEnd();
    this.#shown = this.#getText();
    this.#former = this.cell.getTarget().listEntry;
    if (this.element.value === this.#shown) return;
    const isReplaced = !this.element.value || this.element.selectionStart !== this.element.selectionEnd;
    this.element.value = this.#shown;
    if (isReplaced) this.element.select();
  }

  #check() {
    const isReadable = this.#categoryName !== 'Number' || this.#texts.isReadable(this.cell.getTarget(), this.element.value);
    this.element.ariaInvalid = String(!isReadable);
  }

  /** Shows in grey which name Enter would take, as soon as it is known. */
  async #complete() {
    this.#completion.remove();
    const { value } = this.element;
    const name = await this.#texts.complete(this.cell.getTarget(), value);
    if (!name || !this.isInUse || value !== this.element.value) return;
    const isContinued = name.toLowerCase().startsWith(value.toLowerCase());
    this.#completion.replaceChildren(drawElement('span', '', value), isContinued ? name.slice(value.length) : ` ${name}`);
    this.element.after(this.#completion);
  }

  #onInput() {
    this.#startTyping();
    this.#check();
    if (isSearched(this.#categoryName)) void this.#complete();
    const { listEntry: present, listElement } = this.cell.getTarget();
    const listEntry = this.#former ?? present;
    this.#drafts.set(this.#getDraftKey(), {
      text: this.element.value,
      former: { text: this.#shown ?? '', textType: textTypes.PLAIN },
      ...(this.#categoryName === 'Textfield' && {
        stored: { text: getEntryValue(listEntry, listElement, 'text') ?? '', textType: getTextType({ listEntry, listElement }) },
      }),
    });
  }

  #onKeyDown(event: KeyboardEvent) {
    if (!this.isInUse || this.#leadsOut(event)) return;
    // it is a text field now, without the shortcuts of the page
    event.stopPropagation();
    if (isForInputMethod(event)) return;
    const { key, shiftKey } = event;
    const isText = this.#categoryName === 'Textfield';
    if (key === 'Escape') this.#abort();
    else if (key === 'Enter' && shiftKey && isText) this.#openText();
    else if (key === 'Enter') this.cell.goOn({ x: 0, y: shiftKey ? -1 : 1 });
    else if (key === 'F2' && !this.$injector.get('CellInputs').isEditedInLine(this.cell.getTarget()) && !isText) this.#openDialog();
    else return;
    event.preventDefault();
  }

  /** Goes on in the dialog for the value, which finds the text in the cell. */
  #openDialog() {
    const { value } = this.element;
    this.discard();
    this.#texts.keepUnsaved(this.cell.getTarget(), value);
    this.cell.openDialog(undefined);
  }

  /** Goes on in the editor for texts, on a new line. */
  #openText() {
    const target = this.cell.getTarget();
    const line = this.element.value;
    const isAdded = this.#isAdded();
    // a line that replaces the text is merged with what a colleague has saved since, who may also have formatted it
    const listEntry = isAdded ? target.listEntry : (this.#former ?? target.listEntry);
    const textType = getTextType({ ...target, listEntry });
    const text = isAdded ? addAtEnd(this.#getStoredText(), textType, line) : toTextOfType(line, textType);
    this.discard();
    this.cell.openDialog({ listEntry, text: text + (textType === textTypes.HTML ? '<div><br></div>' : '\n\n') });
  }

  #getStoredText() {
    const { listEntry, listElement } = this.cell.getTarget();
    return getEntryValue(listEntry, listElement, 'text') ?? '';
  }

  /** Whether the grid moves to another cell. In texts and in stored values, the keys to the side move the caret. */
  #leadsOut(event: KeyboardEvent) {
    const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
    if (isForInputMethod(event)) return false;
    if (['Tab', 'ArrowUp', 'ArrowDown'].includes(key)) return true;
    const isInText = !this.#isNew || ['Textfield', 'Link'].includes(this.#categoryName);
    return !isInText && ['ArrowLeft', 'ArrowRight'].includes(key) && !(shiftKey || ctrlKey || metaKey || altKey);
  }

  /** Ctrl+Z pressed next continues the edit with what was typed. */
  #abort() {
    const [typed, shown, former, { cell }] = [this.getTyped(), this.#shown ?? '', this.#former, this];
    this.discard();
    // an unsaved text stays in the cell, unless it was in the input
    if (!this.#isNew) this.#texts.forgetUnsaved(cell.getTarget());
    cell.onEnd();
    if (typed !== undefined) this.$injector.get('TextEditing').onUndo(() => this.element.isConnected && this.resume(typed, shown, former));
  }

  #onBlur() {
    if (this.isInUse) this.cell.onEnd();
    this.element.remove();
  }

  /** Several lines end the edit, since the input would join them. */
  #onPaste(event: ClipboardEvent) {
    const text = this.isInUse ? readPastedLines(event) : undefined;
    if (text === undefined) return;
    // the grid would paste them once more, in place of the typed text
    event.stopPropagation();
    // The store reports a refused change.
    void this.leave(text)?.then(undefined, noop);
    this.cell.onEnd();
  }

  /** Ends the edit, and saves what was typed. The cell is ready for typing again. */
  leave(typed = this.getTyped()) {
    const [isAdded, former] = [this.#isAdded(), this.#former];
    this.discard();
    if (typed === undefined) return undefined;
    return isAdded ? this.#add(typed) : this.#texts.write(this.cell.getTarget(), typed, former);
  }

  #add(line: string) {
    const { list, listEntry, listElement, save } = this.cell.getTarget();
    const textType = getTextType({ listEntry, listElement });
    const former = this.#getStoredText();
    const [values, formerValues] = [addAtEnd(former, textType, line), former].map((text) => toEntryValues(listElement, { text, textType }));
    const TavrinStore = this.$injector.get('TavrinStore');
    const model = TavrinStore.entry({ listId: list.id, uuid: listEntry.uuid });
    return save?.(values, formerValues) ?? TavrinStore.dispatch(model.update(values), { formerValues });
  }

  /** Ends the edit without saving. */
  discard() {
    if (!this.isInUse) return;
    this.#drafts.remove(this.#getDraftKey());
    this.#shown = undefined;
    this.#completion.remove();
    this.element.value = '';
    this.element.classList.add(waitingInputClass);
    this.#describe();
    // the keyboard of a phone would stay open
    if (!this.$injector.get('CellInputs').isReadyForTyping(this.cell.getTarget())) this.element.remove();
  }
}

lazyModule('tavrin.controls.grid').factory(
  'CellInputs',
  inject(['$injector', 'tavrinIsOnMobile', 'TavrinStore'], ($injector, isOnMobile, TavrinStore) => {
    const getCategoryName = (element: ListElement) => getElementCategoryName(element, TavrinStore.getEcMap());
    const isTypedInto: CellInputs['isTypedInto'] = ({ listElement }) => {
      const name = getCategoryName(listElement);
      return isWritten(name) || isSearched(name);
    };
    return {
      isTypedInto,
      isReadyForTyping: (cell) => !isOnMobile && isTypedInto(cell),
      isEditedInLine(cell) {
        const name = getCategoryName(cell.listElement);
        return name === 'Textfield' ? !isOnMobile && isOneLine(cell) : name === 'Number' || name === 'Link';
      },
      make: (cell) => new OpenCellInput($injector, cell),
    };
  }),
);
