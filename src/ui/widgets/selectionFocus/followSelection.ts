import {
  focusableSelector,
  focusWithoutScrolling,
  getCurrentKey,
  getFocused,
  getRestingKey,
  isEditingByKey,
  isFocusHandedBack,
  isMovingKey,
  isTextField,
  isUsingKeyboard,
  isWaitingInput,
  setRestingKey,
} from '../../../binding/utils/focus';
import type { SelectionFocus } from '../../contracts';
import { findPlace, findSuccessor, isSamePlace, type Place } from './place';

const itemSelector = '[selection-key]';
const keyOf = (item: Element) => item.getAttribute('selection-key') ?? '';

/**
 * Makes the container a single Tab stop whose focus follows the selection. The selected item can be focused. If it is not rendered,
 * the container is focused instead, so that scrolling a virtual list does not remove the focus. Returns the clean-up function.
 */
export function followSelection(container: HTMLElement, selection: SelectionFocus) {
  /** Elements inside the items that were removed from the Tab order, with their original `tabindex`. */
  const skipped = new WeakMap<Element, string | null>();
  /** Items whose controls were removed from the Tab order. Controls that are added to them later are reported separately. */
  const prepared = new WeakSet<Element>();
  let tabStop = container;
  /** Whether the focus is inside of the container, or has moved from there to the body. */
  let holdsFocus = false;
  let isMovingFocus = false;
  let isPointerDown = false;
  let leavingKey: KeyboardEvent | undefined;
  /** The last place of the selected item. It stays the same when the item leaves it, until another item is selected. */
  let place: Place | undefined;

  const getItems = () => [...container.querySelectorAll<HTMLElement>(itemSelector)];
  const describe = (item: Element) => {
    const isSelected = String(selection.isSelected(keyOf(item)));
    if (item.ariaSelected !== isSelected) item.ariaSelected = isSelected;
  };

  function skipInTabOrder(element: Element) {
    if (element.getAttribute('tabindex') === '-1' || element === tabStop) return;
    skipped.set(element, element.getAttribute('tabindex'));
    element.setAttribute('tabindex', '-1');
  }

  function prepare(root: Element) {
    if (prepared.has(root) && root.matches(itemSelector)) {
      describe(root);
      return skipInTabOrder(root);
    }
    const inside = (selector: string) => [...(root.matches(selector) ? [root] : []), ...root.querySelectorAll(selector)];
    for (const item of inside(itemSelector)) {
      describe(item);
      skipInTabOrder(item);
      prepared.add(item);
    }
    // links are added to cards after they were rendered
    for (const control of inside(`a, ${focusableSelector}`)) if (control.closest(itemSelector)) skipInTabOrder(control);
  }

  /** Entries rest by their UUID. In a table, the keys of the entry's cells begin with it. */
  function getRestingItem() {
    const uuid = getRestingKey();
    return place?.key.startsWith(`${uuid}/`) ? place.key : uuid;
  }

  function moveTabStop() {
    const cursor = selection.getCursor() ?? getRestingItem();
    const item = cursor === undefined ? null : container.querySelector<HTMLElement>(`[selection-key="${CSS.escape(cursor)}"]`);
    const next = item ?? container;
    if (next === tabStop) return;
    tabStop.tabIndex = -1;
    tabStop = next;
    tabStop.tabIndex = 0;
  }

  /** The focus may be in the input in which the selected cell waits for typing. */
  const isOnTabStop = (focused: Element | null) =>
    focused === tabStop || (isWaitingInput(focused) && tabStop !== container && tabStop.contains(focused));

  function focusTabStop() {
    if (isOnTabStop(getFocused())) return;
    isMovingFocus = true;
    focusWithoutScrolling(tabStop);
    isMovingFocus = false;
  }

  /** Moves the focus to the selection, unless the user is typing, is pressing the mouse button, or has focused another element. */
  function alignFocus() {
    moveTabStop();
    const focused = getFocused();
    if (!holdsFocus || isPointerDown || isTextField(focused)) return;
    if (!focused || focused === container || container.contains(focused.closest(itemSelector))) focusTabStop();
  }

  /**
   * Selects the next item when the selected one has left its place, for example because the user has ticked it off, or somebody else has
   * archived it. If the user has moved or edited it, the selection stays with it.
   */
  function followPlace() {
    const cursor = selection.getCursor();
    const key = cursor ?? getRestingItem();
    if (!place || (key !== undefined && key !== place.key)) {
      place = key === undefined ? undefined : findPlace(key, selection);
      return;
    }
    const present = findPlace(place.key, selection);
    if (present && (isSamePlace(place, present) || isEditingByKey() || !isUsingKeyboard())) {
      place = present;
      return;
    }
    const isPartOfSelection = [...place.after, ...place.before].some(selection.isSelected);
    const isResting = cursor === undefined && key !== undefined;
    if (!holdsFocus || isTextField(getFocused()) || isPartOfSelection || !(isResting || isUsingKeyboard())) return;
    const next = findSuccessor(place, selection);
    if (next === undefined || (!isResting && selection.mayReplace?.(place.key) === false)) return;
    place = findPlace(next, selection);
    if (isResting) setRestingKey(next.split('/')[0]);
    else selection.select(next);
  }

  function onSelectionChange() {
    followPlace();
    getItems().forEach(describe);
    moveTabStop();
    const wasMovedByKey = isMovingKey(getCurrentKey()) && selection.getCursor() !== undefined && !isTextField(getFocused());
    if (wasMovedByKey) focusTabStop();
    else alignFocus();
  }

  function findFirstVisibleItem() {
    const { top, left } = container.getBoundingClientRect();
    return getItems().find((item) => {
      const box = item.getBoundingClientRect();
      return box.top + box.height / 2 >= top && box.right > left;
    });
  }

  function onFocusIn({ target }: FocusEvent) {
    const element = target as Element;
    holdsFocus = container.contains(element);
    if (!holdsFocus || isMovingFocus || isPointerDown || isTextField(element)) return;
    // Do not select an entry because a dialog has returned the focus. Pressing Delete would then archive it.
    if (isFocusHandedBack() || !element.matches(':focus-visible')) {
      followPlace();
      return alignFocus();
    }

    const item = element === container ? findFirstVisibleItem() : element.closest(itemSelector);
    // Selecting a single item would clear a multiple selection.
    if (item && !selection.isSelected(keyOf(item))) selection.select(keyOf(item));
    else if (element === container) alignFocus();
  }

  function onFocusOut({ relatedTarget }: FocusEvent) {
    // Tab may move the focus to the browser's own controls, which triggers no `focusin`.
    if (leavingKey && !leavingKey.defaultPrevented) holdsFocus = false;
    leavingKey = undefined;
    // An inline edit ends by removing the focus from its field. The next key may come before the next timer.
    if (!relatedTarget) queueMicrotask(() => isUsingKeyboard() && alignFocus());
  }

  function onPointerDown({ target }: Event) {
    isPointerDown = true;
    if (!container.contains(target as Node)) holdsFocus = false;
  }

  function endPress() {
    isPointerDown = false;
    alignFocus();
  }

  // The click has selected its item by now. A key that is pressed right after it would come before the timer below.
  const onClick = () => isPointerDown && endPress();
  // for a press that ends without a click
  const onPointerUp = () => setTimeout(endPress);

  function onKeyDown(event: KeyboardEvent) {
    const target = event.target as Element;
    if (event.key === 'Tab' && isOnTabStop(target)) leavingKey = event;
    // The item's checkbox cannot be focused, so Space toggles it.
    if (event.key !== ' ' || selection.ownsSpaceKey || event.defaultPrevented || !target.matches(itemSelector)) return;
    const checkbox = target.querySelector<HTMLElement>('input[type="checkbox"]');
    if (!checkbox) return;
    event.preventDefault();
    checkbox.click();
  }

  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes, removedNodes } of changes) {
      for (const node of removedNodes) if (node instanceof Element && !node.isConnected) prepared.delete(node);
      // a reused element may now show another item
      const roots = type === 'attributes' ? [target] : addedNodes;
      for (const node of roots) if (node instanceof Element && node.isConnected) prepare(node);
    }
    alignFocus();
  });

  const listeners = new AbortController();
  const { signal } = listeners;
  document.addEventListener('focusin', onFocusIn, { signal });
  document.addEventListener('pointerdown', onPointerDown, { signal, capture: true });
  document.addEventListener('click', onClick, { signal });
  for (const type of ['pointerup', 'pointercancel', 'contextmenu']) document.addEventListener(type, onPointerUp, { signal, capture: true });
  container.addEventListener('focusout', onFocusOut, { signal });
  container.addEventListener('keydown', onKeyDown, { signal });
  observer.observe(container, { childList: true, subtree: true, attributeFilter: ['selection-key'] });
  const unsubscribe = [selection.onChange(onSelectionChange), selection.onItemsChange(onSelectionChange)];
  container.tabIndex = 0;
  prepare(container);
  moveTabStop();

  return () => {
    listeners.abort();
    observer.disconnect();
    for (const end of unsubscribe) end();
    holdsFocus = false;
    container.removeAttribute('tabindex');
    for (const item of getItems()) item.ariaSelected = null;
    for (const element of container.querySelectorAll('[tabindex]')) {
      const before = skipped.get(element);
      if (before === null) element.removeAttribute('tabindex');
      else if (before !== undefined) element.setAttribute('tabindex', before);
    }
  };
}
