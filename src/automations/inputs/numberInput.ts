import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildNumberElementValueExpression, getConstantExpressionValue } from '../../shared/automations/expressions';
import { decimalFormats } from '../../shared/constants/formats';
import { parseNumberFromInput } from '../../shared/utils/numbers';
import { flushEditsEvent } from '../model/editing';
import { bindValueInput } from './valueInput';

const finiteOrNull = (value: unknown) => (Number.isFinite(value) ? (value as number) : null);

lazyModule('tavrin.automations').component('tavrinAutomationNumberElementValueInput', {
  templateUrl: '/lazy-modules/tavrin.automations/number-element-value-input',
  controller: inject(['$attrs', '$injector', '$scope', 'AuthenticationService'], ($attrs, $injector, $scope, AuthenticationService) => {
    const { element$, expression$, report } = bindValueInput($scope, $attrs, $injector);
    const decimalFormat = Number(AuthenticationService.getUserSettings().decimalFormat) || decimalFormats.DECIMAL_POINT;
    const number$ = computed($scope, [expression$], (expression) => finiteOrNull(getConstantExpressionValue(expression?.number)));
    const text$ = ObservableValue<string>('');
    const getStoredText = () => String(number$.getValue() ?? '').replace('.', decimalFormat === decimalFormats.DECIMAL_COMMA ? ',' : '.');
    const showStored = () => text$.setValue(getStoredText());

    function updateNumber() {
      const numberInput = text$.getValue().trim();
      if (numberInput === getStoredText()) return;
      const parsed = numberInput ? parseNumberFromInput({ decimalFormat, numberInput, listElement: element$.getValue() }) : null;
      const number = finiteOrNull(parsed);
      if (number !== number$.getValue()) report(buildNumberElementValueExpression(number));
      showStored();
    }

    onScopeEnd($scope, number$.stream(showStored));
    $scope.$on(flushEditsEvent, updateNumber);
    expose($scope, { element$, text$, updateNumber });
  }),
});
