import { expect, test } from 'vitest';
import { findTranslationFault } from './checkTranslations.mjs';

const days = '{count, plural, one {# day} other {# days}}';

test.each([
  ['de', 'Name', undefined, 'has no English text'],
  ['de', ' ', 'Name', 'is empty'],
  ['de', 'Hallo {nom}', 'Hello {name}', 'has the placeholders nom in place of name'],
  ['fr', "l'{name}", 'the {name}', 'has the placeholders none in place of name'],
  ['de', 'Hallo {name', 'Hello {name}', expect.stringContaining('is no valid message')],
  ['de', '<a href="x">Hier</a>', '<a>Here</a>', 'has the markup </a>, <a href="x"> in place of </a>, <a>'],
  ['ru', '{count, plural, one {# день} other {# дней}}', days, 'lacks the plural forms few, many'],
  ['ja', '{count}日', days, undefined],
  ['fr', '{count, plural, one {# jour} other {# jours}}', days, undefined],
])('%s: %s for %s', (language, text, english, fault) => {
  expect(findTranslationFault(text, english, language)).toEqual(fault);
});
