/*
 * Keeps the current colour in an observable for the template and creates the selection dialog on
 * demand. A chosen colour comes back through `select`, which updates the observable and then tells
 * the parent.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Bindings {
  /**
   * The colour arrives as the local `args`, so a template writes on-change="onChange(args)".
   */
  onChange: (locals: { args: { colorHex: string } }) => unknown;
  initialColor: string | undefined;
  extendedPicker: boolean;
}

/** Shows a colour, and opens the colour selection on click. */
module('tavrin.ui').component('tavrinUiColorPicker', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-color-picker',
  controller: inject(
    ['$attrs', '$scope', 'TavrinControlsShared', 'TavrinUiColorSelectDialog', 'tavgularComponentBindings'],
    ($attrs, $scope, { categoryColors }, TavrinUiColorSelectDialog, tavgularComponentBindings) => {
      const { onChange, initialColor, extendedPicker } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        onChange: '&',
        initialColor: '*',
        extendedPicker: '!',
      });
      // Read once at the start. An empty string also falls back to the first palette colour.
      const color$ = ObservableValue<string>(initialColor || categoryColors[0].colorHex);

      expose($scope, {
        color$,
        getDialog: () => TavrinUiColorSelectDialog({ extendedPicker }),
        // The observable changes first, so a handler that reads it already finds the new colour.
        select(colorHex: string) {
          color$.setValue(colorHex);
          onChange({ args: { colorHex } });
        },
      });
    },
  ),
});
