/*
 * Checks that decodeHTMLStrict decodes known, complete entities and returns unknown, unfinished or
 * embedded ones unchanged.
 */
import { expect, test } from 'vitest';
import { decodeHTMLStrict } from './browserEntities';

test('decodes complete entities, and nothing else', () => {
  const texts = ['&amp;', '&semi;', '&NotEqualTilde;', '&notit;', '&unknown;', '&amp', '<b>&amp;'];
  expect(texts.map(decodeHTMLStrict)).toEqual(['&', ';', '\u2242\u0338', '&notit;', '&unknown;', '&amp', '<b>&amp;']);
});
