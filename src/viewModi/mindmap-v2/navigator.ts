/*
 * Paints the visible nodes as plain lines on a small canvas and lays a movable rectangle over it.
 * The picture depends on tree, positions, colours and map size and is redrawn when the browser is
 * idle; the rectangle depends only on the viewport and is moved at once through its style.
 * Dragging does not touch the rectangle but scrolls the viewport, whose new box then places it.
 */
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { followDrag } from './followDrag';
import { absoluteOffsetOf, type Box, colorOf, offsetOf, type Size } from './geometry';
import type { MapState } from './mapState';
import type { Viewport } from './viewport';

/**
 * Some browsers lack requestIdleCallback, so a timeout takes its place.
 */
const whenIdle = (callback: () => void) => (window.requestIdleCallback ?? setTimeout)(callback);

/** Draws a small overview of the map, with a rectangle for the visible part that the user can drag. */
export function followNavigator(scope: angular.IScope, element: HTMLElement, map: MapState, viewport: Viewport) {
  const picture = element.querySelector('canvas') as HTMLCanvasElement;
  const rectangle = element.querySelector('.tavrin-mindmap-view-v2__navigator-viewport') as HTMLElement;
  const { width, height } = picture;
  const { nodePositions$, branchColors$ } = map.layout;
  let isScheduled = false;
  let stopDrag = () => {};

  function draw() {
    isScheduled = false;
    const context = picture.getContext('2d');
    if (!context) return;
    const [size, positions, colors] = [map.mapSize$.getValue(), nodePositions$.getValue(), branchColors$.getValue()];
    // The root is the middle of the picture. With a picture 200 wide and a map 5000 wide, x = 1250
    // lands at 200 × (0.5 + 0.25) = 150.
    const toPicture = (x: number, y: number) => [width * (0.5 + x / size.width), height * (0.5 + y / size.height)] as const;
    context.clearRect(0, 0, width, height);
    context.lineWidth = 1.8;
    for (const node of map.visibleNodes$.getValue().values()) {
      const [{ x, y }, offset] = [absoluteOffsetOf(positions, node), offsetOf(positions, node.uuid)];
      context.strokeStyle = colorOf(colors, node);
      context.beginPath();
      // Subtracting the node's own offset gives the place of its parent, or the middle for a
      // top-level node.
      context.moveTo(...toPicture(x - offset.x, y - offset.y));
      context.lineTo(...toPicture(x, y));
      context.stroke();
    }
    context.fillStyle = '#000';
    context.beginPath();
    context.arc(width / 2, height / 2, 3, 0, 2 * Math.PI);
    context.fill();
  }

  function scheduleDrawing() {
    // Several changes before the next idle moment share one drawing. The flag is reset at the
    // start of draw, so later changes schedule another.
    if (!isScheduled) whenIdle(draw);
    isScheduled = true;
  }

  function placeRectangle(box: Box, canvas: Size) {
    const across = (length: number) => `${Math.round((length * width) / canvas.width)}px`;
    const down = (length: number) => `${Math.round((length * height) / canvas.height)}px`;
    const transform = `translate3d(${across(box.x)}, ${down(box.y)}, 0)`;
    Object.assign(rectangle.style, { transform, width: across(box.width), height: down(box.height) });
  }

  element.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    const [start, canvas] = [viewport.box$.getValue(), viewport.canvasSize$.getValue()];
    stopDrag = followDrag(press, {
      // Scales the distance up to the canvas: 10 pixels on a picture 200 wide scroll a canvas of
      // 5000 by 250. It counts from the box at the press, so rounding errors cannot add up.
      move: ({ x, y }) => viewport.scrollTo({ x: start.x + (x * canvas.width) / width, y: start.y + (y * canvas.height) / height }),
      cancel: () => viewport.scrollTo(start),
    });
  });
  onScopeEnd(
    scope,
    ObservableValue.stream([map.visibleNodes$, nodePositions$, branchColors$, map.mapSize$], scheduleDrawing),
    ObservableValue.stream([viewport.box$, viewport.canvasSize$], placeRectangle),
    () => stopDrag(),
  );
}
