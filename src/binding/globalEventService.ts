import { inject } from '../framework/injectables';
import { jQuery } from '../framework/jquery';
import { module } from '../framework/modules';
import { ChangeCallbackMixin } from '../shared/utils/changeCallback';
import type { AnyEvent, KeyListenerAccess, KeyPress, TavrinGlobalEventService } from './contracts';
import { ObservableValue } from './observableValue';
import { computed } from './screen';
import { getNamespaceEventsFn } from './utils/eventNames';
import { uniqueId } from './utils/uniqueId';

const clickTolerance = 5;
const doubleTapMilliseconds = 300;
/** The distance in pixels up to which two taps count as a double tap. Users also tap the checkboxes of a column in quick succession. */
const doubleTapDistance = 24;
const acceptEverything = () => true;

/** Returns the native event. */
const nativeOf = (event: AnyEvent) => (('originalEvent' in event && event.originalEvent) || event) as Partial<TouchEvent & MouseEvent>;

/**
 * Keeps track of the component that handles each key. Requests and releases take effect in the next turn of the event loop, in their
 * order.
 */
function makeKeyListenerStack() {
  let stack: KeyListenerAccess[] = [];
  const { onChange, triggerChange } = ChangeCallbackMixin();

  const requireIdentifier = (identifier: unknown) => {
    if (identifier === undefined || identifier === null) throw new Error('identifier is required');
  };

  // timers may fire in a different order than they were created, so each runs the next function in the queue
  const waiting: (() => void)[] = [];
  function inNextTurn(change: () => void) {
    waiting.push(change);
    setTimeout(() => waiting.shift()?.());
  }

  // A busy browser handles input before timers. So also run the queue before the next key or paste, which must not reach the previous
  // listener. It may also be one that was held back while a dialog was closing.
  const applyChanges = () => {
    for (const change of waiting.splice(0)) change();
  };
  window.addEventListener('keydown', applyChanges, true);
  window.addEventListener('paste', applyChanges, true);

  function remove(identifier: unknown) {
    if (!stack.some((access) => access.identifier === identifier)) return;
    stack = stack.filter((access) => access.identifier !== identifier);
    triggerChange();
  }

  const members = {
    requestExclusiveKeyListenerAccess(identifier: unknown, accepts: KeyListenerAccess['accepts'] = acceptEverything) {
      requireIdentifier(identifier);
      inNextTurn(() => {
        stack = [...stack.filter((access) => access.identifier !== identifier), { identifier, accepts }];
        triggerChange();
      });
    },

    releaseExclusiveKeyListenerAccess(identifier: unknown, { useTimeout }: { useTimeout?: boolean } = {}) {
      requireIdentifier(identifier);
      if (useTimeout === false) remove(identifier);
      else inNextTurn(() => remove(identifier));
    },

    hasKeyListenerAccess(identifier: unknown, event?: KeyPress) {
      requireIdentifier(identifier);
      return members.getHandlerForEvent(event)?.identifier === identifier;
    },

    /** Without an event, returns the topmost handler. */
    getHandlerForEvent: (event?: KeyPress) => (event ? members.getHandlerForEventFrom(stack.length - 1, event) : stack.at(-1)),

    getHandlerForEventFrom: (index: number, event: KeyPress): KeyListenerAccess | null =>
      (index < stack.length && stack.slice(0, Math.max(index + 1, 0)).findLast(({ accepts }) => accepts(event))) || null,

    isExclusiveKeyListenerAccessRequested: () => stack.length > 0,
    onExclusiveKeyListenerAccessChanged: onChange,
    triggerExclusiveKeyListenerAccessChanged: () => triggerChange(),
  };
  return members;
}

/** Returns the position of an event along one axis. For touches, the first finger is used. Undefined after the last finger has left. */
const makeGetClient = (axis: 'X' | 'Y') => (event: AnyEvent) => {
  if (['touchmove', 'touchstart', 'touchend'].includes(String(event.type))) return nativeOf(event).touches?.[0]?.[`client${axis}`];
  if (['gesturestart', 'gesturechange', 'gestureend'].includes(String(event.type))) return nativeOf(event)[`page${axis}`];
  return (event as Partial<MouseEvent>)[`client${axis}`];
};
const getClientX = makeGetClient('X');
const getClientY = makeGetClient('Y');
const isMultiTouchGesture = (event: AnyEvent) => (nativeOf(event).touches?.length ?? 0) > 1;

const makeOnEnd =
  (names: string): TavrinGlobalEventService['onTransitionEnd'] =>
  ({ element, eventFilter, callback }) => {
    const namespaced = getNamespaceEventsFn(uniqueId('tavrinOnAnyEnd'));
    element.on(namespaced(names), (event: JQuery.TriggeredEvent) => {
      if (eventFilter?.(event) !== false) callback(event);
    });
    return () => element.off(namespaced());
  };

