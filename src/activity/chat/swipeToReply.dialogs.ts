/*
 * Lets a bubble follow the finger and evaluates the directive's expression once the finger has
 * gone far enough. A touch on the bubble starts a swipe, whose listeners sit on the document and
 * share one abort signal. Every way out, be it success, a wrong direction or a lifted finger, runs
 * through `end`, which removes them and lets the bubble glide back.
 */
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/**
 * In pixels, and it must be exceeded: 150 does nothing yet, 151 triggers the reply.
 */
const replyDistance = 150;
const verticalTolerance = 20;
const glideMilliseconds = 200;

/** On touch devices, swiping somebody else's message to the right evaluates the expression with the comment's `uuid`. */
lazyModule('tavrin.dialogs').directive(
  'tavrinChatSwipeToReply',
  inject(['tavrinIsOnMobile'], (tavrinIsOnMobile) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      if (!tavrinIsOnMobile) return;
      /** Set from the touch until the message has moved back. */
      let swipe: AbortController | undefined;

      element.on('touchstart', '.tavrin-chat-row--foreign > .tavrin-chat-bubble', ({ currentTarget, target, originalEvent }) => {
        // A second touch is ignored while a swipe runs or glides back. Sliders need the horizontal
        // movement for themselves.
        if (swipe || target.closest('.tavrin-ui-slider, tavrin-ui-slider')) return;
        const bubble = currentTarget as HTMLElement;
        const [start] = (originalEvent as TouchEvent).touches;
        const listeners = new AbortController();
        swipe = listeners;

        function end() {
          listeners.abort();
          // Read before it is cleared, because the animation starts from it. After a mere tap it
          // is empty and nothing is animated.
          const { transform } = bubble.style;
          bubble.style.transform = '';
          if (transform) bubble.animate({ transform: [transform, 'none'] }, glideMilliseconds);
          setTimeout(() => (swipe = undefined), glideMilliseconds);
        }

        function move({ touches: [touch] }: TouchEvent) {
          const distance = touch.clientX - start.clientX;
          // Moving left of the start or more than 20 pixels up or down counts as scrolling or a
          // change of mind, and ends the swipe for good.
          if (distance < 0 || Math.abs(touch.clientY - start.clientY) > verticalTolerance) return end();
          bubble.style.transform = `translateX(${distance}px)`;
          if (distance <= replyDistance) return;
          const uuid = bubble.closest('[activity-uuid]')?.getAttribute('activity-uuid');
          // Touch listeners on the document run outside of Angular's digest, so this schedules
          // one.
          scope.$evalAsync(attributes.tavrinChatSwipeToReply, { uuid });
          end();
        }

        const { signal } = listeners;
        document.addEventListener('touchmove', move, { signal });
        document.addEventListener('touchend', end, { signal });
        document.addEventListener('touchcancel', end, { signal });
      });
      // The listeners on the document would otherwise outlive the element.
      onScopeEnd(scope, () => swipe?.abort());
    },
  })),
);
