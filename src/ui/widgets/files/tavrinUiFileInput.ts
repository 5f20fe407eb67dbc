import type { ObservableValue } from '../../../binding/contracts';
import { inDigest } from '../../../binding/digest';
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Bindings {
  onChange: (locals: { files: File[] }) => unknown;
  accept?: string;
  allowMultiple$: ObservableValue<boolean>;
}

/** The browser's file input. It is invisible, but can be focused by keyboard, so place it inside a label. */
module('tavrin.ui')
  .component('tavrinUiFileInput', {
    template: `<input type="file" class="tavrin-ui-file-input" tav-attr="{ accept: accept, multiple: allowMultiple$ ? '' : null }" />`,
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings'],
      ($attrs, $element, $scope, tavgularComponentBindings) => {
        const { onChange, ...bindings } = tavgularComponentBindings<Bindings>($scope, $attrs, {
          onChange: '&',
          accept: '?*',
          allowMultiple$: '!$',
        });
        expose($scope, bindings);

        $element.on('change', 'input', ({ currentTarget }) => {
          const input = currentTarget as HTMLInputElement;
          const files = [...(input.files ?? [])];
          // so that the same file can be selected again
          input.value = '';
          inDigest($scope, () => onChange({ files }));
        });
      },
    ),
  })

  /** For a file input. Evaluates the expression with the first selected file as `$file`. */
  .directive(
    'onFileChange',
    inject([], () => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
        element.on('change', () => {
          const [$file] = (element[0] as HTMLInputElement).files ?? [];
          inDigest(scope, () => scope.$eval(attributes.onFileChange, { $file }));
        });
      },
    })),
  );
