import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { editRecordText } from '../../binding/texts/recordText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

interface Bindings {
  record$: ReadOnlyObservableValue<{ uuid: string; name: string; description?: string | null }>;
  /** Only called if the user has changed the text. `former` is the stored text that it is based on. */
  save(locals: { text: string; former: string }): PromiseLike<unknown>;
}

/**
 * The field for the description of a list, workspace, organization or group. It is saved when the user leaves the field. Escape asks
 * whether to save what the user has typed.
 */
lazyModule('tavrin.dialogs').component('tavrinDescriptionRow', {
  templateUrl: '/lazy-modules/tavrin.dialogs/description-row',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'tavgularComponentBindings'],
    ($attrs, $element, $injector, $scope, tavgularComponentBindings) => {
      const { record$, save } = tavgularComponentBindings<Bindings>($scope, $attrs, { record$: '<', save: '&' });
      const findField = () => $element.find('.tavrin-ui-dynamic-input');
      const { text$, end, escape } = editRecordText($scope, $injector, record$, 'description', (text, former) => save({ text, former }), {
        findField,
      });
      expose($scope, {
        text$,
        end,
        async escape() {
          if (await escape()) findField().trigger('blur');
        },
      });
    },
  ),
});
