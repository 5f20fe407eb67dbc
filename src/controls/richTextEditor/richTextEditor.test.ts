import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../binding/testing/all';
import { draw } from '../../framework/testing';
import { sanitize } from '../../shell/localization/sanitizer';
import '../../ui/shortcuts';
import '../../ui/testing/allWidgets';
import '../embedRenderService';
import '../markdownService.dialogs';
import { editorKit } from '../testing/editorKit';
import '../textfieldControlService';
import type { RichTextButtonApi } from './buttonApi';
import { numberLines, toggleBullets } from './markdownCommands';

let kit: Awaited<ReturnType<typeof editorKit>>;
let injector: typeof kit.injector;
const confirm = vi.fn(async () => true);

beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/controls/richTextEditor');
  await import('virtual:tavrin:folder:/src/controls/markdown');
  kit = await editorKit(
    { $sanitize: sanitize, fileUrl: ({ fileId }) => `https://app.test/files/${fileId}` },
    { TavrinConfirmService: { confirmAsBoolean: confirm } },
  );
  ({ injector } = kit);
});

let release = () => {};
beforeEach(() => {
  kit.results.length = 0;
  kit.opened.length = 0;
  confirm.mockClear();
});
afterEach(() => release());

type Type = 'plain' | 'html' | 'markdown';

/** Opens an editor for a text that its host stores. */
async function edit(type: Type, text: string, uploadFile?: (file: File) => unknown, hostClass = '') {
  const host = { text, type, writes: 0 };
  let api!: RichTextButtonApi;
  let merge!: (text: { text: string; textType: Type }) => void;
  const page = draw(
    injector,
    `<div class="${hostClass}"><rich-text-editor text-api="textApi" set-button-api="setApi(api)" show-buttons="true" ${uploadFile ? 'upload-file="uploadFile(file)"' : ''}></rich-text-editor></div>`,
    {
      textApi: {
        getText: () => host.text,
        setText(changed: string) {
          host.text = changed;
          host.writes += 1;
        },
        getTextType: () => host.type,
        setTextType(changed: Type) {
          host.type = changed;
        },
        onMerged(show: typeof merge) {
          merge = show;
          return () => {};
        },
      },
      setApi(changed: RichTextButtonApi) {
        api = changed;
      },
      uploadFile,
    },
  );
  release = page.release;
  await vi.waitFor(() => expect(api.isFocused()).toBe(true));
  const scope = page.element.find('.tavrin-rich-text-editor').scope() as any;
  return {
    ...page,
    host,
    merge: (merged: string) => merge({ text: merged, textType: type }),
    get api() {
      return api;
    },
    scope,
    find: (selector: string) => page.element.find(selector)[0] as HTMLElement,
    switchTo: (to: Type) => scope.switchTextType(scope.textTypeOptions.find((option: any) => option.type === to)),
  };
}

