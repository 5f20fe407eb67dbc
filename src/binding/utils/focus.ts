/** Selector for elements that can be reached with Tab, unless they are hidden or have a negative `tabindex`. */
export const focusableSelector =
  ':is(a[href], button, input, textarea, select, summary, [tabindex], [contenteditable]):not([disabled], [hidden], [contenteditable="false"])';

/** Controls that handle Enter themselves. Single-line text fields leave it to their dialog. */
export const controlsWithEnter = [
  'a[href], button, select, summary, textarea, .tavrin-ui-list__row[tabindex], [contenteditable]:not([contenteditable="false"])',
  'input:is([type="button"], [type="submit"], [type="reset"], [type="checkbox"], [type="radio"], [type="file"], [type="color"], [type="image"])',
  ...['button', 'link', 'checkbox', 'switch', 'radio', 'tab', 'option', 'menuitem', 'slider'].map((role) => `[role="${role}"]`),
].join();

/** The class of the input in a selected cell until something is typed into it. Until then, the shortcuts of the grid apply. */
export const waitingInputClass = 'tavrin-cell-input--waiting';
export const isWaitingInput = (element: unknown) => element instanceof Element && element.classList.contains(waitingInputClass);

export const isTextField = (element: Element | null) => Boolean(element?.matches(`:read-write:not(.${waitingInputClass})`));

/** Whether the element handles Enter itself, so that shortcuts must ignore that key. */
export const isControl = (target: unknown) =>
  target instanceof Element && !isWaitingInput(target) && (isTextField(target) || target.matches(`input, ${controlsWithEnter}`));

/** Returns the elements that can be reached with Tab, in their order. */
export const findTabStops = (parent: Element) =>
  [...parent.querySelectorAll<HTMLElement>(focusableSelector)].filter(
    (element) =>
      element.getAttribute('tabindex') !== '-1' && element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert]'),
  );

/** Whether the button deletes, removes or clears something. All of them have one of these icons. */
export const isDeleteButton = (stop: Element) => stop.matches('button') && stop.querySelector('.tvi-delete, .tvi-close') !== null;

/** Returns null if only the body has the focus. */
export const getFocused = () => (document.activeElement === document.body ? null : (document.activeElement as HTMLElement | null));

/**
 * Whether the key belongs to an input method (IME), such as the Enter that confirms a Japanese word. In Safari, the composition has already
 * ended by then, and only the key code tells.
 */
export const isForInputMethod = ({ isComposing, keyCode }: { isComposing?: boolean; keyCode?: number }) =>
  Boolean(isComposing) || keyCode === 229;

/**
 * Focuses the element without scrolling. After a click it gets no focus ring: browsers would show one if any key was pressed before, because
 * a press on a card does not move the focus.
 */
export const focusWithoutScrolling = (element: HTMLElement) =>
  element.focus({ preventScroll: true, ...(lastInput instanceof PointerEvent && !isTextField(element) && { focusVisible: false }) });

let isHandingBack = false;
/** Whether the current focus event was caused by closing a dialog. */
export const isFocusHandedBack = () => isHandingBack;
/** Returns the focus to an element that had it before a dialog opened. */
export function handFocusBack(element: HTMLElement) {
  isHandingBack = true;
  focusWithoutScrolling(element);
  isHandingBack = false;
}

let restingKey: string | undefined;
/** The `selection-key` of an item that is the Tab stop of its view although nothing is selected, such as an entry that was closed. */
export const getRestingKey = () => restingKey;
export function setRestingKey(key: string | undefined) {
  restingKey = key;
}

let lastInput: Event | undefined;
for (const type of ['keydown', 'pointerdown']) {
  window.addEventListener(
    type,
    (event) => {
      lastInput = event;
    },
    { capture: true, passive: true },
  );
}

/** Whether the user's last input was a key, and not a click or a touch. */
export const isUsingKeyboard = () => lastInput instanceof KeyboardEvent;
/** Whether the user's last input was a touch. */
export const isUsingTouch = () => lastInput instanceof PointerEvent && lastInput.pointerType === 'touch';

/** Whether the key moves the selection or the text cursor. */
export const isMovingKey = (key = '') => /^(Arrow|Page|Home$|End$)/.test(key);

/** Whether the user's last key was a shortcut, or Enter, which ends an edit. */
export const isEditingByKey = () =>
  lastInput instanceof KeyboardEvent && (lastInput.key === 'Enter' || lastInput.altKey || lastInput.ctrlKey || lastInput.metaKey);

/** Returns the key event that is currently being handled. */
export const getCurrentKey = () => (lastInput instanceof KeyboardEvent && lastInput.eventPhase !== Event.NONE ? lastInput.key : undefined);
