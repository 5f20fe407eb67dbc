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
    // The window itself still catches clicks: the second one of a double click must not reach what lies beneath.
    box.prop('inert', true);
    windowElement.addClass(leaveClass);
    if (!isInline) await awaitTransition($injector, box[0]);

    needs.onHidden();
    created.onBeforeDestroy?.();
    scope.$destroy();
    element.remove();
    for (const page of pages) page.onClosingAnimationComplete?.(reason);
    if (isInline) $injector.get('TavrinGlobalEventService').triggerResize();
    docking.noteClosed(reason, reasonsOfUser);
  };
}
