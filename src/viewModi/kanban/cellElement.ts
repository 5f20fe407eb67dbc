/*
 * Builds the DOM of one board cell: a column whose inner element holds a header above the
 * scrolling cards. Everything hangs on a child scope of the board's scope, whose end also stops
 * the listener and the observer. The column is drawn before the scroller and the add-item control,
 * since the control needs both, and the header comes last because it uses the control.
 */
import { expose, onScopeEnd } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import { jQuery } from '../../framework/jquery';
import { makeAddItemControl } from './addItemControl';
import { type BoardContext, classes, LIST_VALUES } from './boardContext';
import { type CardScroller, makeCardScroller } from './cardScroller';
import type { Cell } from './cellData';

export interface BuiltCell {
  column: JQLite;
  scroller: CardScroller;
  focusAddItemControl(): void;
  /** Undefined until the cell has been on screen. */
  canvasHeight?: number;
}

export function drawColumn(...content: Node[]): JQLite {
  const column = drawElement('div', classes.column, drawElement('div', classes.inner, ...content));
  return jQuery(column).attr('tavrin-ui-scroll-snapping-column', '');
}

/** An empty board says so in its first column. */
function showPlaceholderWhileEmpty(
  { $injector, list$, link, model, offerInlineCreationOfEntries$ }: BoardContext,
  scope: angular.IScope,
  inner: JQLite,
  cell: Cell,
) {
  const holder = jQuery(drawElement('div', 'tavrin-kanban-view__placeholder'));
  let isLinked = false;
  // Runs again after each count change, and looks up the first column anew because the order may
  // differ by then. `getCell` returns the same object for the same values, so comparing by
  // identity works.
  function update() {
    const isFirst = model.cells.getCell({ valuesX: model.orders.x[0] }) === cell;
    // `detach` keeps the linked content and its handlers, so the placeholder can return without
    // being linked again.
    if (!isFirst || model.cells.getCells().some(({ filteredTotal }) => filteredTotal > 0)) return void holder.detach();
    if (!holder[0].parentNode) inner.append(holder);
    if (isLinked) return;
    isLinked = true;
    const placeholderScope = scope.$new();
    const entryWords = $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list$.getValue());
    expose(placeholderScope, { entryWords, offerInlineCreationOfEntries$ });
    link.placeholder(placeholderScope, (clone) => clone?.appendTo(holder));
    scope.$applyAsync();
  }
  update();
  // `$on` returns the function that removes the listener. Without it, the root scope would keep
  // calling `update` after the cell's scope has ended.
  onScopeEnd(scope, $injector.get('$rootScope').$on('tavrin-kanban-view-aggregations-or-count-changed', update));
}

/** Builds a cell that exists as long as the board. Out of view it is only detached, so it keeps its cards, scroll offset and typed text. */
export function buildCell(context: BoardContext, cell: Cell, onCanvasResized?: () => void): BuiltCell {
  const { $injector, model, headerObjectsHandler, offerInlineCreationOfEntries$ } = context;
  const { valuesX, valuesY } = cell;
  const scope = context.scope.$new();

  const cards = $injector.get('$compile')(
    `<div class="${classes.cards}" ${LIST_VALUES} tavrin-ui-drag-and-drop-scroll="y" role="grid" aria-multiselectable="true"></div>`,
  )(scope.$new());
  cards.data(LIST_VALUES, { valuesX, valuesY });
  const column = drawColumn(cards[0]);
  const inner = column.children();
  const scroller = makeCardScroller(context, scope, cards, cell);
  const addItemControl = makeAddItemControl(context, { scope, cell, column, cards, scroller });
  const built: BuiltCell = { column, scroller, focusAddItemControl: addItemControl.focus };
  // Applies only to boards without sections. The section for entries without a value has an empty
  // array here, which is truthy.
  if (!valuesY) showPlaceholderWhileEmpty(context, scope, inner, cell);

  const headerScope = scope.$new();
  expose(headerScope, {
    cell,
    list: context.list$.getValue(),
    filter: model.buildFilterTree(cell),
    view: context.view,
    viewSettingsHandler: context.viewSettingsHandler,
    headerObjectsHandler,
    offerInlineCreationOfEntries$,
    moveAddItemControl: addItemControl.moveAddItemControl,
    setLabel: (label: string) => void cards.attr('aria-label', label),
  });
  context.link.header(headerScope, (clone) => clone?.prependTo(inner));

  if (onCanvasResized) {
    const observer = new ResizeObserver(([{ contentRect }]) => {
      // Detaching the column shrinks the observed size to zero. Ignoring that keeps the last
      // height measured on screen.
      if (!column[0].isConnected) return;
      built.canvasHeight = contentRect.height;
      onCanvasResized();
    });
    // The template has no children, so the observed element is one that the steps above have
    // added. This must stay after them.
    observer.observe(cards.children()[0]);
    onScopeEnd(scope, () => observer.disconnect());
  }
  // The scroller requests cells outside the digest.
  scope.$evalAsync();
  return built;
}
