import type { DialogConfig } from '../contracts';

/** Toasts lie above dialogs and stay within reach. */
const alwaysWithinReach = '.tavrin-ui-toasts-container';

const textFields = 'input, textarea, [contenteditable]';

/** How many open dialogs cover an element. */
const covers = new Map<HTMLElement, number>();

function findBehind(dialog: Element, parent: Element = document.body): HTMLElement[] {
  return ([...parent.children] as HTMLElement[]).flatMap((element) => {
    if (element === dialog || element.matches(alwaysWithinReach) || (element.inert && !covers.has(element))) return [];
    return element.querySelector(alwaysWithinReach) ? findBehind(dialog, element) : [element];
  });
}

/** What lies behind the dialog now can neither be focused nor read out, until the returned function is called. */
export function coverPageBehind(dialog: Element) {
  const elements = findBehind(dialog);
  for (const element of elements) {
    covers.set(element, (covers.get(element) ?? 0) + 1);
    element.inert = true;
  }
  return () => {
    for (const element of elements.splice(0)) {
      const rest = covers.get(element)! - 1;
      if (rest > 0) covers.set(element, rest);
      else {
        covers.delete(element);
        element.inert = false;
      }
    }
  };
}

const getFocused = () => (document.activeElement === document.body ? null : (document.activeElement as HTMLElement | null));

interface Needs {
  container: HTMLElement;
  box: HTMLElement;
  isOnMobile: boolean;
  getCurrentPage(): DialogConfig | undefined;
}

/** Where the focus was before the dialog opened, and on each of its pages: it goes back there. */
export function makeDialogFocus({ container, box, isOnMobile, getCurrentPage }: Needs) {
  const onPages = new WeakMap<DialogConfig, HTMLElement>();
  let beforeOpening: HTMLElement | null = null;
  let isOurs = false;

  function moveTo(element: HTMLElement | null | undefined) {
    // the on-screen keyboard comes only when the user asks for it
    if (!element?.isConnected || (isOnMobile && element.matches(textFields))) return false;
    element.focus({ preventScroll: true });
    return document.activeElement === element;
  }

  return {
    /** Takes the focus from the page; unless it stays inline, the dialog gets it. */
    enter(takesIt: boolean) {
      const focused = getFocused();
      if (focused && !container.contains(focused)) {
        beforeOpening = focused;
        focused.blur();
      }
      if (takesIt && !getFocused()) isOurs = moveTo(box);
    },
    /** Ends what is being edited on the page. */
    blurInside() {
      const focused = getFocused();
      const page = getCurrentPage();
      if (!focused || !container.contains(focused)) return;
      if (page && focused !== box) onPages.set(page, focused);
      isOurs = true;
      focused.blur();
    },
    /** Back to where it was on the page that is shown now. */
    resume() {
      if (!isOurs || getFocused()) return;
      const page = getCurrentPage();
      if (!moveTo(page && onPages.get(page))) moveTo(box);
    },
    leave(toggleElement: HTMLElement | undefined) {
      const focused = getFocused();
      if (focused && !container.contains(focused)) return;
      if (!moveTo(beforeOpening) && !moveTo(toggleElement)) focused?.blur();
    },
  };
}
