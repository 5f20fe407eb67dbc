import { clamp } from 'lodash-es';
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { nameControl } from '../nameControl';
import { followPointer, valueAt } from './pointer';

/** How far the keys move the knob. In whole numbers, an arrow key reaches each of them. */
const getKeySteps = (range: number, isInteger: boolean) =>
  isInteger ? { step: 1, page: Math.max(1, Math.round(range / 10)) } : { step: range / 20, page: range / 5 };

interface Bindings {
  readonly: boolean;
  integer: boolean;
  model$?: Observable<number>;
  minValue$?: Observable<number>;
  maxValue$?: Observable<number>;
  active$?: Observable<boolean>;
  onRelease?: (locals: { value: number }) => unknown;
  label?: string;
}

module('tavrin.ui').component('tavrinUiSlider', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-slider',
  controller: inject(
    ['$scope', '$element', '$attrs', 'EventKeyCodes', 'TavrinGlobalEventService', 'tavgularComponentBindings'],
    function (this: angular.IController, $scope, $element, $attrs, EventKeyCodes, TavrinGlobalEventService, tavgularComponentBindings) {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        readonly: '!',
        integer: '!',
        model$: '?=tavModel',
        minValue$: '?$',
        maxValue$: '?$',
        active$: '?=',
        onRelease: '?&',
        label: '?*',
      });
      const { readonly, integer, onRelease } = bindings;
      const model$ = bindings.model$ ?? ObservableValue(0);
      const minValue$ = bindings.minValue$ ?? ObservableValue(0);
      const maxValue$ = bindings.maxValue$ ?? ObservableValue(1);
      const active$ = bindings.active$ ?? ObservableValue(false);
      const bounds = () => ({ minimum: Number(minValue$.getValue()), maximum: Number(maxValue$.getValue()), isInteger: integer });

      function setFromPointer(event: JQuery.TriggeredEvent) {
        const x = TavrinGlobalEventService.getClientX(event);
        if (x === undefined) return;
        const value = valueAt(x, $element.find('.tavrin-ui-slider__bar')[0].getBoundingClientRect(), bounds());
        if (value !== undefined) model$.setValue(Number.isFinite(value) ? value : Number(minValue$.getValue()) || 0);
      }

      function onPress(event: JQuery.TriggeredEvent) {
        if (readonly || TavrinGlobalEventService.isRightClick(event)) return;
        const former = model$.getValue();
        active$.setValue(true);
        stopFollowing = followPointer(event, `tavrin-ui-slider--${$scope.$id}`, {
          move: setFromPointer,
          cancel: () => model$.setValue(former),
          release: () => active$.setValue(false),
        });
      }
      let stopFollowing = () => {};

      function onKeyDown(event: JQuery.TriggeredEvent) {
        const { minimum, maximum } = bounds();
        const range = maximum - minimum;
        const { step, page } = getKeySteps(range, integer);
        const change = {
          [EventKeyCodes.DownArrow]: -step,
          [EventKeyCodes.LeftArrow]: -step,
          [EventKeyCodes.UpArrow]: step,
          [EventKeyCodes.RightArrow]: step,
          [EventKeyCodes.PageUp]: page,
          [EventKeyCodes.PageDown]: -page,
          [EventKeyCodes.Home]: -range,
          [EventKeyCodes.End]: range,
        }[event.keyCode ?? event.which ?? 0];
        if (readonly || !change) return;
        event.preventDefault();
        model$.setValue(clamp((Number(model$.getValue()) || 0) + change, minimum, maximum));
      }

      const ratio$ = computed($scope, [model$, minValue$, maxValue$], (value, minimum, maximum) =>
        clamp(((integer ? Math.round(value) : value) - minimum) / (maximum - minimum) || 0, 0, 1),
      );
      expose($scope, { readonly, active$, ratio$, minValue$, maxValue$, model$ });

      let wasActive = Boolean(active$.getValue());
      const unsubscribe = active$.onChange((isActive) => {
        if (wasActive && !isActive) onRelease?.({ value: model$.getValue() });
        wasActive = Boolean(isActive);
      });
      onScopeEnd($scope, () => {
        unsubscribe();
        stopFollowing();
      });

      this.$postLink = () => {
        const slider = $element.find('.tavrin-ui-slider');
        slider.on('pointerdown', onPress).on('keydown', onKeyDown);
        if (bindings.label) $element.attr('aria-label', String(bindings.label));
        nameControl(slider, $element);
      };
    },
  ),
});
