/*
 * Checks the filters that turn text or HTML into markup for display: shortening, highlighting of
 * search terms and linking. The tests share one injector and mostly call the filters as plain
 * functions with tables of input and expected output. The last two groups check broader
 * properties: which elements and attributes may come out of awkward input, and how long a
 * repetitive text takes.
 */
import { expect, test } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import '../testing/all';
import '../../shell/localization';
import '../../shell/url';

/**
 * `serverUrl` matches the address in one of the link cases below, which is expected to get no
 * `target` because it leads to the app itself.
 */
const injector = testInjector({
  provide: {
    globals: { appType: 'fendra', serverUrl: 'https://fendra.tavrin.test', isMobileApp: false },
    TavrinStore: {},
    tavrinIsInsideElectron: false,
    tavrinIsOnMobile: false,
  },
});
/**
 * AngularJS registers a filter as an injectable with `Filter` after its name, so it can be called
 * without a template.
 */
const highlight = injector.get('highlightMultipleFilter');
const link = injector.get('replaceUrlsWithLinksFilter');
const shorten = injector.get('shortenHtmlFilter');
const mark = (text: string) => `<span class="tavrin-highlight-match">${text}</span>`;

test('shortens HTML and closes the tags around it', () => {
  // In the third case the text has 20 characters, 14 too many. The end loses "more" and " and "
  // (9) and the empty image, so 5 remain to be cut from "bold text", plus one for the ellipsis:
  // "bol…". In the fifth, the cut would fall inside the emoji, so its first half goes too.
  const cases: [html: string, limit: number | undefined, expected: string][] = [
    ['Hello world', 5, 'Hell…'],
    ['Hello world', 11, 'Hello world'],
    ['a <b>bold text</b><img src="/x"> and <i>more</i>', 6, 'a <b>bol…</b>'],
    ['<p>abc</p><img src="/x">', 3, '<p>abc</p><img src="/x">'],
    ['ab😀cd', 4, 'ab…'],
    ['x'.repeat(501), undefined, `${'x'.repeat(499)}…`],
  ];
  for (const [html, limit, expected] of cases) expect(shorten(html, limit)).toBe(expected);
  // A comment counts as 0 characters, so the excess is 6 - 4 = 2 and not the length of the remark.
  expect(shorten(injector.get('$sce').trustAsHtml('abcdef<!-- a long remark -->'), 4)).toBe('abc…');
  expect(shorten(undefined)).toBe('');
});

test('highlights search terms', () => {
  const cases: [name: string, args: Parameters<typeof highlight>, expected: string][] = [
    ['own letter case', ['Milk and MILK', 'milk'], `${mark('Milk')} and ${mark('MILK')}`],
    ['the first term wins', ['ab', ['a', 'ab', '']], `${mark('a')}b`],
    ['a typed entity', ['a &lt; b', 'b'], `a &amp;lt; ${mark('b')}`],
    ['escaped', ['a < b', '<'], `a ${mark('&lt;')} b`],
    ['entities stay whole', ['R&D plan', ['a', 'm', 'p']], `R&amp;D ${mark('p')}l${mark('a')}n`],
    ['a term with an entity', ['R&D', 'r&d'], mark('R&amp;D')],
    ['not in tags', ['<a title="x > a">a</a>', 'a', { htmlIsAlreadyEscaped: true }], `<a title="x > a">${mark('a')}</a>`],
    ['no terms', ['<b>', []], '&lt;b&gt;'],
    ['no text', [null, 'a'], ''],
  ];
  for (const [name, args, expected] of cases) expect(highlight(...args), name).toBe(expected);
});

test('shows the parts of a long text that contain the terms', () => {
  // The text has 289 characters, more than the 200 allowed without a match. The dots keep "w5."
  // from matching in "w50.".
  const words = Array.from({ length: 60 }, (_, index) => `w${index}.`).join(' ');
  const around = (terms: string[]) => highlight(words, terms, { truncateAroundTerms: true }).replace(/<[^>]*>/g, '');
  expect(around(['w1.'])).toMatch(/^w0\. w1\. .* w11\. …$/);
  expect(around(['w30.', 'w25.'])).toMatch(/^… w15\. .* w40\. …$/);
  // The two pieces end after "w15." and start before "w40.", so an ellipsis fills the gap. The
  // second reaches the end of the text and gets none there.
  expect(around(['w5.', 'w50.'])).toMatch(/^w0\. .* w15\. … w40\. .* w59\.$/);
  expect(around(['none'])).toBe(`${words.slice(0, 197)}…`);
});