function paste(target: Element, data: Record<string, string>, files: File[] = []) {
  const clipboardData = new DataTransfer();
  for (const [type, value] of Object.entries(data)) clipboardData.setData(type, value);
  for (const file of files) clipboardData.items.add(file);
  target.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

test('numbers can be added to lines and removed again', () => {
  const cases: [lines: string[], expected: string[]][] = [
    [
      ['a', 'b'],
      ['1. a', '2. b'],
    ],
    [
      ['1. a', '2. b'],
      ['a', 'b'],
    ],
    [
      ['', 'a', '', 'b'],
      ['1. ', '2. a', '', '3. b'],
    ],
    [
      ['12. a', '1a b'],
      ['1. 12. a', '2. 1a b'],
    ],
  ];
  for (const [lines, expected] of cases) expect(numberLines(lines)).toEqual(expected);
  expect(toggleBullets(['a', '', '  b'])).toEqual(['- a', '', '  - b']);
  expect(toggleBullets(['- a', '', '  * b'])).toEqual(['a', '', '  b']);
});

test.each<Type>(['plain', 'html', 'markdown'])(
  'typing in a %s text updates the host immediately, and the focus alone changes nothing',
  async (type) => {
    const editor = await edit(type, 'one');
    expect(editor.host.writes).toBe(0);
    // clicking on the free space around the text focuses it
    const sheet = editor.find('.tavrin-rich-text-editor__text');
    sheet.style.minHeight = '200px';
    await userEvent.click(sheet, { position: { x: 2, y: 190 } });
    await userEvent.keyboard(' twwo{ArrowLeft}{Backspace}');
    // something else that asks for the focus leaves the caret alone
    editor.api.focus();
    await userEvent.keyboard('{Backspace}w');
    expect(editor.host.text.replace(/<.*?>/g, '')).toBe('one two');
    await userEvent.click(sheet, { position: { x: 2, y: 190 } });
    await userEvent.keyboard('{Enter}{Enter}three{Enter}four');
    const { convertRichText } = injector.get('TextfieldControlService');
    // removing the tags keeps the line breaks
    const text = type === 'html' ? convertRichText(editor.host.text, type, 'plain') : editor.host.text;
    expect(text).toBe('one two\n\nthree\nfour');
  },
);

test('a markdown text in a dialog does not take the focus back when the user has gone on to another field', async () => {
  const opening = edit('markdown', 'one', undefined, 'tavrin-ui-dialog');
  await vi.waitFor(() => document.querySelector<HTMLElement>('.cm-content')!.focus());
  const { element } = await opening;
  const next = document.createElement('input');
  element.append(next);
  next.focus();
  // the editor waits for the end of the dialog's animation
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(document.activeElement).toBe(next);
});

test.each<Type>(['plain', 'html', 'markdown'])('undo and redo belong to the %s editor while it has the focus', async (type) => {
  const { requestExclusiveKeyListenerAccess, hasKeyListenerAccess, releaseExclusiveKeyListenerAccess } =
    injector.get('TavrinGlobalEventService');
  requestExclusiveKeyListenerAccess('app');
  const editor = await edit(type, 'one');
  const key = (keyCode: number, more: object = {}) =>
    ({ type: 'keydown', keyCode, which: keyCode, ctrlKey: false, metaKey: false, altKey: false, shiftKey: false, ...more }) as any;
  const undo = key(90, { ctrlKey: true });
  await vi.waitFor(() => expect(hasKeyListenerAccess('app', undo)).toBe(false));
  // a plain text input handles all keys itself
  expect(hasKeyListenerAccess('app', key(65))).toBe(type !== 'plain');
  await userEvent.keyboard(' two');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.host.text).not.toContain('two');
  await userEvent.keyboard('{Control>}y{/Control}');
  expect(editor.host.text).toContain('two');
  (document.activeElement as HTMLElement).blur();
  await vi.waitFor(() => expect(hasKeyListenerAccess('app', undo)).toBe(true));
  releaseExclusiveKeyListenerAccess('app', { useTimeout: false });
});

test('switching the text type converts the text, and asks for confirmation only if formatting may be lost', async () => {
  const editor = await edit('plain', '1 < 2\n> *');
  await editor.switchTo('markdown');
  expect([editor.host.type, editor.host.text, confirm.mock.calls.length]).toEqual(['markdown', '1 < 2\n> *', 0]);
  confirm.mockResolvedValueOnce(false);
  await editor.switchTo('html');
  expect([editor.host.type, confirm.mock.calls.length]).toEqual(['markdown', 1]);
  release();

  const html = await edit('html', 'a<br><b>b</b> &lt;');
  await html.switchTo('plain');
  expect([html.host.type, html.host.text]).toEqual(['plain', 'a\nb <']);
  html.digest();
  await vi.waitFor(() => expect(html.api.isFocused()).toBe(true));
  expect(html.find('.tavrin-ui-dynamic-input').textContent).toBe('a\nb <');
  release();

  const hostile = await edit('plain', '<img src=x onerror=alert(1)><script>alert(1)</script>');
  await hostile.switchTo('html');
  expect(hostile.host.text).not.toMatch(/onerror=|<script/);
});

