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

/** Calls back for pointer events in the whole window until the pointer is released. Returns a function that removes the listeners. */
export function followPointer(namespace: string, { move, release }: { move: (event: JQuery.TriggeredEvent) => void; release: () => void }) {
  const page = jQuery(window);
  const end = () => page.off(`.${namespace}`);
  page.on(['mousemove', 'touchmove'].map((name) => `${name}.${namespace}`).join(' '), move);
  page.on(['mouseup', 'touchend', 'touchcancel'].map((name) => `${name}.${namespace}`).join(' '), () => {
    end();
    release();
  });
  return end;
}
