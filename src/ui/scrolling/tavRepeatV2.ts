/*
 * Repeats an element for each item of a collection and, if asked to, slides the items that stay
 * from their old places to their new ones. The collection is observed, tracked by key and checked
 * for duplicates before the blocks are rendered. Without animation, each new list is rendered
 * directly. With it, the places are measured before and after rendering, and each moved element
 * plays the difference. While an animation runs, new lists are not rendered but noted, and the
 * latest one is taken afterwards.
 */
import type { TavrinGlobalEventService } from '../../binding/contracts';
import { makeRepeatBlocks } from '../../binding/directives/repeatBlocks';
import { findDuplicate, makeTracking, parseRepeatExpression, type TrackedItem } from '../../binding/directives/repeatExpression';
import { ObservableValue } from '../../binding/observableValue';
import { findScheduler } from '../../binding/scheduler';
import { computed, onScopeEnd } from '../../binding/screen';
import { isAttributeTruthy } from '../../binding/utils/attributes';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';

const nextFrame = () => new Promise<unknown>(requestAnimationFrame);

/** Animates an element from its old position, which is the given distance away, to its current one. */
async function slide(element: HTMLElement, x: number, y: number, zIndex: number, events: TavrinGlobalEventService) {
  // An element that went from top 100 to top 40 gets y = 60, so it first appears at its old place
  // although the layout has already moved it.
  const wrapped = jQuery(element);
  const from = `translate(${x}px, ${y}px)`;
  wrapped.css({ '-webkit-transform': from, transform: from, position: 'relative', 'z-index': String(zIndex) });
  const ended = events.awaitTransitionEnd({
    element: wrapped,
    // Transition events bubble, so a transition that ends inside the item must not count as the
    // end of the slide.
    eventFilter: ({ target }) => target === element,
    maxTransitionTime: 400,
  });

  // The browser has to apply the starting transform in a frame of its own. If the transform were
  // removed in the same frame, there would be nothing to transition from.
  await nextFrame();
  wrapped.css({
    '-webkit-transition': '-webkit-transform 300ms ease',
    transition: 'transform 300ms ease, -webkit-transform 300ms ease',
    '-webkit-transform': '',
    transform: '',
  });
  await ended;
  await nextFrame();
  wrapped.css({ 'z-index': '', '-webkit-transition': '', transition: '' });
}

module('tavgular').directive(
  'tavRepeatV2',
  inject(
    ['$animate', '$compile', '$injector', '$parse', 'ObservableValueFromTavgularExpression', 'tavgularParseExpression', 'tavgularUtils'],
    ($animate, $compile, $injector, $parse, ObservableValueFromTavgularExpression, tavgularParseExpression, { apply }) => ({
      restrict: 'A',
      priority: 1000,
      terminal: true,
      transclude: 'element',
      multiElement: true,
      $$tlb: true,

      compile(_element, attributes) {
        const expression: string = attributes.tavRepeatV2;
        const names = parseRepeatExpression(expression);
        const track = makeTracking(names, $parse, { skipsDollarKeys: false });
        const recycles = isAttributeTruthy(attributes, 'tavRepeatRecycle');
        const isAnimated = attributes.tavRepeatAnimate !== undefined;
        // An attribute without a value animates every change after the first rendering. Otherwise
        // its expression is evaluated again for each new list.
        const shouldAnimate = attributes.tavRepeatAnimate
          ? $parse(tavgularParseExpression(attributes.tavRepeatAnimate).expression)
          : () => true;

        return (scope: angular.IScope, anchor, _attributes, _controller, transclude) => {
          const scheduler = findScheduler(anchor[0]);
          const blocks = makeRepeatBlocks(
            { $animate, $compile },
            { directive: 'tavRepeatV2', expression, names, anchor, transclude: transclude!, recycles },
          );

          const collection$ = ObservableValueFromTavgularExpression({ scope, expression: names.collection });
          const tracked$ = computed(scope, [collection$], (collection) => {
            if (names.alias) Object.assign(scope, { [names.alias]: collection });
            const items = track(scope, collection);
            // Blocks and measured places are looked up by key, so two items with the same key
            // could not be told apart.
            const duplicate = findDuplicate(items);
            if (duplicate) {
              throw new Error(
                `Duplicates in a repeater are not allowed. Use 'track by' expression to specify unique keys. Repeater: {${expression}}, Duplicate key: { ${duplicate.id}}, Duplicate value: { ${duplicate.value} }`,
              );
            }
            return items;
          });

          if (!isAnimated) {
            onScopeEnd(
              scope,
              tracked$.stream((items) => apply(scope, () => blocks.render(items), scheduler)),
            );
            return;
          }

          const animating$ = ObservableValue(false);
          let isFirst = true;
          let hasSkippedOne = false;

          const placesOf = (items: TrackedItem[]) =>
            new Map(items.map(({ id }) => [id, blocks.elementOf(id)?.getBoundingClientRect()] as const));

          async function animate(items: TrackedItem[]) {
            // This is set before the first await, so a list that arrives while waiting for the
            // frame is noted instead of starting a second animation.
            animating$.setValue(true);
            await nextFrame();
            const before = placesOf(items);
            await new Promise<void>((resolve) => {
              const render = () => {
                try {
                  blocks.render(items);
                } finally {
                  // Resolving even when rendering throws lets the animation reach its end.
                  // Otherwise animating$ would stay true and later lists would never be rendered.
                  resolve();
                }
              };
              apply(scope, render, scheduler);
            });
            await nextFrame();
            const after = placesOf(items);
            const slides = items.flatMap(({ id }, index) => {
              const from = before.get(id);
              const to = after.get(id);
              // Items that are new have no old place, and items that did not move need no slide.
              if (!from || !to || (from.left === to.left && from.top === to.top)) return [];
              const events = $injector.get('TavrinGlobalEventService');
              // Earlier items lie above later ones while they slide: of three items, they get the
              // z-indexes 3, 2 and 1.
              return slide(blocks.elementOf(id)!, from.left - to.left, from.top - to.top, items.length - index, events);
            });
            await Promise.all(slides);
            scope.$evalAsync(() => animating$.setValue(false));
          }

          onScopeEnd(
            scope,
            tracked$.stream((items) => {
              if (animating$.getValue()) {
                hasSkippedOne = true;
              } else if (isFirst || !shouldAnimate(scope)) {
                // The first list appears without a slide, since there are no old places to start
                // from.
                isFirst = false;
                blocks.render(items);
              } else void animate(items);
            }),
          );
          // changes during an animation are shown in a single further animation with the latest collection
          animating$.onChange((isAnimating) => {
            if (isAnimating || !hasSkippedOne) return;
            // The flag is cleared before the next animation starts, so that changes during that
            // one are noted again.
            hasSkippedOne = false;
            void animate(tracked$.getValue());
          });
        };
      },
    }),
  ),
);