const insertions: [
  type: Type,
  member: 'insertLink' | 'insertImage' | 'embedExternalLink' | 'insertTavrinInline',
  answer: object,
  expected: string,
][] = [
  ['html', 'insertLink', { linkUrl: 'x.test', linkName: ' a "b" ' }, '<a href="https://x.test" target="_blank">a "b"</a>'],
  ['html', 'insertLink', { linkUrl: 'mailto:a@b.test', linkName: '' }, '<a href="mailto:a@b.test" target="_blank">mailto:a@b.test</a>'],
  ['html', 'insertLink', { linkUrl: 'https://app.test/c', linkName: 'c' }, '<a href="https://app.test/c">c</a>'],
  [
    'html',
    'insertImage',
    { linkUrl: 'x.test/"a.png', linkName: '"><script>' },
    '<img src="https://x.test/&quot;a.png" alt="&quot;&gt;&lt;script&gt;">',
  ],
  ['html', 'embedExternalLink', { linkUrl: 'https://www.x.test', linkName: '' }, 'tavrin-inline="x.test">https://www.x.test</a>'],
  ['html', 'insertTavrinInline', { linkUrl: 'https://app.test/f', linkName: 'f', isImage: true }, '<img src="https://app.test/f" alt="f">'],
  ['markdown', 'insertLink', { linkUrl: 'x.test', linkName: 'a' }, '[a](http://x.test)'],
  ['markdown', 'insertLink', { linkUrl: 'x.test/a (b) c)', linkName: '1] [a]' }, String.raw`[1\] \[a\]](http://x.test/a%20\(b\)%20c\))`],
  ['markdown', 'insertImage', { linkUrl: 'https://x.test', linkName: '' }, '![](https://x.test)'],
  ['markdown', 'embedExternalLink', { linkUrl: 'https://x.test', linkName: '' }, 'tavrin-inline="x.test">https://x.test</a>'],
];
test.each(insertions)('%s, %s: %j replaces the selection from before the dialog took the focus', async (type, member, result, expected) => {
  const editor = await edit(type, 'one two three');
  await userEvent.keyboard('{ArrowLeft>6}{Shift>}{ArrowLeft>3}{/Shift}');
  const other = document.createElement('input');
  document.body.append(other);
  kit.results.push(async () => {
    other.focus();
    return result;
  });
  const button = editor.find('button');
  await editor.api[member]!({ currentTarget: button } as any);
  expect(kit.opened[0][1]).toEqual(member === 'insertTavrinInline' ? { initialText: 'two' } : { selectedText: 'two' });
  expect(kit.opened[1]).toMatchObject({ toggleElement: button, isForm: true });
  await vi.waitFor(() => expect(editor.host.text).toContain(expected));
  expect(editor.host.text).toMatch(/one(?: |&nbsp;)<?.*[>)] three/);
  await userEvent.keyboard('!');
  expect(editor.host.text).toMatch(/[>)]! three/);
  kit.results.push(() => Promise.reject(new Error('cancelled')));
  const before = editor.host.text;
  await editor.api[member]!();
  expect(editor.host.text).toBe(before);
  other.remove();
});

test('an insertion keeps newly typed text after it, and undo reverts only the insertion', async () => {
  const editor = await edit('html', '');
  const text = () => editor.find('.tavrin-html-editor__area').textContent?.replaceAll('\u00a0', ' ');
  await userEvent.keyboard('see plan now{ArrowLeft>4}{Shift>}{ArrowLeft>4}{/Shift}');
  kit.results.push(async () => ({ linkUrl: 'https://x.test', linkName: 'the plan' }));
  await editor.api.insertLink!();
  await userEvent.keyboard('!');
  kit.results.push(async () => ({ linkUrl: 'https://x.test/a.png', linkName: '' }));
  await editor.api.insertImage!();
  await userEvent.keyboard('?');
  expect([text(), editor.find('img')?.previousSibling?.textContent]).toEqual(['see the plan!? now', '!']);
  for (let step = 0; step < 6 && editor.find('a'); step += 1) editor.api.undo!();
  expect(text()).toBe('see plan now');
});

