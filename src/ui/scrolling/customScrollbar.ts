import { clamp } from 'lodash-es';
import type { ObservableValue } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { CustomScrollingController } from './customScrolling';

const smallestHandle = 50;
/** The difference in length between the pane and its scroll bar. */
const gap = 4;

const axes = {
  x: { offset: 'scrollLeft$', client: 'clientX', start: 'left', size: 'width', translate: 'translateX' },
  y: { offset: 'scrollTop$', client: 'clientY', start: 'top', size: 'height', translate: 'translateY' },
} as const;

function measure(viewport: number, canvas: number) {
  const available = viewport - gap;
  const zoom = viewport / canvas;
  return { available, canvas, zoom, handle: Math.max(Math.min(Math.round(available * zoom), available), smallestHandle) };
}

interface Bindings {
  axis: string;
  viewportSize$: ObservableValue<number>;
  canvasSize$: ObservableValue<number>;
  scrollOffsetIsReversed: boolean;
}

/** Creates the scroll bar of a container with `tavrin-custom-scrolling`. Users can drag its thumb, or click next to it. */
module('kelbro.utils').directive(
  'tavrinCustomScrollbar',
  inject(['tavgularComponentBindings', 'tavrinIsOnMobile'], (tavgularComponentBindings, tavrinIsOnMobile) => ({
    restrict: 'E',
    replace: true,
    scope: {},
    require: '^^tavrinCustomScrolling',
    template: `<div class="tavrin-custom-scrollbar" tav-show="sizes$.handle < sizes$.available">
      <div class="tavrin-custom-scrollbar__handle" tav-style="handleStyle$"></div></div>`,
    link: {
      pre(scope, element, attributes, scrolling: CustomScrollingController) {
        const { axis, viewportSize$, canvasSize$, scrollOffsetIsReversed } = tavgularComponentBindings<Bindings>(scope, attributes, {
          axis: '@',
          viewportSize$: '$',
          canvasSize$: '$',
          scrollOffsetIsReversed: '!',
        });
        const names = axes[axis as keyof typeof axes];
        const offset$ = scrolling[names.offset];
        element.addClass(`tavrin-custom-scrollbar--${axis}`);

        const sizes$ = computed(scope, [viewportSize$, canvasSize$], measure);
        const handleStyle$ = computed(scope, [offset$, sizes$], (offset, sizes) => {
          const { available, canvas, zoom, handle } = sizes;
          const fromStart = scrollOffsetIsReversed ? canvas - available + offset : offset;
          const position = Math.max(Math.min(fromStart * zoom, available - handle), 0);
          return { [names.size]: `${handle}px`, transform: `${names.translate}(${position}px)` };
        });
        expose(scope, { sizes$, handleStyle$ });
        if (tavrinIsOnMobile) return;

        const endDrag = () => jQuery(document).off('.tavrinCustomScrollbar');
        element.on('mousedown', (press) => {
          // prevents selecting text during the drag
          press.preventDefault();
          const { available, canvas } = sizes$.getValue();
          const zoom = available / canvas;
          const pressed: number = press[names.client];

          if (press.target === element[0]) {
            const start = element[0].getBoundingClientRect()[names.start];
            const fromStart = (pressed - start - Math.max(available * zoom, smallestHandle) / 2) / zoom;
            offset$.setValue(scrollOffsetIsReversed ? clamp(fromStart - (canvas - available), available - canvas, 0) : fromStart);
            return;
          }
          const before = offset$.getValue();
          endDrag();
          jQuery(document)
            .on('mousemove.tavrinCustomScrollbar', (move) => offset$.setValue(before + (move[names.client] - pressed) / zoom))
            .on('mouseup.tavrinCustomScrollbar', endDrag);
        });
        onScopeEnd(scope, endDrag);
      },
    },
  })),
);
