import { expect, test } from 'vitest';
import { encodePathSegment, isSafeLink, mayGetAccessToken, mayReach, toOpenableUrl } from './urls';

test('rejects links that run scripts or contain a page', () => {
  const unsafe = ['javascript:alert(1)', 'JavaScript://x/%0aalert(1)', ' java\nscript:alert(1)', '\u0001data:text/html,x', 'vbscript:x'];
  const safe = ['https://x.io', '/lists/5', 'mailto:a@x.io', 'notes://open?data:x', 'javascripts.io', '', null];
  expect([unsafe.filter(isSafeLink), safe.filter((link) => !isSafeLink(link))]).toEqual([[], []]);
});

test('an inserted value remains a single segment of the path', () => {
  expect([encodePathSegment(5), encodePathSegment('1b4e-28ba'), encodePathSegment('../../users/me?x=y#z')]).toEqual([
    '5',
    '1b4e-28ba',
    '..%2F..%2Fusers%2Fme%3Fx%3Dy%23z',
  ]);
  for (const step of ['.', '..']) expect(() => encodePathSegment(step)).toThrow('cannot be part');
});

test('sends the access token only to the server', () => {
  const cases: [string, boolean][] = [
    ['/api/v1/lists', true],
    ['https://fendra.x.io/api', true],
    ['https://fendra.x.io.evil.io/api', false],
    ['https://fendra.x.io@evil.io/api', false],
    ['http://fendra.x.io/api', false],
    ['//evil.io/api', false],
    ['\\\\evil.io/api', false],
  ];
  for (const [address, may] of cases) expect([address, mayGetAccessToken(address, 'https://fendra.x.io/')]).toEqual([address, may]);
  expect(mayGetAccessToken('/api', '')).toBe(false);
});

test('a server on this machine can be reached offline', () => {
  const cases: [string, boolean | undefined, boolean][] = [
    ['https://fendra.x.io', true, true],
    ['https://fendra.x.io', undefined, true],
    ['https://fendra.x.io', false, false],
    ['https://localhost.x.io', false, false],
    ['http://localhost:4300', false, true],
    ['http://[::1]:4300', false, true],
  ];
  for (const [address, onLine, may] of cases) expect([address, mayReach(address, { onLine })]).toEqual([address, may]);
});

test.each([
  ['https://example.com/a?b', 'https://example.com/a?b'],
  ['example.com/@ada.lovelace', 'http://example.com/@ada.lovelace'],
  ['example.com?from=ada@example.com', 'http://example.com?from=ada@example.com'],
  ['example.com:8080/a', 'http://example.com:8080/a'],
  ['archive.example/web/https://example.com', 'http://archive.example/web/https://example.com'],
  ['see https://example.com', 'https://example.com'],
  ['/c/abc', '/c/abc'],
  ['slack://channel?id=1', 'slack://channel?id=1'],
  ['mailto:ada@example.com', 'mailto:ada@example.com'],
  ['ada@example.com', 'mailto:ada@example.com'],
  ['tel:555100', 'tel:555100'],
  [' java\tscript:alert(1)', undefined],
  ['see javascript://%0aalert(1)', undefined],
  ['data:text/html,x', undefined],
  ['', undefined],
])('a link field with %j opens %j', (link, url) => {
  expect(toOpenableUrl(link)).toBe(url);
});