test.each([
  ['replaces the link around the selection', 2, 'a new b'],
  ['keeps the link before the text cursor', 3, 'a oldnew b'],
  ['keeps the link behind the text cursor', 0, 'a newold b'],
])('a new link %s', async (_name, caret, expected) => {
  const editor = await edit('html', 'a <a href="https://x.test">old</a> b');
  getSelection()!.collapse(editor.find('a').firstChild!, caret);
  await new Promise((resolve) => requestAnimationFrame(resolve));
  kit.results.push(async () => ({ linkUrl: 'https://y.test', linkName: 'new' }));
  await editor.api.insertLink!();
  await vi.waitFor(() => expect(editor.host.text).toContain('new'));
  expect(editor.host.text.replace(/<.*?>/g, '')).toBe(expected);
  expect(editor.find('a a')).toBeUndefined();
});

test('HTML: the caret stays in its item or cell when changes of others are shown', async () => {
  const items = (texts: string[]) => `<ul>${texts.map((text) => `<li>${text}</li>`).join('')}</ul>`;
  const row = (texts: string[]) => `<table><tbody><tr>${texts.map((text) => `<td>${text}</td>`).join('')}</tr></tbody></table>`;
  for (const [toHtml, selector] of [
    [items, 'li'],
    [row, 'td'],
  ] as const) {
    const editor = await edit('html', toHtml(['one', 't<b>w</b>o', 'three']));
    getSelection()!.collapse(editor.element.find(selector)[1].querySelector('b')!.nextSibling, 1);
    await new Promise((resolve) => requestAnimationFrame(resolve));
    editor.merge(toHtml(['zero', 'one and more', 't<b>w</b>o', 'three!']));
    await userEvent.keyboard('?');
    expect(
      editor.element
        .find(selector)
        .get()
        .map(({ textContent }) => textContent),
    ).toEqual(['zero', 'one and more', 'two?', 'three!']);
    release();
  }
});

test('HTML: pictures are also uploaded if the clipboard contains a text file or the name of the file', async () => {
  const upload = vi.fn(async ({ name }: File) => ({ id: 1, shortId: name, listId: 1, fileName: name }));
  const editor = await edit('html', '', upload);
  const area = editor.find('.tavrin-html-editor__area');
  const picture = (name: string) => new File(['x'], name, { type: 'image/png' });
  paste(area, {}, [picture('a.png'), new File(['x'], 'notes.txt', { type: 'text/plain' })]);
  await vi.waitFor(() => expect(editor.host.text).toMatch(/<img [^>]*alt="a\.png">.*notes\.txt<\/a>/));
  paste(area, { 'text/plain': 'b.png' }, [picture('b.png')]);
  await vi.waitFor(() => expect(editor.host.text).toContain('alt="b.png"'));
  expect(area.textContent).not.toContain('b.png');
  paste(area, { 'text/plain': 'Caption' }, [picture('c.png')]);
  await vi.waitFor(() => expect(editor.host.text).toMatch(/Caption<img [^>]*alt="c\.png">/));

  // word processors also copy the path of a temporary file, and text as a picture
  const copied = '<body><!--StartFragment--><p><img src="file:///tmp/d.png" name="Image1"/>\n</p></body>';
  paste(area, { 'text/html': copied, 'text/plain': ' ' }, [picture('d.png')]);
  await vi.waitFor(() => expect(editor.host.text).toMatch(/<img [^>]*src="\/files\/d\.png"/));
  expect(editor.host.text).not.toContain('<img>');
  paste(area, { 'text/html': '<p>Only text</p>' }, [picture('e.png')]);
  await vi.waitFor(() => expect(editor.host.text).toContain('Only text'));
  expect(upload).toHaveBeenCalledTimes(5);
});

