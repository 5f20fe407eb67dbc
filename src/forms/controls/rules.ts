/** Validation rules of single control types, independent of the user interface. */

import { sortBy, uniq } from 'lodash-es';
import { isValidEmail } from '../../shared/utils/names';
import type { FormControl } from '../contracts';

/** Returns null if the pattern is not a valid regular expression. */
export function compilePattern(pattern: string): RegExp | null {
  try {
    // compile the pattern on its own first, because "a)(b" would be valid inside the group
    return new RegExp(`^(?:${new RegExp(pattern, 'u').source})$`, 'u');
  } catch {
    return null;
  }
}

/** Counts an emoji, or a letter with its accents, as one character. */
export const countSymbols = (text: string) => [...new Intl.Segmenter().segment(text)].length;

/** Returns the first rule of a text control that an answer violates. `length` is the length of the plain text. */
export function findTextProblem({ required, pattern, maxLength }: FormControl, text: string, length: number) {
  if (length === 0) return required ? 'required' : null;
  if (pattern && compilePattern(pattern)?.test(text) === false) return 'pattern';
  return typeof maxLength === 'number' && length > maxLength ? 'length' : null;
}

/** Returns the translation id of the problem with an email address. */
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

/** The keys of the selected options in the order of selection, and the free text. */
export interface Choice {
  keys: string[];
  customText: string;
}

export function parseChoice({ options = [], multiple }: FormControl, text: string): Choice {
  if (!text) return { keys: [], customText: '' };
  const keyOf = (value: string) => options.find((option) => option.value === value)?.key;
  const values: string[] = multiple ? [] : [text];
  // an option may contain the separator, and begin with another option
  const longestFirst = sortBy(options, ({ value }) => -value.length);
  for (let rest = multiple ? text + choiceSeparator : ''; rest; ) {
    const option = longestFirst.find(({ value }) => rest.startsWith(value + choiceSeparator));
    const value = option?.value ?? rest.slice(0, rest.indexOf(choiceSeparator));
    values.push(value);
    rest = rest.slice(value.length + choiceSeparator.length);
  }
  // everything that is not an option is the free text, which may contain the separator
  return {
    keys: uniq(values.map((value) => keyOf(value) ?? customChoiceKey)),
    customText: values.filter((value) => !keyOf(value)).join(choiceSeparator),
  };
}

export const formatChoice = ({ options = [] }: FormControl, { keys, customText }: Choice) =>
  keys.map((key) => (key === customChoiceKey ? customText : options.find((option) => option.key === key)?.value)).join(choiceSeparator);

/** Returns null if the input is not a finite number. */
export function toNumber(input: unknown): number | null {
  const number = typeof input === 'string' && input.trim() !== '' ? Number(input) : input;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}

export const clampToBounds = ({ min, max }: FormControl, number: number) => Math.min(Math.max(number, min ?? -Infinity), max ?? Infinity);
