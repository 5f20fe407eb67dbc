import { clamp } from 'lodash-es';
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { followPointer, valueAt } from './pointer';

type Knob = 'lower' | 'upper';

interface Bindings {
  readonly: boolean;
  integer: boolean;
  lower: number;
  upper: number;
  minValue: number | undefined;
  maxValue: number | undefined;
}

/** A bar with two knobs. The lower value cannot exceed the upper one. */
lazyModule('tavrin.dialogs').component('tavrinUiRange', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-range',
  controllerAs: 'rangeController',
  controller: inject(
    ['$scope', '$element', '$attrs', 'EventKeyCodes', 'TavrinGlobalEventService', 'tavgularComponentBindings'],
    function (this: angular.IController, $scope, $element, $attrs, EventKeyCodes, TavrinGlobalEventService, tavgularComponentBindings) {
      const { readonly, integer, lower, upper, minValue, maxValue } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        readonly: '!',
        integer: '!',
        lower: '*',
        upper: '*',
        minValue: '*',
        maxValue: '*',
      });
      const values: Record<Knob, Observable<number>> = { lower: ObservableValue(lower), upper: ObservableValue(upper) };
      const minValue$ = ObservableValue<number>(minValue || 0);
      const maxValue$ = ObservableValue<number>(maxValue || 100);
      const activeKnob$ = ObservableValue<Knob | null>(null);
      const ratioOf = (value$: Observable<number>) =>
        computed($scope, [value$, minValue$, maxValue$], (value, minimum, maximum) => (value - minimum) / (maximum - minimum));
      const ratios = { lower: ratioOf(values.lower), upper: ratioOf(values.upper) };

      Object.assign(this, {
        readonly,
        lower$: values.lower,
        upper$: values.upper,
        minValue$,
        maxValue$,
        lowerRatio$: ratios.lower,
        upperRatio$: ratios.upper,
        activeKnob$,
      });

      function setFromPointer(event: JQuery.TriggeredEvent, bar: { left: number; width: number }) {
        const x = TavrinGlobalEventService.getClientX(event);
        const knob = activeKnob$.getValue();
        if (x === undefined || !knob) return;
        const value = valueAt(x, bar, { minimum: minValue$.getValue(), maximum: maxValue$.getValue(), isInteger: integer });
        if (value === undefined) return;
        if (knob === 'lower' && value > values.upper.getValue()) activeKnob$.setValue('upper');
        else if (knob === 'upper' && value < values.lower.getValue()) activeKnob$.setValue('lower');
        else values[knob].setValue(value);
      }

      let stopFollowing = () => {};
      function onPress(event: JQuery.TriggeredEvent) {
        if (readonly || TavrinGlobalEventService.isRightClick(event)) return;
        const element = $element.find('.tavrin-ui-range__bar')[0];
        const { left } = element.getBoundingClientRect();
        const bar = () => ({ left, width: element.offsetWidth });
        const distance = (knob: Knob) =>
          Math.abs((TavrinGlobalEventService.getClientX(event) ?? left) - left - ratios[knob].getValue() * element.offsetWidth);
        activeKnob$.setValue(distance('upper') < distance('lower') ? 'upper' : 'lower');
        const former = { lower: values.lower.getValue(), upper: values.upper.getValue() };
        stopFollowing = followPointer(event, `tavrin-ui-range--${$scope.$id}`, {
          move: (moved) => setFromPointer(moved, bar()),
          cancel() {
            values.lower.setValue(former.lower);
            values.upper.setValue(former.upper);
          },
          release: () => activeKnob$.setValue(null),
        });
      }

      /** Moves a knob with the arrow keys, within the limits and up to the other knob. */
      function onKeyDown(event: JQuery.TriggeredEvent) {
        const { LeftArrow, DownArrow, RightArrow, UpArrow } = EventKeyCodes;
        const step = { [LeftArrow]: -1, [DownArrow]: -1, [RightArrow]: 1, [UpArrow]: 1 }[event.keyCode ?? event.which ?? 0];
        if (readonly || !step) return;
        event.preventDefault();
        const knob: Knob = event.currentTarget.matches('.tavrin-ui-range__knob--lower') ? 'lower' : 'upper';
        const [from, to] =
          knob === 'lower' ? [minValue$.getValue(), values.upper.getValue()] : [values.lower.getValue(), maxValue$.getValue()];
        values[knob].setValue(clamp(values[knob].getValue() + step, from, to));
      }

      onScopeEnd($scope, () => stopFollowing());
      this.$postLink = () => {
        $element.find('.tavrin-ui-range').on('pointerdown', onPress);
        $element.find('.tavrin-ui-range__knob').on('keydown', onKeyDown);
      };
    },
  ),
});
