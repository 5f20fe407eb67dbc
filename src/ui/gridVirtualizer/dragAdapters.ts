import { jQuery } from '../../framework/jquery';
import type {
  DragAdapter,
  DragulaColumnAdapterConfig,
  DragulaRowAdapterConfig,
  ScrollerConfig,
  VirtualScrollerApi,
  Wrapper,
} from '../contracts/virtualScroller';
import { ATTRIBUTES, CLASSES, DATA } from './config';
import { validate } from './validate';

type Drake = DragulaRowAdapterConfig['drake'];

/** The operations that differ between dragging rows and dragging cells. */
interface Kind {
  drake: Drake;
  /** Wraps the functions that render and remove items, to exclude the dragged item. */
  wrapConfig(config: ScrollerConfig, dragged: DraggedItem): void;
  getFirstRenderedIndex(api: VirtualScrollerApi): number;
  addToScroller(api: VirtualScrollerApi, index: number): void;
  removeFromScroller(api: VirtualScrollerApi, index: number): void;
  isRendered(api: VirtualScrollerApi, index: number): boolean;
  wasMovedInDom(api: VirtualScrollerApi, item: Wrapper): void;
  moveData(scrollContainer: Wrapper, item: Wrapper, oldIndex: number, newIndex: number): void;
  removeData(scrollContainer: Wrapper, item: Wrapper, index: number): void;
  addData(scrollContainer: Wrapper, item: Wrapper, index: number): void;
  drop(item: Wrapper, oldScrollContainer: Wrapper, newScrollContainer: Wrapper, oldIndex: number, newIndex: number): void;
}

interface DraggedItem {
  /** Returns the dragged element if it belongs at this index. */
  show(index: number): Wrapper | undefined;
  /** Hides the dragged element instead of removing it. Returns false for all other items. */
  keep(item: Wrapper): boolean;
}

interface DragState {
  startIndex: number;
  currentIndex: number;
  element?: Wrapper;
  container?: Wrapper;
}

const atRest = (): DragState => ({ startIndex: -1, currentIndex: -1 });
const contains = (outer: Wrapper, inner: Wrapper) => outer[0].contains(inner[0]);
const getIndex = (item: Wrapper) => Number.parseInt(item.attr(ATTRIBUTES.index) ?? '', 10);
const getScrollContainer = (element: Wrapper): Wrapper => element.closest(`.${CLASSES.container}`);
const getApi = (scrollContainer: Wrapper): VirtualScrollerApi => scrollContainer.data(DATA.API);

/**
 * Connects a drag-and-drop library, which moves an element within the page, with a grid, which removes elements and renders new ones.
 * Keeps the dragged element until it is dropped, and updates indices and data according to its position. Several grids can share a
 * drag. Each of them receives all of its events.
 */
function makeDragAdapter(kind: Kind): DragAdapter {
  let drag = atRest();
  /** The index at which the drag has started, if it has started in this grid. */
  let homeIndex = -1;
  let attachedContainer: Wrapper | undefined;

  const dragged: DraggedItem = {
    show: (index) => (index === drag.currentIndex ? drag.element?.removeClass(CLASSES.hiddenDuringDragAndDrop) : undefined),
    keep(item) {
      if (item[0] !== drag.element?.[0]) return false;
      if (drag.container && contains(drag.container, item)) item.addClass(CLASSES.hiddenDuringDragAndDrop);
      return true;
    },
  };

  function follow(item: Wrapper) {
    if (!attachedContainer) return;
    item.removeClass(CLASSES.hiddenDuringDragAndDrop);
    const container = item.parent();

    if (!container[0] || !contains(attachedContainer, container)) {
      if (drag.currentIndex === -1) return;
      const { currentIndex } = drag;
      const scrollContainer = getScrollContainer(drag.container!);
      kind.removeData(scrollContainer, item, currentIndex);
      // the item at the free index is a normal one again, and the dragged element stays in the other grid
      drag.currentIndex = -1;
      kind.removeFromScroller(getApi(scrollContainer), currentIndex);
      drag = atRest();
      return;
    }

    const scrollContainer = getScrollContainer(container);
    const api = getApi(scrollContainer);
    if (drag.currentIndex === -1) {
      const index = Math.max(0, kind.getFirstRenderedIndex(api)) + item.index();
      drag = { startIndex: index, currentIndex: index, element: item, container };
      kind.addData(scrollContainer, item, index);
      kind.addToScroller(api, index);
      return;
    }
    const oldIndex = getIndex(item);
    kind.wasMovedInDom(api, item);
    const newIndex = getIndex(item);
    if (newIndex !== oldIndex) kind.moveData(scrollContainer, item, oldIndex, newIndex);
    drag.currentIndex = newIndex;
  }

  /** The library moves an item back between its old neighbours. If they are no longer rendered, only the index shows its position. */
  function goHome() {
    const { currentIndex, element, container } = drag;
    if (homeIndex === -1 || currentIndex === -1 || currentIndex === homeIndex) return;
    const scrollContainer = getScrollContainer(container!);
    const api = getApi(scrollContainer);
    if (kind.isRendered(api, homeIndex)) return;
    kind.moveData(scrollContainer, element!, currentIndex, homeIndex);
    // from now on it is a normal item, which is rendered when its position is visible
    drag = atRest();
    kind.removeFromScroller(api, currentIndex);
    kind.addToScroller(api, homeIndex);
  }

  kind.drake.on('drag', (element, source) => {
    const container = jQuery(source);
    if (!attachedContainer || !contains(attachedContainer, container)) return;
    const item = jQuery(element);
    homeIndex = getIndex(item);
    drag = { startIndex: homeIndex, currentIndex: homeIndex, element: item, container };
  });
  kind.drake.on('shadow', (element) => follow(jQuery(element)));
  kind.drake.on('cancel', (element) => {
    follow(jQuery(element));
    goHome();
    drag = atRest();
    homeIndex = -1;
  });
  kind.drake.on('drop', (element, target, source) => {
    const { startIndex, currentIndex } = drag;
    kind.drop(jQuery(element), getScrollContainer(jQuery(source)), getScrollContainer(jQuery(target)), startIndex, currentIndex);
    drag = atRest();
    homeIndex = -1;
  });

  return {
    attachToConfig(config) {
      kind.wrapConfig(config, dragged);
      attachedContainer = config.container;
      return config;
    },
    getDragIndex: () => drag.currentIndex,
    setDragIndex(index) {
      drag.currentIndex = index;
    },
  };
}

