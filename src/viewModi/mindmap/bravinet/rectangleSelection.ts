/*
 * Draws a box from an Alt press on the background to the release, and passes the nodes inside to
 * `config.onNodesSelected` whenever they change. Holding Alt switches panning off, so that the
 * same drag does not scroll. `reported` outlives a single drag, so a new box that finds the same
 * nodes is not reported again.
 */
import { drawElement } from '../../../binding/utils/drawElement';
import { config } from './config';
import type { DefaultCanvasView } from './defaultCanvasView';
import type { MindMapModel } from './mindMapModel';
import type { Node } from './model';
import { getViewElement } from './page';

/** Lets the user select the nodes in a rectangle by dragging the background with Alt held, instead of panning. */
export function setUpRectangleSelection(model: MindMapModel, canvas: DefaultCanvasView, signal: AbortSignal) {
  const viewElement = getViewElement();
  let reported: Node[] = [];

  window.addEventListener('keydown', ({ altKey }) => altKey && canvas.panning?.disable(), { signal });
  window.addEventListener('keyup', ({ altKey }) => !altKey && canvas.panning?.enable(), { signal });
  // After Alt+Tab, the key is released in another window.
  window.addEventListener('blur', () => canvas.panning?.enable(), { signal });

  function select(press: MouseEvent) {
    const box = viewElement.appendChild(drawElement('div', 'bravinet-selection-box'));
    const selection = new AbortController();
    // Either the release or the outer signal ends the selection, and both remove the listeners and
    // the box.
    const options = { signal: AbortSignal.any([signal, selection.signal]) };
    options.signal.addEventListener('abort', () => box.remove());

    function follow({ type, clientX, clientY }: MouseEvent) {
      // The press may be at any corner. From x = 300 to x = 200, the box starts at 200 and is 100
      // wide.
      const [x, y] = [Math.min(press.clientX, clientX), Math.min(press.clientY, clientY)];
      const [width, height] = [Math.abs(clientX - press.clientX), Math.abs(clientY - press.clientY)];
      const origin = viewElement.getBoundingClientRect();
      // The box is positioned within the view element, while the search below uses window
      // coordinates.
      Object.assign(box.style, { left: `${x - origin.x}px`, top: `${y - origin.y}px`, width: `${width}px`, height: `${height}px` });
      // Aborting only removes the listeners and the box. The function runs on, so the place of the
      // release still counts.
      if (type === 'mouseup') selection.abort();

      const nodes = model.findNodesInRectangle({ x, y, width, height });
      if (nodes.length === reported.length && nodes.every(({ id }, index) => id === reported[index].id)) return;
      reported = nodes;
      config.onNodesSelected(nodes);
    }
    for (const name of ['mousemove', 'mouseup'] as const) window.addEventListener(name, follow, options);
  }

  const onPress = (event: MouseEvent) => {
    const isOnBackground = event.target === canvas.drawingArea || (event.target as Element).matches('.line-canvas');
    if (event.altKey && !event.defaultPrevented && isOnBackground) select(event);
  };
  canvas.container.addEventListener('mousedown', onPress, { signal });
}
