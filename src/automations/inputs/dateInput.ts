/*
 * Lets the user set a date in an automation either as a fixed calendar date or as a date from an
 * earlier step, moved by an offset. What is shown is computed from the current expression, and an
 * edit builds a new expression with the helpers from `dateValues` and reports it. The typed offset
 * amount is the exception: it waits in `durationAmount$` until `updateDurationAmount` stores it
 * and shows the stored amount again.
 */
import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { DateEditResult } from '../../controls/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildAutomationTriggerTimestampDateElementExpression, type DateOffset } from '../../shared/automations/expressions';
import { moment } from '../../shared/dateTime';
import type { AutomationExpression } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { readNumberInput } from '../../shared/utils/readNumbers';
import type { Placeholder } from '../contracts';
import { flushEditsEvent, makeSelectDialog } from '../model/editing';
import { buildFixedDate, getOffset, isFixedDate, readFixedDate, toWholeNumber, withDate, withOffset, withoutOffset } from './dateValues';
import { bindValueInput } from './valueInput';

/**
 * The first unit is the fallback for an expression without an offset, so moving `day` from the top
 * changes that default.
 */
const units: { id: DateOffset['unit']; translateId: TextId }[] = [
  { id: 'day', translateId: 'DATE_AND_TIME.DURATION_UNITS.DAYS' },
  { id: 'week', translateId: 'DATE_AND_TIME.DURATION_UNITS.WEEKS' },
  { id: 'month', translateId: 'DATE_AND_TIME.DURATION_UNITS.MONTHS' },
  { id: 'year', translateId: 'DATE_AND_TIME.DURATION_UNITS.YEARS' },
];

lazyModule('tavrin.automations').component('tavrinAutomationDateElementValueInput', {
  templateUrl: '/lazy-modules/tavrin.automations/date-element-value-input',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'AuthenticationService', 'AutomationService', 'DateControlService', 'tavrinLazyLoad'],
    ($attrs, $injector, $scope, $translate, AuthenticationService, AutomationService, DateControlService, { makeDialog }) => {
      const { element$, expression$, expressionContext$, report } = bindValueInput($scope, $attrs, $injector);
      const offset$ = computed($scope, [expression$], getOffset);
      // The unit lives in the stored offset alone. When an amount of 0 removes the offset, the
      // chosen unit is gone too and `day` shows again.
      const unit$ = computed($scope, [offset$], (offset) => units.find(({ id }) => id === offset?.unit) ?? units[0]);
      const durationAmount$ = ObservableValue<string>('');
      const showStoredAmount = () => durationAmount$.setValue(String(offset$.getValue()?.amount ?? 0));

      function reportIfChanged(value: unknown) {
        // The helpers can return a new object with the same content, so a deep comparison is
        // needed. It keeps the flush of an untouched input from being reported as an edit.
        if (!isEqual(value, expression$.getValue())) report(value);
      }

      function updateDurationAmount() {
        // Text that is no number becomes 0, which removes the offset. For a fixed date the amount
        // shown is 0, so `withOffset` returns the expression as it is and nothing is reported.
        const amount = toWholeNumber(readNumberInput(durationAmount$.getValue(), AuthenticationService.getUserSettings().decimalFormat));
        reportIfChanged(withOffset(expression$.getValue(), { amount, unit: unit$.getValue().id }));
        // Needed when the report is skipped: with 3 stored and 3.7 typed, the amount is cut to 3,
        // the expression stays equal, and 3.7 would otherwise remain on screen.
        showStoredAmount();
      }

      onScopeEnd($scope, offset$.stream(showStoredAmount));
      $scope.$on(flushEditsEvent, updateDurationAmount);

      expose($scope, {
        isStatic$: computed($scope, [expression$], isFixedDate),
        // Switching starts afresh: the former date and its offset are not carried over.
        setExpressionType: (isStatic: boolean) =>
          report(isStatic ? buildFixedDate({}) : buildAutomationTriggerTimestampDateElementExpression()),

        formattedStaticDate$: computed($scope, [expression$], (expression) => {
          const { date, ...rest } = readFixedDate(isFixedDate(expression) ? expression : null);
          return DateControlService.getDisplayString({ startDate: date, ...rest }) || $translate.instant('CONTROLS.DATE.DATE_PLACEHOLDER');
        }),
        getStaticDateDialog() {
          const { date, endDate, ...rest } = readFixedDate(expression$.getValue());
          const dates = { date: date ? moment(date) : null, endDate: endDate ? moment(endDate) : null };
          return makeDialog(
            'tavrin.dialogs',
            'DateEditDialog',
          )({ title: element$.getValue().name, ...dates, ...rest, showReminder: false });
        },
        setStaticDate: (result: DateEditResult) => report(buildFixedDate(result)),

        formattedDynamicDate$: $scope.AsyncComputedObservableValue(
          [expression$, expressionContext$],
          async (moved, context): Promise<Placeholder | null> => {
            if (isFixedDate(moved)) return null;
            // The offset has its own controls, so the description covers the date without it.
            const expression = withoutOffset(moved);
            if (!expression) return { title: $translate.instant('NO_SELECTION'), icon: '', isUnset: true };
            return AutomationService.getDateElementExpressionPlaceholder({ expression, context });
          },
        ),
        getDynamicDateDialog: () =>
          $injector.get('SelectDateElementExpressionPlaceholderDialog')({ context: expressionContext$.getValue() }),
        setDynamicDate: (date: AutomationExpression) => reportIfChanged(withDate(expression$.getValue(), date)),

        durationAmount$,
        updateDurationAmount,
        unit$,
        getUnitDialog: () =>
          makeSelectDialog($injector, {
            key: 'id',
            titleTranslateId: 'REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER',
            options: units,
            initialOption: unit$.getValue(),
            getTitleForOption: ({ translateId }) => $translate.instant(translateId),
          }),
        // Without a stored offset the amount starts at 1, because 0 would drop the offset together
        // with the unit just chosen. Picking weeks then gives an offset of 1 week.
        setDateFunctionUnit: (unit: (typeof units)[number] | null) =>
          unit && reportIfChanged(withOffset(expression$.getValue(), { amount: offset$.getValue()?.amount ?? 1, unit: unit.id })),
      });
    },
  ),
});