const optionalHook = { type: 'function', default: () => {} } as const;

export function DragulaRowAdapter(options: DragulaRowAdapterConfig): DragAdapter {
  const { drake, moveDataOfRow, removeDataOfRow, addDataOfRow, onDrop } = validate(options, {
    drake: { type: 'object' },
    moveDataOfRow: { type: 'function' },
    removeDataOfRow: optionalHook,
    addDataOfRow: optionalHook,
    onDrop: optionalHook,
  });

  return makeDragAdapter({
    drake: drake as Drake,
    wrapConfig(config, dragged) {
      const { renderRow, onBeforeRowRemoved } = config;
      if (!renderRow) throw new Error('config.renderRow is required in order to use DragulaAdapter');
      config.renderRow = (row) => dragged.show(row.rowIndex) ?? renderRow(row);
      config.onBeforeRowRemoved = (removed) => !dragged.keep(removed.row) && (onBeforeRowRemoved?.(removed) ?? true);
    },
    getFirstRenderedIndex: (api) => api.getFirstRenderedRowIndex(),
    addToScroller: (api, rowIndex) => api.addRowAt({ rowIndex }),
    removeFromScroller: (api, rowIndex) => api.removeRowAt({ rowIndex }),
    isRendered: (api, rowIndex) => api.isRowRendered({ rowIndex }),
    wasMovedInDom: (api, row) => api.rowWasMovedInDom({ row }),
    moveData: (scrollContainer, row, oldRowIndex, newRowIndex) => moveDataOfRow({ scrollContainer, row, oldRowIndex, newRowIndex }),
    removeData: (scrollContainer, row, rowIndex) => removeDataOfRow({ row, rowIndex, scrollContainer }),
    addData: (scrollContainer, row, rowIndex) => addDataOfRow({ scrollContainer, row, rowIndex }),
    drop: (row, oldScrollContainer, newScrollContainer, oldRowIndex, newRowIndex) =>
      onDrop({ row, oldScrollContainer, newScrollContainer, oldRowIndex, newRowIndex }),
  });
}

/** For dragging the cells of a row, such as the headers of a board. */
export function DragulaColumnAdapter(options: DragulaColumnAdapterConfig): DragAdapter {
  const { rowIndex, drake, moveDataOfColumn, removeDataOfColumn, addDataOfColumn, onDrop } = validate(options, {
    rowIndex: { type: 'number' },
    drake: { type: 'object' },
    moveDataOfColumn: { type: 'function' },
    removeDataOfColumn: optionalHook,
    addDataOfColumn: optionalHook,
    onDrop: optionalHook,
  });

  return makeDragAdapter({
    drake: drake as Drake,
    wrapConfig(config, dragged) {
      const { renderColumn, onBeforeColumnRemoved } = config;
      if (!renderColumn) throw new Error('config.renderColumn is required in order to use DragulaAdapter');
      // the other rows keep their cells of this column
      config.renderColumn = (cell) => (cell.rowIndex === rowIndex && dragged.show(cell.columnIndex)) || renderColumn(cell);
      config.onBeforeColumnRemoved = (removed) => !dragged.keep(removed.column) && (onBeforeColumnRemoved?.(removed) ?? true);
    },
    getFirstRenderedIndex: (api) => api.getFirstRenderedColumnIndex(),
    addToScroller: (api, columnIndex) => api.addColumnAt({ columnIndex }),
    removeFromScroller: (api, columnIndex) => api.removeColumnAt({ columnIndex }),
    isRendered: (api, columnIndex) => api.isColumnRendered({ rowIndex, columnIndex }),
    wasMovedInDom: (api, column) => api.columnWasMovedInDom({ rowIndex, column }),
    moveData: (scrollContainer, column, oldColumnIndex, newColumnIndex) =>
      moveDataOfColumn({ scrollContainer, column, oldColumnIndex, newColumnIndex }),
    removeData: (scrollContainer, column, columnIndex) => removeDataOfColumn({ column, columnIndex, scrollContainer }),
    addData: (scrollContainer, column, columnIndex) => addDataOfColumn({ scrollContainer, column, columnIndex }),
    drop: (column, oldScrollContainer, newScrollContainer, oldColumnIndex, newColumnIndex) =>
      onDrop({ column, oldScrollContainer, newScrollContainer, oldColumnIndex, newColumnIndex }),
  });
}
