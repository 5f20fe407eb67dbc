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

/** The browser's own way of choosing files. It is seen only by the keyboard: put it into a label. */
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
          const input = currentTarget as unknown as HTMLInputElement;
          const files = [...(input.files ?? [])];
          // so that the same file can be chosen again
          input.value = '';
          inDigest($scope, () => onChange({ files }));
        });
      },
    ),
  })

  /** On a file input: its expression gets the first chosen file as `$file`. */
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
