/*
 * Checks that a stored English message is matched to its translation and its details are
 * extracted, and that it is returned unchanged otherwise.
 */
import { expect, test } from 'vitest';
import { TavrinErrorCodes } from '../../errorCodes';
import { notANumber, translateFormulaError } from './formulaErrors';

/**
 * Joins the details in the order they were read, so the expected strings also prove which text
 * each one captured.
 */
const translate = (id: string, values = {}) => [id, ...Object.values(values), 'translated'].join(' | ');

test.each([
  [TavrinErrorCodes.FORMULA_DIVISION_BY_ZERO.description, 'ERRORS.FORMULA_DIVISION_BY_ZERO | translated'],
  [notANumber, 'ERRORS.FORMULA_NOT_A_NUMBER | translated'],
  ['Field Net (€) does not exist in this collection.', 'ERRORS.FORMULA_UNKNOWN_ELEMENT | Net (€) | translated'],
  [
    'Field Effort does not exist in entries referenced by Tasks.',
    'ERRORS.FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE | Effort | Tasks | translated',
  ],
  ['Field A is missing', 'Field A is missing'],
])('the stored message of a formula is translated: %s', (message, expected) => {
  expect(translateFormulaError(translate, message)).toBe(expected);
});

test('a message without a translation stays', () => {
  // This translator returns the id itself, which counts as having no translation.
  expect(translateFormulaError((id) => id, notANumber)).toBe(notANumber);
});
