/** Handles the keyboard and the selection in the fixed columns. */
import { clamp, difference, isEqual, noop } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { holdKeysDuring, runEditCommand } from '../../binding/keys/typeAhead';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { getFocused, handFocusBack, isControl, isWaitingInput } from '../../binding/utils/focus';
import type { CellInput, CellMove, CellTarget } from '../../controls/contracts';
import type { Uuid } from '../../shared/records';
import { wait } from '../../shared/utils/wait';
import type { SelectionFocus, ShortcutAction } from '../../ui/contracts';
import { followRevertedCell } from '../entryData/revertedCell';
import type { Gantt } from './timeline';

/** The longest time in milliseconds for which the keyboard waits for a record. */
const LONGEST_LOAD = 10_000;

/** Returns the selection after a move by `distance`, or undefined if it does not change. Its last uuid is the anchor. */
export function moveSelection(sequence: readonly Uuid[], selected: readonly Uuid[], distance: number, extend = false): Uuid[] | undefined {
  if (sequence.length === 0 || (distance === 0 && selected.length > 0)) return undefined;
  const anchor = sequence.indexOf(selected.at(-1) ?? '');
  const next = clamp(anchor + distance, 0, sequence.length - 1);
  const isNextSelected = selected.includes(sequence[next]);
  if (!extend) return [sequence[isNextSelected && selected.length > 1 && anchor >= 0 ? anchor : next]];
  if (next === anchor) return undefined;
  return isNextSelected ? selected.slice(0, -1) : [...selected, sequence[next]];
}

