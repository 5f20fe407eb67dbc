import { focusWithoutScrolling, getFocused, handFocusBack, isTextField, isWaitingInput } from '../../binding/utils/focus';
import type { DialogConfig, DialogMode } from '../contracts';

/**
 * These elements are above dialogs and can always be used: toasts, the toolbar above a phone's keyboard, the checklist of a tour, and
 * the button that closes a preview.
 */
const alwaysWithinReach =
  '.tavrin-ui-toasts-container, tavrin-mobile-accessory-bar, .tavrin-ui-dialog-window--within-reach, [stays-above-dialogs]';

const mostFramesUntilShown = 60;

/** Docked dialogs that receive the focus as soon as they are visible. */
const waitingForFocus = new Set<HTMLElement>();
export const isDialogWaitingForFocus = () => waitingForFocus.size > 0;

/** Number of open dialogs that cover each element. */
const covers = new Map<HTMLElement, number>();

/** Alerts stay above dialogs that are opened later. */
const layers: Partial<Record<DialogMode, number>> = { overlay: 0, alert: 2 };
const layerOf = (mode: DialogMode) => layers[mode] ?? 1;

interface Cover {
  dialog: HTMLElement;
  layer: number;
  elements: HTMLElement[];
}
const openCovers = new Set<Cover>();

function cover(element: HTMLElement) {
  covers.set(element, (covers.get(element) ?? 0) + 1);
  element.inert = true;
}

function uncover(element: HTMLElement) {
  const rest = covers.get(element)! - 1;
  if (rest > 0) covers.set(element, rest);
  else {
    covers.delete(element);
    element.inert = false;
  }
}

function findBehind(above: ReadonlySet<Element>, parent: Element = document.body): HTMLElement[] {
  return ([...parent.children] as HTMLElement[]).flatMap((element) => {
    if (above.has(element) || element.matches(alwaysWithinReach) || (element.inert && !covers.has(element))) return [];
    return element.querySelector(alwaysWithinReach) ? findBehind(above, element) : [element];
  });
}

/** Hides the page behind the dialog from the keyboard focus and from screen readers until the returned function is called. */
export function coverPageBehind(dialog: HTMLElement, mode: DialogMode) {
  const layer = layerOf(mode);
  const above = [...openCovers].filter((other) => other.layer > layer && other.dialog.isConnected);
  const own: Cover = { dialog, layer, elements: findBehind(new Set([dialog, ...above.map((other) => other.dialog)])) };
  own.elements.forEach(cover);
  for (const { elements } of above) {
    elements.push(dialog);
    cover(dialog);
  }
  openCovers.add(own);
  return () => {
    openCovers.delete(own);
    own.elements.splice(0).forEach(uncover);
  };
}

interface Needs {
  container: HTMLElement;
  box: HTMLElement;
  isOnMobile: boolean;
  getCurrentPage(): DialogConfig | undefined;
}

/** Remembers the focused element before the dialog opened and on each of its pages, and restores the focus there. */
export function makeDialogFocus({ container, box, isOnMobile, getCurrentPage }: Needs) {
  const onPages = new WeakMap<DialogConfig, HTMLElement>();
  let beforeOpening: HTMLElement | null = null;
  let isOurs = false;
  let waitingFrame = 0;

  // open the on-screen keyboard only when the user taps a field
  const mayTakeFocus = (element: HTMLElement | null | undefined): element is HTMLElement =>
    Boolean(element?.isConnected && !(isOnMobile && isTextField(element)));

  function moveTo(element: HTMLElement | null | undefined) {
    if (!mayTakeFocus(element)) return false;
    focusWithoutScrolling(element);
    return document.activeElement === element;
  }

  /** A list may pass the focus on to its selected entry. */
  function handBackTo(element: HTMLElement | null | undefined) {
    if (!mayTakeFocus(element)) return false;
    handFocusBack(element);
    const focused = getFocused();
    return focused !== null && !container.contains(focused);
  }

  /**
   * Focuses a dialog in a dock area that was empty, and takes a few frames to appear. Does nothing if the user has focused another
   * element in the meantime.
   */
  function takeFocusOnceShown(frames: number) {
    waitingForFocus.add(box);
    waitingFrame = requestAnimationFrame(() => {
      waitingForFocus.delete(box);
      const focused = getFocused();
      // the user has started to edit a title
      if (isTextField(focused)) return;
      // a list may have passed the focus on to its selected entry
      if (focused && !focused.contains(beforeOpening) && !beforeOpening?.contains(focused)) return;
      isOurs = moveTo(box);
      if (!isOurs && frames > 1) takeFocusOnceShown(frames - 1);
    });
  }

  return {
    /**
     * Moves the focus into the dialog. A docked dialog only receives it if an element had the focus before, so a dialog that opens
     * with its screen does not.
     */
    enter({ isInline, isDocked }: { isInline: boolean; isDocked: boolean }) {
      const focused = getFocused();
      if (focused && !container.contains(focused)) {
        const item = focused.closest<HTMLElement>('[selection-key]');
        // a cell that waits for typing gets another input with the focus
        beforeOpening = isWaitingInput(focused) ? item : focused;
        // the user has started to edit a title before the details were there
        if (isDocked && item && isTextField(focused)) return;
        focused.blur();
      }
      const takesIt = !isInline || (isDocked && beforeOpening !== null);
      if (!takesIt || getFocused()) return;
      isOurs = moveTo(box);
      if (isOurs || !isDocked) return;
      takeFocusOnceShown(mostFramesUntilShown);
    },
    /** Ends edits on the page by removing the focus. */
    blurInside() {
      const focused = getFocused();
      const page = getCurrentPage();
      if (!focused || !container.contains(focused)) return;
      if (page && focused !== box) onPages.set(page, focused);
      isOurs = true;
      focused.blur();
    },
    /** Restores the focus on the current page. */
    resume() {
      if (!isOurs || getFocused()) return;
      const page = getCurrentPage();
      if (!moveTo(page && onPages.get(page))) moveTo(box);
    },
    leave(toggleElement: HTMLElement | undefined) {
      cancelAnimationFrame(waitingFrame);
      waitingForFocus.delete(box);
      // The next dialog gets the focus. Restoring it would select the previous entry again.
      if (waitingForFocus.size > 0) return;
      const focused = getFocused();
      if (focused && !container.contains(focused)) return;
      if (!handBackTo(beforeOpening) && !handBackTo(toggleElement)) focused?.blur();
    },
  };
}
