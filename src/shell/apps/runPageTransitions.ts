/*
 * Hooks into the router to animate page changes with two clones of the page container. When a
 * transition starts, the old screen is cloned and placed beside the container; after success,
 * slideIn clones the new screen and gives both clones their animation classes. The variables
 * oldScreen and slide carry the state from one hook to the next, and inProgress$ tells whether a
 * transition is running. Every start must be matched by a call of done, made by cleanUp or abort.
 */
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

const containerClass = 'tavrin-mobile-transition-container';
const scrollerSelector = '.tavrin-ui-primary-scroller';
/**
 * Milliseconds after which the clones are removed even if no animationend event has arrived.
 */
const longestSlide = 1000;

/** The directions in which the old and the new screen move. */
const slideClasses = {
  in: ['tavrin-mobile-transition--slide-out-to-the-left', 'tavrin-mobile-transition--slide-in-from-the-right'],
  out: ['tavrin-mobile-transition--slide-out-to-the-right', 'tavrin-mobile-transition--slide-in-from-the-left'],
} as const;

/** Animates page changes on phones: the old screen slides out while the new one slides in. Both are snapshots that cover the page. */
export const slidePages = inject(
  ['$timeout', '$transitions', 'appConfig', 'MobileStateTransitionService', 'NavigationBarParameterService', 'tavrinIsOnMobilePhone'],
  ($timeout, $transitions, appConfig, MobileStateTransitionService, NavigationBarParameterService, isOnMobilePhone) => {
    if (!isOnMobilePhone) return;
    const container = document.querySelector(`.${containerClass}`);
    if (!container) {
      console.error('Container for transition could not be not found. There will be no transition between states.');
      return;
    }

    const getSlide = appConfig.getInContext('getAnimationParamsForStateTransitionOnMobilePhone');
    const { inProgress$ } = MobileStateTransitionService;
    inProgress$.stream((inProgress) => document.body.classList.toggle('tavrin-mobile-transition-in-progress', inProgress));

    // The clone of the screen being left, held from the start of a transition until slideIn takes
    // it over or abort removes it.
    let oldScreen: Element | null = null;
    let slide: ReturnType<NonNullable<typeof getSlide>> = null;

    function takePicture() {
      const picture = container!.cloneNode(true) as Element;
      picture.classList.add(`${containerClass}--clone`);
      const scrollTop = NavigationBarParameterService.primaryScrollTop$.getValue();
      if (scrollTop > 0 && container!.querySelector(scrollerSelector)) {
        // Cloning does not copy scroll positions, and setting one has no effect before the element
        // is in the document. The callers insert the picture right after this function returns, so
        // the next frame is early enough.
        requestAnimationFrame(() => {
          const scroller = picture.querySelector(scrollerSelector);
          if (scroller) scroller.scrollTop = scrollTop;
        });
      }
      return picture;
    }

    // May be called when nothing is running, for example after a failed transition without an
    // animation. Both steps then do nothing.
    function abort() {
      oldScreen?.remove();
      oldScreen = null;
      if (inProgress$.getValue()) MobileStateTransitionService.done();
    }

    function slideIn({ slide: direction }: NonNullable<typeof slide>) {
      if (!inProgress$.getValue()) return abort();
      // another transition is still running, so show the new screen without an animation
      if (!oldScreen) return undefined;
      const leaving = oldScreen;
      // From here on cleanUp owns the old clone. A later abort can no longer remove it, and the
      // next transition can store its own.
      oldScreen = null;
      const entering = takePicture();
      if (direction === 'out') leaving.before(entering);
      else leaving.after(entering);
      const classes = slideClasses[direction];
      // Without classes no animation runs and no event follows, so the timer below does the
      // cleaning up.
      if (classes) {
        leaving.classList.add(classes[0]);
        entering.classList.add(classes[1]);
      } else {
        console.error('Invalid animation params', { slide: direction });
      }

      // Reached by the event or by the timer, whichever comes first. It cancels the other one, so
      // that done is called once for this slide.
      function cleanUp() {
        stopListening();
        clearTimeout(timer);
        leaving.remove();
        entering.remove();
        MobileStateTransitionService.done();
      }
      const onEnd = ({ target }: Event) => {
        // ignore the transitions of elements inside the screen
        if (target === entering) cleanUp();
      };
      entering.addEventListener('animationend', onEnd);
      const stopListening = () => entering.removeEventListener('animationend', onEnd);
      const timer = setTimeout(cleanUp, longestSlide);
      return undefined;
    }

    $transitions.onStart({}, (transition) => {
      slide = getSlide?.(transition) ?? null;
      // While another transition is in progress no second picture is taken, as it would show the
      // clones' container in an intermediate state.
      if (!slide || inProgress$.getValue()) return;
      MobileStateTransitionService.start();
      oldScreen = takePicture();
      container.after(oldScreen);
    });
    $transitions.onSuccess({}, (transition) => {
      if (transition.from().name === 'index' && transition.to().name === 'index') abort();
      // The shared variable is emptied before the delay, because another transition may set it
      // before slideIn runs.
      const finished = slide;
      slide = null;
      // The delay lets the new screen render before it is cloned. The last argument skips a
      // digest, as slideIn changes nothing but the DOM.
      if (finished) $timeout(() => slideIn(finished), 0, false);
    });
    $transitions.onError({}, abort);
  },
);

runBlock('kelbro', 'pageTransitions', slidePages);
