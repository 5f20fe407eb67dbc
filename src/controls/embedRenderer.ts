import { onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

/** Shows markup that people wrote; its inline links become cards and players: `<div tavrin-embed-renderer source-html="html$">`. */
module('kelbro.ui.controls').directive(
  'tavrinEmbedRenderer',
  inject(
    ['ObservableValueFromTavgularExpression', 'TavrinEmbedRenderService', 'TavrinUrlService', 'utils'],
    (ObservableValueFromTavgularExpression, TavrinEmbedRenderService, TavrinUrlService, utils) => ({
      restrict: 'A',
      link(scope, element, attributes) {
        const html$ = ObservableValueFromTavgularExpression({ scope, expression: attributes.sourceHtml });
        const stop = html$.stream((html: unknown) => {
          element[0].innerHTML = utils.sanitizeHTML(html);
          // as links in Markdown and plain texts: the app stays in its tab
          const links: Iterable<HTMLAnchorElement> = element[0].querySelectorAll('a[href]:not([target])');
          for (const link of links) {
            if (!TavrinUrlService.isInAppUrl(link.href)) Object.assign(link, { target: '_blank', rel: 'noreferrer' });
          }
          if (element[0].querySelector('a[tavrin-inline]')) TavrinEmbedRenderService.renderHtmlContent({ element, scope });
        });
        onScopeEnd(scope, stop);
      },
    }),
  ),
);
