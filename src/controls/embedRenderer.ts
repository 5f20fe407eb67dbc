import { onScopeEnd } from '../binding/screen';
import { useOwnFileUrls } from '../binding/utils/imageUrl';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

/**
 * Renders markup that users have written, and replaces its inline links by cards and players: `<div tavrin-embed-renderer
 * source-html="html$">`.
 */
module('kelbro.ui.controls').directive(
  'tavrinEmbedRenderer',
  inject(
    ['ObservableValueFromTavgularExpression', 'TavrinEmbedRenderService', 'TavrinUrlService', 'utils'],
    (ObservableValueFromTavgularExpression, TavrinEmbedRenderService, TavrinUrlService, utils) => ({
      restrict: 'A',
      link(scope, element, attributes) {
        const html$ = ObservableValueFromTavgularExpression({ scope, expression: attributes.sourceHtml });
        const stop = html$.stream((html: unknown) => {
          element[0].innerHTML = useOwnFileUrls(TavrinUrlService, utils.sanitizeHTML(html));
          // open links in a new tab, as in Markdown and plain text
          const links: Iterable<HTMLAnchorElement> = element[0].querySelectorAll('a[href]');
          for (const link of links) {
            const isInApp = TavrinUrlService.isInAppUrl(link.href);
            // the app has no page for a file, and its server reads the URL of a published list from the referrer
            if (isInApp && link.pathname.startsWith('/api/')) Object.assign(link, { target: '_blank', rel: 'noopener' });
            else if (!isInApp && !link.target) Object.assign(link, { target: '_blank', rel: 'noreferrer' });
          }
          if (element[0].querySelector('a[tavrin-inline]')) TavrinEmbedRenderService.renderHtmlContent({ element, scope });
        });
        onScopeEnd(scope, stop);
      },
    }),
  ),
);
