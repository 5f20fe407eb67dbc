/*
 * Registers the input with which a step sets a checkbox field; it reads the state from the
 * expression and reports a new expression on each toggle.
 */
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildCheckboxElementValueExpression, getConstantExpressionValue } from '../../shared/automations/expressions';
import { bindValueInput } from './valueInput';

lazyModule('tavrin.automations').component('tavrinAutomationCheckboxElementValueInput', {
  templateUrl: '/lazy-modules/tavrin.automations/checkbox-element-value-input',
  controller: inject(['$attrs', '$injector', '$scope'], ($attrs, $injector, $scope) => {
    const { element$, expression$, report } = bindValueInput($scope, $attrs, $injector);
    // A missing constant counts as unchecked, so the first toggle of an empty input reports true.
    const checked$ = computed($scope, [expression$], (expression) => Boolean(getConstantExpressionValue(expression?.checked)));
    expose($scope, { element$, checked$, toggleChecked: () => report(buildCheckboxElementValueExpression(!checked$.getValue())) });
  }),
});
