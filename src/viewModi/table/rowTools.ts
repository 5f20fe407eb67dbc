import { onScopeEnd } from '../../binding/screen';
import { isTextField } from '../../binding/utils/focus';
import type { CollectionServiceSelectedEntries } from '../../collection/contracts';
import type { Uuid } from '../../shared/records';
import { getIndexOf } from './layout';
import type { TableGrid } from './tableGrid';

interface Needs {
  scope: angular.IScope;
  grid: TableGrid;
  selection: CollectionServiceSelectedEntries;
  listId: number;
}

const ROW = '.tavrin-collection-row-container';

/** Selects rows by pressing or dragging. With Alt or on the row numbers, this adds to the selection. */
export function dragToSelectEntries({ scope, grid, selection, listId }: Needs) {
  const container = grid.container[0];
  let drag = new AbortController();
  onScopeEnd(scope, () => drag.abort());

  container.addEventListener('mousedown', (press) => {
    const pressed = press.target as Element;
    const firstRow = pressed.closest('[list-entry-uuid]');
    if (press.button !== 0 || !firstRow || isTextField(pressed)) return;
    drag.abort();
    drag = new AbortController();
    const extendsSelection = press.altKey || pressed.closest('.tavrin-collection-select-field') !== null;
    const visited = new Set<Uuid>();
    let lastIndex = getIndexOf(firstRow);

    function visitRow(row: Element | null) {
      const listEntryUuid = row?.getAttribute('list-entry-uuid');
      if (!listEntryUuid || visited.has(listEntryUuid)) return;
      visited.add(listEntryUuid);
      if (!extendsSelection) return selection.replaceSelection({ listId, selectedUuids: [...visited] });
      const isSelected = visited.size > 1 || !selection.isListEntrySelected({ listId, listEntryUuid });
      selection.setSelectionOfListEntryByUuid({ listId, listEntryUuid, isSelected });
    }

    function onMouseOver({ target }: MouseEvent) {
      const index = getIndexOf((target as Element).closest('[list-entry-uuid]'));
      // Include the rows that a fast pointer skips between two events.
      while (!Number.isNaN(index) && lastIndex !== index) {
        lastIndex += Math.sign(index - lastIndex);
        visitRow(container.querySelector(`${ROW}[virtual-scroller-index="${lastIndex}"]`));
      }
      scope.$applyAsync();
    }

    function end() {
      drag.abort();
      if (visited.size < 2 && !extendsSelection) return;
      // Prevent the click that follows from starting an edit.
      const blocker = new AbortController();
      window.addEventListener('click', (click) => click.preventDefault(), { capture: true, signal: blocker.signal });
      setTimeout(() => blocker.abort());
    }

    const elementUuid = pressed.closest('[list-element-uuid]')?.getAttribute('list-element-uuid');
    visitRow(firstRow);
    if (elementUuid) selection.replaceElementSelection({ listId, listElementUuids: [elementUuid] });
    scope.$applyAsync();
    container.addEventListener('mouseover', onMouseOver, { signal: drag.signal });
    document.addEventListener('mouseup', end, { signal: drag.signal });
  });
}

/** Highlights both parts of the row under the pointer. */
export function rowHoveredClass({ container }: TableGrid) {
  const className = 'tavrin-collection-row-container-hovered';
  function mark(row: Element | null) {
    if (row?.classList.contains(className)) return;
    container.find(`.${className}`).removeClass(className);
    if (row) container.find(`${ROW}[virtual-scroller-index="${getIndexOf(row)}"]`).addClass(className);
  }
  container[0].addEventListener('mouseover', ({ target }) => mark((target as Element).closest(ROW)));
  container[0].addEventListener('mouseleave', () => mark(null));
}

/** Scrolls to a header or footer button that gets the focus, which the browser cannot do in a virtual grid. */
export function ensureVisibility(table: HTMLElement, { container, virtualScroller }: TableGrid) {
  const margin = 95;
  table.addEventListener('focusin', ({ target }) => {
    const control = target as Element;
    if (!control.matches(':is(.virtual-scroller-sticky-rows-canvas, .tavrin-table-view-aggregations-row__cells) :focus-visible')) return;
    const [box, bounds] = [control.getBoundingClientRect(), container[0].getBoundingClientRect()];
    const distance = Math.min(0, box.left - bounds.left - margin) || Math.max(0, box.right - bounds.right + margin);
    virtualScroller.scrollLeft(virtualScroller.scrollLeft() + distance);
  });
}
