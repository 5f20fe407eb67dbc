import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { wait } from '../../shared/utils/wait';
import type { CloseReason, DialogConfig, DialogMode } from '../contracts';
import type { makeDocking } from './docking';

const longestTransition = 500;

/** Resolves when the element's CSS transition has ended, or immediately if there is none. */
export function awaitTransition($injector: Injector, element: HTMLElement): angular.IPromise<void> {
  const isStill = getComputedStyle(element)
    .transitionDuration.split(',')
    .every((duration) => Number.parseFloat(duration) === 0);
  if (isStill) return $injector.get('$q').resolve();
  return $injector.get('TavrinGlobalEventService').awaitTransitionEnd({
    element: jQuery(element) as JQLite,
    eventFilter: ({ target }) => target === element,
    maxTransitionTime: longestTransition,
  });
}

/**
 * While a dialog is closing, the page below can already be clicked. This blocks clicks that belong to the press that closed the
 * dialog, such as the second half of a double click. Clicks by keyboard or script have no `detail`.
 */
function stopClicksOfClosingPress(signal: AbortSignal) {
  let isPressedAgain = false;
  const listen = (type: keyof WindowEventMap, listener: (event: Event) => void) =>
    window.addEventListener(type, listener, { capture: true, signal });
  listen('pointerdown', () => {
    isPressedAgain = true;
  });
  for (const type of ['mousedown', 'mouseup', 'click', 'dblclick'] as const) {
    listen(type, (event) => {
      const { detail } = event as MouseEvent;
      if (detail === 0 || (detail === 1 && isPressedAgain)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    });
  }
}

interface Needs {
  $injector: Injector;
  scope: angular.IScope;
  element: JQLite;
  windowElement: JQLite;
  leaveClass: string;
  box: JQLite;
  created: DialogConfig;
  mode$: ReadOnlyObservableValue<DialogMode | undefined>;
  docking: ReturnType<typeof makeDocking>;
  /** Returns the focus and the keys to the page before the animation, so that no key press is lost. */
  giveBackPage(): void;
  /** Called when the dialog is no longer visible, before its scope is destroyed. */
  onHidden(): void;
}

/** Closes a container after its last page: enables the page below, fades out, and removes the element. */
export function makeLeaving({ $injector, scope, element, windowElement, leaveClass, box, created, mode$, docking, ...needs }: Needs) {
  const { reasonsToCloseDialog: reasons } = $injector.get('TavrinControlsShared');
  const reasonsOfUser: readonly (CloseReason | undefined)[] = [
    reasons.submitButtonClicked,
    reasons.submitShortcut,
    reasons.cancelButtonClicked,
    reasons.clickOutside,
    reasons.escKeyPress,
    reasons.toggleButtonClicked,
  ];

  return async (pages: readonly DialogConfig[], reason: CloseReason | undefined) => {
    // the page below moves when the on-screen keyboard closes
    if ($injector.get('tavrinIsOnMobile') && $injector.get('TavrinMobileService').isKeyboardOpen()) await wait(300);
    const isInline = mode$.getValue() === 'inline';
    needs.giveBackPage();
    // A delayed autofocus of the closing dialog must not move the focus either. Some tools that read the page ignore `inert`.
    box.prop('inert', true).attr('aria-hidden', 'true');
    const hidden = new AbortController();
    const caughtClicks = !isInline && getComputedStyle(windowElement[0]).pointerEvents !== 'none';
    if (caughtClicks) stopClicksOfClosingPress(hidden.signal);
    windowElement.addClass(leaveClass);
    if (!isInline) await awaitTransition($injector, box[0]);
    hidden.abort();

    needs.onHidden();
    created.onBeforeDestroy?.();
    scope.$destroy();
    element.remove();
    for (const page of pages) page.onClosingAnimationComplete?.(reason);
    if (isInline) $injector.get('TavrinGlobalEventService').triggerResize();
    docking.noteClosed(reason, reasonsOfUser);
  };
}
