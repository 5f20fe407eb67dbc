import { followRight } from '../../binding/followRight';
import { onScopeEnd } from '../../binding/screen';
import { jQuery } from '../../framework/jquery';
import type { ListElement } from '../../shared/records';
import type { DragOptions, ScrollerConfig } from '../../ui/contracts';
import { type BoardContext, classes } from './boardContext';
import { describePlace } from './combinations';
import type { Axis, CellPosition } from './contracts';

const HANDLE = '.tavrin-kanban-view__header__title';

interface Board {
  rerender(): void;
  scrollIntoView(position: CellPosition): void;
}

/** Lets the user drag columns by the titles in the first row, and sections by those in the other rows. */
export function attachHeaderDragAndDrop(context: BoardContext, config: ScrollerConfig, board: Board) {
  const { $injector, scope, model, scrollContainer } = context;
  const TavrinStore = $injector.get('TavrinStore');
  const VirtualScroller = $injector.get('VirtualScroller');
  const { id: listId } = context.list$.getValue();
  const indexOf = (element: Element) => Number(element.getAttribute(VirtualScroller.ATTRIBUTES.index));

  const mayReorder$ = followRight(scope, TavrinStore, context.list$.getValue(), 'updateCategoriesSortOrder');
  mayReorder$.onChange((isAllowed) => {
    scrollContainer.toggleClass('tavrin-kanban-view--headers-are-draggable', isAllowed);
    scope.$emit(`tavrin-ui-drag-scrollable:${isAllowed ? 'ignore' : 'include'}-selector`, HANDLE);
  });

  function makeDrake(axis: Axis, options: DragOptions, canMove: (item: Element) => boolean) {
    const drake = $injector.get('makeDrake')([], {
      ...options,
      axis,
      moves: (item, _source, handle) => mayReorder$.getValue() && handle.closest(HANDLE) !== null && canMove(item),
      // The last place is reserved for the button that adds a column or a section.
      accepts: (_item, _target, _source, sibling) => sibling !== null,
    });
    $injector.get('attachDragAndDropScrollingToDrake')(drake);
    $injector.get('handleEscDuringDragAndDrop')(drake);
    context.dragGate.follow(drake);
    if ($injector.get('tavrinIsOnMobile')) {
      drake.on('drag', (item: HTMLElement) => jQuery(item).trigger('tavrin-mobile-drag-and-drop:start'));
      drake.on('dragend', () => scrollContainer.trigger('tavrin-mobile-drag-and-drop:end'));
    }
    drake.on('dragend', (item: Element) => {
      const index = indexOf(item);
      board.scrollIntoView(axis === 'x' ? { rowIndex: 0, columnIndex: index } : { rowIndex: index, columnIndex: 0 });
    });
    onScopeEnd(scope, () => drake.destroy());
    return drake;
  }

  function move(axis: Axis, from: number, to: number) {
    const order = model.orders[axis];
    order.splice(to, 0, ...order.splice(from, 1));
  }

  function store(axis: Axis, from: number, to: number) {
    if (from === to) return;
    const sortOrder = TavrinStore.categorySortOrder({ listId, elementId: (model.getElement(axis) as ListElement).id });
    void TavrinStore.dispatch(sortOrder.sort(describePlace(model.orders[axis], to)));
    // Only the first row has followed the drag, so redraw the others.
    scope.$evalAsync(board.rerender);
  }

  const isOurs = (element: Element) => scrollContainer[0].contains(element);
  const isFirstRow = (element: Element) => element.classList.contains(classes.row) && indexOf(element) === 0 && isOurs(element);
  VirtualScroller.DragulaColumnAdapter({
    rowIndex: 0,
    drake: makeDrake('x', { direction: 'horizontal', isContainer: isFirstRow }, () => true),
    moveDataOfColumn: ({ oldColumnIndex, newColumnIndex }) => move('x', oldColumnIndex, newColumnIndex),
    onDrop: ({ oldColumnIndex, newColumnIndex }) => store('x', oldColumnIndex, newColumnIndex),
  }).attachToConfig(config);
  if (!model.getElementY()) return;

  const isCanvas = (element: Element) =>
    element.parentElement === scrollContainer[0] && element.classList.contains(VirtualScroller.CLASSES.canvas);
  VirtualScroller.DragulaRowAdapter({
    drake: makeDrake('y', { direction: 'vertical', isContainer: isCanvas }, (row) => indexOf(row) > 0),
    moveDataOfRow: ({ oldRowIndex, newRowIndex }) => move('y', oldRowIndex, newRowIndex),
    onDrop: ({ oldRowIndex, newRowIndex }) => store('y', oldRowIndex, newRowIndex),
  }).attachToConfig(config);
}
