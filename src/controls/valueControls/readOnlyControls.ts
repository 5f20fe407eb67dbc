import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { decimalFormats } from '../../shared/constants/formats';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import { controlDirective } from './valueControl';

/** Values that the service computes or stamps. */
lazyModule('tavrin.controls.values')
  .directive(
    'kelbroUiHierarchy',
    inject(['connectValueControl', 'ControlService'], (connectValueControl, ControlService) =>
      controlDirective('/lazy-modules/tavrin.controls.values/hierarchy', (place) => {
        const control = connectValueControl(place);
        Object.assign(control, {
          text$: control.ComputedObservableValue([control.listElement$, control.listEntry$], (listElement, listEntry) =>
            ControlService.getDisplayStringForHierarchyValue(listEntry[ControlService.getPrimaryKey(listElement)] as string | null),
          ),
        });
      }),
    ),
  )
  .directive(
    'kelbroUiFormula',
    inject(['AuthenticationService', 'connectValueControl'], (AuthenticationService, connectValueControl) =>
      controlDirective('/lazy-modules/tavrin.controls.values/formula', (place) => {
        const control = connectValueControl(place);
        const { listElement$, listEntry$, getStored } = control;
        Object.assign(control, {
          formatedFormulaValue$: control.ComputedObservableValue(
            [listElement$, listEntry$, AuthenticationService.userSettings$],
            (listElement, _entry, { decimalFormat = decimalFormats.DECIMAL_POINT }) => {
              const number = Number.parseFloat(getStored('value'));
              return Number.isNaN(number)
                ? null
                : getFormattedNumberText({ decimalFormat: Number(decimalFormat), number, listElement }) || null;
            },
          ),
          errorMessage$: control.ComputedObservableValue([listElement$, listEntry$], (): string | null => getStored('valueErrorMessage')),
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
          const elementcategory$ = control.ComputedObservableValue(
            [listElement$],
            ({ elementcategory }) => TavrinStore.getEcMap()[elementcategory],
          );
          Object.assign(control, {
            elementcategory$,
            text$: control.ComputedObservableValue(
              [elementcategory$, listElement$, listEntry$],
              ({ name }, element, listEntry) => ElementsTextTemplates[name]?.({ element, listEntry }) || null,
            ),
            update: () => $q.resolve(listEntry$.getValue()),
          });
        }),
    ),
  );
