import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { angular } from '../../framework/angular';
import type { Injector } from '../../framework/injectables';
import { wait } from '../../shared/utils/wait';
import type { CloseReason, DialogConfig, DialogMode } from '../contracts';
import type { makeDocking } from './docking';

const longestTransition = 500;

/** Resolves when the element's CSS transition has ended, at once for an element without one. */
export function awaitTransition($injector: Injector, element: HTMLElement): angular.IPromise<void> {
  const isStill = getComputedStyle(element)
    .transitionDuration.split(',')
    .every((duration) => Number.parseFloat(duration) === 0);
  if (isStill) return $injector.get('$q').resolve();
  return $injector.get('TavrinGlobalEventService').awaitTransitionEnd({
    element: angular.element(element) as JQLite,
    eventFilter: ({ target }) => target === element,
    maxTransitionTime: longestTransition,
  });
}

/**
 * A closing dialog lets clicks through to the page, but not those of the press that closed it: the rest of a double click must not reach
 * what lies beneath. Clicks by keyboard and by script have no `detail`.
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
  /** Gives the focus and the keys back to the page, before the closing animation: what is typed during it must not be lost. */
  giveBackPage(): void;
  /** Called when the dialog can no longer be seen, before its scope ends. */
  onHidden(): void;
}

/** Closes a container after its last page: it gives back the page, fades out, and is removed. */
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
    // the page beneath moves when the keyboard goes
    if ($injector.get('tavrinIsOnMobile') && $injector.get('TavrinMobileService').isKeyboardOpen()) await wait(300);
    const isInline = mode$.getValue() === 'inline';
    needs.giveBackPage();
    // Nor may a delayed autofocus of the closing dialog take the focus from whoever types in the one beneath.
    box.prop('inert', true);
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
