import { onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

/** Shows markup that people wrote; its inline links become cards and players: `<div tavrin-embed-renderer source-html="html$">`. */
module('kelbro.ui.controls').directive(
  'tavrinEmbedRenderer',
  inject(
    ['ObservableValueFromTavgularExpression', 'TavrinEmbedRenderService', 'utils'],
    (ObservableValueFromTavgularExpression, TavrinEmbedRenderService, utils) => ({
      restrict: 'A',
      link(scope, element, attributes) {
        const html$ = ObservableValueFromTavgularExpression({ scope, expression: attributes.sourceHtml });
        const stop = html$.stream((html: unknown) => {
          element[0].innerHTML = utils.sanitizeHTML(html);
          if (element[0].querySelector('a[tavrin-inline]')) TavrinEmbedRenderService.renderHtmlContent({ element, scope });
        });
        onScopeEnd(scope, stop);
      },
    }),
  ),
);
