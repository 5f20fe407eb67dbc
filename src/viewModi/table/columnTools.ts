import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import { getColumnClass } from './layout';
import type { TableGrid } from './tableGrid';

export interface ColumnToolNeeds {
  $injector: Injector;
  scope: angular.IScope;
  grid: TableGrid;
  view$: ReadOnlyObservableValue<ViewModel>;
  columns$: ReadOnlyObservableValue<readonly ListElement[]>;
  getWidth(element: ListElement): number;
}

/** Pixels inside each side of a cell. */
const EDGE_ZONE = 15;

const findColumn = (columns: readonly ListElement[], node: Element | null) =>
  columns.find(({ uuid }) => uuid === node?.getAttribute('list-element-uuid'));

/** Creates one style rule for each column, so that a new width applies to all its cells at once. */
export function resizableColumnStyles({ scope, grid, view$, columns$, getWidth }: ColumnToolNeeds) {
  // A style element would violate the content security policy.
  const sheet = new CSSStyleSheet();
  document.adoptedStyleSheets.push(sheet);
  let written = '';
  onScopeEnd(
    scope,
    ObservableValue.stream([columns$, view$], (columns) => {
      const rules = columns.map((column) => `.${CSS.escape(getColumnClass(column))} { width: ${getWidth(column)}px; }`).join(' ');
      if (rules === written) return;
      written = rules;
      sheet.replaceSync(rules);
      grid.measure();
    }),
    () => {
      document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet);
    },
  );
}

/** Lets the user change the width of a column by dragging the edge of a cell. */
export function resizableColumns({ $injector, scope, grid, view$, columns$, getWidth }: ColumnToolNeeds) {
  const container = grid.container[0];
  const listeners = new AbortController();
  onScopeEnd(scope, () => listeners.abort());

  /** Only considers the padding of a cell, because its content uses the pointer itself. */
  function findColumnAtEdge({ target, clientX, pointerType }: PointerEvent) {
    const cell = target as Element;
    // On touch screens only header cells count, because users scroll by touching the others and would change widths by accident.
    if (!cell.matches(pointerType === 'touch' ? '.tavrin-collection-header-cell' : '.tavrin-collection-cell')) return undefined;
    const { left, right } = cell.getBoundingClientRect();
    if (clientX < left + EDGE_ZONE) return findColumn(columns$.getValue(), cell.previousElementSibling);
    return clientX >= right - EDGE_ZONE ? findColumn(columns$.getValue(), cell) : undefined;
  }

  function startDrag(start: PointerEvent) {
    const column = start.button === 0 ? findColumnAtEdge(start) : undefined;
    if (!column) return;
    // Prevents mouse events, so that the press selects nothing.
    start.preventDefault();
    start.stopPropagation();
    const view = view$.getValue();
    const { minWidth = 60 } = $injector.get('TavrinStore').getEcMap()[column.elementcategory];
    const startWidth = getWidth(column);
    const drag = new AbortController();
    const options = { signal: AbortSignal.any([drag.signal, listeners.signal]) };
    grid.virtualScroller.disableManualScrolling();
    container.classList.add('resizable-column-dragging');

    const move = ({ clientX }: PointerEvent) =>
      view.setWidthOfElement(column, `${Math.max(minWidth, Math.round(startWidth + clientX - start.clientX))}px`);
    function end() {
      drag.abort();
      container.classList.remove('resizable-column-dragging');
      grid.virtualScroller.enableManualScrolling();
      void view.save();
      container.addEventListener('click', (click) => click.stopPropagation(), {
        capture: true,
        once: true,
        signal: AbortSignal.timeout(300),
      });
    }
    window.addEventListener('pointermove', move, options);
    window.addEventListener('pointerup', end, options);
    window.addEventListener('pointercancel', end, options);
  }

  container.addEventListener('pointerdown', startDrag, { capture: true });
  container.addEventListener('pointermove', (event) => {
    const cell = event.target as Element;
    if (cell.matches('.tavrin-collection-cell')) cell.classList.toggle('resizable-column-both', findColumnAtEdge(event) !== undefined);
  });
}

/** Lets the user move a column by dragging the name in its header. */
export function reorderableColumns({ $injector, scope, grid, view$, columns$ }: ColumnToolNeeds) {
  const { events } = $injector.get('TavrinUiDragAndDropScrollInterface');
  const { container, virtualScroller } = grid;
  const drake = $injector.get('makeDrake')([], {
    isContainer: (candidate) => candidate.matches('.virtual-scroller-sticky-rows-canvas .tavrin-collection-header'),
    moves: (_cell, _row, handle) => handle.closest('.tavrin-collection-header-name-and-icon') !== null,
    invalid: () => false,
    accepts: (_cell, _target, _source, sibling) => sibling?.matches('.tavrin-collection-cell') ?? false,
    direction: 'horizontal',
    axis: 'x',
    mirrorContainer: document.body,
    ignoreInputTextSelection: true,
  });
  $injector.get('handleEscDuringDragAndDrop')(drake);
  onScopeEnd(scope, () => drake.destroy());

  let order: ListElement[] | undefined;
  drake
    .on('drag', () => container.trigger(events.start, [{ direction: 'x' }]))
    .on('drop', (cell: Element, _target: Element, _source: Element, sibling: Element | null) => {
      const columns = columns$.getValue();
      const moved = findColumn(columns, cell);
      if (!moved) return;
      const others = columns.filter((column) => column !== moved);
      const next = findColumn(others, sibling);
      order = others.toSpliced(next ? others.indexOf(next) : others.length, 0, moved);
    })
    .on('dragend', () => {
      container.trigger(events.end);
      if (virtualScroller.isDestroyed()) return;
      // The grid does not know that the drag has moved a cell, and scrolling may have removed the cells next to it.
      virtualScroller.rerenderViewport();
      if (!order) return;
      const view = view$.getValue();
      view.setElementOrder(order);
      order = undefined;
      void view.save();
    });
}
