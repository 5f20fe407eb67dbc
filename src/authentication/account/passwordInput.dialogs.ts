import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

interface Bindings {
  password$: Observable<string>;
  /** A translation id. */
  label: string;
  autocomplete: string;
  busy$: ReadOnlyObservableValue<boolean>;
  focused: boolean;
  onEnter(): unknown;
}

/** Shows a row with a password input, and a button that makes the password visible. */
lazyModule('tavrin.dialogs').component('tavrinPasswordRow', {
  templateUrl: '/templates/authentication/profile/password-row',
  controller: inject(
    ['$attrs', '$scope', '$translate', 'ObservableValue', 'tavgularComponentBindings'],
    ($attrs, $scope, $translate, ObservableValue, tavgularComponentBindings) => {
      const { password$, label, autocomplete, busy$, focused, onEnter } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        password$: '=',
        label: '@',
        autocomplete: '@',
        busy$: '!$',
        focused: '!',
        onEnter: '&',
      });
      expose($scope, {
        password$,
        label: $translate.instant(label),
        autocomplete,
        busy$,
        focused,
        onEnter,
        showPassword$: ObservableValue(false),
      });
    },
  ),
});
