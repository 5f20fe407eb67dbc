import type { Point } from './press';

interface Mirror {
  element: HTMLElement;
  moveTo(point: Point): void;
  remove(): void;
}

/**
 * The copy that floats under the pointer. It is styled by where it stands in the page, and shown above everything: no
 * scroll pane or grid around it can cut it off.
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

  // what it stands in may have shifted it; a rotated copy still has its centre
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
