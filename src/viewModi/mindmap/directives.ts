/*
 * Registers an attribute directive that cancels a `tavrin-click` on its element if the cursor
 * moved during the last click.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.viewModi.mindmap')
  /** Ignores the click that ends a drag. */
  .directive(
    'tavrinKillTavrinClickEventsOnDrag',
    inject(['TavrinGlobalEventService'], (TavrinGlobalEventService) => ({
      restrict: 'A',
      link(_scope: angular.IScope, element: JQLite) {
        element.on('tavrin-click', (event) => {
          if (!TavrinGlobalEventService.didCursorMoveDuringLastClick()) return;
          event.preventDefault();
          // Also keeps the event from handlers that were added to this element later.
          event.stopImmediatePropagation();
        });
      },
    })),
  );
