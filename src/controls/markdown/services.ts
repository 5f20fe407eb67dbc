import hljs from 'highlight.js/lib/common';
import katex from 'katex';
import MarkdownIt from 'markdown-it';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { unescapeHtml } from '../../shared/utils/html';
import { splitCellsForMarkdownRow } from '../../shared/utils/markdownRows';
import { makeFlavour } from './flavour';
import { addHighlight } from './highlight';
import { makeMathPlugin } from './math';
import { makeTablePlugin } from './table';

const typeset = (formula: string, displayMode: boolean) =>
  katex.renderToString(formula, { displayMode, output: 'html', throwOnError: false, strict: 'ignore' });

const colourCode = (code: string, language: string) => (hljs.getLanguage(language) ? hljs.highlight(code, { language }).value : null);

lazyModule('tavrin.markdown.plugins')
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
