import { findTabStops, getFocused, isDeleteButton, isTextField, isTyping, isUsingKeyboard } from '../../../binding/utils/focus';

/** Blocks typed keys until the user finishes with Enter, Escape or Tab, or moves on to another element. Returns the clean-up function. */
function swallowTyping() {
  const ended = new AbortController();
  const options = { capture: true, signal: ended.signal };
  const end = () => ended.abort();
  window.addEventListener(
    'keydown',
    (event) => {
      if (['Enter', 'Escape', 'Tab'].includes(event.key)) end();
      if (event.ctrlKey || event.metaKey || event.altKey || event.key === 'Tab' || /^F\d/.test(event.key)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    options,
  );
  for (const type of ['focusin', 'pointerdown']) window.addEventListener(type, end, options);
  return end;
}

/** Focuses an element that Tab does not stop at. The next Tab continues from there. */
function focusTemporarily(element: HTMLElement) {
  if (!element.hasAttribute('tabindex')) {
    element.tabIndex = -1;
    element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true });
  }
  element.focus({ preventScroll: true });
}

/**
 * When a value is saved, its input is replaced by a row, and deleted rows are removed. Browsers then move the focus to the body. For
 * keyboard users, this moves it to the nearest focusable element on the same page instead, or to its row if that element would delete
 * something with the next key. Returns the clean-up function.
 */
export function catchLostFocus(box: HTMLElement) {
  /** The focused element and its parents, up to the page. */
  let path: Element[] = [];
  let endTyping = () => {};
  function remember() {
    const focused = getFocused();
    const page = box.contains(focused) && focused?.closest('.tavrin-ui-dialog__page');
    path = [];
    for (let node: Element | null = focused; page && node && page.contains(node); node = node.parentElement) path.push(node);
  }
  remember();
  const observer = new MutationObserver((changes) => {
    if (path[0]?.isConnected !== false || getFocused() || !isUsingKeyboard()) return;
    // The page that the link has opened may be listed at another place now.
    const href = path[0].getAttribute('href');
    const sameLink = href && findTabStops(box).find((stop) => stop.getAttribute('href') === href);
    if (sameLink) return sameLink.focus({ preventScroll: true });
    const wasTypedInto = isTextField(path[0]) && isTyping();
    const isNew = (field: Element) => changes.some(({ addedNodes }) => [...addedNodes].some((node) => node.contains(field)));
    for (const ancestor of path.filter(({ isConnected }) => isConnected)) {
      const stops = findTabStops(ancestor);
      const field = stops.find(
        (candidate) => candidate.matches('input, textarea, [contenteditable]') && (!wasTypedInto || isNew(candidate)),
      );
      const stop = field ?? (wasTypedInto ? undefined : stops[0]);
      if (stop && isDeleteButton(stop)) return focusTemporarily(stop.closest<HTMLElement>('.tavrin-ui-list__row') ?? box);
      if (stop) return stop.focus({ preventScroll: true });
    }
    if (!wasTypedInto) return;
    // Nothing has replaced the field, so another user has deleted it. Further key presses must not click a button or change another field.
    box.focus({ preventScroll: true });
    endTyping = swallowTyping();
  });
  document.addEventListener('focusin', remember);
  observer.observe(box, { childList: true, subtree: true });
  return () => {
    document.removeEventListener('focusin', remember);
    observer.disconnect();
    endTyping();
  };
}
