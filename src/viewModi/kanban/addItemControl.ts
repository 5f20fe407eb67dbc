import { orderBy, round } from 'lodash-es';
import { expose, onScopeEnd } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import { jQuery } from '../../framework/jquery';
import { newEntryPlace } from '../../shared/utils/texts/textPlace';
import { type BoardContext, classes, whenRendered } from './boardContext';
import type { CardScroller } from './cardScroller';
import type { Cell } from './cellData';
import { getCachePath } from './combinations';
import type { AddItemPosition, CellValues } from './contracts';

const STEP = 0.0001;
const INPUT = '.tavrin-ui-dynamic-input';

/** Returns a sort order next to the card at that end of the cell. Pasted lines keep their order. */
export function getSortOrderOfNewEntry(position: AddItemPosition, neighbour: number, indexInBuffer: number) {
  return round(position === 'top' ? neighbour - STEP / (indexInBuffer + 1) : neighbour + STEP * (indexInBuffer + 1), 12);
}

/** Where the draft of a new card in a cell belongs. */
export const placeOfNewCard = (listId: number, cell: CellValues) => newEntryPlace(listId, `new-card-${getCachePath(cell)}`);

interface Parts {
  scope: angular.IScope;
  cell: Cell;
  column: JQLite;
  cards: JQLite;
  scroller: CardScroller;
}

/** Makes the input for new entries in a cell. It is below the cards, or above them on request. */
export function makeAddItemControl(context: BoardContext, { scope, cell, column, cards, scroller }: Parts) {
  const { $injector, model, list$, listElements$ } = context;
  const container = jQuery(drawElement('div', 'tavrin-kanban-view__add-item-control-container')).insertAfter(cards);
  let position: AddItemPosition = 'bottom';
  let controlScope: angular.IScope | undefined;
  const firstSortOrder = 1 + round(Math.random(), 6);
  /** The last sort order given to a new entry, since a fast typist adds the next entry before the last one has reached the cell. */
  let lastAtBottom = Number.NEGATIVE_INFINITY;

  /** Once a card has gone to the very top or bottom of the list, a place next to a neighbour could be on the wrong side of it. */
  const goesOutermost = { top: false, bottom: false };
  const waiting: { indexInBuffer: number; resume(): void }[] = [];

  /** Pasted lines are created all at once, possibly in the wrong order. The last one saved gets the outermost place, so sort them. */
  const takeTurn = (end: AddItemPosition, indexInBuffer: number) =>
    new Promise<void>((resume) => {
      waiting.push({ indexInBuffer, resume });
      if (waiting.length > 1) return;
      queueMicrotask(() => {
        const turns = orderBy(waiting.splice(0), 'indexInBuffer', end === 'top' ? 'desc' : 'asc');
        for (const turn of turns) turn.resume();
      });
    });

  /** Does not load missing cards first, because a reload before the new entry is saved would lose it. */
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
    const storageKey = placeOfNewCard(list.id, cell);
    expose(controlScope, { list, storageKey, filter: model.buildFilterTree(cell), createListEntryPrototype, followNewCard });
    context.link.addItemControl(controlScope, (clone) => clone?.appendTo(container));
    // keep the input visible while it has a draft
    column.toggleClass(classes.focusedColumn, Boolean($injector.get('TextDrafts').get(storageKey)));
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
    // load the last card, so that a new one can be placed right below it
    model.cells.loadListEntries(cell, { skip: Math.max(0, cell.filteredTotal - 1), limit: 1 }).catch(() => {});
  });
  container.on('focusout', INPUT, ({ target }) => {
    if (context.valuesOfFocusedAddItemControl === cell) context.valuesOfFocusedAddItemControl = null;
    if ((target as Element).textContent?.trim()) return;
    column.removeClass(classes.focusedColumn);
    // The browser does not allow moving an element during its own blur event.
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
