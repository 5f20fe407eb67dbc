/*
 * Expects https for bare hosts, percent-encoded markup characters, and null for script and data
 * URLs.
 */
import { expect, it } from 'vitest';
import { toWebLink } from './clientUrls';

it.each([
  ['example.com:8080/a', 'https://example.com:8080/a'],
  ['http://example.com/"><b>', 'http://example.com/%22%3E%3Cb%3E'],
  [' JavaScript:alert(1)', null],
  ['data:text/html,x', null],
  ['', null],
])('toWebLink(%s) is %s', (url, link) => expect(toWebLink(url)).toBe(link));
