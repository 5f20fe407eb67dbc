import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { decimalFormats } from '../../shared/constants/formats';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import { connectLineEdit } from './lineEdit';
import { type ControlLabel, controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'kelbroUiNumbertextfield',
  inject(
    ['$injector', '$translate', 'AuthenticationService', 'connectValueControl'],
    ($injector, $translate, AuthenticationService, connectValueControl) =>
      controlDirective('/lazy-modules/tavrin.controls.values/numbertextfield', (place) => {
        const control = connectValueControl<ControlLabel>(
          place,
          { setToReadWhenKeyboardWillHideOnIOS: true },
          { showElementName: '!*', showElementIcon: '!*' },
        );
        const { listElement$, listEntry$, getStored } = control;
        const { input$: numberInput$, ...edit } = connectLineEdit($injector, control);

        const hasNumber$ = computed(
          control,
          [listElement$, listEntry$],
          () => !Number.isNaN(Number.parseFloat(String(getStored('number')))),
        );
        const numberText$ = computed(
          control,
          [listElement$, listEntry$, AuthenticationService.userSettings$],
          (listElement, _entry, { decimalFormat = decimalFormats.DECIMAL_POINT }) => {
            const number = Number.parseFloat(String(getStored('number')));
            if (Number.isNaN(number))
              return control.showElementName ? listElement.name : $translate.instant('CONTROLS.NUMBER.ENTER_A_NUMBER');
            return getFormattedNumberText({ decimalFormat: Number(decimalFormat), number, listElement });
          },
        );
        expose(control, { ...edit, hasNumber$, numberText$, numberInput$ });
      }),
  ),
);
