/** The rules of single control types that need no screen. */

import { uniq } from 'lodash-es';
import { isValidEmail } from '../../shared/utils/names';
import type { FormControl } from '../contracts';

/** Null for a pattern that is no regular expression. */
export function compilePattern(pattern: string): RegExp | null {
  try {
    // on its own first: "a)(b" would be valid inside the group
    return new RegExp(`^(?:${new RegExp(pattern, 'u').source})$`, 'u');
  } catch {
    return null;
  }
}

/** An emoji, or a letter with its accents, counts once. */
export const countSymbols = (text: string) => [...new Intl.Segmenter().segment(text)].length;

/** The first rule of a text control that an answer breaks. `length` is that of its plain text. */
export function findTextProblem({ required, pattern, maxLength }: FormControl, text: string, length: number) {
  if (length === 0) return required ? 'required' : null;
  if (pattern && compilePattern(pattern)?.test(text) === false) return 'pattern';
  return typeof maxLength === 'number' && length > maxLength ? 'length' : null;
}

/** The translation id of what is wrong with a typed address. */
export function findEmailProblem({ validEmailDomains = [] }: FormControl, typed: string): string | null {
  const address = typed.trim();
  if (!address) return null;
  if (!isValidEmail(address)) return 'REGISTER.ERROR_MESSAGES.EMAIL_INVALID';
  const domain = address.slice(address.indexOf('@') + 1).toLowerCase();
  const isAllowed = validEmailDomains.length === 0 || validEmailDomains.some((allowed) => allowed.toLowerCase() === domain);
  return isAllowed ? null : 'EMAIL_DOMAIN_NOT_ALLOWED';
}

export const customChoiceKey = 'CUSTOM';
const choiceSeparator = ', ';

/** Option keys in the order in which they were chosen, and the free text. */
export interface Choice {
  keys: string[];
  customText: string;
}

export function parseChoice({ options = [], multiple }: FormControl, text: string): Choice {
  if (!text) return { keys: [], customText: '' };
  const keyOf = (value: string) => options.find((option) => option.value === value)?.key;
  const values = multiple && !keyOf(text) ? text.split(choiceSeparator) : [text];
  // what is no option belongs to the own answer, which may hold the separator too
  return {
    keys: uniq(values.map((value) => keyOf(value) ?? customChoiceKey)),
    customText: values.filter((value) => !keyOf(value)).join(choiceSeparator),
  };
}

export const formatChoice = ({ options = [] }: FormControl, { keys, customText }: Choice) =>
  keys.map((key) => (key === customChoiceKey ? customText : options.find((option) => option.key === key)?.value)).join(choiceSeparator);

/** Null for an input that holds no finite number. */
export function toNumber(input: unknown): number | null {
  const number = typeof input === 'string' && input.trim() !== '' ? Number(input) : input;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}

export const clampToBounds = ({ min, max }: FormControl, number: number) => Math.min(Math.max(number, min ?? -Infinity), max ?? Infinity);