test('converts URLs, e-mail addresses and phone numbers to links', () => {
  const web = (href: string, text = href) => `<a href="${href}" rel="noreferrer" target="_blank">${text}</a>`;
  // E-mail addresses are linked only behind the last tag, so one before a web link stays text. Of
  // several phone numbers the first is linked, and "+12345" has fewer than the 7 digits required.
  const cases: [text: unknown, expected: string][] = [
    ['see www.x.com/a?b=1&c=2', `see ${web('https://www.x.com/a?b=1&amp;c=2', 'www.x.com/a?b=1&amp;c=2')}`],
    ['<https://x.com/a>', `&lt;${web('https://x.com/a')}&gt;`],
    ['https://fendra.tavrin.test/c/1', '<a href="https://fendra.tavrin.test/c/1" rel="noreferrer" >https://fendra.tavrin.test/c/1</a>'],
    ['Is it https://x.com/a.b?c&? No.', `Is it ${web('https://x.com/a.b?c&amp;')}? No.`],
    ['x.com and zoommtg://x.com/1', `x.com and ${web('zoommtg://x.com/1')}`],
    ['a@b.com https://x.com c@d.com', `a@b.com ${web('https://x.com')} <a href="mailto:c@d.com">c@d.com</a>`],
    ['call +49 30 1234567 or +49 30 7654321', 'call <a href="tel:+49 30 1234567">+49 30 1234567</a> or +49 30 7654321'],
    ['+12345', '+12345'],
    ['"R&D" is written R&amp;D', '"R&amp;D" is written R&amp;amp;D'],
    [5, ''],
  ];
  for (const [text, expected] of cases) expect(link(text)).toBe(expected);
});

test('a text in a template keeps its links to other applications', () => {
  // `linkedText` returns trusted HTML, so the custom scheme stays in `href`, while the typed tags
  // appear as text.
  const page = draw(injector, '<p tav-bind-html="text | linkedText"></p>', { text: '<b>join</b> zoommtg://x.com/1' });
  expect(page.element.text()).toBe('<b>join</b> zoommtg://x.com/1');
  expect(page.element.find('a').attr('href')).toBe('zoommtg://x.com/1');
  page.release();
});

const hostile = [
  '<img src=x onerror=alert(1)>',
  '<script>alert(1)</script>',
  'javascript://www.x.com/%0aalert(1)',
  'JaVaScRiPt:www.x.com/%0aalert(1)',
  'vbscript://x.com/a data:https://x.com/a',
  '"onmouseover=alert(1) x="@x.com',
  'https://"onmouseover=alert(1)x="@x.com/',
  '" +12345678 "@x.com',
  'https://x.com/a&quot;onmouseover=alert(1)',
  '&lt;img src=x onerror=alert(1)&gt; www.x.com',
  '&amp;quot;onmouseover=alert(1)@x.com',
  `https://x.com/'"><img src=x onerror=alert(1)>`,
];

test.each(hostile)('%s remains text or becomes a harmless link', (text) => {
  const results = {
    link: link(text),
    highlight: highlight(text, ['a', 'x', 'o', '"', '<', '=']),
    truncated: highlight(text, ['a'], { truncateAroundTerms: true }),
    shorten: shorten(text, 20),
    mentions: (injector.get as any)('highlightMentionsFilter')(`@ann ${text}`),
    markup: injector.get('utils').renderJson({ tag: 'a', classes: text, attributes: { title: text }, style: { color: text }, text }),
  };
  for (const [filter, html] of Object.entries(results)) {
    // Parsing shows which elements and attributes a browser would build. Searching the string
    // would also find harmless escaped text such as "onerror=".
    const { body } = new DOMParser().parseFromString(html, 'text/html');
    for (const element of body.querySelectorAll('*')) {
      // `IMG` and `src` are allowed because `shorten` takes its input as markup and can keep an
      // image.
      expect(['A', 'SPAN', 'B', 'IMG'], `${filter}: ${html}`).toContain(element.nodeName);
      for (const { name, value } of element.attributes) {
        expect(['href', 'rel', 'target', 'class', 'title', 'style', 'src'], `${filter}: ${html}`).toContain(name);
        if (name === 'href') expect(value).toMatch(/^(?:https:|mailto:|tel:)/);
      }
    }
  }
});

test.each(['.', ';', '&amp;', 'www.', '+1 '])('finds links in linear time in 100 KB of "%s"', (unit) => {
  // The number of repetitions depends on the unit, so that each text has about 100,000 characters:
  // "&amp;" is repeated 20,000 times.
  const text = `https://example.org/${unit.repeat(100_000 / unit.length)}x`;
  const start = performance.now();
  expect(link(text)).toContain('<a href="https://example.org/');
  // With quadratic runtime, this would take half a minute.
  expect(performance.now() - start).toBeLessThan(3000);
});
