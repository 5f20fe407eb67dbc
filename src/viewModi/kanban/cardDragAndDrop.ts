/*
 * Connects dragging of cards to the store. One configuration serves the whole view and outlives
 * single boards, so the current board and its ordering are asked for at the time of each event. A
 * drop reads the values of the target cell from the DOM and passes them to `reorderEntry`, which
 * dispatches the move; the cells are not changed here.
 */
import { followRight } from '../../binding/followRight';
import { onScopeEnd } from '../../binding/screen';
import type { ListEntriesDndConfig, ListEntriesDropEvent } from '../../entries/contracts';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { List } from '../../shared/records';
import type { Drake } from '../../ui/contracts';
import { classes, LIST_VALUES } from './boardContext';
import type { CellValues, KanbanApi } from './contracts';

const HOVERED = 'tavrin-kanban-view__column--drag-and-drop-hovered';
const IN_PROGRESS = 'tavrin-drag-in-progress--kanban-view';
const MIN_DROPZONE_HEIGHT = 100;

/** Puts a card into a cell, after another card or at the top. All ways of moving a card use this. */
export function reorderEntry(
  $injector: Injector,
  fields: { listId: number; elementIdX: number; elementIdY?: number },
  { uuid, valuesX, valuesY, beforeAnchorUuid = null }: CellValues & { uuid: string; beforeAnchorUuid?: string | null },
) {
  const TavrinStore = $injector.get('TavrinStore');
  const { listId, elementIdX, elementIdY } = fields;
  // Without a section field both section keys are left out, so the section is not mentioned in the
  // update at all.
  const section = elementIdY === undefined ? {} : { elementIdY, valuesY };
  return TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).reorder({ elementIdX, valuesX, ...section, beforeAnchorUuid }));
}

/**
 * `elementIdY` is undefined on a board without sections, which is how `reorderEntry` recognises
 * one.
 */
export const getFieldIds = (board: KanbanApi) => ({
  listId: board.listId,
  elementIdX: board.getElementX().id,
  elementIdY: board.getElementY()?.id,
});

interface View {
  scope: angular.IScope;
  element: JQLite;
  list: List;
  getBoard(): KanbanApi | undefined;
  isOrderedByField(): boolean;
  scrollToCellOf(element: Element): void;
  onDrakeReady(drake: Drake): void;
}

/** Makes the drake for the cards of all cells, and of all boards that the view builds. */
export function makeCardDragAndDrop($injector: Injector, view: View): ListEntriesDndConfig {
  const { scope, element, list, getBoard, isOrderedByField } = view;
  const mayUpdate$ = followRight(scope, $injector.get('TavrinStore'), list, 'updateListEntries');
  mayUpdate$.onChange((isAllowed) => {
    // Wait, since the first value may arrive before the template is linked.
    setTimeout(() => scope.$broadcast(`tavrin-ui-drag-scrollable:${isAllowed ? 'ignore' : 'include'}-selector`, '.tavrin-badge'));
  });
  // The class sits on the body, outside the view, so it would remain if the scope ended in the
  // middle of a drag.
  onScopeEnd(scope, () => document.body.classList.remove(IN_PROGRESS));

  function drop({ listEntryIdentifier: uuid, listEntryElement, previousListEntryIdentifier, targetElement }: ListEntriesDropEvent) {
    const board = getBoard();
    if (!board || !uuid) return;
    const values: CellValues = jQuery(targetElement).closest(`[${LIST_VALUES}]`).data(LIST_VALUES);
    // Marks the card until the board model applies the next changes, which removes the class.
    if (isOrderedByField()) listEntryElement.classList.add('tavrin-badge--recently-dropped');
    // The field decides the position on an ordered board, so the card above the drop point is not
    // passed on.
    const beforeAnchorUuid = isOrderedByField() ? null : previousListEntryIdentifier;
    void reorderEntry($injector, getFieldIds(board), { uuid, ...values, beforeAnchorUuid });
  }

  /** If the board is ordered by a field, only the column matters and not the position in it. */
  function markColumnOf(container: Element | null) {
    // Clears the old mark first, so at most one column is highlighted. Passing null only clears.
    element.find(`.${HOVERED}`).removeClass(HOVERED);
    if (isOrderedByField()) container?.closest(`.${classes.column}`)?.classList.add(HOVERED);
  }

  return {
    containerSelector: `.${classes.cards} .${$injector.get('VirtualScroller').CLASSES.canvas}`,
    listEntryElementSelector: '[list-entry-uuid]',
    dragConfig: { direction: 'vertical', moves: () => mayUpdate$.getValue() },
    drop,
    // With sections, a fixed height in pixels is enough. Otherwise the zone fills the column below
    // its header, measured on the first column: a height of 600 with a header of 40 gives 560.
    getMinDropzoneHeightDuringDragAndDrop() {
      if (getBoard()?.getElementY()) return MIN_DROPZONE_HEIGHT;
      const column = element.find(`.${classes.column}`).first();
      return (column.height() ?? 0) - (column.find(`.${classes.header}`).outerHeight() ?? 0);
    },
    onDragInstanceReady({ dragInstance: drake }: { dragInstance: Drake }) {
      $injector.get('attachDragAndDropScrollingToDrake')(drake);
      drake.on('drag', (_card, source: Element) => {
        document.body.classList.add(IN_PROGRESS);
        markColumnOf(source);
      });
      drake.on('over', (_card, container: Element) => markColumnOf(container));
      // Runs at the end of a drag whether or not the card was dropped in a new place, so the marks
      // are cleared after a cancelled drag too.
      drake.on('dragend', (card: Element) => {
        document.body.classList.remove(IN_PROGRESS);
        markColumnOf(null);
        view.scrollToCellOf(card);
      });
      view.onDrakeReady(drake);
    },
  };
}
