/*
 * Measures captions with one hidden element that is shared by the calls, and sizes other elements
 * to match. `fitToText` relies on `getTextMetrics`, which styles the shared element for the given
 * node and zoom before it reads the size.
 */
import { drawElement } from '../../../binding/utils/drawElement';
import type { Node } from './model';

export const ROOT_CAPTION_MIN_WIDTH = 100;
export const NODE_CAPTION_MIN_WIDTH = 70;
export const NODE_CAPTION_MAX_WIDTH = 150;

let probe: HTMLElement | undefined;

/** Returns the size of a caption in the node's font, measured in a hidden element. */
export function getTextMetrics(node: Node, zoomFactor?: number, text?: string) {
  const zoom = zoomFactor || 1;
  probe ??= drawElement('div', 'node-text-behaviour');
  // A detached element has an offset size of 0, so attach it again if it has left the page.
  if (!probe.isConnected) document.body.prepend(probe);
  // At zoom 0.5, a node other than the root gets width limits of 35 and 75 px.
  Object.assign(probe.style, {
    position: 'absolute',
    visibility: 'hidden',
    minWidth: `${zoom * (node.isRoot() ? ROOT_CAPTION_MIN_WIDTH : NODE_CAPTION_MIN_WIDTH)}px`,
    maxWidth: `${zoom * NODE_CAPTION_MAX_WIDTH}px`,
    fontSize: `${zoom * node.text.font.size}px`,
    fontWeight: node.text.font.weight,
    fontFamily: 'sans-serif',
  });
  probe.textContent = text || node.getCaption();
  return { width: probe.offsetWidth + 2, height: probe.offsetHeight + 2 };
}

export function fitToText(element: HTMLElement, node: Node, zoomFactor: number, text?: string) {
  const { width, height } = getTextMetrics(node, zoomFactor, text);
  Object.assign(element.style, { width: `${width}px`, height: `${height}px` });
}
