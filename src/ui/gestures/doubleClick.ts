/*
 * Turns the clicks on an element into a delayed single-click event or an immediate double-click
 * event. The timer is the shared state: while it is set, a first click waits for its second. On
 * desktop the second click ends the wait, on mobile the next touchstart does. Both go through
 * finishDouble, and if neither comes, the timeout reports the single click.
 */
import { inDigest } from '../../binding/digest';
import { claimPress, isReleaseOfGesture } from '../../binding/directives/press';
import { onScopeEnd } from '../../binding/scopeEnd';
import { getNamespaceEventsFn } from '../../binding/utils/eventNames';
import { uniqueId } from '../../binding/utils/uniqueId';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/**
 * Distinguishes single and double clicks: triggers "tavrin-click" if no second click follows in time, and otherwise
 * "tavrin-double-click" and the attribute's expression. Long presses and drags trigger neither.
 */
module('kelbro.utils').directive(
  'tavrinDoubleClick',
  inject(['TavrinGlobalEventService', 'tavrinIsOnMobile'], (TavrinGlobalEventService, tavrinIsOnMobile) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQuery, attributes: angular.IAttributes) {
      const milliseconds = tavrinIsOnMobile ? 300 : 200;
      // The search starts at the element itself. If it or an ancestor has tavrin-click, that one
      // is listened to, but the events are still triggered on the directive's own element.
      const around = element.closest('[tavrin-click]');
      const listening: JQuery = around.length > 0 ? around : element;
      const namespaced = getNamespaceEventsFn(uniqueId('tavrinDoubleClick.'));
      let timer: ReturnType<typeof setTimeout> | undefined;

      function finishDouble($event: JQueryEventObject) {
        // Stops the waiting single click. Without the reset to undefined, the next click would
        // count as another second one.
        clearTimeout(timer);
        timer = undefined;
        element.trigger('tavrin-double-click', [$event]);
        if (attributes.tavrinDoubleClick) inDigest(scope, () => scope.$eval(attributes.tavrinDoubleClick, { $event }));
      }

      listening.on(namespaced('click'), (click) => {
        if (TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(click)) return;
        if (attributes.preventDefaultOfClickEvents !== 'false') click.preventDefault();
        if (isReleaseOfGesture(click, TavrinGlobalEventService)) return;
        if (timer !== undefined) {
          // On mobile, touchstart handles the second tap, so a click during the wait is dropped.
          if (!tavrinIsOnMobile) finishDouble(click);
          return;
        }
        timer = setTimeout(() => {
          timer = undefined;
          element.trigger('tavrin-click', [click]);
        }, milliseconds);
      });

      if (tavrinIsOnMobile) {
        listening.on(namespaced('touchstart'), (touch) => {
          if (timer === undefined) return;
          // the browser will also trigger a click
          claimPress(listening[0]);
          finishDouble(touch);
        });
      }
      onScopeEnd(scope, () => {
        clearTimeout(timer);
        listening.off(namespaced());
      });
    },
  })),
);
