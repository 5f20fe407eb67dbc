import { beforeAll, expect, test, vi } from 'vitest';
import type { Injector } from '../framework/injectables';
import { textTypes } from '../shared/constants/texts';
import type { TextType } from '../shared/records';
import '../shell/localization/sanitizer';
import type { TextfieldControlService } from './contracts';
import './htmlToMarkdown.dialogs';
import './convertHtmlTableToMarkdown.dialogs';
import './markdownService.dialogs';
import './textfieldControlService';
import { controlInjector } from './testing/controlKit';

const { PLAIN, HTML, MARKDOWN } = textTypes;
let injector: Injector;
let service: TextfieldControlService;

beforeAll(async () => {
  injector = controlInjector({
    $sanitize: (await import('../shell/localization/sanitizer')).sanitize,
    TavrinUrlService: {
      getAttributesForLink: ({ url }: { url: string }) => ({ href: url }),
      fileUrl: ({ listId, fileId }: any) => `https://x.test/lists/${listId}/files/${fileId}`,
    },
    TavrinFileService: { imageUrl: ({ listId, fileId }: any) => `https://x.test/${listId}/${fileId}` },
    TavrinEmbedRenderService: { buildTavrinInlineAnchorHTML: ({ url, text }: any) => `<a tavrin-inline href="${url}">${text}</a>` },
    tavrinLazyLoad: {
      async load(name: string, names: any[]) {
        await import('virtual:tavrin:folder:/src/controls/markdown');
        (injector as any).loadNewModules([name]);
        return Object.fromEntries(names.map((wanted) => [wanted, injector.get(wanted)]));
      },
    },
  });
  service = injector.get('TextfieldControlService');
});

test('Markdown is shown as plain text until its renderer has loaded', async () => {
  expect(service.convertRichText('**a** <b>\nc', MARKDOWN, HTML)).toBe('**a** &lt;b&gt;<br>c');
  expect(service.convertRichText('# **a**\n\n- b', MARKDOWN, PLAIN, false)).toBe('a b');
  await service.loadMarkdown('$$x$$');
  expect(service.isMarkdownReady$.getValue()).toBe(true);
});

test.each<[TextType, TextType, string | null, string, keepsLinebreaks?: boolean]>([
  [HTML, PLAIN, null, ''],
  [HTML, PLAIN, 'a<br>b<br />c<BR>d', 'a\nb\ncd'],
  [HTML, PLAIN, 'a<br >b', 'a b', false],
  [HTML, PLAIN, '<p>a</p><p title="x>y">b</p>', 'ab'],
  [HTML, PLAIN, '<p>a</p><p><b>b</b>c</p>', 'a bc', false],
  [HTML, PLAIN, '1 < 2 &amp;&nbsp;&#39;<!-- <b> -->x<img alt="a', '1 < 2 & \'x<img alt="a'],
  [PLAIN, HTML, 'a\r\nb\rc', 'a<br>b<br>c'],
  [PLAIN, HTML, 'a\r\nb', 'a\r\nb', false],
  [PLAIN, MARKDOWN, 'a\nb', 'a b', false],
  [MARKDOWN, PLAIN, '**word**', 'word'],
  [MARKDOWN, PLAIN, 'a &lt; b\nc', 'a < b\nc'],
  [MARKDOWN, PLAIN, '**half** $$\\frac{1}{2} < 1$$', 'half $$\\frac{1}{2} < 1$$'],
  [MARKDOWN, HTML, 'a\nb', '<p>a b</p>\n', false],
  [HTML, PLAIN, '<table><tr><td>1</td></tr></table><div>a</div><ul><li>b<ul><li>c</li></ul></li></ul>', '1 a b c', false],
  [HTML, MARKDOWN, '<h3>Plan</h3><p>a <strong>b</strong></p><script>x</script>', '### Plan\n\na **b**'],
  [HTML, MARKDOWN, '<a href="https://x.test" title="t">a</a>', '[a | t](https://x.test)'],
  [HTML, MARKDOWN, '<a tavrin-inline="x" href="/i/1/2">a</a>', '<a tavrin-inline="x" href="/i/1/2">a</a>'],
])('from %s to %s: %j', (from, to, text, converted, keepsLinebreaks) => {
  expect(service.convertRichText(text, from, to, keepsLinebreaks)).toBe(converted);
});

test('an unknown type throws, even without a text', () => {
  expect(() => service.convertRichText(null, 'rtf' as never, PLAIN)).toThrow('Cannot convert text. Editortype is missing or incorrect.');
});

test.each([
  ['<tr><th>A</th><th>B</th></tr><tr><td>1</td><td>2</td></tr>', '|A|B|\n|--- |--- |\n|1|2|\n'],
  ['<tr></tr><tr><td> 1\t</td><td>a|b&lt;i&gt;<br>c\n d</td></tr>', '|||\n|--- |--- |\n|1|a&#124;b&lt;i>c d|\n'],
  ['', '|\n|\n'],
  ['<tr><th>A</th></tr>', 'Table could not be parsed. Error: The header must contain the same number of cells as the other rows.'],
  [
    '<tr><td>1</td></tr><tr></tr>',
    'Table could not be parsed. Error: All rows must have the same number of cells. Colspan is not supported.',
  ],
])('the table %s', (rows, markdown) => {
  expect(injector.get('convertHtmlTableToMarkdown')(`<table>${rows}</table>`)).toBe(markdown);
});

test('spreadsheet cells are pasted as a table, everything else as text', () => {
  const paste = (html: string) => {
    const clipboard = new DataTransfer();
    clipboard.setData('text/html', html);
    clipboard.setData('text/plain', 'plain');
    return injector.get('MarkdownService').extractMarkdownFromClipboard(clipboard);
  };
  const cells = '<table><tr><td>1 &lt; 2</td><td><b>x</b></td></tr><tr><td></td><td>a|b</td></tr></table>';
  expect(paste(cells)).toBe('plain');
  expect(paste(`<meta name=ProgId content=Excel.Sheet><style>td {}</style>${cells}`)).toBe('|||\n|--- |--- |\n|1 < 2|**x**|\n||a&#124;b|');
});

test('embedded images are uploaded, starting with the last one, and replaced by links', async () => {
  const markdown = injector.get('MarkdownService');
  const uploaded: string[] = [];
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const text = await markdown.uploadAndReplaceInlinedImages({
    text: 'a ![](data:image/png;base64,QUI=) b ![plan](data:image/png;base64,QUI=) c ![full](data:image/png;base64,QUI=)',
    async uploadFile(file) {
      uploaded.push(`${file.name} ${file.type} ${await file.text()}`);
      if (file.name === 'full') throw new Error('no space left');
      return { shortId: 's', listId: 1, fileName: file.name, mimetype: file.type } as never;
    },
  });
  expect(uploaded).toEqual(['full image/png AB', 'plan image/png AB', 'Image image/png AB']);
  expect(text).toBe(
    'a ![Image](https://x.test/1/s) b ![plan](https://x.test/1/s) c _STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED {"file":"full"}_',
  );
  const file = { id: 7, listId: 1, fileName: 'a.pdf', mimetype: 'application/pdf' };
  expect(markdown.getMarkdownForInlineFile({ file })).toBe('<a tavrin-inline href="https://x.test/lists/1/files/7">a.pdf</a>');
  await expect(markdown.uploadAndReplaceInlinedImages({ text: '![a](data:image/png;base64,*)', uploadFile: vi.fn() })).rejects.toThrow();
});
