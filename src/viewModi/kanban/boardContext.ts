import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { BoardModel } from './boardModel';
import type { makeCellUpdates } from './cellUpdates';
import type { Axis, BoardOptions, CellValues, HeaderObjectsHandler } from './contracts';

/** The state that the parts of a board share. */
export interface BoardContext extends BoardOptions {
  $injector: Injector;
  model: BoardModel;
  cellUpdates: ReturnType<typeof makeCellUpdates>;
  headerObjectsHandler: HeaderObjectsHandler;
  offerInlineCreationOfEntries$: ReadOnlyObservableValue<boolean>;
  /** Link functions of templates that are compiled once for all cells. */
  link: Record<'card' | 'header' | 'addItemControl' | 'placeholder', angular.ITemplateLinkingFunction>;
  valuesOfFocusedAddItemControl: CellValues | null;
  /** Focuses the first cell of the next column or section that appears. Null cancels that. */
  focusNextAddedKanbanList(axis: Axis | null): void;
}

export const classes = {
  row: 'tavrin-kanban-view__row',
  column: 'tavrin-kanban-view__column',
  inner: 'tavrin-kanban-view__column__inner',
  header: 'tavrin-kanban-view__header',
  cards: 'tavrin-kanban-view__list-entries-scroll-container',
  focusedColumn: 'tavrin-kanban-view__column--focused-or-non-empty-add-item-control',
} as const;

/** The attribute and data key in which the cards' container stores the values of its cell. */
export const LIST_VALUES = 'tavrin-kanban-list-values';

/** Waits for the asynchronously linked template. Gives up after half a second, for example if the element has left the view again. */
export function whenRendered(find: () => HTMLElement | undefined, use: (element: HTMLElement) => void, frames = 30) {
  const element = find();
  if (element?.isConnected) use(element);
  else if (frames > 0) requestAnimationFrame(() => whenRendered(find, use, frames - 1));
}
