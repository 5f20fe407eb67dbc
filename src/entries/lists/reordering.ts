/*
 * Turns a drag within a list, or a key press, into a reorder command for the store. The command
 * names the entry that will stand directly before the moved one, or null if there is none. For
 * drags, the returned config decides which elements may move and where they may land, then
 * translates the DOM neighbours of the drop into rows. The keyboard path works on the array of
 * rows instead. Both keep an entry within its group.
 */
import { isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { hasRight } from '../../binding/followRight';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { List, OrderTerm, Uuid } from '../../shared/records';
import type { ListEntriesDndConfig } from '../contracts';
import { followMovesToOtherLists } from './moveToOtherList';
import type { EntryRow } from './rows';

/**
 * The row is read from the jQuery data of its element, so a missing element, or one without that
 * data, gives undefined.
 */
const rowOf = (element: Element | null | undefined): EntryRow | undefined =>
  element ? jQuery(element as HTMLElement).data('row') : undefined;

interface Options {
  $injector: Injector;
  rows$: ReadOnlyObservableValue<EntryRow[]>;
  /** By list id, whether the user may change the list's entries. */
  updatePermissions$: ReadOnlyObservableValue<Readonly<Record<number, boolean>> | null>;
  isDisabled: () => boolean;
  getScrollContainer: () => JQLite;
  /** Puts the rows back in their places. */
  forceRerender: () => void;
}

/** Handles dragging an entry to another position in its group, or to another list. */
export function makeReordering(options: Options): ListEntriesDndConfig {
  const { $injector, rows$, updatePermissions$, isDisabled, getScrollContainer, forceRerender } = options;
  const TavrinStore = $injector.get('TavrinStore');
  const scrolling = $injector.get('TavrinUiDragAndDropScrollInterface').events;
  // Replaced in onDragInstanceReady. From then on it stays true until a drop on another list has
  // been handled, which makes drop() ignore that drag.
  let isGoingToOtherList = () => false;

  return {
    listEntryElementSelector: '[list-entry-uuid]',
    dragConfig: {
      direction: 'vertical',
      ...($injector.get('tavrinIsOnMobile') && { axis: 'y' }),

      moves(item: Element) {
        const listId = rowOf(item)?.listEntry?.listId;
        // Title rows have no listEntry and so cannot be dragged. While the permissions are null,
        // or lack this list, nothing can be dragged either.
        return !isDisabled() && listId !== undefined && updatePermissions$.getValue()?.[listId] === true;
      },

      accepts(item: Element, target: Element, _source: Element, sibling: Element | null) {
        const isAboveFirstTitle = sibling !== null && sibling === target.firstElementChild && rows$.getValue()[0]?.type === 'title';
        // The index is checked too, because the first element drawn may be a later row of the
        // list.
        if (isAboveFirstTitle && rowOf(sibling)?.index === 0) return false;
        let neighbour: Element | null | undefined = sibling;
        // dropping in front of a title means the end of the group above it
        if (!sibling) neighbour = target.lastElementChild;
        else if (rowOf(sibling)?.type === 'title') neighbour = sibling.previousElementSibling;
        return isEqual(rowOf(neighbour)?.groupId, rowOf(item)?.groupId);
      },
    },

    drop({ listEntryElement, previousListEntryElement }) {
      const row = rowOf(listEntryElement);
      if (!row?.listEntry || isGoingToOtherList()) return;
      const previous = rowOf(previousListEntryElement);
      // there are more rows above the first rendered one, and a move without an anchor would go to the top of the list
      if (!previous && (rowOf(listEntryElement.nextElementSibling)?.index ?? 0) > 1) return forceRerender();
      // Directly below its title, an entry has a previous row of the same group but without a
      // listEntry, so null is sent in that case as well.
      const anchor = previous && isEqual(previous.groupId, row.groupId) ? previous.listEntry : undefined;
      const { listId, uuid } = row.listEntry;
      TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).reorder({ beforeAnchorUuid: anchor?.uuid ?? null })).catch(forceRerender);
    },

    onDragInstanceReady({ dragInstance }) {
      dragInstance.on('drag', () => getScrollContainer().trigger(scrolling.start));
      dragInstance.on('dragend', () => getScrollContainer().trigger(scrolling.end));
      const findEntry = (uuid: string | null) => rows$.getValue().find(({ listEntry }) => listEntry?.uuid === uuid)?.listEntry;
      isGoingToOtherList = followMovesToOtherLists({ $injector, dragInstance, findEntry, getScrollContainer, forceRerender });
    },
  };
}

/**
 * Only the first term counts. Without any order, `first` is undefined and the result is false.
 */
const isManualOrder = ([first]: readonly OrderTerm[] = []) => isEqual(first, { column: 'sortOrder', direction: 'asc' });

interface KeyboardOptions {
  $injector: Injector;
  list: List;
  orderBy: readonly OrderTerm[] | undefined;
  rows: readonly EntryRow[];
  selectedUuids: readonly Uuid[];
  direction: number;
  event: { preventDefault(): void };
}

/**
 * Shared by all lists: a key press during a running dispatch is dropped, not queued.
 */
let isRunning = false;

/** Moves the selected entry up or down by one position. */
export async function reorderWithKeyboard({ $injector, list, orderBy, rows, selectedUuids, direction, event }: KeyboardOptions) {
  if (!isManualOrder(orderBy)) return;
  // Comes before the remaining checks, so in manual order the key loses its default action even if
  // nothing can move.
  event.preventDefault();
  if (isRunning || selectedUuids.length !== 1) return;
  const index = rows.findIndex(({ listEntry }) => listEntry?.uuid === selectedUuids[0]);
  // the previous entries are not loaded
  if (index === -1 || (index < 2 && rows[0].index > 0)) return;
  const { groupId } = rows[index];

  // With rows a, b, c, d, moving c (index 2) down takes d as anchor. Moving it up takes index 0,
  // so c lands between a and b. For b going up, index -1 gives undefined, and null puts it first.
  let anchor: EntryRow | undefined = rows[direction > 0 ? index + 1 : index - 2];
  const isOfGroup = anchor && isEqual(anchor.groupId, groupId);
  if (direction > 0) {
    if (!isOfGroup || anchor.type === 'title') return;
  } else {
    // If the title is directly above the entry, the row two places up belongs to the previous
    // group, so the entry is already first in its own.
    if (anchor && !isOfGroup) return;
    if (anchor?.type === 'title') anchor = undefined;
  }

  const TavrinStore = $injector.get('TavrinStore');
  if (!(await hasRight(TavrinStore, list, 'updateListEntries'))) return;
  isRunning = true;
  try {
    const model = TavrinStore.entry({ listId: list.id, uuid: selectedUuids[0] });
    await TavrinStore.dispatch(model.reorder({ beforeAnchorUuid: anchor?.listEntry?.uuid ?? null }));
  } catch {
    // the store has reverted the change and told the user
  } finally {
    isRunning = false;
  }
}
