import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { BoardModel } from './boardModel';
import type { makeCellUpdates } from './cellUpdates';
import type { Axis, BoardOptions, CellValues, HeaderObjectsHandler } from './contracts';

/** What the pieces of one board share. */
export interface BoardContext extends BoardOptions {
  $injector: Injector;
  model: BoardModel;
  cellUpdates: ReturnType<typeof makeCellUpdates>;
  headerObjectsHandler: HeaderObjectsHandler;
  offerInlineCreationOfEntries$: ReadOnlyObservableValue<boolean>;
  /** Compiled once for all cells. */
  link: Record<'card' | 'header' | 'addItemControl' | 'placeholder', angular.ITemplateLinkingFunction>;
  valuesOfFocusedAddItemControl: CellValues | null;
  /** The next column or section that appears takes the focus into its first cell; null calls that off. */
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

/** Both the attribute and the data key under which the cards' container tells the values of its cell. */
export const LIST_VALUES = 'tavrin-kanban-list-values';

/** Templates are linked asynchronously. Gives up after half a second, when the element has left the view again. */
export function whenRendered(find: () => HTMLElement | undefined, use: (element: HTMLElement) => void, frames = 30) {
  const element = find();
  if (element?.isConnected) use(element);
  else if (frames > 0) requestAnimationFrame(() => whenRendered(find, use, frames - 1));
}
