import { ObservableValue } from '../binding/observableValue';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ControlMode, ValueControlScope } from './contracts';

const DATA_SCOPE = 'control-scope';

// Registered with the page rather than in a lazy module, because every value control calls it.
module('tavrin.collection.entry').factory(
  'EntryServiceArrowNavigation',
  inject([], () => {
    const ControlModi = { READ: 'read', SELECTED: 'selected', EDIT: 'edit' } as const;

    return {
      ControlModi,
      DATA_SCOPE,
      selectedControl: null,

      initControl(scope, element, options) {
        const control = scope as ValueControlScope;
        control.ControlModi = ControlModi;
        control.controlMode$ = ObservableValue<ControlMode>(ControlModi.READ);
        control.controlOptions = {
          handlesVertical: true,
          handlesEnter: false,
          hasEditMode: true,
          setToReadWhenKeyboardWillHideOnIOS: false,
          ...options,
        };
        element.find('.tavrin-control').data(DATA_SCOPE, scope);
      },
    };
  }),
);
