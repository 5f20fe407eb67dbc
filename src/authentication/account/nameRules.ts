/*
 * Decides which names may be stored and gives the error text for those that may not. A name is
 * normalized first and then checked, so the limits apply to the stored form; the first broken rule
 * is the one reported.
 */
import { usernameMaximumLength, usernameMinimumLength, validUsernameRegex } from '../../shared/constants/texts';
import type { TextId } from '../../shared/textIds';
import { replaceDiacriticsWithAsciiCharacters } from '../../shared/utils/text';

export type NameField = 'fullname' | 'username' | 'initials';
/**
 * The translation id and its values, in the order in which $translate.instant takes them; null
 * stands for no mistake.
 */
type Mistake = [translateId: TextId, values?: object] | null;

/** Counts characters as users see them: an emoji sequence, or a letter with its marks, is one character. */
const lengthOf = (text: string) => [...new Intl.Segmenter().segment(text)].length;

/** Returns the value to store for the typed text. */
export const normalizeName = (field: NameField, typed: string) =>
  field === 'username' ? replaceDiacriticsWithAsciiCharacters(typed) : typed;

export function findNameMistake(field: NameField, typed: string): Mistake {
  const text = normalizeName(field, typed);
  // Blank text counts as 0, but spaces around other text are counted: ' AB ' has length 4.
  const length = text.trim() ? lengthOf(text) : 0;
  if (field === 'fullname') {
    if (!length) return ['PROFILE.SETTINGS.FULL_NAME_ERRORS.REQUIRED'];
    return length > 100 ? ['PROFILE.SETTINGS.FULL_NAME_ERRORS.ABOVE_MAX', { max: 100 }] : null;
  }
  if (field === 'initials') {
    if (!length) return ['PROFILE.SETTINGS.INITIALS_ERRORS.REQUIRED'];
    return length > 4 ? ['PROFILE.SETTINGS.INITIALS_ERRORS.ABOVE_MAX', { max: 4 }] : null;
  }
  // Tests the text as typed, so a username of spaces only is reported as too short and not as
  // missing.
  if (!typed) return ['PROFILE.SETTINGS.USERNAME_ERRORS.REQUIRED'];
  if (length > usernameMaximumLength) return ['PROFILE.SETTINGS.USERNAME_ERRORS.ABOVE_MAX', { max: usernameMaximumLength }];
  if (length < usernameMinimumLength) return ['PROFILE.SETTINGS.USERNAME_ERRORS.BELOW_MIN', { min: usernameMinimumLength }];
  return validUsernameRegex.test(text) ? null : ['PROFILE.SETTINGS.USERNAME_ERRORS.INVALID_CHARACTERS'];
}
