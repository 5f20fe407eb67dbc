/*
 * Runs the Markdown dialect as the application assembles it, from the injector's plugins to the
 * HTML. One parser is built before the tests and shared by nearly all of them; only the last test
 * makes its own, to reach options of the math plugin. The tables of cases compare exact output
 * through `render`, while the tests on URLs, scripts, tables and code look for particular elements
 * and attributes.
 */
import MarkdownIt, { type MarkdownIt as Parser } from 'markdown-it';
import { beforeAll, expect, test } from 'vitest';
import { angular } from '../../framework/angular';
import { unescapeHtml } from '../../shared/utils/html';
import { sanitize } from '../../shell/localization/sanitizer';
import { controlInjector } from '../testing/controlKit';
import { makeMathPlugin } from './math';

let parser: Parser;

// The order matters: the math factory reads `typeset` when the injector first creates it, and
// without that function the plugin registers nothing. So the extras are awaited before
// `TavrinFlavoredMarkdown` is requested.
beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/controls/markdown');
  const injector = controlInjector({
    TavrinUrlService: {
      // Paths within the application get no `target`, other addresses open in a new tab. The
      // expected links below depend on this difference.
      getAttributesForLink: ({ url }: { url: string }) => (url.startsWith('/') ? { href: url } : { href: url, target: '_blank' }),
    },
  });
  injector.loadNewModules(['tavrin.markdown.plugins']);
  await injector.get('loadMarkdownExtras')('$$ ```js');
  parser = new MarkdownIt({ html: true, breaks: true }).use(injector.get('TavrinFlavoredMarkdown'));
});

/** Returns the visible text, with formulas as "‹…›". */
function render(markdown: string): string {
  const shown = angular.element('<div>').html(parser.render(markdown));
  // KaTeX produces deeply nested markup. Reducing each displayed formula to its text lets a case
  // expect `‹a+b›`.
  shown.find('.katex-display').replaceWith((_: number, html: string) => `‹${angular.element(`<i>${html}</i>`).text()}›`);
  return shown.html().trim();
}

const inLine = (html: string) => `<p>${html}</p>`;
/**
 * `more` replaces everything after `href`. It is passed for a path such as `/lists`, which has no
 * `target`, and for a title whose bracketed part moves into `style`.
 */
const link = (href: string, text: string, more = 'title="" rel="noreferrer" target="_blank" style=""') =>
  `<a href="${href}" ${more}>${text}</a>`;

// Each case is a Markdown source and its exact HTML. In `$$\text{$a$$b$}$$ c`, the inner pair is
// at bracket depth 1 and is therefore skipped, so the formula ends at the last pair. In `$$a}b$$`,
// the depth falls below 0, which makes the opening pair plain text. The carets in `^^ a^^ ^^^b^^^
// ^^c` stay as they are because of the space after the first pair, the runs of three, and the pair
// that is never closed.
test.each([
  // formulas are enclosed in exactly two dollar signs
  ['so $$a+b$$ holds', inLine('so ‹a+b› holds')],
  ['$$a$$ at the start', inLine('‹a› at the start')],
  ['$5 or $6', inLine('$5 or $6')],
  ['$$$a$$$', inLine('$$$a$$$')],
  ['$$a}b$$', inLine('$$a}b$$')],
  ['$$\\text{$a$$b$}$$ c', inLine('‹ab› c')],
  ['open $$a', inLine('open $$a')],
  ['$$\na\n\n+b\n$$\nafter', `‹a+b›${inLine('after')}`],
  ['$$\n\n**after**', `${inLine('$$')}\n${inLine('<strong>after</strong>')}`],

  // highlighted text
  ['^^very ^^dark^^ ink^^', inLine('<mark>very <mark>dark</mark> ink</mark>')],
  ['^^a `^^` b^^', inLine('<mark>a <code class="tavrin-code-block tavrin-code-block--singleline">^^</code> b</mark>')],
  ['^^a **b**^^', inLine('<mark>a <strong>b</strong></mark>')],
  ['^^ a^^ ^^^b^^^ ^^c', inLine('^^ a^^ ^^^b^^^ ^^c')],

  // links and images
  [
    '[a](https://x.test "Plan [color: red]")',
    inLine(link('https://x.test', 'a', 'title="Plan " rel="noreferrer" target="_blank" style="color: red"')),
  ],
  ['[a](/lists)', inLine(link('/lists', 'a', 'title="" rel="noreferrer" style=""'))],
  ['see https://x.test/a', inLine(`see ${link('https://x.test/a', 'https://x.test/a')}`)],
  ['![Hall](hall.png)', inLine('<img src="hall.png" alt="Hall" title="Hall" style="">')],
  ['![a](data:image/png;base64,AA)', inLine('<img src="data:image/png;base64,AA" alt="a" title="a" style="">')],

  // line breaks and lists
  ['one\ntwo', inLine('one<br>two')],
  ['1. a', '<ol start="1">\n<li>a</li>\n</ol>'],
  ['7. a', '<ol start="7">\n<li>a</li>\n</ol>'],
])('%j', (markdown, html) => {
  expect(render(markdown)).toBe(html);
});

