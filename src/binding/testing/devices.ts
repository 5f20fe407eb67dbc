import { cdp } from 'vitest/browser';

const send = (method: string, parameters: object): Promise<unknown> => (cdp() as any).send(method, parameters);

/** Converts the position, because the test page is displayed in a scaled frame. */
function inWindow([x, y]: Point) {
  const frame = window.frameElement!.getBoundingClientRect();
  const scale = frame.width / window.innerWidth;
  return { x: frame.left + x * scale, y: frame.top + y * scale };
}

export type Point = readonly [x: number, y: number];

/** Returns a point in the element with this id: horizontally in the centre, vertically at the given fraction. */
export function pointIn(id: string, down = 0.5): Point {
  const { left, top, width, height } = document.getElementById(id)!.getBoundingClientRect();
  return [left + width / 2, top + height * down];
}

const mouseEvent = (type: string, point: Point, more: object = {}) =>
  send('Input.dispatchMouseEvent', { type, ...inWindow(point), button: 'left', clickCount: 1, ...more });
const touchEvent = (type: string, points: Point[]) => send('Input.dispatchTouchEvent', { type, touchPoints: points.map(inWindow) });

/** Sends real input events, so that the browser also triggers clicks after touches, scrolling and focus changes. */
export const mouse = {
  down: (point: Point, more?: object) => mouseEvent('mousePressed', point, more),
  move: (point: Point) => mouseEvent('mouseMoved', point, { buttons: 1 }),
  up: (point: Point, more?: object) => mouseEvent('mouseReleased', point, more),
  wheel: (point: Point, deltaX: number, deltaY: number) => mouseEvent('mouseWheel', point, { button: 'none', deltaX, deltaY }),
};
export const finger = {
  down: (...points: Point[]) => touchEvent('touchStart', points),
  move: (...points: Point[]) => touchEvent('touchMove', points),
  up: () => touchEvent('touchEnd', []),
};

/** Presses a key by its name and code. Characters are typed. */
export async function pressKey(key: string, keyCode: number, modifiers: { ctrl?: boolean; shift?: boolean; meta?: boolean } = {}) {
  const { ctrl, shift, meta } = modifiers;
  const event = { key, code: key, windowsVirtualKeyCode: keyCode, modifiers: (ctrl ? 2 : 0) + (meta ? 4 : 0) + (shift ? 8 : 0) };
  const text = key === 'Enter' ? '\r' : key.length === 1 ? key : undefined;
  await send('Input.dispatchKeyEvent', { type: text ? 'keyDown' : 'rawKeyDown', ...event, text });
  await send('Input.dispatchKeyEvent', { type: 'keyUp', ...event });
}
