import { minBy } from 'lodash-es';
import { detectBrowser } from '../../binding/browser';
import { hasCommandKey, isTyped } from '../../binding/keys/typeAhead';
import { findTabStops, getFocused, handFocusBack, isDeleteButton, isTextField, isUsingKeyboard } from '../../binding/utils/focus';
import { isDialogWaitingForFocus } from '../dialogs/focus';

/** In milliseconds. Most screens move the focus themselves, for example when they have loaded or when a dialog has opened. */
const patience = 400;
/** In milliseconds. Later keys are no longer the rest of a text. */
const longestPauseInTyping = 1000;
const dialogPage = '.tavrin-ui-dialog__page';

/** The last focused element and its parents. */
let path: HTMLElement[] = [];
/** Whether that element was clicked. Outside of dialogs, its user does not need the focus. */
let wasClicked = false;
/** Where the focused element was when the last key was pressed. */
let place: DOMRect | undefined;
/** Tables handle the keys themselves if the row is deleted. */
const tableCell = '.tavrin-collection-cell';
/** The text field that the user is typing into, outside of tables. Null after any key that is no character. */
let typedInto: HTMLElement | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

const isReachable = (element: HTMLElement) =>
  element.isConnected &&
  element.checkVisibility({ visibilityProperty: true }) &&
  !element.closest('[inert]') &&
  !element.matches(':disabled');

/** Whether another user has deleted the field that the user is typing into. A list may have selected its next entry instead. */
const isFieldDeleted = () => typedInto?.isConnected === false && !isTextField(getFocused());

function findNearest([lost, ...parents]: HTMLElement[]): HTMLElement | undefined {
  // A text field has been left on purpose.
  if (isReachable(lost) && !isTextField(lost)) return lost;
  const href = lost.getAttribute('href');
  /** After a task was ticked off, the checkbox of the next one is at the same place. A link that was opened may have moved. */
  const distanceTo = (stop: Element) => {
    if (href && stop.getAttribute('href') === href) return -1;
    const { left, right, top, bottom } = stop.getBoundingClientRect();
    return place ? Math.hypot(left - place.left, right - place.right, top - place.top, bottom - place.bottom) : 0;
  };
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
  timer = setTimeout(() => wasClicked || keepFocus(), patience);
}

/**
 * Keyboard users lose their place if a key removes, hides or leaves the focused element, because the browser then starts at the top of the
 * page. Moves the focus to the nearest element instead, unless the screen does so itself.
 */
function keepFocus(area: Element = document.body) {
  if (isDialogWaitingForFocus()) return wait();
  if (path.length === 0 || !isUsingKeyboard() || getFocused() || isFieldDeleted()) return;
  const nearest = findNearest(path);
  if (nearest && area.contains(nearest)) handFocusBack(nearest);
}

function takeKeysAgain() {
  typedInto = null;
  keepFocus();
}

/** The rest of a text whose field was deleted must not click a button or change anything else. It ends with Enter, Escape, Tab or a pause. */
function ignoreTyping(event: KeyboardEvent) {
  if (hasCommandKey(event) || event.altKey || /^(F\d|Arrow|Page)/.test(event.key)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  clearTimeout(timer);
  if (['Enter', 'Escape', 'Tab'].includes(event.key)) takeKeysAgain();
  else timer = setTimeout(takeKeysAgain, longestPauseInTyping);
}

function onKeyDown(event: KeyboardEvent) {
  if (isFieldDeleted()) return ignoreTyping(event);
  const focused = getFocused();
  typedInto = isTyped(event) && isTextField(focused) && !focused!.closest(tableCell) ? focused : null;
  place = path[0]?.getBoundingClientRect();
  wait();
}

/** In a dialog, saving a value replaces its input by a row, and the next key may already be meant for it. */
const observer = new MutationObserver(() => {
  if (!path[0].isConnected) keepFocus(path.find((parent) => parent.matches(dialogPage)));
});
const { isPhone, isTablet } = detectBrowser();

window.addEventListener('focusin', () => {
  wasClicked = !isUsingKeyboard();
  path = [];
  for (let node = getFocused(); node; node = node.parentElement) path.push(node);
  observer.disconnect();
  const page = path[0]?.closest(dialogPage);
  if (page && !isPhone && !isTablet) observer.observe(page, { childList: true, subtree: true });
});
// These remove the field as well: a click, which has no pointer if a screen reader causes it, scrolling a long list, and the browser's buttons.
for (const type of ['pointerdown', 'click', 'wheel', 'popstate'])
  window.addEventListener(type, () => (typedInto = null), { capture: true, passive: true });
// After the listeners of the window, which delay keys until their field has opened.
document.addEventListener('keydown', onKeyDown, { capture: true });
