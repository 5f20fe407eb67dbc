import { uniq } from 'lodash-es';
import { mentionUsernameRegex } from '../constants/texts';

const specialCharacters = /[~`!#$€%^&*+=[\]\\;,/{}|":<>?]/;
const notInNames = new RegExp(`${specialCharacters.source}|[.0-9]`, 'g');
const maximumWords = 5;

/** Returns the translation id of the first rule that a full name violates, or null. */
export function validateFullname(fullname: string | null | undefined): string | null {
  const problem = (id: string) => `ERRORS.FULLNAME_${id}.DESCRIPTION`;
  if (!fullname) return problem('EMPTY');
  if (specialCharacters.test(fullname)) return problem('CONTAINS_SPECIAL_CHARS');
  if (/www|http|\.\w{2,5}$/.test(fullname)) return problem('CONTAINS_URL');
  if (/^[0-9]+$/.test(fullname)) return problem('CONTAINS_ONLY_NUMBERS');
  if (fullname.split(/\s/).length > maximumWords) return problem('MAX_WORDS');
  return null;
}

export function sanitizeFullname(fullname: string | null | undefined): string {
  return (fullname ?? '').replace(notInNames, '').split(/\s+/).slice(0, maximumWords).join(' ').trim();
}

const capitalize = (word: string) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase();

/** Guesses a name from an e-mail address: "anna.berg", "AnnaBerg" and "ANNA_BERG42" all become "Anna Berg". */
export function guessFullnameFromEmail(email: string | null | undefined): string {
  const mailbox = (email ?? '').split('@')[0];
  const words = mailbox.match(/\p{L}[\p{L}\p{M}]*/gu) ?? [];
  const parts = words.flatMap((word) => word.split(/(?<=\p{Ll})(?=\p{Lu})|(?<=\p{Lu})(?=\p{Lu}\p{Ll})/u));
  return sanitizeFullname(parts.map(capitalize).join(' '));
}

/** Returns all words except the last one. A single word is both first and last name. */
export const getFirstName = (fullname: string | null | undefined): string => parseFullname(fullname).firstName || (fullname ?? '');

export const getLastName = (fullname: string | null | undefined): string => (fullname ?? '').split(' ').at(-1) ?? '';

/** A single word is treated as the first name. */
export function parseFullname(fullname: string | null | undefined): { firstName: string; lastName: string } {
  const words = (fullname ?? '').split(' ');
  if (words.length === 1) return { firstName: words[0], lastName: '' };
  return { firstName: words.slice(0, -1).join(' '), lastName: words.at(-1) ?? '' };
}

export function buildInitialsFromFullname(fullname: string | null | undefined): string {
  const words = (fullname ?? '').trim().split(/\s+/);
  const initials = words.map((word) => [...word][0]?.toUpperCase() ?? '').join('');
  return [...initials].slice(0, 4).join('');
}

const atom = "[a-z0-9`~!#$%&'*+/=?^_{|}-]+";
const label = '[a-z0-9](?:[a-z0-9-]*[a-z0-9])?';
const emailPattern = new RegExp(`^${atom}(?:\\.${atom})*@${label}(?:\\.${label})+$`, 'i');

export const isValidEmail = (text: string | null | undefined): boolean => emailPattern.test(text ?? '');

/** Because it is a global pattern, use it with `match` and `replace`, never with `test`. */
export const getMentionUsernameRegex = (): RegExp => mentionUsernameRegex;

/** Returns the usernames mentioned in a message, without duplicates. */
export function parseMentionUsernames(message: unknown): string[] {
  if (typeof message !== 'string') return [];
  return uniq((message.match(mentionUsernameRegex) ?? []).map((mention) => mention.trimStart().slice(1)));
}

/**
 * Returns text of others as it can be quoted in a message, so that it mentions nobody, also not together with what the author has typed before
 * it. An invisible character prevents that.
 */
export function withoutMentions(quoted: string, typedBefore = ''): string {
  const text = quoted.replace(/(^|\s)@/g, '$1@\u2060');
  return /(?:^|\s)@[\w.-]*$/.test(typedBefore) ? `\u2060${text}` : text;
}
