import { round } from 'lodash-es';
import { drawElement } from '../../binding/drawElement';
import { expose, onScopeEnd } from '../../binding/screen';
import { jQuery } from '../../framework/jquery';
import { type BoardContext, classes, whenRendered } from './boardContext';
import type { CardScroller } from './cardScroller';
import type { Cell } from './cellData';
import type { AddItemPosition } from './contracts';

const STEP = 0.0001;
const INPUT = '.tavrin-ui-dynamic-input';

/** Beside the card at that end of the cell. Pasted lines keep their order. */
export function getSortOrderOfNewEntry(position: AddItemPosition, neighbour: number, indexInBuffer: number) {
  return round(position === 'top' ? neighbour - STEP / (indexInBuffer + 1) : neighbour + STEP * (indexInBuffer + 1), 12);
}

interface Parts {
  scope: angular.IScope;
  cell: Cell;
  column: JQLite;
  cards: JQLite;
  scroller: CardScroller;
}

/** The line of a cell in which entries are added: below the cards, or above them on request. */
export function makeAddItemControl(context: BoardContext, { scope, cell, column, cards, scroller }: Parts) {
  const { $injector, model, list$, listElements$ } = context;
  const container = jQuery(drawElement('div', 'tavrin-kanban-view__add-item-control-container')).insertAfter(cards);
  let position: AddItemPosition = 'bottom';
  let controlScope: angular.IScope | undefined;
  const firstSortOrder = 1 + round(Math.random(), 6);
  /** Whoever types fast sends the next entry before the last one is in the cell. */
  let lastAtBottom = Number.NEGATIVE_INFINITY;

  async function findSortOrder(indexInBuffer: number) {
    const [end, floor] = [position, lastAtBottom];
    const skip = end === 'top' ? 0 : Math.max(0, cell.filteredTotal - 1);
    const [neighbour] = await model.cells.loadListEntries(cell, { skip, limit: 1 });
    if (neighbour && end === 'top') return getSortOrderOfNewEntry('top', Number(neighbour.sortOrder), indexInBuffer);
    const sortOrder = getSortOrderOfNewEntry('bottom', Math.max(floor, Number(neighbour?.sortOrder ?? firstSortOrder)), indexInBuffer);
    lastAtBottom = Math.max(lastAtBottom, sortOrder);
    return sortOrder;
  }

  async function createListEntryPrototype({ text, indexInBuffer }: { text: string; indexInBuffer: number }) {
    const values = $injector
      .get('CollectionService')
      .getListEntryUpdateOrCreateParams({ text, list: list$.getValue(), listElements: listElements$.getValue() });
    return { ...values, sortOrder: await findSortOrder(indexInBuffer) };
  }

  function followNewCard([{ uuid }]: { uuid: string }[]) {
    const place = model.cells.locate(uuid);
    if (!cell.rows) return;
    if (place?.cell === cell) scroller.reveal(place.index);
    else scroller.reveal(position === 'top' ? 0 : Number.POSITIVE_INFINITY);
  }

  function build(isOffered: boolean) {
    controlScope?.$destroy();
    controlScope = undefined;
    container.empty();
    if (!isOffered) return;
    controlScope = scope.$new();
    expose(controlScope, { list: list$.getValue(), filter: model.buildFilterTree(cell), createListEntryPrototype, followNewCard });
    context.link.addItemControl(controlScope, (clone) => clone?.appendTo(container));
  }
  onScopeEnd(scope, context.offerInlineCreationOfEntries$.stream(build));

  function moveTo(next: AddItemPosition) {
    if (next === position) return;
    position = next;
    if (next === 'top') container.insertBefore(cards);
    else container.insertAfter(cards);
  }

  container.on('focusin', INPUT, () => {
    column.addClass(classes.focusedColumn);
    context.valuesOfFocusedAddItemControl = cell;
  });
  container.on('focusout', INPUT, ({ target }) => {
    if (context.valuesOfFocusedAddItemControl === cell) context.valuesOfFocusedAddItemControl = null;
    if ((target as Element).textContent?.trim()) return;
    column.removeClass(classes.focusedColumn);
    // The browser refuses to move an element in the middle of its own blur.
    setTimeout(() => container[0].contains(document.activeElement) || moveTo('bottom'));
  });

  const focus = () =>
    whenRendered(
      () => container.find(INPUT)[0],
      (input) => input.focus({ preventScroll: true }),
    );

  return {
    focus,
    moveAddItemControl(next: AddItemPosition) {
      moveTo(next);
      focus();
    },
  };
}
