/*
 * Checks the sanitizer in three ways. A table compares inputs with their exact output, a second
 * test parses the output of hostile markup as a browser does and looks at the resulting elements,
 * and the last one limits the time for long, malformed input. The exact strings also fix details
 * such as the spacing in styles and the way entities are written.
 */
import { expect, test } from 'vitest';
import { quietTimeOf } from '../../../tests/fixtures/speed';
import { sanitize } from './sanitizer';

/**
 * The semicolon in this URL matters: a style must not be split there. The same URL is kept as the
 * source of a picture, but not as the target of a link.
 */
const image = 'data:image/png;base64,iVBORw0KGgo=';

test.each([
  // texts
  ['', ''],
  [null, ''],
  [5, '5'],
  ['R&D, a &lt; b', 'R&D, a &lt; b'],
  ['1 < 2 > 0 <3 </3 <', '1 &lt; 2 &gt; 0 &lt;3 &lt;/3 &lt;'],
  ['<b>bold</b> R&D <!-- gone --> <br/>', '<b>bold</b> R&amp;D  <br>'],
  // elements
  ['<script>alert("<b>")</script>', '&lt;script&gt;alert("&lt;b&gt;")&lt;/script&gt;'],
  ['<SCRIPT src=//x><i>a</i>', '&lt;SCRIPT src=//x&gt;&lt;i&gt;a&lt;/i&gt;'],
  ['<p>a<iframe src="x"></iframe></p>', '<p>a&lt;iframe src="x"&gt;&lt;/iframe&gt;</p>'],
  ['<b>a</b><style>body { display: none }</style>b<style>c', '<b>a</b>b'],
  ['<fieldset><legend>a</legend><label for="x">b</label></fieldset>', '<fieldset><legend>a</legend><label>b</label></fieldset>'],
  ['<ol start="3"><li>a</li></ol>', '<ol start="3"><li>a</li></ol>'],
  ['<p data-start-line="1" data-other="2" id="x">a</p>', '<p data-start-line="1">a</p>'],
  ['<b onclick="alert(1)" class="x">a</b>', '<b class="x">a</b>'],
  ['<img src=x onerror=alert(1)//', '&lt;img src=x onerror=alert(1)//'],
  ['<img src="/a.png" alt="&quot;>&lt;script>">', '<img src="/a.png" alt="&quot;&gt;&lt;script&gt;">'],
  ['<svg viewBox="0 0 9 9"><path d="M1 1" onload="x"/><script>a</script></svg>', /^<svg viewBox="0 0 9 9"><path d="M1 1"><\/path>/],
  // links and pictures
  ['<a href="https://a.example?b&amp;c" target="_blank">a</a>', '<a href="https://a.example?b&amp;c" target="_blank">a</a>'],
  ['<a href="/c/abc" tavrin-inline="entry:5">a</a>', '<a href="/c/abc" tavrin-inline="entry:5">a</a>'],
  ['<a href="#">a</a><a href="Mailto:a@b.example">b</a>', '<a href="#">a</a><a href="Mailto:a@b.example">b</a>'],
  ['<a href="javascript:alert(1)">a</a>', '<a href="">a</a>'],
  ['<a href=" jAva&#9;scr&#x0A;ipt&colon;alert(1)">a</a>', '<a href="">a</a>'],
  ['<a href="\u0001vbscript:x">a</a><a href="notes:x">b</a>', '<a href="">a</a><a href="">b</a>'],
  [`<a href="${image}">a</a><img src="${image}">`, `<a href="">a</a><img src="${image}">`],
  ['<img src="data:text/html,x">', '<img src="">'],
  // styles
  ['<b style="position: absolute; color: red">a</b>', '<b style="color:red;">a</b>'],
  ['<b style="position: Relative; top: 1px; z-index: 9">a</b>', '<b style="position:Relative; top:1px;">a</b>'],
  ['<b style="color: red; width: exp ression (1)">a</b>', '<b style="">a</b>'],
  ['<b style="background: url(java\nscript:x)">a</b>', '<b style="">a</b>'],
  ["<b style='color: \"a\n; position: fixed; /**/position: fixed'>a</b>", '<b style="color:&quot;a;">a</b>'],
  [`<b style="background: url(${image}) ; color: red">a</b>`, `<b style="background:url(${image}); color:red;">a</b>`],
])('%s becomes %s', (html, expected) => {
  // A pattern is used where only the start of the output is fixed, as for the script inside the
  // SVG image.
  if (expected instanceof RegExp) expect(sanitize(html)).toMatch(expected);
  else expect(sanitize(html)).toBe(expected);
});

test('sanitized HTML runs no scripts', () => {
  const hostile = [
    '<svg><title><img src=x onerror=run()></title></svg>',
    '<svg><desc><a href="&#106;avascript:run()"><rect width=9 height=9 /></a></desc></svg>',
    '<b title="--><img src=x onerror=run()>">',
    '<!--><img src=x onerror=run()>-->',
    '<!--a--!><img src=x onerror=run()>',
    '<![CDATA[<img src=x onerror=run()>]]>',
    '<title><a title="</title><img src=x onerror=run()>">',
    '<table><title><b title="</title><img src=x onerror=run()>',
    '<a href="x"onmouseover=run()>',
    '<a/href=javascript:run()/onclick=run()>x',
    '<svg><animate attributeName=href values=javascript:run() /><a id=x><text>x</text></a></svg>',
    '<math><mtext><table><mglyph><style><img src=x onerror=run()>',
    '<<img src=x onerror=run()>>',
  ];
  for (const html of hostile) {
    // A template parses the markup without running scripts or loading pictures, so even a failing
    // case has no effect on the page.
    const element = document.createElement('template');
    element.innerHTML = sanitize(html);
    for (const node of element.content.querySelectorAll('*')) {
      const names = [...node.attributes].map(({ name }) => name);
      // The input is part of both arrays, so that a failure shows which markup caused it.
      expect([html, names.filter((name) => name.startsWith('on')), node.getAttribute('href')?.includes('script:') ?? false]).toEqual([
        html,
        [],
        false,
      ]);
      // In HTML documents, `tagName` is in upper case for HTML elements but keeps its case for SVG
      // elements, hence both spellings of "animate".
      expect(['SCRIPT', 'STYLE', 'IFRAME', 'ANIMATE', 'animate']).not.toContain(node.tagName);
    }
  }
});

test('the time for long texts is linear', () => {
  // Mostly beginnings without an end. If each one made the code search the rest of the text again,
  // the time would grow with the square of the length. Each piece is repeated to about 50,000
  // characters, so `url(` occurs 12,500 times.
  const pieces = ['<', '<b', '<b ', '<b>', '</', '<!--', '<style', '</style', '<b style="', '&#', '<b a="', 'url(', "<a href='"];
  const time = quietTimeOf(() => {
    for (const piece of pieces) sanitize(piece.repeat(50_000 / piece.length));
    sanitize(`<b style="${'e x url('.repeat(6000)}">`);
  });
  expect(time).toBeLessThan(8000);
});
