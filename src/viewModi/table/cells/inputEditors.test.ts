import { expect, test } from 'vitest';
import { toOpenableUrl } from './inputEditors';

test.each([
  ['https://example.com/a?b', 'https://example.com/a?b'],
  ['mailto:ada@example.com', 'mailto:ada@example.com'],
  ['ada@example.com', 'mailto:ada@example.com'],
  ['example.com/@ada.lovelace', 'https://example.com/@ada.lovelace'],
  ['example.com?from=ada@example.com', 'https://example.com?from=ada@example.com'],
  ['example.com:8080/a', 'https://example.com:8080/a'],
  [' java\tscript:alert(1)', undefined],
  ['javascript:1', undefined],
  ['data:text/html,x', undefined],
  ['file:///etc/passwd', undefined],
])('toOpenableUrl of %j', (link, expected) => {
  expect(toOpenableUrl(link)).toBe(expected);
});
