import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { decimalFormats } from '../../shared/constants/formats';
import { entryValueKey } from '../../shared/utils/entryValue';
import { getDecimalPattern, getFormattedNumberText, parseNumberFromInput } from '../../shared/utils/numbers';
import { controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'kelbroUiNumbertextfield',
  inject(
    ['$q', '$translate', 'AuthenticationService', 'connectValueControl', 'ControlService', 'ObservableValue'],
    ($q, $translate, AuthenticationService, connectValueControl, ControlService, ObservableValue) =>
      controlDirective('/lazy-modules/tavrin.controls.values/numbertextfield', (place) => {
        const control = connectValueControl(
          place,
          { setToReadWhenKeyboardWillHideOnIOS: true },
          { showElementName: '!*', showElementIcon: '!*' },
        );
        const { listElement$, listEntry$, getStored, save, ControlModi } = control;
        const { userSettings$ } = AuthenticationService;

        const hasNumber$ = computed(control, [listElement$, listEntry$], () => !Number.isNaN(Number.parseFloat(getStored('number'))));
        const numberText$ = computed(
          control,
          [listElement$, listEntry$, userSettings$],
          (listElement, _entry, { decimalFormat = decimalFormats.DECIMAL_POINT }) => {
            const stored = Number.parseFloat(getStored('number'));
            if (Number.isNaN(stored))
              return control.showElementName ? listElement.name : $translate.instant('CONTROLS.NUMBER.ENTER_A_NUMBER');
            const number = listElement.elementData.format?.name === 'integer' ? Math.trunc(stored) : stored;
            return getFormattedNumberText({ decimalFormat: Number(decimalFormat), number, listElement });
          },
        );

        /** The whole stored number as the user would type it. */
        function writeInput(): string {
          const number = getStored('number');
          if (number === null) return '';
          return Number(userSettings$.getValue().decimalFormat) === decimalFormats.DECIMAL_COMMA
            ? String(number).replace('.', ',')
            : String(number);
        }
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

        /** What is no number changes nothing: undefined. */
        function readInput(): number | null | undefined {
          const listElement = listElement$.getValue();
          const { currencyFormat } = listElement.elementData;
          const text = (numberInput$.getValue() ?? '').replace(currencyFormat?.symbol || /^$/, () => '').trim();
          if (!text) return null;
          if (!getDecimalPattern().test(text)) return undefined;
          const { decimalFormat = decimalFormats.DECIMAL_POINT } = userSettings$.getValue();
          return parseNumberFromInput({ decimalFormat: Number(decimalFormat), numberInput: text, listElement });
        }

        expose(control, {
          hasNumber$,
          numberText$,
          numberInput$,
          inputElement$,
          reset,
          update() {
            // a stored 0.125 must not come back as 125, so what nobody has changed is never read
            if ((numberInput$.getValue() ?? '') === untouchedInput) return $q.resolve();
            const number = readInput();
            const listElement = listElement$.getValue();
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
