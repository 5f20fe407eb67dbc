/*
 * Checks the length limits and other rules for names with one table of cases.
 */
import { expect, it } from 'vitest';
import { findNameMistake, type NameField } from './nameRules';

it.each<[NameField, string, string | undefined]>([
  ['fullname', '  ', 'REQUIRED'],
  ['fullname', 'e\u0301'.repeat(100), undefined],
  ['fullname', 'a'.repeat(101), 'ABOVE_MAX'],
  ['initials', '👩‍👩‍👧🇩🇪AB', undefined],
  ['initials', 'ABCDE', 'ABOVE_MAX'],
  ['username', 'Zoë', undefined],
  ['username', 'zo', 'BELOW_MIN'],
  ['username', 'a b c', 'INVALID_CHARACTERS'],
])('findNameMistake: %s "%s" gives %s', (field, typed, mistake) => {
  // Compares only the last part of the translation id; a result of null gives undefined here.
  expect(findNameMistake(field, typed)?.[0].split('.').at(-1)).toBe(mistake);
});
