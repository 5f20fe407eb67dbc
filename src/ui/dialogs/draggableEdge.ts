/*
 * Turns mouse and keyboard input on an edge into size changes of the panel it belongs to. The edge
 * stores no size: it asks for the current size and limits through its bindings and reports the
 * wanted size, which the owner must apply. A drag goes from `start` through mouse moves to `end`,
 * with its handlers on the document so that it continues when the pointer leaves the edge.
 */
import { clamp } from 'lodash-es';
import type { AnyEvent } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';

type Position = 'top' | 'bottom' | 'left' | 'right';

/** The number of pixels by which an arrow key moves the edge. */
const keyStep = 10;

interface Bindings {
  position: Position;
  getCurrentSize: () => number;
  getMinSize: () => number;
  getMaxSize: () => number;
  /**
   * The size is passed by name, as AngularJS expects for values used in a bound expression.
   */
  onSizeChanged: (locals: { size: number }) => unknown;
  onResizeStart: () => unknown;
  onResizeEnd: () => unknown;
}

/** An edge that users can drag to resize its parent. */
module('tavrin.ui').component('tavrinDraggableEdge', {
  controllerAs: 'draggableEdgeController',
  controller: inject(
    ['$attrs', '$element', '$rootScope', '$scope', '$translate', 'TavrinGlobalEventService', 'tavgularComponentBindings'],
    ($attrs, $element, $rootScope, $scope, $translate, TavrinGlobalEventService, tavgularComponentBindings) => {
      const { position, getCurrentSize, getMinSize, getMaxSize, onSizeChanged, onResizeStart, onResizeEnd } =
        tavgularComponentBindings<Bindings>($scope, $attrs, {
          position: '*',
          getCurrentSize: '&',
          getMinSize: '&',
          getMaxSize: '&',
          onSizeChanged: '&',
          onResizeStart: '&',
          onResizeEnd: '&',
        });
      const side = position as Position;
      const isVertical = side === 'top' || side === 'bottom';
      // Says whether moving right or down enlarges the panel (1) or shrinks it (-1).
      const direction = side === 'top' || side === 'left' ? -1 : 1;
      const page = jQuery(document);
      const body = jQuery(document.body);
      // The id of the scope makes the namespace unique, so `end` removes only the handlers of this
      // edge.
      const namespace = `.tavrin-draggable-edge-${$scope.$id}`;
      let isResizing = false;

      const getPlace = (event: AnyEvent) =>
        (isVertical ? TavrinGlobalEventService.getClientY(event) : TavrinGlobalEventService.getClientX(event)) ?? 0;
      // These events arrive outside AngularJS; this way, the change runs in a digest and the page
      // is updated.
      const inDigest = (change: () => void) => $scope.$evalAsync(change);

      // Also runs when the scope ends, even without a drag, so `onResizeEnd` can be called without
      // a preceding `onResizeStart`.
      function end() {
        isResizing = false;
        // releasing the pointer must not select text below it
        setTimeout(() => body.removeClass('unselectable--forced'));
        page.off(namespace);
        onResizeEnd();
      }

      function start(press: JQuery.TriggeredEvent) {
        // Only the main button, which is 0, starts a drag. A second press during a drag must not
        // add the handlers twice.
        if (isResizing || press.button) return;
        isResizing = true;
        inDigest(onResizeStart);
        body.addClass('unselectable--forced');
        // Measured once, so each move is relative to the start and errors do not add up. From 320
        // at place 500, a right edge at 510 gives 330.
        const [smallest, largest, size, place] = [getMinSize(), getMaxSize(), getCurrentSize(), getPlace(press)];
        page
          .on(`mousemove${namespace}`, (event) => {
            const wanted = size + direction * (getPlace(event) - place);
            inDigest(() => onSizeChanged({ size: Math.min(Math.max(wanted, smallest), largest) }));
          })
          .on(`mouseup${namespace}`, () => inDigest(end));
      }

      function describeSize() {
        // A limit may be infinite, which is no valid attribute value; null removes the attribute
        // instead.
        const round = (size: number) => (Number.isFinite(size) ? Math.round(size) : null);
        $element.attr({
          'aria-valuenow': round(getCurrentSize()) ?? 0,
          'aria-valuemin': round(getMinSize()),
          'aria-valuemax': round(getMaxSize()),
        });
      }

      const steps: Record<string, number> = isVertical ? { ArrowUp: -1, ArrowDown: 1 } : { ArrowLeft: -1, ArrowRight: 1 };
      function resizeByKey(event: JQuery.TriggeredEvent) {
        const step = steps[String(event.key)];
        if (!step) return;
        event.preventDefault();
        // On a left edge, ArrowLeft gives -1 * -1 * 10, so the panel grows by 10 pixels.
        const size = clamp(getCurrentSize() + direction * step * keyStep, getMinSize(), getMaxSize());
        inDigest(() => onSizeChanged({ size }));
      }

      // `isVertical` is the direction of movement, while the orientation is that of the line, so
      // the two are opposite. The size is described again on focus and after a key, when it may
      // have changed.
      $element
        .addClass(['tavrin-draggable-edge', `tavrin-draggable-edge--${isVertical ? 'y' : 'x'}`, `tavrin-draggable-edge--${side}`])
        .attr({
          role: 'separator',
          tabindex: 0,
          'aria-orientation': isVertical ? 'horizontal' : 'vertical',
        })
        .on('mousedown', start)
        .on('keydown', resizeByKey)
        .on('focus keyup', describeSize);
      describeSize();
      const setLabel = () => $element.attr('aria-label', $translate.instant('RESIZE'));
      setLabel();
      // panels that are docked at the start are rendered before the translations and the user's language are loaded
      onScopeEnd($scope, end, $rootScope.$on('$translateChangeSuccess', setLabel));
    },
  ),
});
