/*
 * Lets the user change the rules for the workload without storing them itself. Current values come
 * in through rules$, and changes go out through onChange, which receives just the rule that
 * changed. The hours are saved while the user types, so the controller remembers the value from
 * before typing and returns to it when the text is not usable.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { toNumberInput } from '../../shared/utils/numbers';
import { readNumberInput } from '../../shared/utils/readNumbers';
import type { WorkloadRules } from './workload';

interface Bindings {
  rules$: ReadOnlyObservableValue<WorkloadRules>;
  /**
   * The changes hold a single key, so the receiver has to merge them into the existing rules.
   */
  onChange(locals: { changes: Partial<WorkloadRules> }): void;
}

/** Sets the working days and the working hours per day, from which the workload is calculated. */
lazyModule('tavrin.viewModi.timeAxis').component('tavrinWorkloadSettings', {
  templateUrl: '/templates/viewModi/timeAxis/workload-settings',
  controller: inject(
    ['$attrs', '$scope', 'AuthenticationService', 'tavgularComponentBindings'],
    ($attrs, $scope, AuthenticationService, tavgularComponentBindings) => {
      const { rules$, onChange } = tavgularComponentBindings<Bindings>($scope, $attrs, { rules$: '<', onChange: '&' });
      const { decimalFormat } = AuthenticationService.getUserSettings();
      const getCapacity = () => rules$.getValue().maxWorkloadPerDayAndUser;
      // Filled once from the rules. Later changes to rules$ do not rewrite the text, so saving
      // during typing does not disturb the input.
      const capacity = { hours: toNumberInput(getCapacity(), decimalFormat), isInvalid: false };
      let beforeTyping = getCapacity();
      expose($scope, {
        rules$,
        toggle: (key: 'excludeSaturdays' | 'excludeSundays') => onChange({ changes: { [key]: !rules$.getValue()[key] } }),
        capacity,
        startTyping() {
          // Must run before the first saveCapacity of an edit. By the second character, rules$
          // already holds a half-typed number.
          beforeTyping = getCapacity();
        },
        saveCapacity(typed: string) {
          const hours = readNumberInput(typed, decimalFormat);
          // Undefined stands for text that cannot be read. An empty input gives null, which Number
          // turns into 0, so it is not invalid but falls back to the earlier value below.
          capacity.isInvalid = hours === undefined || Number(hours) < 0;
          // "1:30" is not valid, but began with a 1
          onChange({ changes: { maxWorkloadPerDayAndUser: capacity.isInvalid ? beforeTyping : (hours ?? beforeTyping) } });
        },
      });
    },
  ),
});
