/*
 * Decides how an element scrolls, based on the device and its attributes. On mobile or touch
 * devices it may be left alone or get the classes for native scroll bars. Otherwise it gets the
 * panel class, its overflow is set for each axis, and outside of mobile devices it also rests
 * while a grid inside scrolls. The directive at the end only passes its link arguments to this
 * initializer. Observers and the root listener are removed with the scope.
 */
import { onScopeEnd } from '../../../binding/screen';
import { isAttributeTruthy } from '../../../binding/utils/attributes';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { ScrollOptions } from '../../contracts';

/**
 * iPads can report themselves as "MacIntel", but unlike Macs they have several touch points.
 */
const isOnIos = () => /iPad|iPhone|iPod/.test(navigator.userAgent) || (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 1);

/** At the end of a pane, a touch would scroll the page behind it. An offset of one pixel prevents this. */
function keepTouchesInside(pane: JQLite) {
  pane.on('touchstart', () => {
    // The largest offset: content of 1000 pixels in a pane of 50 ends at 950, so a touch there
    // moves it to 949.
    const end = pane[0].scrollHeight - pane[0].offsetHeight;
    if (pane[0].scrollTop === 0) pane[0].scrollTop = 1;
    else if (pane[0].scrollTop >= end) pane[0].scrollTop = end - 1;
  });
}

/** Disables scrolling if the content is only slightly larger. */
function limitAxes(scope: angular.IScope, pane: HTMLElement, options: ScrollOptions) {
  const { suppressScrollX, suppressScrollY, scrollXMarginOffset = 0, scrollYMarginOffset = 0 } = options;
  const update = () => {
    // With a margin of 10, content that is 10 pixels too wide stays fixed, and 11 pixels make it
    // scrollable.
    const isScrollableX = !suppressScrollX && pane.scrollWidth - pane.clientWidth > scrollXMarginOffset;
    const isScrollableY = !suppressScrollY && pane.scrollHeight - pane.clientHeight > scrollYMarginOffset;
    pane.style.overflowX = isScrollableX ? 'auto' : 'hidden';
    pane.style.overflowY = isScrollableY ? 'auto' : 'hidden';
  };
  // Without margins the overflow does not depend on sizes, so nothing has to be observed.
  if (!scrollXMarginOffset && !scrollYMarginOffset) {
    pane.style.overflowX = suppressScrollX ? 'hidden' : 'auto';
    pane.style.overflowY = suppressScrollY ? 'hidden' : 'auto';
    return;
  }
  // Waits for the next frame, since changing the overflow inside the callback could resize the
  // observed elements again. Observing an element also reports its initial size, which triggers
  // the first update.
  const sizes = new ResizeObserver(() => requestAnimationFrame(update));
  const watch = () => {
    sizes.disconnect();
    // The children are observed too, because the pane keeps its own size when its content grows.
    for (const element of [pane, ...pane.children]) sizes.observe(element);
  };
  const children = new MutationObserver(watch);
  children.observe(pane, { childList: true });
  watch();
  onScopeEnd(scope, () => {
    sizes.disconnect();
    children.disconnect();
  });
}

/** Disables scrolling the pane while the user scrolls a grid inside of it. */
function restWhileGridScrolls(scope: angular.IScope, pane: JQLite) {
  // Lets the very first grid scroll pass the check of 200 ms below.
  let lastScroll = Number.NEGATIVE_INFINITY;
  const hold = (event: WheelEvent) => event.preventDefault();
  const release = () => pane[0].removeEventListener('wheel', hold);
  pane
    .on('scroll', () => {
      lastScroll = performance.now();
    })
    .on('virtual-scroller-scroll-start', () => {
      // If the pane itself scrolled within the last 200 ms, the wheel stays with it. The listener
      // must not be passive, or preventDefault would have no effect.
      if (performance.now() - lastScroll > 200) pane[0].addEventListener('wheel', hold, { passive: false });
    })
    .on('virtual-scroller-scroll-end', release);
  onScopeEnd(scope, release);
}

/** Makes an element scrollable with native scrolling. The style sheet defines its scroll bars, which appear on hover. */
module('tavrin.ui').factory(
  'tavrinUiScrollpaneInit',
  inject(
    ['$rootScope', 'tavrinIsOnMobile', 'tavrinIsOnTouchScreen'],
    ($rootScope, tavrinIsOnMobile, tavrinIsOnTouchScreen) =>
      ({ scope, element, attributes }) => {
        const is = (name: string) => isAttributeTruthy(attributes, name);
        // Options from the attribute override these defaults.
        const options: ScrollOptions = {
          suppressScrollX: false,
          suppressScrollY: false,
          scrollXMarginOffset: 0,
          scrollYMarginOffset: 0,
          ...scope.$eval(attributes.scrollOptions),
        };
        Object.assign(scope, { scrollOptions: options });

        if (tavrinIsOnMobile && is('noScrollbarOnMobile')) {
          element.removeAttr('tavrin-ui-scrollpane');
          return;
        }
        if (is('resetOnStateChange')) {
          onScopeEnd(
            scope,
            $rootScope.$on('$stateChangeSuccess', () => element.scrollTop(0)),
          );
        }

        // On mobile devices native scrolling is the default and can be turned off, while on touch
        // screens it has to be requested.
        const isNative =
          (tavrinIsOnMobile && (attributes.useNativeScrollbarOnMobile === undefined || is('useNativeScrollbarOnMobile'))) ||
          (tavrinIsOnTouchScreen && is('useNativeScrollbarOnTouchScreen'));
        if (isNative) {
          // If both axes are suppressed, the result is "y".
          const axes = options.suppressScrollX ? 'y' : options.suppressScrollY ? 'x' : 'both';
          if (!options.suppressScrollY && isOnIos()) keepTouchesInside(element);
          element.addClass(`tavrin-ui-scrollpane-native tavrin-ui-scrollpane-native--${axes}`);
          return;
        }

        element.addClass('tavrin-panel-scroll');
        if (is('alwaysShowScrollbars')) element.addClass('tavrin-ui-scrollpane-show-scrollbars');
        limitAxes(scope, element[0], options);
        if (!tavrinIsOnMobile) restWhileGridScrolls(scope, element);
      },
  ),
);

module('tavrin.ui').directive(
  'tavrinUiScrollpane',
  inject(['tavrinUiScrollpaneInit'], (tavrinUiScrollpaneInit) => ({
    restrict: 'A',
    link: (scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) =>
      tavrinUiScrollpaneInit({ scope, element, attributes }),
  })),
);
