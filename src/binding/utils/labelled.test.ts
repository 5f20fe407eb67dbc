/*
 * Checks the colon for three languages by changing the page's `lang`, which is put back after each
 * case for later tests.
 */
import { afterEach, expect, it } from 'vitest';
import { labelled } from './labelled';

const { lang } = document.documentElement;
afterEach(() => {
  document.documentElement.lang = lang;
});

it.each([
  ['en', 'Price: 4'],
  ['fr', 'Price\u00a0: 4'],
  ['ja', 'Price：4'],
])('a label is followed by the colon of the language %s', (language, expected) => {
  document.documentElement.lang = language;
  expect(labelled('Price', 4)).toBe(expected);
});
