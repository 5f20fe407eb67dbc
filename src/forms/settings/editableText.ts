import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { escapeMarkup } from '../../shared/utils/html';

interface Bindings {
  text$: ReadOnlyObservableValue<string | null | undefined>;
  placeholder$: ReadOnlyObservableValue<string | undefined>;
  /** Shown instead of the text while it is not being edited. */
  html$: ReadOnlyObservableValue<string | undefined>;
  /** Only called if the text has changed. */
  onChange(locals: { text: string; formerText: string }): unknown;
}

/** A text that can be edited in place after a click or Enter. */
lazyModule('tavrin.forms.settings').component('tavrinFormEditableText', {
  templateUrl: '/lazy-modules/tavrin.forms.settings/editable-text',
  controller: inject(
    ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinInlineEditInterface'],
    ($attrs, $scope, tavgularComponentBindings, { data }) => {
      const { text$, placeholder$, html$, onChange } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        text$: '$',
        placeholder$: '$',
        html$: '$',
        onChange: '&',
      });
      expose($scope, {
        text$,
        shownHtml$: computed(
          $scope,
          [html$, text$, placeholder$],
          (html, text, placeholder) => html ?? escapeMarkup(text || placeholder || ''),
        ),
        onEditEnd: (text: string, formerText: string) => text !== formerText && onChange({ text, formerText }),
        startOnEnter(event: JQuery.KeyDownEvent) {
          if (event.key !== 'Enter') return;
          event.preventDefault();
          jQuery(event.currentTarget).data(data.api).start();
        },
      });
    },
  ),
});
