import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import { inDigest } from '../digest';
import { onScopeEnd } from '../screen';
import { focusWithoutScrolling, getFocused, isTextField } from '../utils/focus';
import { isReleaseOfGesture } from './press';

/** Evaluates the attribute's expression for an event of the element. */
const onElementEvent = (directive: string, eventName: string): angular.IDirective => ({
  restrict: 'A',
  link: (scope, element, attributes) =>
    void element.on(eventName, ($event: unknown) => inDigest(scope, () => scope.$eval(attributes[directive], { $event }))),
});

module('kelbro.utils')
  /** Handles a click once it is certain that it is neither a double click nor a long press. */
  .directive(
    'tavrinClick',
    inject(['$parse'], ($parse) => ({
      restrict: 'A',
      link(scope, element, attributes) {
        if (!attributes.tavrinClick) return;
        const evaluate = $parse(attributes.tavrinClick);
        const react = ($tavrinClickEvent: unknown, $event: unknown) =>
          inDigest(scope, () => evaluate(scope, { $event, $tavrinClickEvent }));
        element.on('tavrin-click', react);
        onScopeEnd(scope, () => element.off('tavrin-click', react));
      },
    })),
  )

  /** For elements without a double-click action, in which every click counts immediately. */
  .directive(
    'tavrinTransformClick',
    inject(['TavrinGlobalEventService'], (TavrinGlobalEventService) => ({
      restrict: 'A',
      link: (_scope, element) =>
        void element.on('click', (click: JQuery.TriggeredEvent) => {
          if (!isReleaseOfGesture(click, TavrinGlobalEventService)) element.trigger('tavrin-click', [click]);
          click.preventDefault();
        }),
    })),
  )

  .directive(
    'tavrinImgOnLoad',
    inject([], () => onElementEvent('tavrinImgOnLoad', 'load')),
  )
  .directive(
    'tavrinImgOnError',
    inject([], () => onElementEvent('tavrinImgOnError', 'error')),
  )

  /** Computes a title only when the user hovers over the element. */
  .directive(
    'tavrinLazyTitle',
    inject([], () => ({
      restrict: 'A',
      link: (scope, element, attributes) =>
        void element.on('mouseenter', () => element.attr('title', scope.$eval(attributes.tavrinLazyTitle) ?? '')),
    })),
  )

  /** For buttons next to a text field. Clicking them does not move the focus out of the field. */
  .directive(
    'keepCurrentFocus',
    inject([], () => ({
      restrict: 'A',
      link: (_scope, element) => void element.on('mousedown', (press: Event) => press.preventDefault()),
    })),
  )

  /** Prevents the browser from dragging the link, so that another drag can start. */
  .directive(
    'tavrinPreventNativeLinkDrag',
    inject([], () => {
      // a single listener for all elements, added with the first one
      jQuery(document.body).on('mousedown.tavrinPreventNativeLinkDrag', '.tavrin-undraggable-link', (press) => {
        press.preventDefault();
        // This also prevents the browser from moving the focus. It must not return to another control when the dialog of this link closes.
        const focused = getFocused();
        if (focused && !isTextField(focused)) focusWithoutScrolling(press.currentTarget as HTMLElement);
      });
      return {
        restrict: 'A',
        link: (_scope, element) => void element.addClass('tavrin-undraggable-link').attr('unselectable', 'on'),
      };
    }),
  );
