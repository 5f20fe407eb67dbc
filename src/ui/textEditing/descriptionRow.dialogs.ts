import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { replaceText } from '../../binding/texts/replaceText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TextEdit, TextValue } from '../contracts';

interface Bindings {
  record$: ReadOnlyObservableValue<{ uuid: string; description?: string | null }>;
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
    ['$attrs', '$element', '$scope', 'tavgularComponentBindings', 'TextEditing', 'utils'],
    ($attrs, $element, $scope, tavgularComponentBindings, TextEditing, utils) => {
      const { record$, save } = tavgularComponentBindings<Bindings>($scope, $attrs, { record$: '<', save: '&' });
      const getKey = () => `${record$.getValue().uuid}_description`;
      const stored$ = computed($scope, [record$], ({ description }) => description ?? '');
      /** The stored text, or the one that was saved last until the store has published it. */
      const saved$ = ObservableValue(stored$.getValue());
      const text$ = ObservableValue(saved$.getValue());
      /** Exists while the user is in the field, and until the text is saved or discarded. */
      let edit: TextEdit | undefined;
      let isEnding = false;
      const findField = () => $element.find('.tavrin-ui-dynamic-input');

      async function saveText({ text }: TextValue, former: TextValue) {
        saved$.setValue(text);
        try {
          await save({ text, former: former.text });
        } catch {
          // The user has discarded the change, or was offered its text.
          if (saved$.getValue() === text) saved$.setValue(stored$.getValue());
        }
      }

      function startEdit(): TextEdit {
        edit ??= TextEditing.start($scope, {
          key: getKey(),
          stored$: saved$,
          show({ text }) {
            replaceText(utils, findField(), text);
            text$.setValue(text);
          },
          // the field may be left and used again before the server has responded
          save: (text, former) => void saveText(text, former),
        });
        return edit;
      }

      async function end(ending: Promise<boolean>) {
        const before = text$.getValue();
        isEnding = true;
        const hasEnded = await ending;
        isEnding = false;
        if (!hasEnded) {
          findField().trigger('focus');
          return;
        }
        const text = text$.getValue();
        edit = undefined;
        text$.setValue(saved$.getValue());
        // the user has continued before the changes of others were merged
        if (text !== before) text$.setValue(text);
      }

      text$.onChange((text) => (edit || text !== saved$.getValue()) && startEdit().setText({ text }));
      onScopeEnd(
        $scope,
        // the field disappears with the right to change the record; the data SDK then offers the refused text
        () => void edit?.end(),
        stored$.onChange(saved$.setValue),
        saved$.onChange((text) => edit || text$.setValue(text)),
        // an organization may still be loading
        ObservableValue.when(
          record$,
          ({ uuid }) => Boolean(uuid),
          () => TextEditing.resume(getKey(), saved$.getValue(), () => findField().trigger('focus')),
        ),
      );

      expose($scope, {
        text$,
        onFocus() {
          const { text } = startEdit().getText();
          if (text === text$.getValue()) return;
          text$.setValue(text);
          // a draft has replaced the text, and with it the caret
          utils.placeCaretAtEndOfContentEditableElement(findField());
        },
        onBlur: () => edit && !isEnding && void end(edit.end()),
        async onEscape() {
          if (edit) await end(edit.escape());
          if (!edit) findField().trigger('blur');
        },
      });
    },
  ),
});
