/*
 * Translates between an offset string and three inputs: amount, unit and direction. On start the
 * string is split into the inputs; from then on a change to one of them writes the whole string
 * back. The surrounding dialog sees null while the amount is unusable, which is how it knows to
 * block submitting.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { DurationUnitRecord } from '../../controls/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { splitDurationString } from '../../shared/utils/dates/durations';

const directions = {
  BEFORE: { id: 'before', translateId: 'REMINDERS.OFFSET_CONTROL.IN_ADVANCE' },
  AFTER: { id: 'after', translateId: 'REMINDERS.OFFSET_CONTROL.LATER' },
};
type Direction = typeof directions.BEFORE;

/** Edits an offset, which is positive before the date and negative after it. The offset is null while the amount is invalid. */
lazyModule('tavrin.dialogs').component('reminderOffsetControl', {
  templateUrl: '/templates/notifications/reminder-offset-control',
  bindings: { offset: '=' },
  controller: inject(
    ['$attrs', '$parse', '$scope', '$translate', 'DateControlService', 'tavrinLazyLoad'],
    function (
      this: angular.IController & { offset?: string | null },
      $attrs,
      $parse,
      $scope,
      $translate,
      { DURATION_UNITS },
      tavrinLazyLoad,
    ) {
      const { MINUTE, HOUR, DAY, WEEK, YEAR } = DURATION_UNITS;
      const units = [MINUTE, HOUR, DAY, WEEK, YEAR];
      const amount$ = ObservableValue<number | string | null>(1);
      const unit$ = ObservableValue(DAY);
      const direction$ = ObservableValue(directions.BEFORE);
      // Accepts whole numbers from 1, with leading zeros allowed: "007" passes, while "0", "1.5",
      // "-3" and an empty input fail. The limit of 15 digits keeps the value within what a number
      // holds exactly.
      const isValid$ = computed($scope, [amount$], (amount) => /^0*[1-9]\d{0,14}$/.test(String(amount)));

      const writeOffset = () => {
        // The sign carries the direction, as the amount itself is never negative. An amount of
        // "03" with AFTER is written as -3 followed by the unit.
        const sign = direction$.getValue().id === directions.AFTER.id ? -1 : 1;
        this.offset = isValid$.getValue() ? `${sign * Number(amount$.getValue())} ${unit$.getValue().value}` : null;
        // Enter may submit the dialog before the next digest
        $parse($attrs.offset).assign($scope.$parent, this.offset);
        // The inputs may change outside a digest, so one is requested to let the watches on the
        // offset notice the new value.
        $scope.$evalAsync();
      };

      this.$onInit = () => {
        // A missing or unreadable offset starts as one day before the date. For "-3 day" the
        // number is -3, which becomes the amount 3 and the direction AFTER; an amount of 0 is
        // shown as 1.
        const [number, unit] = splitDurationString(this.offset) ?? [1, DAY.value];
        amount$.setValue(Math.abs(number) || 1);
        unit$.setValue(units.find(({ value }) => value === unit) ?? DAY);
        direction$.setValue(number < 0 ? directions.AFTER : directions.BEFORE);
        // if the control is shown again after an invalid amount, it shows "1 day", so the offset must be set too
        if (!this.offset) writeOffset();
        // Subscribed after the initial values are set, so that showing a valid offset doesn't
        // rewrite it.
        onScopeEnd($scope, ObservableValue.onChange([amount$, unit$, direction$], writeOffset));
      };

      const getUnitName = (unit: DurationUnitRecord, amount: unknown) =>
        $translate.instant(unit.translateIds[Number(amount) > 1 ? 'plural' : 'singular']);
      const makeSelectDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');

      expose($scope, {
        amount$,
        unit$,
        direction$,
        isValid$,
        getUnitName,
        // An empty selection keeps the current unit, and selectDirection treats its argument
        // alike.
        selectUnit: (unit?: DurationUnitRecord | null) => unit && unit$.setValue(unit),
        selectDirection: (direction?: Direction | null) => direction && direction$.setValue(direction),
        getUnitDialog: () =>
          makeSelectDialog({
            titleTranslateId: 'REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER',
            options: units,
            key: 'value',
            initialOption: unit$.getValue(),
            // The amount is read when the title is made, so the options appear in singular or
            // plural to match it.
            getTitleForOption: (unit) => getUnitName(unit as DurationUnitRecord, amount$.getValue()),
          }),
        getDirectionDialog: () =>
          makeSelectDialog({
            titleTranslateId: 'REMINDERS.OFFSET_CONTROL.REMIND_ME',
            options: Object.values(directions),
            key: 'id',
            displayKey: 'translateId',
            translateOptions: true,
            initialOption: direction$.getValue(),
          }),
      });
    },
  ),
});