test('HTML: pictures load from the host of the page, and keep their URL in the text', async () => {
  const picture = '<img src="https://other.test/api/v1/lists/3/files/aB3" alt="Quay">';
  const editor = await edit('html', `<p>${picture} <img src="https://x.example/a.png"></p>`);
  const sources = [...editor.find('.tavrin-html-editor__area').querySelectorAll('img')].map(({ src }) => src);
  expect(sources).toEqual(['https://app.test/api/v1/lists/3/files/aB3', 'https://x.example/a.png']);
  await userEvent.keyboard('!');
  await vi.waitFor(() => expect(editor.host.text).toContain('!'));
  expect(editor.host.text).toContain(picture);
});

test.each([
  ['Shift+Enter', '<div>one</div>', '{Shift>}{Enter}{/Shift}'],
  ['Shift+Enter', '<div><b>one</b></div>', '{Shift>}{Enter}{/Shift}'],
  ['Shift+Enter', '<p>one</p>', '{Shift>}{Enter}{/Shift}'],
  ['Shift+Enter', '<h2>one</h2>', '{Shift>}{Enter}{/Shift}'],
  ['Shift+Enter', '<ul><li>one</li></ul>', '{Shift>}{Enter}{/Shift}'],
  ['Enter', '<table><tbody><tr><td>one</td></tr></tbody></table>', '{Enter}'],
])('HTML: %s starts a new line at the end of %s, and the lines keep their order', async (_key, html, keys) => {
  const editor = await edit('html', html);
  const lines = () => injector.get('TextfieldControlService').convertRichText(editor.host.text, 'html', 'plain').split('\n');
  // an empty line stays a line when its last letter is deleted
  await userEvent.keyboard(`${keys}x{Backspace}two${keys}six`);
  expect(lines()).toEqual(['one', 'two', 'six']);
  for (let step = 0; step < 6; step++) editor.api.undo!();
  expect(editor.host.text).toBe(html);
  for (let step = 0; step < 6; step++) editor.api.redo!();

  await userEvent.keyboard('{ArrowUp}{End}{ArrowLeft}');
  paste(editor.find('.tavrin-html-editor__area'), { 'text/plain': 'PQ' });
  await vi.waitFor(() => expect(lines()).toEqual(['one', 'twPQo', 'six']));
  editor.merge(`<div>zero</div>${editor.host.text}`);
  await userEvent.keyboard('!');
  expect(lines()).toEqual(['zero', 'one', 'twPQ!o', 'six']);
});

test.each([
  ['at the end', '', '<ul><li><div>one<img></div><div>two</div></li></ul>'],
  ['before it', '{Home}{ArrowRight}', '<ul><li><div>o</div><div>twone<img></div></li></ul>'],
])(
  'HTML: a picture appears where it was pasted, although Shift+Enter has started a line %s during the upload',
  async (_place, keys, text) => {
    let finish = (_file: object) => {};
    const upload = new Promise<object>((resolve) => {
      finish = resolve;
    });
    const editor = await edit('html', '<ul><li>one</li></ul>', () => upload);
    paste(editor.find('.tavrin-html-editor__area'), {}, [new File(['x'], 'a.png', { type: 'image/png' })]);
    await userEvent.keyboard(`${keys}{Shift>}{Enter}{/Shift}two`);
    finish({ id: 1, shortId: 'a', listId: 1, fileName: 'a.png' });
    await vi.waitFor(() => expect(editor.host.text.replace(/<img[^>]*>/, '<img>').replaceAll('\n', '')).toBe(text));
  },
);

