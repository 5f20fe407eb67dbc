import type { ObservableValue } from '../../../binding/contracts';
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Bindings {
  query$: ObservableValue<string>;
  loading$: ObservableValue<boolean>;
}

/** A row that filters the content of a dialog. It binds any input inside of it to the query. */
module('tavrin.ui').component('tavrinUiSearch', {
  transclude: true,
  templateUrl: '/templates/tavrinUi/tavrin-ui-search',
  controller: inject(
    ['$scope', '$element', '$attrs', '$timeout', 'attachTavModel', 'tavgularComponentBindings'],
    function (this: angular.IController, $scope, $element, $attrs, $timeout, attachTavModel, tavgularComponentBindings) {
      const { query$, loading$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { query$: '=tavModel', loading$: '!$' });
      expose($scope, { query$, loading$, clear: () => query$.setValue('') });

      this.$postLink = () =>
        $timeout(
          () => {
            const inputs = $element.find('input') as JQuery<HTMLInputElement>;
            if (inputs.length === 0) console.warn('tavrinUiSearch: Input element could not be found.');
            for (const input of inputs) {
              // the user may have typed before this code runs
              if (input.type !== 'checkbox' && input.value) query$.setValue(input.value);
              attachTavModel({ scope: $scope, element: $element.find(input), model$: query$ });
            }
          },
          0,
          false,
        );
    },
  ),
});
