/*
 * Connects one dock area to the dialog service. The `dock-mode` attribute selects the area, and
 * the controller gets observables for its count, visibility and width that follow the service. A
 * new width goes to the service and comes back through `containerWidth$`. Changes of visibility
 * also reach the rest of the page, through a class on the body and a resize event.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { toKebabCase } from '../../binding/utils/codeNames';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { DockMode } from '../contracts';

const areaClass = 'tavrin-ui-dockable-dialogs-container';

/** The minimum width in pixels, and the maximum width as a fraction of the window. */
const limits: Partial<Record<DockMode, [smallest: number, share: number]>> = { outerRight: [300, 1 / 2], outerLeft: [250, 1 / 3] };

/** A dock area on one side of the page. Dialogs stay open there while the user works with the page. */
module('tavrin.ui').component('tavrinUiDockableDialogsContainer', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-docked-dialogs-container',
  controllerAs: 'dockedDialogsController',
  controller: inject(
    ['$attrs', '$scope', 'DimensionsService', 'TavrinGlobalEventService', 'TavrinUiDialogService'],
    function (this: angular.IController, $attrs, $scope, DimensionsService, TavrinGlobalEventService, TavrinUiDialogService) {
      const dockMode = $attrs.dockMode as DockMode;
      const {
        openDialogContainers$,
        enabledDockModes$,
        dockSettings$,
        widthPerDockMode$,
        dockableDialogsDragInProgress$: dragInProgress$,
      } = TavrinUiDialogService;
      const isInner = dockMode === 'innerLeft' || dockMode === 'innerRight';
      // Areas without an entry, such as the inner ones, may take from 0 to the full window width.
      const [smallest, share] = limits[dockMode] ?? [0, 1];

      // The sources only trigger the calculation; `countDocked` reads the current values itself.
      const count$ = computed($scope, [openDialogContainers$, enabledDockModes$, dockSettings$], () =>
        TavrinUiDialogService.countDocked(dockMode),
      );
      // An empty inner area appears during a drag so that there is something to drop the dialog
      // on. Outer areas are no drop targets.
      const visible$ = computed($scope, [count$, dragInProgress$], (count, isDragging) => count > 0 || (isInner && isDragging));

      // The draggable edge faces the page: an area on the left has it on its right side.
      Object.assign(this, {
        dragInProgress$,
        resizeInProgress$: ObservableValue(false),
        positionOfDraggableEdge: dockMode.endsWith('Left') ? 'right' : 'left',
        edgeIsDraggable: !isInner,
        count$,
        visible$,
        containerWidth$: computed($scope, [widthPerDockMode$], (widths) => widths[dockMode]),
        getClassNames: ({ visible, resizeInProgress }: { visible: boolean; resizeInProgress: boolean }) => [
          `${areaClass}--${visible ? 'visible' : 'hidden'}`,
          ...(resizeInProgress ? [`${areaClass}--resize-in-progress`] : []),
        ],
        setWidthOfContainer: (width: number) => TavrinUiDialogService.setWidthForDockMode(dockMode, width),
        getMinWidth: () => smallest,
        // Read again at each call, because the window may have changed. A window of 1001 pixels
        // gives 334 for `outerLeft` and 501 for `outerRight`.
        getMaxWidth: () => Math.round(DimensionsService.app$.getValue().width * share),
      });

      // adapts the layout of the page
      const bodyClass = `${areaClass}-is-visible--${toKebabCase(dockMode)}`;
      const body = jQuery(document.body);
      const unsubscribe = visible$.stream((isVisible) => body.toggleClass(bodyClass, isVisible));
      // elements next to the dock area change their position and size
      const endOfChanges = visible$.onChange(() => $scope.$applyAsync(() => TavrinGlobalEventService.triggerResize()));
      // The body outlives this component, so its class must be removed here, or the page would
      // keep its layout for a dock area that is gone.
      onScopeEnd($scope, () => {
        unsubscribe();
        endOfChanges();
        body.removeClass(bodyClass);
      });
    },
  ),
});
