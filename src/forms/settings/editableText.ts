import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { escapeMarkup } from '../../shared/utils/html';
import type { TextKey } from '../../shared/utils/texts/textPlace';

interface Bindings {
  text$: ReadOnlyObservableValue<string | null | undefined>;
  placeholder$: ReadOnlyObservableValue<string | undefined>;
  /** Shown instead of the text while it is not being edited. */
  html$: ReadOnlyObservableValue<string | undefined>;
  /** Names a text that others may change during the edit, for its draft. */
  textKey?: TextKey;
  /** Only called if the text has changed. */
  onChange(locals: { text: string; formerText: string }): unknown;
}

/** A text that can be edited in place after a click or Enter. */
lazyModule('tavrin.forms.settings').component('tavrinFormEditableText', {
  templateUrl: '/lazy-modules/tavrin.forms.settings/editable-text',
  controller: inject(
    ['$attrs', '$element', '$scope', 'tavgularComponentBindings', 'TavrinInlineEditInterface', 'TextEditing'],
    ($attrs, $element, $scope, tavgularComponentBindings, { data }, TextEditing) => {
      const { text$, placeholder$, html$, textKey, onChange } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        text$: '$',
        placeholder$: '$',
        html$: '$',
        textKey: '*',
        onChange: '&',
      });
      const stored$ = computed($scope, [text$], (text) => text ?? '');
      if (textKey)
        TextEditing.resume(textKey, stored$.getValue(), () => $element.find('[tavrin-inline-edit]').data(data.api)?.start(), true);
      expose($scope, {
        text$,
        onEditStart: () => (textKey ? { key: textKey, stored$, isOneLine: true } : { value: stored$.getValue() }),
        shownHtml$: computed(
          $scope,
          [html$, text$, placeholder$],
          (html, text, placeholder) => html ?? escapeMarkup(text || placeholder || ''),
        ),
        // false would keep the editor open
        onEditEnd: (text: string, formerText: string) => (text === formerText ? undefined : onChange({ text, formerText })),
        startOnEnter(event: JQuery.KeyDownEvent) {
          if (event.key !== 'Enter') return;
          event.preventDefault();
          jQuery(event.currentTarget).data(data.api).start();
        },
      });
    },
  ),
});
