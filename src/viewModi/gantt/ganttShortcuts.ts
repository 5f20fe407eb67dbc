/** Handles the keyboard and the selection in the fixed columns. */
import { clamp, difference } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { holdKeysDuring } from '../../binding/keys/typeAhead';
import { onScopeEnd } from '../../binding/screen';
import { isControl } from '../../binding/utils/focus';
import type { Uuid } from '../../shared/records';
import { wait } from '../../shared/utils/wait';
import type { SelectionFocus, ShortcutAction } from '../../ui/contracts';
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

  /** Opens the editor once the record of the selected entry is loaded. Text typed meanwhile is passed to the editor. */
  function editOnceLoaded(uuid: Uuid, initialInput?: string) {
    let isGivenUp = false;
    holdKeysDuring(
      async () => {
        // a failure is shown by the rows in view
        await Promise.race([rows.complete([uuid]).catch(console.warn), wait(LONGEST_LOAD)]);
        if (isGivenUp || !rows.findRow(uuid) || getSelectedRows()[0] !== uuid) return false;
        inDigest(scope, () => enterEditModeOfSelectedControl(initialInput));
        return true;
      },
      () => {
        isGivenUp = true;
      },
    );
  }

  function enterEditModeOfSelectedControl(initialInput?: string) {
    const [uuid] = getSelectedRows();
    const [listEntry, listElement] = [rows.findRow(uuid), findSelectedField()];
    if (!listEntry && rows.getRowIndex(uuid) > 0) return editOnceLoaded(uuid, initialInput);
    const domElement = element.querySelector('.tavrin-gantt-view__row--selected .tavrin-gantt-view__column--selected');
    const isOneCell = selection.countSelectedListEntries(ofList) === 1 && getSelectedFields().length === 1;
    if (!isOneCell || !listEntry || !listElement || !domElement || !fields.canUpdateListEntries$.getValue()) return;
    $injector.get('enterControlEditMode')({ list: fields.list$.getValue(), listElement, listEntry, domElement, initialInput });
  }

  function select({ directionX, directionY, amount = 1, extend, tabBehavior }: ShortcutAction, event: Event) {
    const page = Math.max(1, timeline.scrollerLogic.viewport$.getValue().rows.completelyVisible.total);
    const countSteps = (total: number) => (typeof amount === 'number' ? amount : amount === 'AMOUNT_ONE_PAGE' ? page : total);
    function moveField(direction: number) {
      const sequence = fields.visibleListElements$.getValue().map(({ uuid }) => uuid);
      return moveSelection(sequence, getSelectedFields(), direction * countSteps(sequence.length), extend);
    }
    function moveRow(direction: number) {
      const steps = countSteps(rows.rows$.getValue().length);
      const anchor = rows.getRowIndex(getSelectedRows().at(-1));
      const withinReach = rows.getRows(anchor - steps, anchor + steps).map(({ key }) => key);
      return moveSelection(withinReach, getSelectedRows(), direction * steps, extend);
    }
    const listElementUuids = directionX === undefined ? undefined : moveField(directionX);
    const selectedUuids = directionY === undefined ? undefined : moveRow(directionY);
    // Tab on the last cell moves to the next control. Otherwise keyboard users could not leave the grid.
    if (tabBehavior && !selectedUuids && difference(listElementUuids, getSelectedFields()).length === 0) return;
    event.preventDefault();
    if (listElementUuids) selection.replaceElementSelection({ ...ofList, listElementUuids });
    if (selectedUuids) selection.replaceSelection({ ...ofList, selectedUuids });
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
    onItemsChange: (callback) => rows.rows$.onChange(callback),
  };

  return {
    selectionFocus,
    onShortcut(action: ShortcutAction, event: Event) {
      const isOnControl = isControl(event.target);
      const isInRows = event.target instanceof Element && event.target.closest('.tavrin-gantt-view__rows') !== null;
      if (action.type === 'SELECT' && (isInRows || !isOnControl)) return select(action, event);
      if (action.type !== 'START_EDIT' || isOnControl) return;
      event.preventDefault();
      if (!action.allowBulkAction || selection.countSelectedListEntries(ofList) <= 1) return enterEditModeOfSelectedControl();
      void ignoreCancel($injector.get('BulkOperationService').openBulkActionModalForSelectedEntries(findSelectedField()));
    },
    onPrintableCharacter(event: Event, character: string) {
      if (isControl(event.target)) return;
      event.preventDefault();
      enterEditModeOfSelectedControl(character);
    },
  };
}
