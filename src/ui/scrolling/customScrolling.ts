import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/scopeEnd';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { alongOneAxis, getWheelMovement, type Movement, wheelEventName } from './wheel';

export interface CustomScrollingController {
  scrollTop$: Observable<number>;
  scrollLeft$: Observable<number>;
}

/** The interval in ms between two steps of the movement after a swipe. */
const tick = Math.round(1000 / 60);
const distanceOfTick = 30;
const slowdown = 0.95;
/** In pixels per millisecond. */
const slowest = 0.01;

interface Bindings {
  scrollTop$: Observable<number>;
  scrollLeft$?: Observable<number>;
  manualScrollingDisabled$?: Observable<boolean>;
}

/** Updates two offsets on wheel events and swipes, for views that only render their visible part and position it themselves. */
module('kelbro.utils').directive(
  'tavrinCustomScrolling',
  inject(['TavrinGlobalEventService', 'tavgularBindings'], (TavrinGlobalEventService, tavgularBindings) => ({
    restrict: 'A',
    controller: inject(['$attrs', '$element', '$scope'], function (this: CustomScrollingController, $attrs, $element, $scope) {
      const {
        scrollTop$,
        scrollLeft$ = ObservableValue(0),
        manualScrollingDisabled$ = ObservableValue(false),
      } = tavgularBindings<Bindings>($scope, $attrs, { scrollTop$: '=', scrollLeft$: '?=', manualScrollingDisabled$: '?$' });
      Object.assign(this, { scrollTop$, scrollLeft$ });
      const container: HTMLElement = $element[0];
      const isDisabled = () => Boolean(manualScrollingDisabled$.getValue());

      function scrollBy({ x, y }: Movement) {
        scrollTop$.setValue(scrollTop$.getValue() + y);
        scrollLeft$.setValue(scrollLeft$.getValue() + x);
      }

      const onWheel = (event: Event) => {
        if (isDisabled()) return;
        const { x, y } = alongOneAxis(getWheelMovement(event));
        scrollBy({ x, y: -y });
        event.preventDefault();
      };

      let stopSwipe = () => {};

      function goOn(speed: Movement) {
        const timer = setInterval(() => {
          if (Math.abs(speed.x) < slowest && Math.abs(speed.y) < slowest) return stopSwipe();
          scrollBy({ x: distanceOfTick * speed.x, y: distanceOfTick * speed.y });
          speed.x *= slowdown;
          speed.y *= slowdown;
        }, tick);
        stopSwipe = () => clearInterval(timer);
      }

      function onTouchStart(start: TouchEvent) {
        stopSwipe();
        if (isDisabled() || TavrinGlobalEventService.isMultiTouchGesture(start) || start.targetTouches.length !== 1) return;
        let last = start.targetTouches[0];
        let time = performance.now();
        const speed = { x: 0, y: 0 };

        const end = new AbortController();
        stopSwipe = () => end.abort();
        // on the touched element, because its events no longer reach the container if the view has removed it
        const follow = <Name extends 'touchmove' | 'touchend' | 'touchcancel'>(name: Name, handler: (event: TouchEvent) => void) =>
          (start.target as HTMLElement).addEventListener(name, handler, { passive: false, signal: end.signal });

        follow('touchmove', (move) => {
          if (isDisabled()) return stopSwipe();
          const [touch] = move.targetTouches;
          const { x, y } = alongOneAxis({ x: touch.screenX - last.screenX, y: touch.screenY - last.screenY });
          last = touch;
          scrollBy({ x: -x, y: -y });
          if (move.cancelable) move.preventDefault();

          const now = performance.now();
          if (now <= time) return;
          speed.x = -x / (now - time);
          speed.y = -y / (now - time);
          time = now;
        });
        follow('touchend', () => {
          stopSwipe();
          goOn(speed);
        });
        follow('touchcancel', stopSwipe);
      }

      const wheel = wheelEventName();
      container.addEventListener(wheel, onWheel, { passive: false });
      container.addEventListener('touchstart', onTouchStart, { passive: true });
      onScopeEnd($scope, () => {
        stopSwipe();
        container.removeEventListener(wheel, onWheel);
        container.removeEventListener('touchstart', onTouchStart);
      });
    }),
  })),
);