test.each([
  ['leaves its list', 'unorderedList', '<div>one</div><div>tw!o</div>'],
  ['gets a number', 'orderedList', '<ol><li><div>one</div><div>tw!o</div></li></ol>'],
] as const)('HTML: an item of two lines %s as a whole, and the caret stays', async (_change, command, changed) => {
  const html = '<ul><li>zero</li><li>one</li><li>three</li></ul>';
  const editor = await edit('html', html);
  const read = () => editor.host.text.replaceAll('\n', '');
  await userEvent.keyboard('{ArrowUp}{End}{Shift>}{Enter}{/Shift}two{ArrowLeft}');
  const before = read();
  editor.api[command]!();
  await userEvent.keyboard('!');
  expect(read()).toBe(`<ul><li>zero</li></ul>${changed}<ul><li>three</li></ul>`);
  editor.api.undo!();
  expect(read()).toBe(before);
  await userEvent.keyboard('?');
  expect(read()).toBe(before.replace('two', 'tw?o'));
});

test('HTML: commands, source view and pasted content', async () => {
  const editor = await edit('html', 'word');
  const area = editor.find('.tavrin-html-editor__area');
  await userEvent.keyboard('{Control>}a{/Control}');
  editor.api.bold!();
  await vi.waitFor(() => expect(editor.host.text).toContain('<b>word</b>'));
  editor.api.bold!();
  editor.api.orderedList!();
  await vi.waitFor(() => expect(editor.host.text).toMatch(/^<ol><li>word/));

  editor.scope.toggleSourceMode();
  const source = editor.find('textarea') as HTMLTextAreaElement;
  expect([source.value, document.activeElement, editor.api.isFocused()]).toEqual([editor.host.text, source, true]);
  await userEvent.fill(source, 'a<script>alert(1)</script><b onclick="x()">c</b>');
  expect(editor.host.text).toContain('<b>c</b>');
  editor.scope.toggleSourceMode();
  expect(editor.host.text).not.toMatch(/<script|onclick/);
  expect(area.textContent).toContain('c');

  await userEvent.keyboard('{Control>}a{/Control}');
  paste(area, { 'text/html': '<p>x<o:p>y</o:p></p><img src="x" onerror="alert(1)">', 'text/plain': 'xy' });
  await userEvent.keyboard('!');
  await vi.waitFor(() => expect(editor.host.text).toMatch(/<p>y/));
  expect(editor.host.text).not.toContain('onerror');

  const head = '<html><head><meta charset="utf-8"><title>Page</title></head>';
  await userEvent.keyboard('{Control>}a{/Control}');
  paste(area, { 'text/html': `${head}<body><!--[if mso]><xml></xml><![endif]--><p>at <time>noon</time> &lt;b&gt;</p></body></html>` });
  await vi.waitFor(() => expect(editor.host.text).toContain('noon'));
  expect(area.textContent?.trim()).toBe('at noon <b>');

  paste(area, { 'text/html': '<img src="https://x.test/a.png">' }, [new File(['x'], 'a.png', { type: 'image/png' })]);
  await vi.waitFor(() => expect(editor.host.text).toContain('<img src="https://x.test/a.png">'));

  const before = editor.host.text;
  const { x, y } = area.getBoundingClientRect();
  function drop(type: string, value: string) {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData(type, value);
    const event = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true, clientX: x + 5, clientY: y + 5 });
    area.dispatchEvent(event);
    return event.defaultPrevented;
  }
  expect([drop('text/plain', 'dropped'), editor.host.text]).toEqual([true, before]);
  expect(drop('text/html', '<i onclick="x()">dropped</i>')).toBe(true);
  await vi.waitFor(() => expect(editor.host.text).toContain('<i>dropped</i>'));
});

test.each([
  '<p>a <mark>b</mark> <tt>c</tt> <big style="color:#800000;">d</big> <label>e</label> f</p>',
  '<details open=""><summary>More</summary><p>inside</p></details><center>text</center>',
  '<p>see <video src="/a.mp4" controls=""></video> and <svg viewBox="0 0 1 1"><path d="M0 0h1"></path></svg></p>',
])('HTML: unknown tags are kept during an edit: %s', async (text) => {
  const editor = await edit('html', text);
  await userEvent.keyboard('!');
  await vi.waitFor(() => expect(editor.host.writes).toBeGreaterThan(0));
  const plain = (html: string) => html.replace(/<div>|<\/div>|<br>|\n|!/g, '').toLowerCase();
  expect(plain(editor.host.text)).toBe(plain(text));
});

