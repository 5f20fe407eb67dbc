import { expect, test } from 'vitest';
import { testInjector } from '../framework/testing';
import './htmlToMarkdown.dialogs';
import './markdownToHtml';

const tables: string[] = [];
const injector = testInjector({
  modules: ['kelbro.ui.controls'],
  provide: {
    convertHtmlTableToMarkdown: (html: string) => {
      tables.push(html);
      return '| table |';
    },
    TextfieldControlService: { convertRichText: (text: string, from: string, to: string) => `${from}>${to}: ${text}` },
  },
});

test.each([
  ['<p>Before</p><h3>A <b>title</b></h3><p>After</p>', 'Before\n\n### A **title**\n\nAfter'],
  ['text<h1>Title</h1>more', 'text\n# Title\nmore'],
  ['<a href="https://a.example/x" title="More">Link</a>', '[Link | More](https://a.example/x)'],
  ['<a href="https://a.example/x">Link</a> <a>no address</a>', '[Link](https://a.example/x) no address'],
  ['<a tavrin-inline="" href="https://a.example">embedded</a>', '<a tavrin-inline="" href="https://a.example">embedded</a>'],
  ['a<script>alert(1)</script><style>p {}</style>b', 'ab'],
  // formats that Markdown lacks stay as HTML, with converted content
  ['<div><u>under <b>bold</b></u> <span style="color: red">red</span></div>', '<u>under **bold**</u> red'],
  // text that looks like a tag stays text
  ['<p>List&lt;String&gt; and 1 &lt; 2</p>', 'List&lt;String> and 1 < 2'],
])('%s becomes %s', (html, markdown) => {
  expect(injector.get('convertHtmlToMarkdown')(html)).toBe(markdown);
});

test('tables keep all cells, including empty ones, for the table converter', () => {
  const html = '<table><tbody><tr><td><b>a</b></td><td></td></tr></tbody></table>';
  expect(injector.get('convertHtmlToMarkdown')(`x${html}y`)).toBe('x\n\n| table |\n\ny');
  expect(tables[0]!.replace(/\s/g, '')).toBe('<table><tbody><tr><td>**a**</td><td></td></tr></tbody></table>');
});

test('only texts are rendered as Markdown', () => {
  const toHtml = injector.get('$filter')('markdownToHtml') as unknown as (value: unknown) => string;
  expect([toHtml('a'), toHtml(5), toHtml(null)]).toEqual(['markdown>html: a', '', '']);
});
