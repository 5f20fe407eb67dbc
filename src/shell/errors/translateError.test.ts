import { expect, test } from 'vitest';
import type { TranslateService } from '../../framework/translate';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { translateError } from './translateError';

test('the general words for an error are translated, and other words stay', () => {
  const texts: Record<string, string> = { 'ERRORS.PASSWORD_MISMATCH.DESCRIPTION': 'Falsches Passwort.' };
  const $translate = { instant: (id: string) => texts[id] ?? id } as TranslateService;
  const { PASSWORD_MISMATCH, FORBIDDEN } = TavrinErrorCodes;
  expect(translateError($translate, PASSWORD_MISMATCH).description).toBe('Falsches Passwort.');
  const ownWords = { ...PASSWORD_MISMATCH, description: 'Three tries are left.' };
  expect(translateError($translate, ownWords)).toMatchObject({ code: 'A9', description: 'Three tries are left.' });
  // before the texts have loaded
  expect(translateError($translate, FORBIDDEN)).toMatchObject({ description: FORBIDDEN.description });
  expect(translateError($translate, null)).toBe(null);
});
