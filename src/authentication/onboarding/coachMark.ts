/*
 * Shows one step of a guided tour as a bubble beside an element of the page, with a frame around
 * that element. The opener waits for a visible match of the selector, opens a dropdown dialog for
 * it and stays pending until the dialog closes. Meanwhile, the controller keeps the frame and the
 * bubble in place on every animation frame. The abort event of the root scope ends the step in
 * both phases, during the wait and while the bubble is open.
 */
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { wait } from '../../shared/utils/wait';
import type { CoachMarkOptions } from '../contracts';

const NEXT = 'onboarding:next';
const ABORT = 'onboarding:abort';
/**
 * Ten pauses of 100 ms lie between eleven lookups, so the anchor has about one second to appear.
 */
const RETRIES = 10;
const RETRY_DELAY_MS = 100;

async function findAnchor(selector: string) {
  for (let retry = 0; ; retry++) {
    // The selector may also match hidden elements, so the first visible one counts. After the last
    // retry, the result is undefined.
    const anchor = [...document.querySelectorAll<HTMLElement>(selector)].find((element) => element.checkVisibility());
    if (anchor || retry === RETRIES) return anchor;
    await wait(RETRY_DELAY_MS);
  }
}

/**
 * Draws a frame around the anchor and cuts a hole into the tour's backdrop, so that the user can click the anchor. Returns a function
 * that removes both.
 */
function highlight(anchor: HTMLElement, placeBubble: () => void, onClick?: () => void) {
  const frame = Object.assign(document.createElement('div'), { className: 'tavrin-onboarding-flow--highlighted', ariaHidden: 'true' });
  // With a handler, the frame receives the clicks in place of the anchor. Without one, it lets
  // them through to the anchor.
  if (onClick) frame.addEventListener('click', onClick);
  else frame.style.pointerEvents = 'none';
  const backdrop = document.querySelector<HTMLElement>('.tavrin-onboarding-backdrop');

  // Update the positions on every frame, because the anchor moves with new entries, late content and the window's size.
  let request = requestAnimationFrame(place);
  function place() {
    // Requested before the check below, so that the loop survives while the anchor is detached.
    // The frame then keeps its last position.
    request = requestAnimationFrame(place);
    if (!anchor.isConnected) return;
    const { left, top, right, bottom, width, height } = anchor.getBoundingClientRect();
    Object.assign(frame.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
    // The hole is a second rectangle within the same polygon. Under the evenodd rule, the area
    // inside both is cut out.
    const hole = [`${left}px ${top}px`, `${left}px ${bottom}px`, `${right}px ${bottom}px`, `${right}px ${top}px`, `${left}px ${top}px`];
    if (backdrop) backdrop.style.clipPath = `polygon(evenodd, 0 0, 100% 0, 100% 100%, 0 100%, 0 0, ${hole.join()})`;
    // the buttons must stay within reach when the anchor is scrolled out of the window
    if (left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight) placeBubble();
  }
  document.body.append(frame);
  return () => {
    cancelAnimationFrame(request);
    frame.remove();
    if (backdrop) backdrop.style.clipPath = '';
  };
}

const makeController = (anchor: HTMLElement, { event, onToggleCloneClicked, ...content }: CoachMarkOptions) =>
  inject(
    ['$dialog', '$element', '$rootScope', '$scope', 'tavrinUiDialogDropdownPositioning', 'TavrinOnboardingService'],
    ($dialog, $element, $rootScope, $scope, positionDropdown, { trackEvent }) => {
      const [next, abort] = [() => $dialog.submit(NEXT), () => $dialog.cancel(ABORT)];
      const placeBubble = () =>
        positionDropdown({ toggleElement: anchor, dropdownElement: $element.closest('.tavrin-ui-dialog'), showDropdownArrow: true });
      const endHighlight = highlight(anchor, placeBubble, onToggleCloneClicked && (() => onToggleCloneClicked({ next })));
      $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
        // Other reasons for closing are ignored, so the step ends only by one of its own two.
        if (reasonToClose !== NEXT && reasonToClose !== ABORT) return;
        endHighlight();
        if (event) void trackEvent({ name: `in-app-${event}-${reasonToClose === NEXT ? 'completed' : 'aborted'}` });
        if (reasonToClose === NEXT) resolve();
        else reject();
      });
      // Also cleans up if the scope ends without the close handler. Ending the highlight twice
      // does no harm.
      onScopeEnd($scope, $rootScope.$on('tavrin-onboarding-flow:abort', abort), endHighlight);
      expose($scope, { content, next, abort });
    },
  );

lazyModule('tavrin.onboarding').factory(
  'openUserInterfaceOnboardingDialog',
  inject(['$rootScope', 'TavrinUiDialogService'], ($rootScope, { createDialog }) => async (selector, options) => {
    // The controller listens for the abort only once the dialog exists, so this flag covers the
    // wait before it.
    let isAborted = false;
    const stopListening = $rootScope.$on('tavrin-onboarding-flow:abort', () => {
      isAborted = true;
    });
    const anchor = await findAnchor(selector);
    stopListening();
    if (isAborted) throw ABORT;
    // A missing anchor is logged but does not reject, so the caller can go on.
    if (!anchor) return console.error('FendraOnboardingFlow: toggleElement not found', selector);

    await createDialog({
      templateUrl: '/lazy-modules/tavrin.onboarding/coach-mark',
      dialogClassNames: ['tavrin-onboarding-dialog'],
      title: options.title,
      mode: 'dropdown',
      toggleElement: anchor,
      isForm: false,
      showHeader: false,
      controller: makeController(anchor, options),
    }).open();
  }),
);
