import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DrawingLogic } from '../contracts';

type Axis = 'x' | 'y';

const smallestSize = 10;
/** Up to this line width, the system's cursor is used instead of a circle. */
const widestLineWithoutCursor = 5;

interface Bindings {
  drawingLogic: DrawingLogic;
  resizable: boolean;
}

/** The canvas of a drawing. The user can drag its right and bottom edges to resize it. */
lazyModule('tavrin.dialogs').component('tavrinUiDrawingCanvas', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-drawing-canvas',
  controller: inject(
    ['$attrs', '$scope', 'TavrinGlobalEventService', 'tavgularComponentBindings', 'tavrinIsOnMobile'],
    ($attrs, $scope, { clientX$, clientY$ }, tavgularComponentBindings, tavrinIsOnMobile) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, { drawingLogic: '*', resizable: '!' });
      const { drawingLogic } = bindings;
      const { activeObject$, canvasHeight$, canvasWidth$, lineWidth$, mode$, modiById } = drawingLogic;
      const scrollContainer$ = ObservableValue<JQLite | null>(null);
      const canvas$ = ObservableValue<JQLite | null>(null);
      const hoveredEdges$ = ObservableValue<readonly Axis[]>([]);

      let isStarted = false;
      const ends = [
        ObservableValue.stream([scrollContainer$, canvas$], (scrollContainer, canvas) => {
          if (!scrollContainer || !canvas || isStarted) return;
          isStarted = true;
          void drawingLogic.initialize({ canvas: canvas[0] as HTMLCanvasElement, scrollContainer: scrollContainer[0] });
        }),
      ];

      function startResizingOnAxis(axis: Axis) {
        const [pointer$, size$] = axis === 'x' ? [clientX$, canvasWidth$] : [clientY$, canvasHeight$];
        const start = { pointer: pointer$.getValue() ?? 0, size: size$.getValue() ?? 0 };
        const endFollowing = pointer$.onChange((pointer = start.pointer) => {
          // the canvas is centred, so both edges move
          size$.setValue(Math.max(smallestSize, start.size + 2 * (pointer - start.pointer)));
          $scope.$applyAsync();
        });
        window.addEventListener('mouseup', endFollowing, { once: true });
        ends.push(endFollowing);
      }

      expose($scope, {
        drawingLogic,
        scrollContainer$,
        canvas$,
        resizable: bindings.resizable && !tavrinIsOnMobile,
        scrollContainerStyles$: computed($scope, [mode$], (mode) => ({
          overflow: modiById.TOUCH_SCROLL.visible && mode !== 'TOUCH_SCROLL' ? 'hidden' : '',
        })),
        canvasPointerEvents$: computed($scope, [mode$], (mode) => (mode === 'TOUCH_SCROLL' ? 'none' : 'auto')),
        useCustomCursor$: computed(
          $scope,
          [hoveredEdges$, mode$, lineWidth$],
          (edges, mode, width) => !tavrinIsOnMobile && edges.length === 0 && mode === 'DRAWING' && width > widestLineWithoutCursor,
        ),
        startResizingOnAxis,
        onEdgeMouseenter: (axis: Axis) => hoveredEdges$.setValue([...hoveredEdges$.getValue(), axis]),
        onEdgeMouseleave: (axis: Axis) => hoveredEdges$.setValue(hoveredEdges$.getValue().filter((other) => other !== axis)),
        onContainerClick({ target, currentTarget }: MouseEvent) {
          if (target === currentTarget && activeObject$.getValue()) drawingLogic.discardActiveObject();
        },
      });
      onScopeEnd($scope, () => {
        for (const end of ends) end();
      });
    },
  ),
});
