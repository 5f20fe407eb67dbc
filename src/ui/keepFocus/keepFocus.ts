import { minBy } from 'lodash-es';
import { findTabStops, getFocused, handFocusBack, isDeleteButton, isTextField, isUsingKeyboard } from '../../binding/utils/focus';
import { isDialogWaitingForFocus } from '../dialogs/focus';

/** In milliseconds. Most screens move the focus themselves, for example when they have loaded or when a dialog has opened. */
const patience = 400;

/** The last focused element and its parents. Empty if it was clicked: its user does not need the focus. */
let path: HTMLElement[] = [];
/** Where the focused element was when the last key was pressed. */
let place: DOMRect | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

const isReachable = (element: HTMLElement) =>
  element.isConnected &&
  element.checkVisibility({ visibilityProperty: true }) &&
  !element.closest('[inert]') &&
  !element.matches(':disabled');

/** After a task was ticked off, the checkbox of the next one is at the same place. */
const distanceTo = (element: Element) => {
  const { x, y } = element.getBoundingClientRect();
  return place ? Math.hypot(x - place.x, y - place.y) : 0;
};

function findNearest([lost, ...parents]: HTMLElement[]): HTMLElement | undefined {
  // A text field has been left on purpose.
  if (isReachable(lost) && !isTextField(lost)) return lost;
  const main = document.querySelector('main');
  for (const parent of parents.filter(isReachable)) {
    // Nothing is left of that part of the page, such as the details of an entry. Its list has the entry as its only Tab stop.
    if (main && parent !== main && parent.contains(main)) break;
    const stops = findTabStops(parent).filter((stop) => stop !== lost && !isDeleteButton(stop));
    const isBehind = (stop: Element) => Boolean(lost.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING);
    const nearest = lost.isConnected ? (stops.find(isBehind) ?? stops.at(-1)) : minBy(stops, distanceTo);
    if (nearest) return nearest;
  }
  const view = main?.querySelector('[tavrin-selection-focus]');
  return (view && findTabStops(view.parentElement!).find((stop) => view.contains(stop))) ?? main ?? undefined;
}

function wait() {
  clearTimeout(timer);
  timer = setTimeout(keepFocus, patience);
}

/**
 * Keyboard users lose their place if a key removes, hides or leaves the focused element, because the browser then starts at the top of the
 * page. Moves the focus to the nearest element instead, unless the screen does so itself.
 */
function keepFocus() {
  if (isDialogWaitingForFocus()) return wait();
  if (path.length === 0 || !isUsingKeyboard() || getFocused()) return;
  const nearest = findNearest(path);
  if (nearest) handFocusBack(nearest);
}

window.addEventListener('focusin', () => {
  path = [];
  if (!isUsingKeyboard()) return;
  for (let node = getFocused(); node; node = node.parentElement) path.push(node);
});
window.addEventListener(
  'keydown',
  () => {
    place = path[0]?.getBoundingClientRect();
    wait();
  },
  { capture: true, passive: true },
);
