import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'kelbroUiCheckbox',
  inject(['connectValueControl'], (connectValueControl) =>
    controlDirective('/lazy-modules/tavrin.controls.values/checkbox', (place) => {
      const control = connectValueControl(place, { hasEditMode: false });
      const { listElement$, listEntry$, getStored, save } = control;
      expose(control, {
        isChecked$: computed(control, [listElement$, listEntry$], () => getStored('checked') === true),
        toggleIsChecked: () => save({ checked: getStored('checked') !== true }),
      });
    }),
  ),
);
