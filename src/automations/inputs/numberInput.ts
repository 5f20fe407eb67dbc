/*
 * Edits a constant number as text in the number format of the user. The text is kept apart from
 * the stored number, so unfinished input can stand in the field; `updateNumber` reads it, reports
 * a changed number and then shows the stored form. A flush of pending edits runs the same update
 * and is stopped if the text is no number.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildNumberElementValueExpression, getConstantExpressionValue } from '../../shared/automations/expressions';
import { toNumberInput } from '../../shared/utils/numbers';
import { readNumberInput } from '../../shared/utils/readNumbers';
import { flushEditsEvent } from '../model/editing';
import { bindValueInput } from './valueInput';

/**
 * Does not convert: a numeric string, NaN or an infinite value counts as no number at all.
 */
const finiteOrNull = (value: unknown) => (Number.isFinite(value) ? (value as number) : null);

lazyModule('tavrin.automations').component('tavrinAutomationNumberElementValueInput', {
  templateUrl: '/lazy-modules/tavrin.automations/number-element-value-input',
  controller: inject(['$attrs', '$injector', '$scope', 'AuthenticationService'], ($attrs, $injector, $scope, AuthenticationService) => {
    const { element$, expression$, report } = bindValueInput($scope, $attrs, $injector);
    const { decimalFormat } = AuthenticationService.getUserSettings();
    const number$ = computed($scope, [expression$], (expression) => finiteOrNull(getConstantExpressionValue(expression?.number)));
    const text$ = ObservableValue<string>('');
    const getStoredText = () => toNumberInput(number$.getValue(), decimalFormat);
    const showStored = () => text$.setValue(getStoredText());

    /** Whether the user has left the input. Until then, "-" is the beginning of a number. */
    const isChecked$ = ObservableValue(false);

    // Gives undefined for text that is not acceptable as a number. The element is passed along, so
    // the outcome can depend on it as well.
    const read = () => readNumberInput(text$.getValue(), decimalFormat, element$.getValue());

    function updateNumber() {
      const number = read();
      isChecked$.setValue(number === undefined);
      // a text that is no number stays, marked as invalid
      if (number === undefined || text$.getValue().trim() === getStoredText()) return;
      // The same number in another notation is not reported, but its text is still replaced by the
      // stored form below.
      if (number !== number$.getValue()) report(buildNumberElementValueExpression(number));
      showStored();
    }

    onScopeEnd($scope, number$.stream(showStored));
    $scope.$on(flushEditsEvent, (event) => {
      updateNumber();
      // Marks the event as prevented, by which its sender can tell that this input holds text that
      // was not stored.
      if (read() === undefined) event.preventDefault();
    });
    // `read` fetches the text and the element itself. They are listed as sources so that the mark
    // disappears as soon as the text is corrected, without leaving the input again.
    const isInvalid$ = computed($scope, [isChecked$, text$, element$], (isChecked) => isChecked && read() === undefined);
    expose($scope, { element$, text$, isInvalid$, updateNumber });
  }),
});
