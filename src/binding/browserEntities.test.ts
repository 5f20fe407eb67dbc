import { expect, test } from 'vitest';
import { decodeHTMLStrict } from './browserEntities';

test('whole entities are decoded, and nothing else', () => {
  const texts = ['&amp;', '&semi;', '&NotEqualTilde;', '&notit;', '&unknown;', '&amp', '<b>&amp;'];
  expect(texts.map(decodeHTMLStrict)).toEqual(['&', ';', '\u2242\u0338', '&notit;', '&unknown;', '&amp', '<b>&amp;']);
});
