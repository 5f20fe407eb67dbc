import MarkdownIt from 'markdown-it';
import TurndownService from 'turndown';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.markdown.plugins')
  .factory(
    'convertHtmlToMarkdown',
    inject(['convertHtmlTableToMarkdown'], (convertHtmlTableToMarkdown) => {
      const converter = new TurndownService({ headingStyle: 'atx', codeBlockStyle: 'fenced' });
      // the rule that was added last is tried first
      converter
        .addRule('rows', { filter: 'tr', replacement: (content) => `<tr>${content}</tr>` })
        .addRule('cells', {
          filter: ['th', 'td'],
          // their content is markdown by now, whatever it looks like
          replacement(content, { nodeName }) {
            const tag = nodeName.toLowerCase();
            return `<${tag}>${content.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</${tag}>`;
          },
        })
        .addRule('styles and scripts', { filter: ['style', 'script'], replacement: () => '' })
        .addRule('links', {
          filter: 'a',
          replacement(content, node) {
            const link = node as HTMLAnchorElement;
            const address = link.getAttribute('href');
            if (!address) return content;
            return `[${content}${link.title ? ` | ${link.title}` : ''}](${address})`;
          },
        })
        .addRule('inline anchors', {
          filter: (node) => node.nodeName === 'A' && node.hasAttribute('tavrin-inline'),
          replacement: (_, node) => (node as HTMLElement).outerHTML,
        })
        .addRule('headings', {
          filter: ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'],
          replacement: (content, node) => `${'#'.repeat(Number(node.nodeName[1]))} ${content}\n`,
        })
        .addRule('tables', { filter: 'table', replacement: (content) => convertHtmlTableToMarkdown(`<table>${content}</table>`) });
      return (html: string) => converter.turndown(html);
    }),
  )
  .factory(
    'makeMarkdownConverter',
    inject(['convertHtmlToMarkdown', 'TavrinFlavoredMarkdown'], (convertHtmlToMarkdown, TavrinFlavoredMarkdown) => () => {
      const renderer = new MarkdownIt({ html: true, breaks: true }).use(TavrinFlavoredMarkdown);
      return { toHtml: (text: string) => renderer.render(text), fromHtml: convertHtmlToMarkdown };
    }),
  );
