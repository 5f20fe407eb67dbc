import type { MarkdownIt } from 'markdown-it';

interface Tools {
  plugins: readonly ((parser: MarkdownIt) => void)[];
  /** Outside the page, links keep their URLs. */
  getAttributesForLink?: (link: { url: string }) => { href: string; target?: string };
  /** Returns the highlighted code as markup, or null for an unknown language. */
  colourCode: (code: string, language: string) => string | null;
}

const refusedSchemes = new Set(['vbscript', 'javascript', 'file']);

/** Splits a title from CSS declarations in brackets: `![Plan](plan.png "Ground floor [width: 50%]")`. The last brackets count. */
function splitTitle(text: string): { title: string; style: string } {
  let start = text.lastIndexOf('[', text.lastIndexOf(']'));
  while (start >= 0) {
    const end = text.indexOf(']', start);
    if (end > start + 1) return { title: text.slice(0, start) + text.slice(end + 1), style: text.slice(start + 1, end) };
    start = start ? text.lastIndexOf('[', start - 1) : -1;
  }
  return { title: text, style: '' };
}

/** Adds the client's Markdown dialect to the parser. The caller has to sanitize the output. */
export const makeFlavour = ({ plugins, getAttributesForLink = ({ url }) => ({ href: url }), colourCode }: Tools) =>
  function addFlavour(parser: MarkdownIt): void {
    for (const plugin of plugins) plugin(parser);
    parser.set({ linkify: true });

    const { escapeHtml, unescapeAll } = parser.utils;
    const { rules } = parser.renderer;
    const writeAttributes = (attributes: Record<string, string | undefined>) =>
      Object.entries(attributes)
        .filter(([, value]) => value !== undefined)
        .map(([name, value]) => ` ${name}="${escapeHtml(value as string)}"`)
        .join('');

    parser.validateLink = (url) => {
      // browsers ignore invisible characters in a scheme
      const plain = unescapeAll(url)
        .replace(/[\u0000-\u0020\u007f]/g, '')
        .toLowerCase();
      if (!plain.includes(':')) return true;
      const scheme = plain.slice(0, plain.indexOf(':'));
      return scheme === 'data' ? plain.startsWith('data:image/') : !refusedSchemes.has(scheme);
    };

    rules.link_open = (tokens, index) => {
      const { title, style } = splitTitle(String(tokens[index].attrGet('title') ?? ''));
      const { href, target } = getAttributesForLink({ url: String(tokens[index].attrGet('href') ?? '') });
      return `<a${writeAttributes({ href, title, rel: 'noreferrer', target, style })}>`;
    };

    rules.image = (tokens, index, options, env, renderer) => {
      const alt = renderer.renderInlineAsText(tokens[index].children ?? [], options, env);
      const { title, style } = splitTitle(String(tokens[index].attrGet('title') ?? ''));
      return `<img${writeAttributes({ src: String(tokens[index].attrGet('src') ?? ''), alt, title: title || alt, style })} />`;
    };

    rules.fence = (tokens, index) => {
      const { info, content } = tokens[index];
      const words = unescapeAll(info).split(/\s+/).filter(Boolean);
      const coloured = words[0] ? colourCode(content, words[0]) : null;
      const hasLineNumbers = words.includes('line-numbers');
      const classNames = ['tavrin-code-block', 'tavrin-code-block--multiline'];
      if (coloured !== null) classNames.push(`language-${words[0]}`);
      if (hasLineNumbers) classNames.push('tavrin-code-block--line-numbers');

      const lines = content.replace(/\n$/, '').split('\n');
      const numbers = lines.map((_, line) => `<div>${line + 1}</div>`).join('');
      const column = `<div aria-hidden="true" class="tavrin-code-block__line-numbers unselectable">${numbers}</div>`;
      return `<pre><code${writeAttributes({ class: classNames.join(' ') })}>${coloured ?? escapeHtml(content)}${hasLineNumbers ? column : ''}</code></pre>\n`;
    };

    rules.code_block = (tokens, index) =>
      `<pre><code class="tavrin-code-block tavrin-code-block--multiline">${escapeHtml(tokens[index].content)}</code></pre>\n`;
    rules.code_inline = (tokens, index) =>
      `<code class="tavrin-code-block tavrin-code-block--singleline">${escapeHtml(tokens[index].content)}</code>`;

    rules.ordered_list_open = (tokens, index, options, _, renderer) => {
      tokens[index].attrSet('start', tokens[index].attrGet('start') ?? 1);
      return renderer.renderToken(tokens, index, options);
    };

    rules.softbreak = (_tokens, _index, { breaks, xhtmlOut }) => {
      if (!breaks) return '\n';
      return xhtmlOut ? '<br />' : '<br>';
    };
  };
