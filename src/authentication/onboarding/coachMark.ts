import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { wait } from '../../shared/utils/wait';
import type { CoachMarkOptions } from '../contracts';

const NEXT = 'onboarding:next';
const ABORT = 'onboarding:abort';
const RETRIES = 10;
const RETRY_DELAY_MS = 100;

async function findAnchor(selector: string) {
  for (let retry = 0; ; retry++) {
    const anchor = [...document.querySelectorAll<HTMLElement>(selector)].find((element) => element.checkVisibility());
    if (anchor || retry === RETRIES) return anchor;
    await wait(RETRY_DELAY_MS);
  }
}

/** The coach mark is placed once, so a dialog around the anchor must have finished opening. */
async function waitUntilStill(anchor: HTMLElement) {
  const animations = anchor.closest('.tavrin-ui-dialog-window')?.getAnimations({ subtree: true }) ?? [];
  const ending = animations.filter(({ effect }) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY);
  await Promise.race([Promise.allSettled(ending.map(({ finished }) => finished)), wait(RETRIES * RETRY_DELAY_MS)]);
}

/** Lays a copy over the anchor, above every backdrop. The result removes it. */
function highlight(anchor: HTMLElement, onClick?: () => void) {
  const copy = anchor.cloneNode(true) as HTMLElement;
  for (const element of [copy, ...copy.querySelectorAll('*')]) {
    for (const name of ['href', 'id', 'tabindex', 'data-onboarding-anchor-id']) element.removeAttribute(name);
  }
  copy.classList.add('tavrin-onboarding-flow--highlighted');
  copy.ariaHidden = 'true';
  copy.inert = !onClick;
  if (onClick) copy.addEventListener('click', onClick);

  let frame = 0;
  // On every frame: the window may be resized, and content that loads late moves the anchor.
  function place() {
    frame = requestAnimationFrame(place);
    if (!anchor.isConnected) return;
    const { left, top, width, height } = anchor.getBoundingClientRect();
    Object.assign(copy.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px`, transform: 'none' });
  }
  place();
  document.body.append(copy);
  return () => {
    cancelAnimationFrame(frame);
    copy.remove();
  };
}

const makeController = (anchor: HTMLElement, { event, onToggleCloneClicked, ...content }: CoachMarkOptions) =>
  inject(['$dialog', '$rootScope', '$scope', 'TavrinOnboardingService'], ($dialog, $rootScope, $scope, { trackEvent }) => {
    const [next, abort] = [() => $dialog.submit(NEXT), () => $dialog.cancel(ABORT)];
    const removeCopy = highlight(anchor, onToggleCloneClicked && (() => onToggleCloneClicked({ next })));
    $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
      if (reasonToClose !== NEXT && reasonToClose !== ABORT) return;
      removeCopy();
      if (event) void trackEvent({ name: `in-app-${event}-${reasonToClose === NEXT ? 'completed' : 'aborted'}` });
      if (reasonToClose === NEXT) resolve();
      else reject();
    });
    onScopeEnd($scope, $rootScope.$on('tavrin-onboarding-flow:abort', abort), removeCopy);
    expose($scope, { content, next, abort });
  });

lazyModule('tavrin.onboarding').factory(
  'openUserInterfaceOnboardingDialog',
  inject(['$rootScope', 'TavrinUiDialogService'], ($rootScope, { createDialog }) => async (selector, options) => {
    let isAborted = false;
    const stopListening = $rootScope.$on('tavrin-onboarding-flow:abort', () => {
      isAborted = true;
    });
    const anchor = await findAnchor(selector);
    if (anchor) await waitUntilStill(anchor);
    stopListening();
    if (isAborted) throw ABORT;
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
