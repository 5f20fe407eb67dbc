/*
 * Registers the settings for number and date controls. For numbers, the limits are edited as text
 * in the user's decimal format, while the control receives parsed values through writeTogether.
 * The error message needs both forms, the stored control and the typed text. Date settings add
 * nothing to the shared scope.
 */
import { isNil } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { lazyModule } from '../../framework/modules';
import { toNumberInput } from '../../shared/utils/numbers';
import { readNumberInput } from '../../shared/utils/readNumbers';
import { settingsController } from './connectSettings';

const uiTypes = [
  { id: 'number', translateId: 'ELEMENTCATEGORIES.NUMBER' },
  { id: 'range', translateId: 'SLIDER' },
] as const;

lazyModule('tavrin.forms.settings')
  .component('tavrinFormViewNumberInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/number-input',
    controller: settingsController(({ scope, control, control$, writeTogether, translate, SelectDialog }, $injector) => {
      const { decimalFormat } = $injector.get('AuthenticationService').getUserSettings();
      // A missing or unknown type falls back to the first entry, 'number'.
      const uiType$ = ObservableValue(uiTypes.find(({ id }) => id === control.uiType) ?? uiTypes[0]);
      const min$ = ObservableValue(toNumberInput(control.min, decimalFormat));
      const max$ = ObservableValue(toNumberInput(control.max, decimalFormat));
      // Text that can't be read is stored as null, the same as a limit that isn't set.
      writeTogether({ uiType: uiType$, min: min$, max: max$ }, ({ uiType, min, max }) => ({
        uiType: uiType.id,
        min: readNumberInput(min, decimalFormat) ?? null,
        max: readNumberInput(max, decimalFormat) ?? null,
      }));
      expose(scope, {
        uiType$,
        min$,
        max$,
        errorMessage$: computed(scope, [control$, min$, max$], ({ uiType, min, max }, ...typed) => {
          // The stored null no longer tells whether the text was unreadable, so the text is parsed
          // again. Then a slider needs both limits: a min of 0 counts as set, but a max of null
          // brings the message.
          if (typed.some((text) => readNumberInput(text, decimalFormat) === undefined)) return translate('FORMS.NOT_A_NUMBER');
          return uiType === 'range' && (isNil(min) || isNil(max)) ? translate('MIN_AND_MAX_REQUIRED_FOR_SLIDER') : null;
        }),
        getTypeDialog: () =>
          SelectDialog({
            titleTranslateId: 'ELEMENT_SETTINGS.TYPE',
            options: uiTypes,
            key: 'id',
            displayKey: 'translateId',
            translateOptions: true,
            initialOption: uiType$.getValue(),
          }),
      });
    }),
  })

  .component('tavrinFormViewDateInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/date-input',
    controller: settingsController(() => {}),
  });