module('kelbro.utils').factory(
  'TavrinGlobalEventService',
  inject(
    ['$injector', '$q', '$rootScope', 'globals', 'mobileAppIsPaused$', 'tavrinIsOnMobile'],
    ($injector, $q, $rootScope, { isMobileApp }, mobileAppIsPaused$, tavrinIsOnMobile): TavrinGlobalEventService => {
      const namespaced = getNamespaceEventsFn('TavrinGlobalEventService');
      const $window = jQuery(window);
      const $document = jQuery(document);

      const keyState = { isAltPressed: false, isShiftPressed: false, currentKeyCode: null as number | null };
      $window.on(namespaced('keydown'), (event) => {
        keyState.currentKeyCode = event.keyCode || event.which || 0;
        if (event.altKey) keyState.isAltPressed = true;
        if (event.shiftKey) keyState.isShiftPressed = true;
      });
      $window.on(namespaced('keyup'), (event) => {
        keyState.currentKeyCode = null;
        if (!event.altKey) keyState.isAltPressed = false;
        if (!event.shiftKey) keyState.isShiftPressed = false;
      });

      const clientX$ = ObservableValue<number | undefined>(0);
      const clientY$ = ObservableValue<number | undefined>(0);
      $window.on(namespaced('mousemove touchmove touchstart touchend'), (event) => {
        if (isMultiTouchGesture(event)) return;
        clientX$.setValue(getClientX(event));
        clientY$.setValue(getClientY(event));
      });

      let didCursorMove = false;
      let isPressed = false;
      let endPress = () => {};
      $document.on('mousedown', (press) => {
        endPress();
        didCursorMove = false;
        isPressed = true;
        const isFar = (from?: number, to?: number) => from !== undefined && to !== undefined && Math.abs(to - from) > clickTolerance;
        const end = ObservableValue.onChange([clientX$, clientY$], (x, y) => {
          if (!isFar(getClientX(press), x) && !isFar(getClientY(press), y)) return;
          didCursorMove = true;
          end();
        });
        endPress = () => {
          isPressed = false;
          end();
        };
      });
      // mouseup is missing after the browser's own drag
      $document.on('mouseup dragend', () => endPress());
      // The next click is caused by the keyboard, regardless of the pointer. Uses the capture phase, so that no other listener can stop the
      // event.
      document.addEventListener(
        'keydown',
        () => {
          didCursorMove &&= isPressed;
        },
        true,
      );

      const focusedElement$ = $rootScope.setupObservableValue<JQuery | null>((element$) => {
        element$.setValue(null);
        const update = () => {
          const { activeElement, body } = document;
          element$.setValue(activeElement && activeElement !== body ? jQuery(activeElement as HTMLElement) : null);
        };
        $document.on('focusin focusout click', update);
        // Firefox triggers no event when a focused field is removed from the page
        const unsubscribe = $rootScope.$on('$viewContentLoaded', update);
        return () => {
          unsubscribe();
          $document.off('focusin focusout click', update);
        };
      });
      // the phone app does not report focus and visibility
      const whileRunning = () => computed($rootScope, [mobileAppIsPaused$], (isPaused) => !isPaused);
      const documentHasFocus$ = isMobileApp
        ? whileRunning()
        : $rootScope.setupObservableValue<boolean>((hasFocus$) => {
            hasFocus$.setValue(document.hasFocus());
            $window.on(namespaced('focus'), () => hasFocus$.setValue(true));
            $window.on(namespaced('blur'), () => hasFocus$.setValue(false));
            return () => $window.off(namespaced('focus blur'));
          });
      const documentIsVisible$ = isMobileApp
        ? whileRunning()
        : $rootScope.setupObservableValue<boolean>((isVisible$) => {
            const update = () => isVisible$.setValue(!document.hidden);
            update();
            $document.on('visibilitychange', update);
            return () => $document.off('visibilitychange', update);
          });

      if (tavrinIsOnMobile) {
        // Disables zooming by pinching or double tapping. The listener must not be passive, or it could not prevent the default.
        let last = { time: 0, x: 0, y: 0 };
        document.addEventListener('touchstart', (event) => isMultiTouchGesture(event) && event.preventDefault(), { passive: false });
        document.addEventListener(
          'touchend',
          (event) => {
            const { clientX: x, clientY: y } = event.changedTouches[0] ?? { clientX: 0, clientY: 0 };
            const now = Date.now();
            // Taps at different positions, or repeated taps on a button, are no double taps and must keep their clicks.
            const isSamePlace = Math.hypot(x - last.x, y - last.y) <= doubleTapDistance;
            const isOnButton = event.target instanceof Element && event.target.closest('button');
            if (now - last.time <= doubleTapMilliseconds && isSamePlace && !isOnButton) event.preventDefault();
            last = { time: now, x, y };
          },
          { passive: false },
        );
      }

      let isDraggingOwnElement = false;
      $window.on(namespaced('dragstart'), () => {
        isDraggingOwnElement = true;
        $window.one(namespaced('dragend'), () => {
          isDraggingOwnElement = false;
        });
      });
      // dropping a file outside of a drop zone would replace the page
      $window.on(namespaced('dragover drop'), (event) => event.preventDefault());

      // duplicating a tab also copies the values of its fields
      const tabMark = document.querySelector<HTMLInputElement>('#tavrin-duplicate-tab-checker');
      const currentTabIsADuplicate = Boolean(tabMark?.value);
      if (tabMark && !currentTabIsADuplicate) tabMark.value = 'loaded';
      $window.one(namespaced('beforeunload'), () => {
        if (tabMark) tabMark.value = '';
      });

      const triggerResize = (event: unknown = null) => void $rootScope.$emit('tavrin-resize', event);
      $window.on(namespaced('resize orientationchange'), (event) => void $rootScope.$applyAsync(() => triggerResize(event)));

      let backButtonHandlers: (() => boolean)[] = [];
      const hasBackButton = isMobileApp && /android/i.test(navigator.userAgent);
      const exitApp = () => (navigator as Navigator & { app: { exitApp(): void } }).app.exitApp();
      const isHandled = (handler: () => boolean) => {
        const result = handler();
        if (typeof result !== 'boolean') console.warn('Expected android backbutton handler to return a boolean. Got', result);
        return result === true;
      };
      if (hasBackButton) {
        $document.on('backbutton', (event) => {
          event.preventDefault();
          const $state = $injector.get('$state');
          const state = $state.current.name ?? '';
          if (['login', 'register'].includes(state)) exitApp();
          else if (backButtonHandlers.toReversed().some(isHandled)) return;
          else if (['index', 'mobileAppLandingPage'].includes(state)) exitApp();
          else $state.go('index');
        });
      }

      const onTransitionEnd = makeOnEnd('transitionend webkitTransitionEnd oTransitionEnd otransitionend MSTransitionEnd');
      const keyListeners = makeKeyListenerStack();

      const service: TavrinGlobalEventService = {
        ...keyListeners,
        requestExclusiveKeyListenerAccess(identifier, accepts) {
          keyListeners.requestExclusiveKeyListenerAccess(identifier, accepts);
          return (options) => service.releaseExclusiveKeyListenerAccess(identifier, options);
        },
        releaseExclusiveKeyListenerAccess(identifier, options) {
          keyListeners.releaseExclusiveKeyListenerAccess(identifier, options);
          return service;
        },

        isAltKeyPressed: () => keyState.isAltPressed,
        isShiftKeyPressed: () => keyState.isShiftPressed,
        getCurrentKeyCode: () => keyState.currentKeyCode,

        clientX$: clientX$.readOnly(),
        clientY$: clientY$.readOnly(),
        getClientX,
        getClientY,
        isMultiTouchGesture,
        isRightClick: (event) => ('which' in event && event.which === 3) || ('button' in event && event.button === 2),
        didUserIntentToOpenContentInANewTab: ({ type, ctrlKey, shiftKey, metaKey, button }: Partial<MouseEvent>) =>
          type !== 'contextmenu' && Boolean(ctrlKey || shiftKey || metaKey || button === 1),
        didCursorMoveDuringLastClick: () => didCursorMove,

        focusedElement$,
        documentHasFocus$,
        documentIsVisible$,
        currentTabIsADuplicate,
        get theUserIsDraggingAnElementFromOurOwnSite() {
          return isDraggingOwnElement;
        },

        triggerResize,
        onTransitionEnd,
        onAnimationEnd: makeOnEnd('animationend webkitAnimationEnd'),
        awaitTransitionEnd: ({ maxTransitionTime, ...options }) =>
          $q((resolve) => {
            const finish = () => {
              clearTimeout(timer);
              end();
              resolve();
            };
            const end = onTransitionEnd({ ...options, callback: finish });
            const timer = typeof maxTransitionTime === 'number' ? setTimeout(finish, maxTransitionTime) : undefined;
          }),

        registerAndroidBackbuttonHandler(handler) {
          if (!hasBackButton) return () => {};
          // a new function, so that a handler that is registered twice can be removed once
          const entry = () => handler();
          backButtonHandlers = [...backButtonHandlers, entry];
          return () => {
            backButtonHandlers = backButtonHandlers.filter((other) => other !== entry);
          };
        },

        destroy: () => void $window.off(namespaced()),
      };
      return service;
    },
  ),
);