// The third address contains a character reference: `&#115;` is the letter s, so the scheme has to
// be judged after decoding.
test.each([
  'javascript:alert(1)',
  'JavaScript:alert(1)',
  'java&#115;cript:alert(1)',
  'vbscript:x',
  'file:///etc/passwd',
  'data:text/html,x',
])('%s becomes neither a link nor an image', (url) => {
  // The same address is tried as a link, as an image and as an autolink. It may remain visible as
  // text, so only opening tags are searched for.
  const html = parser.render(`[a](${url}) ![b](${url}) <${url}>`);
  expect(html).not.toMatch(/<(a|img)\b/);
});

test.each([
  '<img src=x onerror=alert(1)>',
  '<script>alert(1)</script>',
  '<a href="javascript:alert(1)">x</a>',
  '<iframe src="https://x.test"></iframe>',
  '![a](x.png "[background:url(javascript:alert(1))]")',
  '![a" onerror="alert(1)](x.png)',
  '[a](https://x.test "x\\" onclick=\\"alert(1)")',
  '```x"><img/src/onerror=alert(1)>\ncode\n```',
  '$$\\href{javascript:alert(1)}{x}$$',
  '|a|\n|-|\n|<svg onload=alert(1)>|',
])('%j cannot run scripts', (markdown) => {
  // Here the HTML also passes through `sanitize`, because the parser is created with `html: true`.
  // The checks then look at real elements and attributes, so that the same words in plain text do
  // not count.
  const shown = angular.element('<div>').html(sanitize(parser.render(markdown)));
  const elements = shown.find('*').toArray();
  expect(elements.filter(({ tagName }) => /script|iframe|object|embed/i.test(tagName))).toEqual([]);
  expect(
    elements.flatMap(({ attributes }) => [...attributes]).filter(({ name, value }) => /^on/i.test(name) || /javascript:/i.test(value)),
  ).toEqual([]);
});

test('a table has the columns of its separator line, and knows its source lines', () => {
  const shown = angular
    .element('<div>')
    .html(parser.render('Rooms\n\n\n| a | b | c | d | e |\n|:--|--:|:-:|---|---\n| 1 | 2 \\| 3 |\n1|2|3|4|5|6\nafter'));
  const table = shown.find('table.tavrin-markdown-table');
  expect([table.attr('data-start-line'), table.attr('data-end-line')]).toEqual(['3', '7']);
  expect(
    table
      .find('th')
      .toArray()
      .map(({ style }) => style.textAlign),
  ).toEqual(['left', 'right', 'center', '', '']);
  // The separator line defines five columns: the first row is filled up with empty cells, and the
  // sixth cell of the second row is dropped. The escaped `\|` does not split a cell.
  expect(
    table
      .find('tbody tr')
      .toArray()
      .map((row) => [...row.children].map(({ textContent }) => textContent)),
  ).toEqual([
    ['1', '2 | 3', '', '', ''],
    ['1', '2', '3', '4', '5'],
  ]);
  // This line has no `|`, so it ends the table and becomes a paragraph.
  expect(shown.find('table + p').text()).toBe('after');
  // neither code nor a heading
  expect(parser.render('    a | b\n    --|--')).toContain('<pre>');
  // `---` alone would be a valid separator line with one column. The line above it has no `|`,
  // which leaves it to the heading rule.
  expect(parser.render('Title\n---')).toContain('<h2>');
});

test('code is highlighted if its language is known, and has line numbers on request', () => {
  const draw = (info: string) =>
    angular
      .element('<div>')
      .html(parser.render(`\`\`\`${info}\nconst a = 1;\n\nb < 2\n\`\`\``))
      .find('code');
  const known = draw('js line-numbers');
  expect(known.attr('class')).toBe('tavrin-code-block tavrin-code-block--multiline language-js tavrin-code-block--line-numbers');
  expect(known.find('.hljs-keyword').text()).toBe('const');
  // The empty line in the middle is counted, the line break at the end is not.
  expect(known.find('.tavrin-code-block__line-numbers').text()).toBe('123');

  const unknown = draw('nonsense');
  expect(unknown.attr('class')).toBe('tavrin-code-block tavrin-code-block--multiline');
  // Without a known language the code is only escaped.
  expect(unknown.html()).toBe('const a = 1;\n\nb &lt; 2\n');
});

test('formulas need a delimiter with a single character, and a function that renders them', () => {
  const typeset = (formula: string) => `‹${formula}›`;
  const addMath = makeMathPlugin({ unescapeHtml, typeset });
  expect(() => new MarkdownIt().use(addMath, { delimiter: '$$' })).toThrow('invalid delimiter');
  // The formula reaches `typeset` with `&lt;` already turned back into `<`.
  expect(new MarkdownIt().use(addMath, { delimiter: '%' }).renderInline('%%a &lt; b%%')).toBe('‹a < b›');
  expect(new MarkdownIt().use(makeMathPlugin({ unescapeHtml })).renderInline('$$a$$')).toBe('$$a$$');
});
