/*
 * Builds a horizontal and a vertical scroll bar and turns mouse input on them into offsets. One
 * function creates both, and takes whatever differs between the axes from a table. Distances on
 * the bar are scaled to the content and passed to the setters of the scroll manager, which limit
 * them and notify the subscribers. The thumb is not moved here, but follows when the grid renders
 * the new offset.
 */
import { uniqueId } from '../../binding/utils/uniqueId';
import { jQuery } from '../../framework/jquery';
import type { Wrapper } from '../contracts/virtualScroller';
import { CLASSES, type GridConfig } from './config';
import type { RenderManager } from './renderManager';
import type { ScrollManager } from './scrollManager';

/** Creates the scroll bars of a grid without native scrolling. The render pass sets their size and position. */
export function makeScrollbarManager(config: GridConfig, renderManager: RenderManager, scrollManager: ScrollManager) {
  // Drag listeners sit on the document, which all grids share, so removing them must not affect
  // other scroll bars.
  const namespace = uniqueId('.VirtualScroller-ScrollbarManager-');

  /** Converts a distance on the scroll bar to one in the content. Undefined until both sizes are known. */
  function convertScrollbarToCanvasCoords({ x, y }: { x?: number; y?: number }) {
    const { width, height } = renderManager.getKnownContainerSize();
    // With a canvas of 4000 pixels in a container of 400, 20 pixels on the bar become 200 in the
    // content.
    const convert = (distance: number | undefined, canvasSize: number | undefined, containerSize: number | undefined) =>
      distance === undefined || !canvasSize || !containerSize ? undefined : Math.round(distance * (canvasSize / containerSize));
    return { x: convert(x, renderManager.getCanvasWidth('first'), width), y: convert(y, renderManager.getCanvasHeight(), height) };
  }

  const axes = {
    x: {
      rail: CLASSES.scrollbarRailX,
      thumb: CLASSES.scrollbarX,
      isBeingDragged: CLASSES.scrollbarXIsBeingDragged,
      ends: { left: config.paddingScrollbarRailX, right: config.paddingScrollbarRailX },
      getPointer: ({ clientX }: { clientX?: number }) => clientX ?? 0,
      getStart: (element: Element) => element.getBoundingClientRect().left,
      getLength: (element: Element) => element.getBoundingClientRect().width,
      getOffset: scrollManager.getScrollLeft,
      setOffset: scrollManager.setScrollLeft,
    },
    y: {
      rail: CLASSES.scrollbarRailY,
      thumb: CLASSES.scrollbarY,
      isBeingDragged: CLASSES.scrollbarYIsBeingDragged,
      ends: { top: config.paddingScrollbarRailY, bottom: config.paddingScrollbarRailY },
      getPointer: ({ clientY }: { clientY?: number }) => clientY ?? 0,
      getStart: (element: Element) => element.getBoundingClientRect().top,
      getLength: (element: Element) => element.getBoundingClientRect().height,
      getOffset: scrollManager.getScrollTop,
      setOffset: scrollManager.setScrollTop,
    },
  };

  function createScrollbar(axis: 'x' | 'y'): Wrapper {
    const { rail: railClass, thumb: thumbClass, isBeingDragged, ends, getPointer, getStart, getLength, getOffset, setOffset } = axes[axis];
    const rail = jQuery('<div>').addClass(railClass).css(ends);
    const thumb = jQuery('<div>').addClass(thumbClass).appendTo(rail);

    // `start` is measured in the content, `railDistance` on the bar. Nothing happens while the
    // sizes are unknown.
    const scrollTo = (start: number, railDistance: number) => {
      const distance = convertScrollbarToCanvasCoords({ [axis]: railDistance })[axis];
      if (distance !== undefined) setOffset(start + distance);
    };

    rail.on(`mousedown${namespace}`, (event) => {
      const pointer = getPointer(event);
      if (event.target !== thumb[0]) {
        // the centre of the thumb jumps to the pointer
        scrollTo(0, pointer - getStart(rail[0]) - getLength(thumb[0]) / 2);
        return;
      }
      // Every move is computed from the offset and pointer at the press, not from the previous
      // move. Rounding does not add up, and returning the pointer restores the offset.
      const offset = getOffset();
      const body = jQuery(document.body).addClass(isBeingDragged);
      // Listening on the document keeps the drag going when the pointer leaves the narrow bar.
      const page = jQuery(document);
      page.on(`mousemove${namespace}`, (moveEvent) => scrollTo(offset, getPointer(moveEvent) - pointer));
      page.on(`mouseup${namespace}`, () => {
        body.removeClass(isBeingDragged);
        // Ends both drag listeners. The one for pressing is on the rail and stays.
        page.off(namespace);
      });
    });
    return rail;
  }

  return {
    convertScrollbarToCanvasCoords,
    // The elements are not attached to the page here. That is left to the caller.
    createScrollbars: (): [horizontal: Wrapper, vertical: Wrapper] => [createScrollbar('x'), createScrollbar('y')],
  };
}
