import TurndownService from 'turndown';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';

/** These only group their content. Inside them, Markdown would be shown as plain text. */
const groups = /^(SPAN|FONT)$/;
const partsOfTables = /^(CAPTION|COLGROUP|COL|THEAD|TBODY|TFOOT|TR|TH|TD)$/;

/** Returns the element's own tags around its converted content. */
function wrap(content: string, element: HTMLElement): string {
  const tags = (element.cloneNode(false) as HTMLElement).outerHTML;
  const end = tags.lastIndexOf('</');
  return end < 0 ? tags : tags.slice(0, end) + content + tags.slice(end);
}

lazyModule('tavrin.dialogs').factory(
  'convertHtmlToMarkdown',
  inject(['$injector'], ($injector) => {
    const converter = new TurndownService({
      defaultReplacement: (content, node: HTMLElement & { isBlock?: boolean }) => {
        if (partsOfTables.test(node.nodeName)) return wrap(content, node);
        if (node.isBlock) return `\n\n${content}\n\n`;
        return groups.test(node.nodeName) ? content : wrap(content, node);
      },
    });
    const { escape: escapeMarks } = converter;
    // text that looks like a tag stays text
    converter.escape = (text) => escapeMarks(text).replace(/<(?=[a-z/!?])/gi, '&lt;');

    converter
      .addRule('table', {
        filter: 'table',
        replacement: (content) => `\n\n${$injector.get('convertHtmlTableToMarkdown')(`<table>${content}</table>`)}\n\n`,
      })
      .addRule('heading', {
        filter: ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'],
        replacement: (content, { nodeName }) => `\n${'#'.repeat(Number(nodeName[1]))} ${content}\n`,
      })
      .addRule('link', {
        filter: 'a',
        replacement(content, node) {
          const link = node as HTMLAnchorElement;
          if (link.hasAttribute('tavrin-inline')) return link.outerHTML;
          const url = link.getAttribute('href');
          if (!url) return content;
          return `[${content}${link.title && ` | ${link.title}`}](${url})`;
        },
      })
      .remove(['style', 'script']);

    return (html) => converter.turndown(html);
  }),
);