test('HTML: pasted paragraphs of word processors have no empty lines or black text, and images are uploaded in their order', async () => {
  const upload = vi.fn(async ({ name }: File) => ({ id: 1, shortId: name, listId: 1, fileName: name }));
  const editor = await edit('html', '', upload);
  const area = editor.find('.tavrin-html-editor__area');
  const paragraphs = ['First', 'Second'].map((word) => `<p class=MsoNormal><span style="color:#000000">${word}</span><o:p></o:p></p>`);
  // the background of the page is removed with its text colour, but highlighted text keeps both
  const marked = `<p style="color: #222; background: #fff"><span style="background-color: yellow">Third</span></p>`;
  paste(area, { 'text/html': paragraphs.join('') + marked });
  await vi.waitFor(() => expect(editor.host.text).toContain('Third'));
  expect([...area.children].map(({ textContent }) => textContent).filter((text, index, all) => text || index < all.length - 1)).toEqual([
    'First',
    'Second',
    'Third',
  ]);
  expect(editor.host.text.match(/[-\w]*(?:color|background): ?[^;"]+/g)).toEqual(['background-color:yellow', 'color:rgb(34, 34, 34)']);

  const pictures = ['screen.png', 'second.png'];
  paste(
    area,
    {},
    pictures.map((name) => new File(['x'], name, { type: 'image/png' })),
  );
  const markup = pictures.map((name) => `<img src="/files/${name}" alt="${name}">`).join('');
  await vi.waitFor(() => expect(editor.host.text).toContain(markup));
  document.execCommand('insertText', false, 'Caption');
  await vi.waitFor(() => expect(editor.host.text).toContain(`${markup}Caption`));

  paste(area, {}, [new File(['x'], 'plan.pdf', { type: 'application/pdf' })]);
  await vi.waitFor(() => expect(editor.host.text).toMatch(/<a [^>]*>plan\.pdf<\/a>/));
});

test('HTML: list items copied from Word become nested lists without their typed markers', async () => {
  const editor = await edit('html', '');
  const item = (level: number, marker: string, text: string) =>
    `<p class=MsoListParagraph style='text-indent:-18.0pt;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
    style='font-family:Symbol;mso-list:Ignore'>${marker}<span style='font:7.0pt "Times New Roman"'>&nbsp; </span></span><![endif]>${text}</p>\n`;
  const [bullets, numbers] = [item(1, '·', 'a') + item(2, 'o', 'b') + item(1, '·', 'c'), item(1, '3.', 'd')];
  paste(editor.find('.tavrin-html-editor__area'), { 'text/html': `${bullets}${numbers}<p>end</p>` });
  await vi.waitFor(() => expect(editor.host.text).toContain('end'));
  expect(editor.host.text.replace(/\s*<\/?div>\s*|\n/g, '')).toContain(
    '<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul><ol start="3"><li>d</li></ol><p>end</p>',
  );
});

test('Markdown: the page stays where the user has scrolled to when changes of others are shown', async () => {
  const editor = await edit('markdown', 'line\n'.repeat(40));
  const pane = editor.element[0];
  pane.setAttribute('tavrin-ui-scrollpane', '');
  Object.assign(pane.style, { height: '200px', overflow: 'auto' });
  await userEvent.keyboard('{Control>}{Home}{/Control}');
  pane.scrollTop = 300;
  editor.merge(`${editor.host.text}end`);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(pane.scrollTop).toBe(300);
  await userEvent.keyboard('x');
  await vi.waitFor(() => expect(pane.scrollTop).toBeLessThan(100));
});

test('Markdown: files, embedded images and spreadsheet cells are pasted in different formats', async () => {
  const upload = vi.fn(async (file: File) => {
    if (file.name === 'bad.png') throw new Error('refused');
    return { id: 1, shortId: file.name, listId: 1, fileName: file.name, mimetype: file.type };
  });
  const editor = await edit('markdown', '', upload);
  const content = editor.find('.cm-content');
  const png = (name: string) => new File(['x'], name, { type: 'image/png' });

  paste(content, { 'text/plain': 'Caption' }, [png('a.png'), png('bad.png'), png('b.png')]);
  await vi.waitFor(() => expect(editor.host.text).toMatch(/^Caption\n!\[a\.png\]\(.*\)\n!\[b\.png\]\(.*\)\n$/));

  editor.api.execCommand!('selectAll');
  const [c, d] = ['c', 'd'].map((name) => `![${name}](data:image/png;base64,eA==)`);
  paste(content, { 'text/plain': `see ${c}${d} there` });
  await userEvent.keyboard(' too');
  await vi.waitFor(() => expect(editor.host.text).toBe('see ![c](/files/c)![d](/files/d) there too'));

  editor.api.execCommand!('selectAll');
  paste(content, {
    'text/html': '<meta name=ProgId content=Excel.Sheet><table><tr><td>1</td><td>2</td></tr></table>',
    'text/plain': '1\t2',
  });
  await userEvent.keyboard('typed');
  expect(editor.host.text).toMatch(/\|1\|2\|\s*typed$/);
});

test('Markdown: markers, lists and tables', async () => {
  const editor = await edit('markdown', 'one\ntwo');
  editor.api.execCommand!('selectAll');
  editor.api.orderedList!();
  expect(editor.host.text).toBe('1. one\n2. two');
  await userEvent.keyboard('!');
  expect(editor.host.text).toBe('1. one\n2. two!');
  editor.api.execCommand!('selectAll');
  for (const [member, marked] of [
    ['bold', '**1. one\n2. two!**'],
    ['italic', '_1. one\n2. two!_'],
    ['code', '```\n1. one\n2. two!\n```'],
  ] as const) {
    editor.api[member]!();
    expect(editor.host.text).toBe(marked);
    editor.api[member]!();
    expect(editor.host.text).toBe('1. one\n2. two!');
  }
  // the same shortcut starts and ends bold text while typing
  await userEvent.keyboard('{ArrowRight} {Control>}b{/Control}three{Control>}b{/Control} four');
  expect(editor.host.text).toBe('1. one\n2. two! **three** four');
  editor.api.execCommand!('selectAll');
  editor.api.table!();
  expect(editor.host.text).toMatch(/^\| A \| B \| C \|\n\|---\|/);
  editor.api.forceMinHeight!(300, { paddingTop: 10, paddingBottom: 10 });
  expect(editor.find('.cm-editor').offsetHeight).toBe(280);
  editor.api.forceMinHeight!('clear');
  expect(editor.find('.cm-editor').offsetHeight).toBeLessThan(280);
});

test('Markdown: Enter on an empty item ends the list, and the next line is no part of it', async () => {
  const editor = await edit('markdown', '- one');
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}two{Enter}{Enter}after{Enter}it');
  expect(editor.host.text).toBe('- one\n- two\n\nafter\nit');
  await userEvent.keyboard('{Enter}1. a{Enter}{Enter}end');
  expect(editor.host.text).toMatch(/\n1. a\n\nend$/);
});

test('the help can be searched by name and by syntax', async () => {
  await injector.get('openMarkdownHelp')();
  const scope: any = injector.get('$rootScope').$new();
  injector.invoke(kit.opened[0].controller, undefined, { $scope: scope });
  expect(scope.rows$.getValue()).toHaveLength(11);
  scope.query$.setValue('code');
  expect(scope.rows$.getValue()).toHaveLength(2);
  scope.query$.setValue('[TEXT]');
  expect(scope.rows$.getValue()).toHaveLength(1);
});
