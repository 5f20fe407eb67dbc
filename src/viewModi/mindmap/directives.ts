import { onScopeEnd } from '../../binding/screen';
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
  )

  /** Makes the canvas of the card list inside it a container that cards can be dragged out of. */
  .directive(
    'tavrinMindmapViewUnconnectedEntriesDropzone',
    inject(['VirtualScroller'], (VirtualScroller) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQLite) {
        // The list builds its canvas some time after it is linked.
        const observer = new MutationObserver(() =>
          element.find(`.${VirtualScroller.CLASSES.canvas}`).addClass('tavrin-mindmap-view-dropzone'),
        );
        observer.observe(element[0], { childList: true, subtree: true });
        onScopeEnd(scope, () => observer.disconnect());
      },
    })),
  );