export function makeGanttViewShortcuts({ $injector, scope, list, element, fields, rows, timeline }: Omit<Gantt, 'scroller'>) {
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const CellInputs = $injector.get('CellInputs');
  const TavrinStore = $injector.get('TavrinStore');
  const ofList = { listId: list.id };
  const getSelectedRows = () => selection.getSelectedListEntryUuids(ofList);
  const getSelectedFields = () => selection.getSelectedListElementUuids(ofList);
  const findSelectedField = () => fields.visibleListElements$.getValue().find(({ uuid }) => uuid === getSelectedFields()[0]);

  let formerRows = [...getSelectedRows()];
  onScopeEnd(
    scope,
    selection.onChange(() => {
      const added = difference(getSelectedRows(), formerRows);
      formerRows = [...getSelectedRows()];
      if (added.length === 1) timeline.ensureVisibilityOfListEntryRow(added[0]);
    }),
  );

  /** The row of the selected entry, or of the one that was `left`. The next arrow key continues from there. */
  let place = 0;
  /** The entry that somebody else has archived, or the one in the last row after Enter. That one can still move to another row. */
  let left: Uuid | undefined;
  /** The column of the selected cell. Escape clears the selection, and the next arrow key continues in this column. */
  let column: Uuid | undefined;
  function notePlace() {
    column = getSelectedFields().at(-1) ?? column;
    const selected = getSelectedRows().at(-1);
    const row = rows.getRowIndex(selected ?? left);
    if (selected) left = row > 0 ? undefined : selected;
    if (row > 0 || !left) place = row;
  }
  notePlace();
  onScopeEnd(scope, selection.onChange(notePlace), rows.rows$.onChange(notePlace));

  const isOneCellSelected = () => selection.countSelectedListEntries(ofList) === 1 && getSelectedFields().length === 1;
  const findCell = (entryUuid: Uuid, fieldUuid: Uuid) =>
    element.querySelector(`[list-entry-uuid="${CSS.escape(entryUuid)}"] [list-element-uuid="${CSS.escape(fieldUuid)}"]`);

  /** The input in the selected cell, and the names of its entry and field. */
  let input: CellInput | undefined;
  let inputPlace: [entry: Uuid, field: Uuid] = ['', ''];
  const isInputSelected = () => isOneCellSelected() && isEqual([getSelectedRows()[0], getSelectedFields()[0]], inputPlace);
  const saveInput = () => void input?.leave()?.then(undefined, noop);

  const openDialog = (target: CellTarget, domElement: Element) =>
    holdKeysDuring(() => $injector.get('enterControlEditMode')({ ...target, domElement, goOn }));

  /** Puts the input into the cell, unless it is there already. */
  function focusInput(target: CellTarget, node: Element): CellInput {
    const { uuid } = target.listEntry;
    if (!input || input.element.parentElement !== node) {
      inputPlace = [uuid, target.listElement.uuid];
      const getTarget = () => ({ ...target, listEntry: TavrinStore.withOwnChanges(rows.findRow(uuid) ?? target.listEntry) });
      input = CellInputs.make({
        node,
        getTarget,
        onStart() {},
        onEnd: saveInput,
        goOn(by) {
          saveInput();
          void goOn(by);
        },
        openDialog(typed) {
          if (typed) $injector.get('ValueDialogs').text({ ...getTarget(), domElement: node, goOn, ...typed });
          else openDialog(getTarget(), node);
        },
      });
    }
    input.focus();
    return input;
  }

  let isLeavingGrid = false;
  /** When the row of the selected cell gets the focus, the user can type into the cell. */
  function waitForTyping() {
    const [[uuid], listElement] = [getSelectedRows(), findSelectedField()];
    if (isLeavingGrid || !isOneCellSelected() || !listElement || !fields.canUpdateListEntries$.getValue()) return;
    const [listEntry, node] = [rows.findRow(uuid), findCell(uuid, listElement.uuid)];
    if (listEntry && node && CellInputs.isReadyForTyping({ listElement }))
      focusInput({ list: fields.list$.getValue(), listElement, listEntry }, node);
  }
  function focusRow() {
    if (input && input.element === getFocused()) handFocusBack(input.element.closest<HTMLElement>('[role="row"]')!);
  }
  const onFocusIn = ({ target }: FocusEvent) => (target as Element).role === 'row' && waitForTyping();
  element.addEventListener('focusin', onFocusIn);
  onScopeEnd(
    scope,
    () => element.removeEventListener('focusin', onFocusIn),
    selection.onChange(() => {
      if (input?.element.isConnected && isInputSelected()) return;
      saveInput();
      const focused = getFocused();
      if (focused && element.contains(focused) && (focused === input?.element || focused.role === 'row')) waitForTyping();
      // otherwise, what is typed in the cell of a checkbox would go into the former cell
      if (!isInputSelected()) focusRow();
    }),
    // a colleague may have changed the value
    rows.rows$.onChange(() => input?.follow()),
    // they may have changed the order, or the keyboard of a tablet has made the window lower
    ObservableValue.onChange(
      [rows.rows$, timeline.scrollerLogic.viewportHeight$],
      () => input?.isInUse && timeline.ensureVisibilityOfListEntryRow(inputPlace[0]),
    ),
  );
  followRevertedCell($injector, scope, list, fields.visibleListElements$.getValue, (uuid, listElement) => {
    if (rows.getRowIndex(uuid) === 0) return false;
    selection.replaceElementSelection({ ...ofList, listElementUuids: [listElement.uuid] });
    selection.replaceSelection({ ...ofList, selectedUuids: [uuid] });
    return true;
  });
  window.addEventListener('beforeunload', saveInput);
  onScopeEnd(scope, () => window.removeEventListener('beforeunload', saveInput));

  /**
   * Calls back with the selected cell. If the record of the entry is not loaded yet, or its row not drawn, the following keys wait.
   */
  function changeCell(change: (target: CellTarget, node: Element) => unknown, isPrepared = false): boolean {
    const [[uuid], listElement] = [getSelectedRows(), findSelectedField()];
    if (!isOneCellSelected() || !listElement || !fields.canUpdateListEntries$.getValue()) return false;
    // the user may have scrolled away, or rows that others have added may have moved it out of view
    if (!isPrepared) timeline.ensureVisibilityOfListEntryRow(uuid);
    const [listEntry, node] = [rows.findRow(uuid), findCell(uuid, listElement.uuid)];
    if (listEntry && node) {
      change({ list: fields.list$.getValue(), listElement, listEntry: TavrinStore.withOwnChanges(listEntry) }, node);
      return true;
    }
    if (isPrepared || rows.getRowIndex(uuid) === 0) return false;
    let isGivenUp = false;
    holdKeysDuring(
      async () => {
        // a failure is shown by the rows in view
        await Promise.race([rows.complete([uuid]).catch(console.warn), wait(LONGEST_LOAD)]);
        if (!findCell(uuid, listElement.uuid)) await new Promise(requestAnimationFrame);
        if (isGivenUp || getSelectedRows()[0] !== uuid) return false;
        let isFound = false;
        inDigest(scope, () => {
          isFound = changeCell(change, true);
        });
        return isFound;
      },
      () => {
        isGivenUp = true;
      },
    );
    return true;
  }
  const edit = () =>
    void changeCell((target, node) => (CellInputs.isEditedInLine(target) ? focusInput(target, node).edit() : openDialog(target, node)));

  async function goOn({ x, y }: CellMove) {
    inDigest(scope, () => {
      const row = rows.getRowIndex(getSelectedRows().at(-1));
      const isAtEnd = y !== 0 && row > 0 && rows.getRows(row + y, row + y).length === 0;
      if (!isAtEnd) return void move({ directionX: x || undefined, directionY: y || undefined });
      // what is typed next must not replace the value
      left = getSelectedRows().at(-1);
      selection.resetSelection(ofList);
      selection.resetElementSelection(ofList);
    });
  }

  /** Returns false if Tab was pressed on the last cell. It moves to the next control, or keyboard users could not leave the grid. */
  function move({ directionX, directionY, amount = 1, extend, tabBehavior }: Partial<ShortcutAction>) {
    const page = Math.max(1, timeline.scrollerLogic.viewport$.getValue().rows.completelyVisible.total);
    const countSteps = (total: number) => (typeof amount === 'number' ? amount : amount === 'AMOUNT_ONE_PAGE' ? page : total);
    function moveField(direction: number) {
      const sequence = fields.visibleListElements$.getValue().map(({ uuid }) => uuid);
      const steps = direction * countSteps(sequence.length);
      if (getSelectedFields().length > 0 || !column || !sequence.includes(column))
        return moveSelection(sequence, getSelectedFields(), steps, extend);
      return moveSelection(sequence, [column], steps) ?? [column];
    }
    function moveRow(direction: number) {
      const total = rows.rows$.getValue().length;
      const steps = countSteps(total);
      const anchor = rows.getRowIndex(getSelectedRows().at(-1));
      // If the row at the place is gone, the next one has moved up into it. After Enter in the last row, it is still there.
      const first = anchor === 0 && direction >= 0 ? Math.min(place, total) : (anchor || place) - steps;
      const withinReach = rows.getRows(first, (anchor || place) + steps).map(({ key }) => key);
      return moveSelection(withinReach, getSelectedRows(), direction * steps, extend);
    }
    const listElementUuids = directionX === undefined ? undefined : moveField(directionX);
    const selectedUuids = directionY === undefined ? undefined : moveRow(directionY);
    if (tabBehavior && !selectedUuids && difference(listElementUuids, getSelectedFields()).length === 0) return false;
    if (listElementUuids) selection.replaceElementSelection({ ...ofList, listElementUuids });
    if (selectedUuids) selection.replaceSelection({ ...ofList, selectedUuids });
    return true;
  }

  const selectionFocus: SelectionFocus = {
    onChange: selection.onChange,
    getCursor: () => getSelectedRows().at(-1),
    isSelected: (listEntryUuid) => selection.isListEntrySelected({ ...ofList, listEntryUuid }),
    locate(uuid) {
      const index = rows.getRowIndex(uuid);
      return index === 0 ? undefined : { index, keyAt: (position) => rows.getRows(position, position)[0]?.key };
    },
    select: (uuid) => selection.replaceSelection({ ...ofList, selectedUuids: [uuid] }),
    mayReplace: rows.isRemovedByUser,
    onItemsChange: (callback) => rows.rows$.onChange(callback),
  };

  return {
    selectionFocus,
    edit,
    /** Otherwise, Delete archives the selected entries. */
    isShortcutAvailable: (type: string) => type !== 'EMPTY_CELL' || isOneCellSelected(),
    onShortcut(action: ShortcutAction, event: Event) {
      const isOnControl = isControl(event.target);
      const isInRows = event.target instanceof Element && event.target.closest('.tavrin-gantt-view__rows') !== null;
      if (action.type === 'SELECT' && (isInRows || !isOnControl)) {
        if (move(action)) return event.preventDefault();
        // Tab leaves the grid from the row, which is its Tab stop
        isLeavingGrid = true;
        focusRow();
        isLeavingGrid = false;
        return undefined;
      }
      if (action.type === 'SELECT' || isOnControl) return undefined;
      event.preventDefault();
      if (action.type === 'EMPTY_CELL')
        return changeCell((target, node) => $injector.get('CellTexts').empty(target) || openDialog(target, node));
      if (!action.allowBulkAction || selection.countSelectedListEntries(ofList) <= 1) return edit();
      return void ignoreCancel($injector.get('BulkOperationService').openBulkActionModalForSelectedEntries(findSelectedField()));
    },
    onPrintableCharacter(event: KeyboardEvent, character: string) {
      // the input of the selected cell takes the character itself, if it is in view
      if (isControl(event.target) || isWaitingInput(event.target)) return;
      event.preventDefault();
      changeCell((target, node) => {
        if (!CellInputs.isTypedInto(target)) return character === ' ' && $injector.get('CellTexts').tick(target);
        focusInput(target, node);
        runEditCommand('insertText', character);
      });
    },
  };
}
