import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'kelbroUiCheckbox',
  inject(['connectValueControl'], (connectValueControl) =>
    controlDirective('/lazy-modules/tavrin.controls.values/checkbox', (place) => {
      const control = connectValueControl(place, { hasEditMode: false });
      const { listElement$, listEntry$, getStored, save } = control;
      Object.assign(control, {
        isChecked$: control.ComputedObservableValue([listElement$, listEntry$], () => getStored('checked') === true),
        toggleIsChecked: () => save({ checked: getStored('checked') !== true }),
      });
    }),
  ),
);
