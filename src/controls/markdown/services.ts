/*
 * Registers the Markdown plugins with the injector and combines them. `TavrinFlavoredMarkdown`
 * joins the three plugins with link attributes and code colouring, and `makeMarkdownRenderer`
 * gives a function that creates a new parser with this dialect at every call.
 */
import MarkdownIt from 'markdown-it';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { unescapeHtml } from '../../shared/utils/html';
import { splitCellsForMarkdownRow } from '../../shared/utils/markdownRows';
import { colourCode, loadExtrasFor, typeset } from './extras';
import { makeFlavour } from './flavour';
import { addHighlight } from './highlight';
import { makeMathPlugin } from './math';
import { makeTablePlugin } from './table';

// `typeset` and `colourCode` are read when their factories first run, so callers await
// `loadMarkdownExtras` before they request the dialect.
lazyModule('tavrin.markdown.plugins')
  .constant('loadMarkdownExtras', loadExtrasFor)
  .factory(
    'TavrinMarkdownMath',
    inject([], () => makeMathPlugin({ unescapeHtml, typeset })),
  )
  .factory(
    'TavrinMarkdownHighlight',
    inject([], () => addHighlight),
  )
  .factory(
    'TavrinMarkdownTable',
    inject([], () => makeTablePlugin({ splitCellsForMarkdownRow })),
  )
  .factory(
    'TavrinFlavoredMarkdown',
    inject(
      ['TavrinMarkdownMath', 'TavrinMarkdownHighlight', 'TavrinMarkdownTable', 'TavrinUrlService'],
      (TavrinMarkdownMath, TavrinMarkdownHighlight, TavrinMarkdownTable, TavrinUrlService) =>
        makeFlavour({
          plugins: [TavrinMarkdownMath, TavrinMarkdownHighlight, TavrinMarkdownTable],
          // Called on the service for each link, so that `this` stays bound.
          getAttributesForLink: (link) => TavrinUrlService.getAttributesForLink(link),
          colourCode,
        }),
    ),
  )
  .factory(
    'makeMarkdownRenderer',
    inject(
      ['TavrinFlavoredMarkdown'],
      (TavrinFlavoredMarkdown) => () => new MarkdownIt({ html: true, breaks: true }).use(TavrinFlavoredMarkdown),
    ),
  );
