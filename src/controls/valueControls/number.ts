import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { decimalFormats } from '../../shared/constants/formats';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { getFormattedNumberText, readNumberInput, toNumberInput } from '../../shared/utils/numbers';
import { type ControlLabel, controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'kelbroUiNumbertextfield',
  inject(
    ['$q', '$translate', 'AuthenticationService', 'connectValueControl', 'ControlService'],
    ($q, $translate, AuthenticationService, connectValueControl, ControlService) =>
      controlDirective('/lazy-modules/tavrin.controls.values/numbertextfield', (place) => {
        const control = connectValueControl<ControlLabel>(
          place,
          { setToReadWhenKeyboardWillHideOnIOS: true },
          { showElementName: '!*', showElementIcon: '!*' },
        );
        const { listElement$, listEntry$, getStored, save, ControlModi } = control;
        const { userSettings$ } = AuthenticationService;

        const hasNumber$ = computed(
          control,
          [listElement$, listEntry$],
          () => !Number.isNaN(Number.parseFloat(String(getStored('number')))),
        );
        const numberText$ = computed(
          control,
          [listElement$, listEntry$, userSettings$],
          (listElement, _entry, { decimalFormat = decimalFormats.DECIMAL_POINT }) => {
            const number = Number.parseFloat(String(getStored('number')));
            if (Number.isNaN(number))
              return control.showElementName ? listElement.name : $translate.instant('CONTROLS.NUMBER.ENTER_A_NUMBER');
            return getFormattedNumberText({ decimalFormat: Number(decimalFormat), number, listElement });
          },
        );

        const writeInput = () => toNumberInput(getStored('number'), userSettings$.getValue().decimalFormat);
        const numberInput$ = ObservableValue<string | null>(writeInput());
        const inputElement$ = ObservableValue<JQLite | null>(null);
        let untouchedInput = writeInput();

        function reset() {
          untouchedInput = writeInput();
          numberInput$.setValue(untouchedInput);
        }
        control.controlMode$.onChange((mode) => {
          if (mode === ControlModi.EDIT) reset();
        });

        expose(control, {
          hasNumber$,
          numberText$,
          numberInput$,
          inputElement$,
          reset,
          update() {
            // do not parse an unchanged input: a stored 0.125 could be read as 125 in another number format
            if ((numberInput$.getValue() ?? '') === untouchedInput) return $q.resolve();
            const listElement = listElement$.getValue();
            const number = readNumberInput(numberInput$.getValue() ?? '', userSettings$.getValue().decimalFormat, listElement);
            const isDirty =
              number !== undefined &&
              ControlService.isControlDirty(listElement, listEntry$.getValue(), { [entryValueKey(listElement, 'number')]: number });
            return isDirty ? save({ number }) : $q.resolve();
          },
          focusMe: () => inputElement$.getValue()?.trigger('focus'),
        });
      }),
  ),
);
