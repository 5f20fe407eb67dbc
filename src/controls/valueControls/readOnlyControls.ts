import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { decimalFormats } from '../../shared/constants/formats';
import { translateFormulaError } from '../../shared/utils/entries/formulaErrors';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import { controlDirective } from './valueControl';

/** Values that the server computes or sets. */
lazyModule('tavrin.controls.values')
  .directive(
    'kelbroUiHierarchy',
    inject(['connectValueControl', 'ControlService'], (connectValueControl, ControlService) =>
      controlDirective('/lazy-modules/tavrin.controls.values/hierarchy', (place) => {
        const control = connectValueControl(place);
        expose(control, {
          text$: computed(control, [control.listElement$, control.listEntry$], (listElement, listEntry) =>
            ControlService.getDisplayStringForHierarchyValue(listEntry[ControlService.getPrimaryKey(listElement)] as string | null),
          ),
        });
      }),
    ),
  )
  .directive(
    'kelbroUiFormula',
    inject(['$translate', 'AuthenticationService', 'connectValueControl'], ($translate, AuthenticationService, connectValueControl) =>
      controlDirective('/lazy-modules/tavrin.controls.values/formula', (place) => {
        const control = connectValueControl(place);
        const { listElement$, listEntry$, getStored } = control;
        expose(control, {
          formatedFormulaValue$: computed(
            control,
            [listElement$, listEntry$, AuthenticationService.userSettings$],
            (listElement, _entry, { decimalFormat = decimalFormats.DECIMAL_POINT }) => {
              const number = Number.parseFloat(String(getStored('value')));
              return Number.isNaN(number)
                ? null
                : getFormattedNumberText({ decimalFormat: Number(decimalFormat), number, listElement }) || null;
            },
          ),
          errorMessage$: computed(control, [listElement$, listEntry$], (): string | null => {
            const message: string | null = getStored('valueErrorMessage');
            return message && translateFormulaError($translate.instant, message);
          }),
        });
      }),
    ),
  )
  .directive(
    'kelbroUiStatic',
    inject(
      ['$q', 'connectValueControl', 'ElementsTextTemplates', 'TavrinStore'],
      ($q, connectValueControl, ElementsTextTemplates, TavrinStore) =>
        controlDirective('/lazy-modules/tavrin.controls.values/static', (place) => {
          const control = connectValueControl(place);
          const { listElement$, listEntry$ } = control;
          const elementcategory$ = computed(control, [listElement$], ({ elementcategory }) => TavrinStore.getEcMap()[elementcategory]);
          expose(control, {
            elementcategory$,
            text$: computed(
              control,
              [elementcategory$, listElement$, listEntry$],
              ({ name }, element, listEntry) => ElementsTextTemplates[name]?.({ element, listEntry }) || null,
            ),
            update: () => $q.resolve(listEntry$.getValue()),
          });
        }),
    ),
  );
