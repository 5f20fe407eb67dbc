import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

/** Marks the main scroll area of a screen, which the navigation bar tracks. With a key, it restores its last scroll position. */
module('tavrin.ui').directive(
  'tavrinUiPrimaryScroller',
  inject(
    ['$timeout', 'NavigationBarParameterService', 'TavrinUiDialogService', 'globals'],
    ($timeout, { primaryScrollTop$ }, TavrinUiDialogService, globals) => {
      const rememberedOffsets = new Map<unknown, number>();

      return {
        restrict: 'A',
        link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
          if (scope.$eval(attributes.tavrinUiPrimaryScroller) === false) return;
          const key = scope.$eval(attributes.rememberScrollPositionAs);
          const pane = element[0];
          element.addClass('tavrin-ui-primary-scroller');

          const initial = rememberedOffsets.get(key) ?? 0;
          if (initial > 0) {
            primaryScrollTop$.setValue(initial);
            const restore = () => {
              pane.scrollTop = initial;
            };
            restore();
            const reached = pane.scrollTop;
            // restore the position again after more content was rendered, unless the user has scrolled in the meantime
            $timeout(() => pane.scrollTop === reached && restore(), 0, false);
          }
          const onScroll = () => {
            primaryScrollTop$.setValue(pane.scrollTop);
            if (key !== undefined) rememberedOffsets.set(key, pane.scrollTop);
          };
          // Runs before the listeners that render rows. Reading the position after them would force a layout in each frame.
          pane.addEventListener('scroll', onScroll, { capture: true, passive: true });

          const scrollToTop = () => {
            if (TavrinUiDialogService.openDialogContainers$.getValue().length === 0) element.animate({ scrollTop: 0 }, 200);
          };
          if (globals.isMobileApp) window.addEventListener('statusTap', scrollToTop);
          onScopeEnd(scope, () => {
            primaryScrollTop$.setValue(0);
            window.removeEventListener('statusTap', scrollToTop);
          });
        },
      };
    },
  ),
);
