import type { LinkPatternOptions } from '../contracts';

/* Texts are searched for links while people type, and they may be malicious. To keep the search fast for all texts, no part of these
   patterns can match the same characters in two ways. Parts that could be retried from every character of a long word are limited to a
   length far above that of real addresses. */

const hostCharacter = '[a-z0-9\\u00a1-\\uffff]';
const topLevelCharacter = '[a-z\\u00a1-\\uffff]';

/**
 * The parts of a host name may contain hyphens and, except for the last two, underscores, but not at their ends. The last one has no
 * digits.
 */
const hostname =
  `(?:${hostCharacter}+(?:[-_]+${hostCharacter}+)*\\.){0,30}` + `${hostCharacter}+(?:-+${hostCharacter}+)*` + `\\.${topLevelCharacter}{2,}`;

const byte = '(?:25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]\\d|\\d)';
const ipAddress = `${byte}(?:\\.${byte}){3}`;

export function getURLRegExpString({ httpOnly = false, allowLocalhost = true, allowIps = true }: LinkPatternOptions = {}): string {
  // match a scheme from its first letter
  const scheme = httpOnly ? 'https?://' : '(?<![a-z])[a-z]+://';
  const hosts = [hostname, allowLocalhost && 'localhost', allowIps && ipAddress].filter(Boolean).join('|');
  return `(?:${scheme}|www\\.)(?:\\S{1,1000}@)?(?:${hosts})(?::\\d{2,5})?(?:[/?#][^\\s)\\]"]*)?`;
}

export const getURLRegExp = (options?: LinkPatternOptions) => new RegExp(getURLRegExpString(options), 'gi');

const nameCharacter = '[^<>()[\\].,;:\\s@"]';
/**
 * Does not match in the middle of a name, where the search has already failed. Directly after another address, a new one can start
 * anywhere.
 */
const startOfName = `(?:(?<!${nameCharacter}\\.?)|(?<=@[^\\s@]{1,255}))`;

export const getEmailRegExpString = () =>
  `(?:${startOfName}${nameCharacter}+(?:\\.${nameCharacter}+)*|"[^"\\r\\n]+")@(?:\\[${ipAddress}\\]|${hostname})`;

export const getEmailRegExp = () => new RegExp(getEmailRegExpString(), 'gi');

const wholeHostname = new RegExp(`^${hostname}$`, 'i');
export const isValidEmailDomain = (text: string) => wholeHostname.test(text);

// the lookahead checks all characters once, so the rest only has to find a dot that is followed by two characters
const validAddress = /^(?=[\w\-.~:/?#[\]@!$&%'()*+,;=]+$)(?:(?:https|webcal):\/\/)?[\w.-]+\.[\w.-]./;
export const isValidUrl = (text: string) => validAddress.test(text);
