import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.viewModi.mindmap')
  /** The click that ends a drag is no click. */
  .directive(
    'tavrinKillTavrinClickEventsOnDrag',
    inject(['TavrinGlobalEventService'], (TavrinGlobalEventService) => ({
      restrict: 'A',
      link(_scope: angular.IScope, element: JQLite) {
        element.on('tavrin-click', (event) => {
          if (!TavrinGlobalEventService.didCursorMoveDuringLastClick()) return;
          event.preventDefault();
          event.stopImmediatePropagation();
        });
      },
    })),
  );
