/*
 * Checks which words translateError replaces, with a stub translator that returns an unknown id
 * unchanged, which counts as a missing text.
 */
import { expect, test } from 'vitest';
import type { TranslateService } from '../framework/translate';
import { TavrinErrorCodes } from '../shared/errorCodes';
import { translateError } from './translateError';

test('the general words for an error are translated, and other words stay', () => {
  const texts: Record<string, string> = {
    'ERRORS.PASSWORD_MISMATCH.DESCRIPTION': 'Falsches Passwort.',
    'ERRORS.CSV_EMPTY': 'Es gibt keine Zeilen.',
  };
  const $translate = { instant: (id: string) => texts[id] ?? id } as TranslateService;
  const { PASSWORD_MISMATCH, FORBIDDEN } = TavrinErrorCodes;
  expect(translateError($translate, PASSWORD_MISMATCH).description).toBe('Falsches Passwort.');
  // This description differs from the one in the code's record, so the record's text is not looked
  // up.
  const ownWords = { ...PASSWORD_MISMATCH, description: 'Three tries are left.' };
  expect(translateError($translate, ownWords)).toMatchObject({ code: 'A9', description: 'Three tries are left.' });
  // The descriptionId goes before the text of the code, and the message changes too because it
  // equals the description.
  const refusal = { code: 'C6', description: 'There are no rows.', message: 'There are no rows.', descriptionId: 'ERRORS.CSV_EMPTY' };
  expect(translateError($translate, refusal)).toMatchObject({ description: 'Es gibt keine Zeilen.', message: 'Es gibt keine Zeilen.' });
  // Without a code no record is found, so the descriptionId alone leads to the translation.
  expect(translateError($translate, { descriptionId: 'ERRORS.CSV_EMPTY' })).toMatchObject({ description: 'Es gibt keine Zeilen.' });
  // before the texts have loaded
  expect(translateError($translate, FORBIDDEN)).toMatchObject({ description: FORBIDDEN.description });
  expect(translateError($translate, null)).toBe(null);
});
