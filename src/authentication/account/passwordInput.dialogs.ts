/*
 * Prepares the bindings of a password row for its template. The password lives in an observable
 * that the parent passes in, while the row adds its own state for showing the text.
 */
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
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
    ['$attrs', '$scope', '$translate', 'tavgularComponentBindings'],
    ($attrs, $scope, $translate, tavgularComponentBindings) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        password$: '=',
        label: '@',
        autocomplete: '@',
        busy$: '!$',
        focused: '!',
        onEnter: '&',
      });
      // The label must come after the spread, so that the translated text replaces the id. The
      // password starts out hidden.
      expose($scope, {
        ...bindings,
        label: $translate.instant(bindings.label),
        showPassword$: ObservableValue(false),
      });
    },
  ),
});
