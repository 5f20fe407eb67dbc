import { jQuery } from '../../../framework/jquery';

export interface Bounds {
  minimum: number;
  maximum: number;
  isInteger: boolean;
}

/** Returns the value at a position of the bar, as an integer or with two decimals. Undefined while the bar is not visible. */
export function valueAt(position: number, { left, width }: { left: number; width: number }, { minimum, maximum, isInteger }: Bounds) {
  if (!width) return undefined;
  const ratio = Math.min(Math.max(position - left, 0), width) / width;
  const value = minimum + ratio * (maximum - minimum);
  return isInteger ? Math.round(value) : Math.round(value * 100) / 100;
}

interface Handlers {
  move: (event: JQuery.TriggeredEvent) => void;
  /** The browser scrolls instead. */
  cancel: () => void;
  release: () => void;
}

/** Calls back with the positions of the pointer in the whole window until it is released. Returns a function that removes the listeners. */
export function followPointer(press: JQuery.TriggeredEvent, namespace: string, { move, cancel, release }: Handlers) {
  const page = jQuery(window);
  const end = () => page.off(`.${namespace}`);
  // a finger may be about to scroll, so it counts when it moves sideways or is lifted
  if (press.pointerType !== 'touch') move(press);
  page.on(`pointermove.${namespace}`, move);
  page.on(`pointerup.${namespace} pointercancel.${namespace}`, (event: JQuery.TriggeredEvent) => {
    end();
    if (event.type === 'pointerup') move(event);
    else cancel();
    release();
  });
  return end;
}
