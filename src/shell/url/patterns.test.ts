import { expect, test } from 'vitest';
import { quietTimeOf } from '../../../tests/fixtures/speed';
import { normalizeUrl, parseUrl } from './parseUrl';
import { getEmailRegExp, getURLRegExp, isValidEmailDomain, isValidUrl } from './patterns';

test.each([
  ['see www.example.com/path, then go', ['www.example.com/path,']],
  [
    'ftp://files.example and (http://192.168.0.1:8080/x) or [https://b.example/y?z#q]',
    ['ftp://files.example', 'http://192.168.0.1:8080/x', 'https://b.example/y?z#q'],
  ],
  ['https://ada:secret@team-1.bücher.example:443/ö?q="x"', ['https://ada:secret@team-1.bücher.example:443/ö?q=']],
  ['HTTP://Example.COM xhttp://localhost:3000/a', ['HTTP://Example.COM', 'xhttp://localhost:3000/a']],
  ['http://a_b.c.example http://a_b.example http://-a.example http://a.1 www.x http://256.1.1.1', ['http://a_b.c.example']],
])('links in %s', (text, links) => {
  expect(text.match(getURLRegExp())).toEqual(links);
});

test('options exclude links', () => {
  const text = 'ftp://a.example http://localhost:3000 http://10.0.0.1 https://b.example';
  expect(text.match(getURLRegExp({ httpOnly: true, allowLocalhost: false, allowIps: false }))).toEqual(['https://b.example']);
});

test.each([
  ['ada@example.com, "Ada L."@x.example; bob.b+c@[10.0.0.1]', ['ada@example.com', '"Ada L."@x.example', 'bob.b+c@[10.0.0.1]']],
  ['a..b@c.example <d@e.example>', ['b@c.example', 'd@e.example']],
  ['a@b.example/c@d.example', ['a@b.example', '/c@d.example']],
  ['a@b.example.e@f.example', ['a@b.example', 'e@f.example']],
  ['a@b, a@b.1, @b.example', null],
])('e-mail addresses in %s', (text, addresses) => {
  expect(text.match(getEmailRegExp())).toEqual(addresses);
});

test('texts that consist of a URL or a host', () => {
  const valid = ['https://example.com', 'example.com', 'webcal://cal.example/feed', 'a.b.c', 'a..bc?x=[1]'];
  const invalid = ['http://example.com', 'a.b', 'localhost', 'exa mple.com', 'example.com/ü', '', 'example.com\n'];
  expect([valid.filter((text) => !isValidUrl(text)), invalid.filter(isValidUrl)]).toEqual([[], []]);
  expect(['Example.com', 'a-b.c_d.e.example', 'a.b_c.example', 'example', 'x.example/'].map(isValidEmailDomain)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

test('a word of 50,000 characters does not slow down a search', () => {
  const pieces = ['a', 'a.', 'a_b.', '@', 'a@', 'a://', 'www.!', 'www.a-', 'www.x@', '"a@', '1.'];
  const slow: string[] = [];
  for (const piece of pieces) {
    for (const text of [piece.repeat(50_000 / piece.length), `http://${piece.repeat(50_000 / piece.length)} b`]) {
      const searches = {
        links: () => text.match(getURLRegExp()),
        webLinks: () => text.match(getURLRegExp({ httpOnly: true })),
        mail: () => text.match(getEmailRegExp()),
        address: () => isValidUrl(text),
        domain: () => isValidEmailDomain(text),
        parse: () => parseUrl(text),
        normalize: () => normalizeUrl(text),
      };
      for (const [name, search] of Object.entries(searches)) {
        // with quadratic runtime, this would take seconds
        const time = quietTimeOf(search);
        if (time > 700) slow.push(`${name}: ${text.slice(0, 20)} ${Math.round(time)}`);
      }
    }
  }
  expect(slow).toEqual([]);
});

test.each([
  [
    'https://a.example:8080/c/x?v=1&a=%20b#top',
    {
      protocol: 'https:',
      host: 'a.example:8080',
      hostname: 'a.example',
      port: '8080',
      pathname: '/c/x',
      search: '?v=1&a=%20b',
      params: { v: '1', a: ' b' },
      hash: 'top',
    },
  ],
  [' /p?a=1&a=2&x&k=a=b&p=a+b ', { host: '', pathname: '/p', params: { a: '2', x: '', k: 'a', p: 'a+b' } }],
  ['https://a.example?x=1', { hostname: 'a.example?x=1', search: '', params: {} }],
])('parts of %s', (url, parts) => {
  expect(parseUrl(url)).toMatchObject({ url, ...parts });
});

test('texts that are not URLs have no parts', () => {
  expect([parseUrl('mailto:ada@example.com'), parseUrl('a:b')]).toEqual([null, null]);
  expect(() => parseUrl('/x?a=%')).toThrow();
});

test.each([
  ['example.com', 'http://example.com'],
  ['/c/abc', '/c/abc'],
  ['', ''],
  ['see http://a.example', 'http://a.example'],
  ['/login?next=https://a.example', 'https://a.example'],
  ['fendra:///c/abc', 'fendra:///c/abc'],
  ['javascript://%0aalert(1)', ''],
  ['click JavaScript://x%0aalert(1)', ''],
  ['data://text/html,x', ''],
  ['javascript:alert(1)', 'http://javascript:alert(1)'],
])('%s links to %s', (text, address) => {
  expect(normalizeUrl(text)).toBe(address);
});
