import { orderBy, round } from 'lodash-es';
import { expose, onScopeEnd } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import { jQuery } from '../../framework/jquery';
import { type BoardContext, classes, whenRendered } from './boardContext';
import type { CardScroller } from './cardScroller';
import type { Cell } from './cellData';
import { getCachePath } from './combinations';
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

  /** Once a card has gone to the outermost place of the list, a place beside a neighbour could be on the wrong side of it. */
  const goesOutermost = { top: false, bottom: false };
  const waiting: { indexInBuffer: number; resume(): void }[] = [];

  /** Pasted lines come all at once, perhaps the last one first. The outermost place is for whoever is saved last. */
  const takeTurn = (end: AddItemPosition, indexInBuffer: number) =>
    new Promise<void>((resume) => {
      waiting.push({ indexInBuffer, resume });
      if (waiting.length > 1) return;
      queueMicrotask(() => {
        const turns = orderBy(waiting.splice(0), 'indexInBuffer', end === 'top' ? 'desc' : 'asc');
        for (const turn of turns) turn.resume();
      });
    });

  /** Waits for no card that has yet to load: until the new one is saved, a reload would lose it. */
  async function findSortOrder(indexInBuffer: number) {
    const end = position;
    const neighbour = cell.entries[end === 'top' ? 0 : cell.filteredTotal - 1];
    goesOutermost[end] ||= !neighbour && cell.filteredTotal > 0;
    await takeTurn(end, indexInBuffer);
    if (goesOutermost[end]) return end === 'top' ? 'lowest' : 'highest';
    if (neighbour && end === 'top') return getSortOrderOfNewEntry('top', Number(neighbour.sortOrder), indexInBuffer);
    const sortOrder = getSortOrderOfNewEntry(
      'bottom',
      Math.max(lastAtBottom, Number(neighbour?.sortOrder ?? firstSortOrder)),
      indexInBuffer,
    );
    lastAtBottom = sortOrder;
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
    const list = list$.getValue();
    const storageKey = `tavrin-new-card-${getCachePath(cell)}-${list.id}`;
    expose(controlScope, { list, storageKey, filter: model.buildFilterTree(cell), createListEntryPrototype, followNewCard });
    context.link.addItemControl(controlScope, (clone) => clone?.appendTo(container));
    // a draft is in sight
    column.toggleClass(classes.focusedColumn, Boolean($injector.get('SessionStorageService').getItem(storageKey)));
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
    // a new card goes right below the last one if that is known by then
    model.cells.loadListEntries(cell, { skip: Math.max(0, cell.filteredTotal - 1), limit: 1 }).catch(() => {});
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
