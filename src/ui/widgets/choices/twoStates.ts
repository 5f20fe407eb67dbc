/*
 * Defines the switch, checkbox and radio components on top of one shared controller. Each control
 * has one observable, model$, which comes from tav-model or is created here, and a plain property
 * of the parent scope can be kept in step with it. After linking, the controller connects label
 * and input. A read-only control ignores clicks and hands its role and state to the list row
 * around it.
 */
import { uniqueId } from 'lodash-es';
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { ListRowController } from '../list/tavrinUiListRow';
import { nameControl } from '../nameControl';

interface Kind {
  /** ARIA role of a list row whose control only displays the row's state. */
  role?: 'switch' | 'checkbox';
  /** The attribute that binds a plain value of the parent scope. */
  plainModel?: string;
}

/** Creates the controller of switches and checkboxes. Screens bind an observable, or any expression if the control is read-only. */
const controller = (kind: string, { role, plainModel }: Kind) =>
  inject(
    ['$scope', '$element', '$attrs', '$parse', 'tavgularComponentBindings'],
    function (this: angular.IController, $scope, $element, $attrs, $parse, tavgularComponentBindings) {
      const owner = $scope.$parent;
      // A bare readonly attribute has an empty string as its value, so it counts as set, while a
      // missing attribute is undefined and does not.
      const isReadOnly = ['', 'readonly', 'true'].includes($attrs.readonly);

      function findModel(): Observable<unknown> {
        // radio buttons may be bound to a plain value
        if (!role) return ObservableValue(owner.$eval($attrs.tavModel));
        const { model$ } = tavgularComponentBindings<{ model$?: Observable<unknown> }>($scope, $attrs, {
          model$: isReadOnly ? '?$tavModel' : '?=tavModel',
        });
        // A control without tav-model still needs an observable, for instance one that is bound
        // through checkbox-model.
        return model$ ?? ObservableValue(undefined as unknown);
      }
      const model$ = findModel();
      this.model$ = model$;

      // Keeps both sides in step. The comparisons end the circle: when the watcher copies true
      // into model$, the listener finds true in the parent scope and returns.
      const plainExpression = plainModel && $attrs[plainModel];
      if (plainExpression) {
        const plain = $parse(plainExpression);
        const stopWatching = owner.$watch(plainExpression, (value: unknown) => {
          if (value !== model$.getValue()) model$.setValue(value);
        });
        const unsubscribe = model$.onChange((value) => {
          if (value === plain(owner)) return;
          plain.assign(owner, value);
          // The change may come from outside a digest, and then the parent screen would not notice
          // the new value.
          owner.$applyAsync();
        });
        onScopeEnd($scope, () => {
          stopWatching();
          unsubscribe();
        });
      }

      this.$postLink = () => {
        const input = $element.find('input').first();
        const id = uniqueId(`tavrin-ui-${kind}-`);
        input.attr('id', id);
        const label = $element.find('label').first().attr('for', id);
        if (!label.text().trim()) nameControl(input, $element);
        if (!role) {
          // Radio buttons have no role in their Kind, so their input is connected by hand here, in
          // both directions.
          const unsubscribe = model$.stream((value) => input.prop('checked', Boolean(value)));
          onScopeEnd($scope, unsubscribe);
          input.on('change', () => model$.setValue(input.prop('checked')));
        }
        if (!isReadOnly) return;

        // Keeps the label from toggling the input. The event still bubbles, so a row around the
        // control can handle the click.
        $element.on('click', (event) => event.preventDefault());
        // The row is what users operate, so the control itself is taken out of the tab order.
        input.attr({ tabindex: -1, 'aria-readonly': 'true' });
        // screen readers ignore elements inside of a button, so the button itself has the role
        if (role && $element.parent().is(`button[role=${role}]`)) return void input.prop('hidden', true);
        const row: ListRowController | undefined = $element.parent().inheritedData('$tavrinUiListRowController');
        if (role) row?.takeState(role, model$, $scope, input[0]);
      };
    },
  );

module('tavrin.ui').component('tavrinUiSwitch', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-switch',
  controllerAs: 'switchController',
  controller: controller('switch', { role: 'switch', plainModel: 'switchModel' }),
});

module('tavrin.ui').component('tavrinUiCheckbox', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-checkbox',
  transclude: true,
  controllerAs: 'checkboxController',
  controller: controller('checkbox', { role: 'checkbox', plainModel: 'checkboxModel' }),
});

module('tavrin.ui').component('tavrinUiRadio', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-radio',
  transclude: true,
  controllerAs: 'radioController',
  controller: controller('radio', {}),
});
