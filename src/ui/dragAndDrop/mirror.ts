import type { Point } from './press';

interface Mirror {
  element: HTMLElement;
  moveTo(point: Point): void;
  remove(): void;
}

/**
 * Creates the copy that floats under the pointer. It inherits the styles of its position in the page, but is shown above everything,
 * so that no scroll pane can hide parts of it.
 */
export function makeMirror(item: Element, container: Element, begin: Point, axis?: 'x' | 'y'): Mirror {
  const { left, top, width, height } = item.getBoundingClientRect();
  const element = item.cloneNode(true) as HTMLElement;
  element.removeAttribute('id');
  element.setAttribute('aria-hidden', 'true');
  element.classList.add('gu-mirror');
  Object.assign(element.style, { width: `${width}px`, height: `${height}px` });
  container.append(element);
  if (element.showPopover) {
    element.popover = 'manual';
    element.showPopover();
  }

  // its parent may have moved it; even if the copy is rotated, its centre is correct
  const at = element.getBoundingClientRect();
  const home = {
    x: left + width / 2 - (at.left + at.width / 2),
    y: top + height / 2 - (at.top + at.height / 2),
  };
  const moveTo = ({ x, y }: Point) => {
    const dx = axis === 'y' ? 0 : x - begin.x;
    const dy = axis === 'x' ? 0 : y - begin.y;
    element.style.translate = `${home.x + dx}px ${home.y + dy}px`;
  };
  moveTo(begin);
  return { element, moveTo, remove: () => element.remove() };
}
